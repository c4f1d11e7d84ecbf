#pragma once

#include "ORVAFieldsExport.h"

#include <QHash>
#include <QList>
#include <QStringList>

#include <memory>

class ORVAField;
class ORVAFieldOwner;

/// The fields of a module in order, found by name; without an exact match case does not matter. Doesn't own them.
///
/// Only append, prepend and takeInterfaceFields keep the name index in step; what QList offers doesn't.
class ORVAFIELDS_EXPORT ORVAFieldList : public QList<ORVAField*>
{
public:
    ORVAFieldList();
    virtual ~ORVAFieldList();
    ORVAFieldList(const ORVAFieldList&) = delete;
    ORVAFieldList& operator=(const ORVAFieldList&) = delete;

    /// Makes an index for findFieldByName; to be called while the list is empty.
    void setUseHash();

    void append(ORVAField* field);
    void prepend(ORVAField* field);
    /// caseDiffers tells that the name was written in another case than the field's own.
    ORVAField* findFieldByName(const QString& name, bool& caseDiffers) const;
    QStringList fieldNames() const;
    /// Moves the interface fields over, in their order; what target held before is dropped.
    void takeInterfaceFields(ORVAFieldList& target);

    void setOwner(ORVAFieldOwner* owner);
    void removeValidators();
    void disconnectAll();
    void disconnectAllUndoable();
    void disconnectAllInputsUndoable();
    void disconnectAllOutputsUndoable();
    void print(const QString& title);

    /// The application-wide fields; the caller keeps the list and sets null before it goes.
    static void setGlobalFieldList(ORVAFieldList* list);
    /// Never finds the first field of the global list, the instance name of its module.
    static ORVAField* findGlobalField(const QString& name);

private:
    void enterInIndex(ORVAField* field);

    std::unique_ptr<QHash<QString, ORVAField*>> _index;
};
