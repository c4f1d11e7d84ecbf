/*
 * Keeps fields in order and finds them by name, first exactly and then without regard to case. A
 * search runs through the list unless setUseHash() has made an index, which then has to follow
 * each change of the list. Connections and validators are removed over a copy, since that work may
 * change the list. One list can be registered as the global one, which has a search of its own.
 */
#include "ORVAFieldList.h"

#include "ORVAField.h"
#include "ORVAFieldValidator.h"

#include "ORVAMessage.h"

namespace {

ORVAFieldList* globalFields = nullptr;

bool isSameName(const QString& a, const QString& b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

/// Names with capitals are in the index a second time, where no field name can stand.
QString capitalsKey(const QString& lowerCaseName)
{
    return QChar(QChar::Null) + lowerCaseName;
}

/// Calls the operation on every field that is in the list now, whatever the operation does to the list.
void forAll(const QList<ORVAField*>& fields, void (ORVAField::*operation)())
{
    const QList<ORVAField*> copy = fields;
    for (ORVAField* field : copy) {
        (field->*operation)();
    }
}

} // namespace

ORVAFieldList::ORVAFieldList() = default;

ORVAFieldList::~ORVAFieldList() = default;

void ORVAFieldList::setUseHash()
{
    if (_index) {
        return;
    }
    // Only fields added from now on enter the index, and findFieldByName() then looks nowhere
    // else, so this belongs before the first append().
    _index = std::make_unique<QHash<QString, ORVAField*>>();
    _index->reserve(37);
}

void ORVAFieldList::enterInIndex(ORVAField* field)
{
    if (!_index) {
        return;
    }
    const QString name = field->objectName();
    const QString lowerCaseName = name.toLower();
    _index->insert(name, field);
    // A field Size is entered as Size and under the capitals key of size; a field size is entered
    // once. With a plain second key size, one of the two would hide the other.
    if (lowerCaseName != name) {
        _index->insert(capitalsKey(lowerCaseName), field);
    }
}

void ORVAFieldList::append(ORVAField* field)
{
    // QList's append() is not virtual, so a call through a plain QList reference would leave the
    // index without the field.
    QList<ORVAField*>::append(field);
    enterInIndex(field);
}

void ORVAFieldList::prepend(ORVAField* field)
{
    QList<ORVAField*>::prepend(field);
    enterInIndex(field);
}

ORVAField* ORVAFieldList::findFieldByName(const QString& name, bool& caseDiffers) const
{
    caseDiffers = false;
    if (name.isEmpty()) {
        return nullptr;
    }
    // Scene-graph nodes have fields whose names differ in nothing but case.
    if (_index) {
        if (ORVAField* exact = _index->value(name)) {
            return exact;
        }
        const QString lowerCaseName = name.toLower();
        // A search for SIZE finds a field Size through the capitals key, or else a field size
        // under its own name.
        ORVAField* similar = _index->value(capitalsKey(lowerCaseName));
        if (!similar) {
            similar = _index->value(lowerCaseName);
        }
        caseDiffers = similar;
        return similar;
    }
    ORVAField* similar = nullptr;
    for (ORVAField* field : *this) {
        const QString fieldName = field->objectName();
        if (fieldName == name) {
            return field;
        }
        // The first match that differs in case is kept while the loop goes on, because an exact
        // one may still follow.
        if (!similar && isSameName(fieldName, name)) {
            similar = field;
        }
    }
    caseDiffers = similar;
    return similar;
}

QStringList ORVAFieldList::fieldNames() const
{
    QStringList names;
    for (const ORVAField* field : *this) {
        names += field->objectName();
    }
    return names;
}

void ORVAFieldList::takeInterfaceFields(ORVAFieldList& target)
{
    target.clear();
    // QList's clear() does not know the index, whose old entries would still be found. The target
    // must be another list than this one, as it is emptied before the fields are moved.
    if (target._index) {
        target._index->clear();
    }
    QList<ORVAField*> others;
    for (ORVAField* field : qAsConst(*this)) {
        if (!field->isInterfaceField()) {
            others.append(field);
            continue;
        }
        if (_index) {
            _index->remove(field->objectName());
            _index->remove(capitalsKey(field->objectName().toLower()));
        }
        target.append(field);
    }
    // The fields that stay are in the index already, so the bare list is exchanged and keeps their
    // order.
    QList<ORVAField*>::swap(others);
}

void ORVAFieldList::setOwner(ORVAFieldOwner* owner)
{
    for (ORVAField* field : qAsConst(*this)) {
        field->setOwner(owner);
    }
}

void ORVAFieldList::removeValidators()
{
    forAll(*this, &ORVAField::removeValidator);
}

void ORVAFieldList::disconnectAll()
{
    forAll(*this, &ORVAField::disconnectAll);
}

void ORVAFieldList::disconnectAllUndoable()
{
    forAll(*this, &ORVAField::disconnectAllUndoable);
}

void ORVAFieldList::disconnectAllInputsUndoable()
{
    forAll(*this, &ORVAField::disconnectUndoable);
}

void ORVAFieldList::disconnectAllOutputsUndoable()
{
    forAll(*this, &ORVAField::disconnectOutputsUndoable);
}

void ORVAFieldList::print(const QString& title)
{
    (orvaInfo() << "-- ").escaped(title) << " --";
    const QList<ORVAField*> copy = *this;
    for (ORVAField* field : copy) {
        orvaInfo().escaped(field->infoString());
    }
}

void ORVAFieldList::setGlobalFieldList(ORVAFieldList* list)
{
    globalFields = list;
}

ORVAField* ORVAFieldList::findGlobalField(const QString& name)
{
    // The search starts at index 1, so the first field of the global list is not found by name. A
    // null list ends the loop at once.
    for (int i = 1; globalFields && i < globalFields->size(); ++i) {
        if (isSameName(globalFields->at(i)->objectName(), name)) {
            return globalFields->at(i);
        }
    }
    return nullptr;
}
