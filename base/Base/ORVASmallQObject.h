#pragma once

#include "ORVABaseExport.h"

#include <QObject>

/// Base of small QObject classes. It has no meta-object of its own: subclasses name QObject as their superclass.
class ORVABASE_EXPORT ORVASmallQObject : public QObject
{
public:
    explicit ORVASmallQObject(QObject* parent = nullptr);
    ORVASmallQObject(QObject* parent, const char* name);
    ~ORVASmallQObject() override;
};
