#include "ORVAEnumField.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"

#include <algorithm>

namespace {

/// "lineWidth" gives "line Width".
QString titleOfMixedName(const QString& name)
{
    QString title;
    for (int i = 0; i < name.size(); ++i) {
        if (i > 0 && name[i].isUpper() && name[i - 1].isLower()) {
            title += QLatin1Char(' ');
        }
        title += i > 0 && name[i] == QLatin1Char('_') ? QLatin1Char(' ') : name[i];
    }
    return title;
}

/// "AXIAL_VIEW" gives "Axial View".
QString titleOfUpperName(const QString& name)
{
    QString title;
    for (int i = 0; i < name.size(); ++i) {
        const bool startsWord = i == 0 || name[i - 1] == QLatin1Char('_');
        if (name[i] == QLatin1Char('_')) {
            title += QLatin1Char(' ');
        } else {
            title += startsWord ? name[i] : name[i].toLower();
        }
    }
    return title;
}

} // namespace

ORVAEnumField::ORVAEnumField(QObject* parent) : ORVAField(parent) {}

ORVAEnumField::~ORVAEnumField()
{
    clearEnums();
}

// ---- the value ----

ORVAEnumItem* ORVAEnumField::findItem(const QString& name) const
{
    const auto found =
        std::find_if(_items.begin(), _items.end(), [&](const ORVAEnumItem* item) { return item->name() == name; });
    return found == _items.end() ? nullptr : *found;
}

void ORVAEnumField::updateEnumEntry(const QString& name, bool* deprecated, bool* valid)
{
    ORVAEnumItem* const item = findItem(name);
    ORVAEnumItem* const renamed = item ? nullptr : _deprecatedNames.value(name);
    if (deprecated) {
        *deprecated = renamed;
    }
    if (valid) {
        *valid = item || renamed;
    }

    if (item) {
        _current = item;
    } else if (renamed) {
        _current = renamed;
        orvaWarning(metaObject()->className()).escaped(fullName())
            << ": setStringValue with a deprecated value " << orvaValString(name) << ", please use "
            << orvaValString(renamed->name()) << " instead";
    } else {
        (orvaWarning(metaObject()->className()).escaped(fullName()) << ": ").escaped(name)
            << " is not a valid enum item";
        updateBeforeWriting();
    }
}

void ORVAEnumField::setStringValue(const QString& value)
{
    updateEnumEntry(value, nullptr, nullptr);
    notify();
}

void ORVAEnumField::setValue(const QString& val)
{
    setStringValue(val);
}

void ORVAEnumField::setStringValueWithCheck(const QString& value, bool& deprecated, bool& valid)
{
    updateEnumEntry(value, &deprecated, &valid);
    notify();
}

QString ORVAEnumField::constStringValue()
{
    return stringValue();
}

QString ORVAEnumField::internalStringValue()
{
    return _current ? _current->name() : QLatin1String("");
}

ORVAEnumItem* ORVAEnumField::currentEnum()
{
    updateValue();
    return _current;
}

int ORVAEnumField::intValue()
{
    return intValue(true);
}

int ORVAEnumField::intValue(bool warn)
{
    if (warn) {
        orvaWarning(metaObject()->className()).escaped(fullName())
            << " : using deprecated intValue() is not recommended, because it leads to using ints instead of enum "
               "string items";
    }
    const ORVAEnumItem* const item = currentEnum();
    return item ? item->value() : 0;
}

void ORVAEnumField::setIntValue(int value)
{
    setIntValue(value, true);
}

void ORVAEnumField::setIntValue(int value, bool warn)
{
    if (warn) {
        orvaWarning(metaObject()->className()).escaped(fullName())
            << " : using deprecated setIntValue() is not recommended, because it leads to using ints instead of enum "
               "string items";
    }
    const auto found =
        std::find_if(_items.begin(), _items.end(), [=](const ORVAEnumItem* item) { return item->value() == value; });
    if (found != _items.end()) {
        _current = *found;
    } else {
        orvaWarning(metaObject()->className()).escaped(fullName()) << ": unkown int value " << value;
        updateBeforeWriting();
    }
    notify();
}

// ---- the items ----

QList<ORVAEnumItem*> ORVAEnumField::enums()
{
    return _items;
}

QStringList ORVAEnumField::items()
{
    QStringList names;
    for (const ORVAEnumItem* item : qAsConst(_items)) {
        names += item->name();
    }
    return names;
}

QStringList ORVAEnumField::info()
{
    QStringList lines;
    for (const ORVAEnumItem* item : qAsConst(_items)) {
        lines += QStringLiteral("item: %1 title:\"%2\" int:%3")
                     .arg(item->name(), item->title(), QString::number(item->value()));
    }
    for (auto entry = _deprecatedNames.cbegin(); entry != _deprecatedNames.cend(); ++entry) {
        lines += QStringLiteral("deprecated: %1 -> %2").arg(entry.key(), entry.value()->name());
    }
    return lines;
}

