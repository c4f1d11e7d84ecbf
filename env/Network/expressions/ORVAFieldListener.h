#pragma once

#include "ORVAFieldObserver.h"
#include "ORVANetworkExport.h"
#include "ORVASmallQObject.h"
#include "ORVATree.h"

#include <QList>
#include <QPointer>

class ORVAField;
class ORVAModule;

/// Runs a script command when one of its fields changes.
///
/// An immediate listener ignores changes that its own command makes; a delayed one ("callLater") merges the changes of
/// one pass of the event loop into one call. The parent, a module or a panel control, owns it.
class ORVANETWORK_EXPORT ORVAFieldListener : public ORVASmallQObject
{
    Q_OBJECT

public:
    explicit ORVAFieldListener(QObject* parent);
    ~ORVAFieldListener() override;

    /// `tree` is a "FieldListener" node; `windowId` is that of the panel it belongs to, 0 for modules.
    void setup(ORVATree* tree, ORVAModule* module, int windowId);
    void setup(ORVAField* field, ORVAModule* module, int windowId, bool init, const QString& command);

    void addField(ORVAField* field);
    /// Stops listening for good.
    void removeFields();
    const QList<QPointer<ORVAField>>& fields() const { return _fields; }
    ORVATree* tree() const { return _tree; }
    /// Its command is running.
    bool isRunning() const { return _aliveInCommand != nullptr; }
    /// How often the command ran; merged and ignored changes do not count.
    int callCount() const { return _callCount; }

signals:
    void fieldChanged(ORVAField* field);

private slots:
    void internalFieldChanged(ORVAField* field);
    void fieldChangedLater();

private:
    void addFieldTree(ORVATree* tree, ORVAModule* module);
    void emitFieldChanged(ORVAField* field);

    ORVATreePtr _tree;
    QList<QPointer<ORVAField>> _fields;
    QPointer<ORVAField> _lastChangedField;
    /// Set while the command runs, which may delete the listener; cheaper than a guarded pointer.
    bool* _aliveInCommand = nullptr;
    int _callCount = 0;
    bool _delayed = false;
    bool _pending = false;
    ORVAFieldObserver _observer;
};
