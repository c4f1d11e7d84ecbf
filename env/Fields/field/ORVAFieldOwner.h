#pragma once

#include "ORVAFieldsExport.h"

#include <QObject>

class ORVAField;
class ORVANetwork;

/// What a field knows of the module that owns it. Modules derive from it.
class ORVAFIELDS_EXPORT ORVAFieldOwner : public QObject
{
    Q_OBJECT

public:
    explicit ORVAFieldOwner(QObject* parent);
    ~ORVAFieldOwner() override;

public slots:
    virtual bool isSelected() const = 0;
    virtual bool isPersistent() = 0;
    virtual ORVANetwork* owner() = 0;
    virtual QString fullName() = 0;

public:
    /// Connect, disconnect and set by ORVAField's own calls, and record the change for undo.
    virtual bool connectUndoable(ORVAField* field, ORVAField* source) = 0;
    virtual void disconnectUndoable(ORVAField* field, ORVAField* source) = 0;

    virtual void fieldDisconnected(ORVAField* field);
    virtual void fieldDisconnecting(ORVAField* field);
    virtual void fieldConnected(ORVAField* field);

    virtual void fieldSetStringValueUndoable(ORVAField* field, const QString& value) = 0;
};