void ORVAEnumField::clearEnums()
{
    _current = nullptr;
    _deprecatedNames.clear();
    qDeleteAll(_items);
    _items.clear();
}

void ORVAEnumField::addEnumItem(const QString& item, const QString& title, int value)
{
    addEnumEntry(new ORVAEnumItem(item, title, value));
}

void ORVAEnumField::addEnumEntry(ORVAEnumItem* entry)
{
    _items.append(entry);
    adjustAutomaticTitle(entry);
    if (!_current && _items.size() == 1) {
        _current = entry;
    }
}

void ORVAEnumField::updateStateFromField(ORVAField* field)
{
    const bool hadValue = _current;
    const QString value = internalStringValue();
    clearEnums();
    if (field->metaObject() == &ORVAEnumField::staticMetaObject) {
        const auto* const source = static_cast<ORVAEnumField*>(field);
        for (const ORVAEnumItem* item : source->_items) {
            addEnumEntry(item->clone());
        }
        for (auto entry = source->_deprecatedNames.cbegin(); entry != source->_deprecatedNames.cend(); ++entry) {
            addDeprecatedName(entry.value()->name(), entry.key());
        }
    }
    if (hadValue) {
        updateEnumEntry(value, nullptr, nullptr);
    }
}

// ---- titles ----

ORVAEnumItem* ORVAEnumField::findItemOrWarn(const QString& name)
{
    ORVAEnumItem* const item = findItem(name);
    if (!item) {
        (orvaWarning(metaObject()->className()).escaped(fullName()) << ": ").escaped(name) << " is not a valid item";
    }
    return item;
}

QString ORVAEnumField::titleValue()
{
    const ORVAEnumItem* const item = currentEnum();
    return item ? item->title() : QLatin1String("");
}

QString ORVAEnumField::titleForItem(const QString& item)
{
    const ORVAEnumItem* const found = findItemOrWarn(item);
    return found ? found->title() : QLatin1String("");
}

bool ORVAEnumField::setTitleForItem(const QString& item, const QString& title)
{
    ORVAEnumItem* const found = findItemOrWarn(item);
    if (!found) {
        return false;
    }
    found->setTitle(title);
    found->setAutomaticTitle(title.isEmpty());
    return true;
}

void ORVAEnumField::adjustAutomaticTitle(ORVAEnumItem* e)
{
    if (!e->title().isEmpty()) {
        return;
    }
    e->setAutomaticTitle(true);
    const QString& name = e->name();
    const bool isMixed = std::any_of(name.begin(), name.end(), [](QChar c) { return c.isLower(); });
    e->setTitle(isMixed ? titleOfMixedName(name) : titleOfUpperName(name));
}

void ORVAEnumField::removeTitles()
{
    for (ORVAEnumItem* item : qAsConst(_items)) {
        item->setTitle(QString());
        adjustAutomaticTitle(item);
    }
}

void ORVAEnumField::removeTitlePrefix()
{
    if (_items.size() < 2) {
        return;
    }
    for (;;) {
        const int blank = _items.first()->title().indexOf(QLatin1Char(' '));
        if (blank < 2) {
            return;
        }
        const QString prefix = _items.first()->title().left(blank + 1);
        const bool isCommon = std::all_of(
            _items.cbegin(), _items.cend(), [&](const ORVAEnumItem* item) { return item->title().startsWith(prefix); });
        if (!isCommon) {
            return;
        }
        for (ORVAEnumItem* item : qAsConst(_items)) {
            item->setTitle(item->title().mid(prefix.size()));
        }
    }
}

// ---- old names ----

void ORVAEnumField::addDeprecatedName(const QString& itemName, const QString& deprecatedName)
{
    ORVAEnumItem* const item = findItem(itemName);
    if (item) {
        _deprecatedNames.insert(deprecatedName, item);
    } else {
        (orvaWarning(metaObject()->className()).escaped(fullName()) << ": item unkown").escaped(itemName);
    }
}

void ORVAEnumField::removeDeprecatedNames()
{
    _deprecatedNames.clear();
}

QVariantList ORVAEnumField::deprecatedItemNames(const QString& itemName)
{
    return deprecatedItemNames(findItem(itemName));
}

QVariantList ORVAEnumField::deprecatedItemNames(ORVAEnumItem* item)
{
    QVariantList names;
    for (auto entry = _deprecatedNames.cbegin(); entry != _deprecatedNames.cend(); ++entry) {
        if (entry.value() == item) {
            names += entry.key();
        }
    }
    return names;
}

QVariantMap ORVAEnumField::deprecatedItemNames()
{
    QVariantMap names;
    for (ORVAEnumItem* item : qAsConst(_items)) {
        names.insert(item->name(), deprecatedItemNames(item));
    }
    return names;
}

#include "moc_ORVAEnumField.cpp"
