/*
 * Stores the four numbers as given, without normalising the normal.
 */
#include "ORVAPlaneField.h"

ORVAPlaneField::ORVAPlaneField(QObject* parent) : ORVAVector4fField(parent) {}

#include "moc_ORVAPlaneField.cpp"
