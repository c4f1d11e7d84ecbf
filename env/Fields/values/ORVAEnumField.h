#pragma once

#include "ORVAEnumItem.h"
#include "ORVAField.h"

#include <QHash>
#include <QStringList>
#include <QVariant>

/// Holds one of a list of named items; its text is the item's name.
///
/// Old names of an item still select it. Unknown names warn and leave the value as it was.
class ORVAFIELDS_EXPORT ORVAEnumField : public ORVAField
{
    Q_OBJECT
    Q_PROPERTY(QString value READ constStringValue WRITE setStringValue)

public:
    explicit ORVAEnumField(QObject* parent);
    ~ORVAEnumField() override;

public slots:
    void setStringValue(const QString& value) override;
    void setValue(const QString& val);
    void setStringValueWithCheck(const QString& value, bool& deprecated, bool& valid);
    QString constStringValue() override;
    QString internalStringValue() override;
    QString titleValue();
    /// Empty, with a warning, for an unknown item.
    QString titleForItem(const QString& item);
    bool setTitleForItem(const QString& item, const QString& title);
    /// Null without items.
    ORVAEnumItem* currentEnum();
    QStringList items();
    QStringList info();
    /// The field keeps the items.
    QList<ORVAEnumItem*> enums();
    void clearEnums();
    /// An empty title is made from the name. The first item becomes the value.
    void addEnumItem(const QString& item, const QString& title, int value);
    /// The field owns entry from now on.
    void addEnumEntry(ORVAEnumItem* entry);
    /// Makes a title from the name when there is none: "lineWidth" gives "line Width", "AXIAL_VIEW" "Axial View".
    void adjustAutomaticTitle(ORVAEnumItem* e);
    void removeTitles();
    /// Cuts the words that all titles begin with.
    void removeTitlePrefix();
    /// Access by number is deprecated and warns unless told not to.
    int intValue();
    int intValue(bool warn);
    void setIntValue(int value);
    void setIntValue(int value, bool warn);
    QVariantList deprecatedItemNames(const QString& itemName);
    QVariantList deprecatedItemNames(ORVAEnumItem* item);
    /// For every item its old names.
    QVariantMap deprecatedItemNames();

public:
    void addDeprecatedName(const QString& itemName, const QString& deprecatedName);
    void removeDeprecatedNames();
    void updateStateFromField(ORVAField* field) override;

protected:
    void updateEnumEntry(const QString& name, bool* deprecated, bool* valid);

private:
    ORVAEnumItem* findItem(const QString& name) const;
    ORVAEnumItem* findItemOrWarn(const QString& name);

    QList<ORVAEnumItem*> _items;
    ORVAEnumItem* _current = nullptr;
    QHash<QString, ORVAEnumItem*> _deprecatedNames;
};
