#include "ORVASmallQObject.h"

ORVASmallQObject::ORVASmallQObject(QObject* parent) : QObject(parent) {}

ORVASmallQObject::ORVASmallQObject(QObject* parent, const char* name) : QObject(parent)
{
    setObjectName(QString::fromUtf8(name));
}

ORVASmallQObject::~ORVASmallQObject() = default;
