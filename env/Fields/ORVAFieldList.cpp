/*
 * Keeps fields in order as plain pointers, without deleting them, and finds them by name
 * regardless of case. Lookup scans the list, or uses a hash from lower-case name to field once
 * setUseHash() has created it. append(), prepend() and takeInterfaceFields() update both, so
 * changes should go through them and not through the base QList. A separate static pointer names
 * one list for global lookups.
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

/// Calls the operation on every field that is in the list now, whatever the operation does to the list.
void forAll(const QList<ORVAField*>& fields, void (ORVAField::*operation)())
{
    const QList<ORVAField*> copy = fields;
    for (ORVAField* field : copy)
        (field->*operation)();
}

}

ORVAFieldList::ORVAFieldList() = default;

ORVAFieldList::~ORVAFieldList() = default;

void ORVAFieldList::setUseHash()
{
    if (_index)
        return;
    _index = std::make_unique<QHash<QString, ORVAField*>>();
    _index->reserve(37);
}

void ORVAFieldList::enterInIndex(ORVAField* field)
{
    // A later field whose name differs at most in case replaces the earlier one in the hash,
    // whereas the scan finds the first in list order.
    if (_index)
        _index->insert(field->objectName().toLower(), field);
}

void ORVAFieldList::append(ORVAField* field)
{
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
    if (name.isEmpty())
        return nullptr;
    ORVAField* found = nullptr;
    if (_index) {
        found = _index->value(name.toLower());
    } else {
        for (ORVAField* field : *this) {
            if (isSameName(field->objectName(), name)) {
                found = field;
                break;
            }
        }
    }
    // True only for a match in another spelling: looking for "size" and finding "Size" sets it, an
    // exact match or no match does not.
    caseDiffers = found && found->objectName() != name;
    return found;
}

QStringList ORVAFieldList::fieldNames() const
{
    QStringList names;
    for (const ORVAField* field : *this)
        names += field->objectName();
    return names;
}

void ORVAFieldList::takeInterfaceFields(ORVAFieldList& target)
{
    // The target must be another list, as it is emptied before this one is read. Its former fields
    // are dropped, not deleted.
    target.clear();
    if (target._index)
        target._index->clear();
    QList<ORVAField*> others;
    for (ORVAField* field : qAsConst(*this)) {
        if (!field->isInterfaceField()) {
            others.append(field);
            continue;
        }
        if (_index)
            _index->remove(field->objectName().toLower());
        target.append(field);
    }
    // The base swap replaces only the list; the loop has already taken the moved names out of the
    // hash. Both lists keep the fields' relative order.
    QList<ORVAField*>::swap(others);
}

void ORVAFieldList::setOwner(ORVAFieldOwner* owner)
{
    for (ORVAField* field : qAsConst(*this))
        field->setOwner(owner);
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
    for (ORVAField* field : copy)
        orvaInfo().escaped(field->infoString());
}

void ORVAFieldList::setGlobalFieldList(ORVAFieldList* list)
{
    // The pointer is only borrowed, so it has to be reset to null before the list dies.
    globalFields = list;
}

ORVAField* ORVAFieldList::findGlobalField(const QString& name)
{
    for (int i = 1; globalFields && i < globalFields->size(); ++i)
        if (isSameName(globalFields->at(i)->objectName(), name))
            return globalFields->at(i);
    return nullptr;
}
