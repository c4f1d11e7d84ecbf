#pragma once

#include "ORVAFieldsExport.h"

#include <QString>

/// One item of an enum field: the name that is stored, the title that users see and an old integer value.
class ORVAFIELDS_EXPORT ORVAEnumItem
{
public:
    ORVAEnumItem() = default;
    ORVAEnumItem(const QString& name, const QString& title, int value);
    ORVAEnumItem* clone() const;

    QString name() const { return _name; }
    void setName(const QString& name) { _name = name; }
    QString title() const { return _title; }
    void setTitle(const QString& title) { _title = title; }
    int value() const { return _value; }
    void setValue(int value) { _value = value; }
    /// The title was made from the name, or was set to nothing.
    bool hasAutomaticTitle() const { return _automaticTitle; }
    void setAutomaticTitle(bool automatic) { _automaticTitle = automatic; }

private:
    QString _name;
    QString _title;
    int _value = 0;
    bool _automaticTitle = false;
};
