/*
 * Stores axis and angle as given, without normalising the axis.
 */
#include "ORVARotationField.h"

ORVARotationField::ORVARotationField(QObject* parent) : ORVAVector4fField(parent) {}

#include "moc_ORVARotationField.cpp"
