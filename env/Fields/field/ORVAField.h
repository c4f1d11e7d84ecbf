#pragma once

#include "ORVAFieldsExport.h"
#include "ORVASmallQObject.h"

#include <QList>
#include <QString>

#include <memory>
#include <vector>

class ORVAField;
class ORVAFieldOwner;
class ORVAFieldValidator;
class SoField;

/// Told of a field's change with the pointer it was registered with.
typedef void ORVAFieldNotifyCB(void* user, ORVAField* field);

/// A named, typed value of a module that others observe and connect.
///
/// The name is the QObject name. A field may wrap a field of a kernel module or of a scene-graph node, which it then
/// reads before and writes after every change. Its module creates it through ORVAFieldFactory and owns it as a QObject
/// child. Observers may change, disconnect or delete the field from inside their notification. GUI thread only.
class ORVAFIELDS_EXPORT ORVAField : public ORVASmallQObject
{
    Q_OBJECT
    Q_PROPERTY(QString type READ getType)

public:
    explicit ORVAField(QObject* parent);
    ~ORVAField() override;

public slots:
    QString getClassName() const;
    /// The class name without "ORVA" and "Field": "Vector3f".
    QString shortClassName() const;
    QString nameAndType() const;
    QString getType() const;
    QString getName() const;

    /// The value as text, read from the wrapped field when there is one.
    virtual QString stringValue();
    virtual void setStringValue(const QString& value);
    /// Notifies as if the value had changed.
    virtual void touch();

    ORVAFieldOwner* owner() const;

    /// The source this field takes its value from, or null.
    ORVAField* connectedField() const;
    bool isConnected() const;
    int outputCount() const;
    /// Null for an index outside the outputs.
    ORVAField* outputField(int index) const;
    /// Replaces an older connection. False, with a message, when the two don't fit.
    bool connectFrom(ORVAField* field);
    /// Removes the incoming connection.
    void disconnect();
    void disconnectOutputs();
    void disconnectAll();
    /// These go through the owner, which records them for undo.
    bool connectFromUndoable(ORVAField* field);
    void disconnectUndoable();
    void disconnectOutputsUndoable();
    void disconnectAllUndoable();
    virtual bool isConnectionPossible(ORVAField* field);
    bool isConnectionInSameNetworkPossible(ORVAField* field);

    virtual QString toolTipInfo();
    /// When a scene-graph field's observers hear of a change: 0 at once, larger numbers later.
    void setPriority(int aPriority);
    int priority() const;
    /// A proxy connects in both directions and always by copying.
    void setProxy(bool flag);
    bool isProxy() const;
    void setComment(const QString& comment);
    QString comment() const;
    /// "module.field"
    QString fullName() const;
    bool isHidden() const;
    void setHidden(bool flag);
    bool isIgnored() const;
    void setIgnored(bool flag);
    bool isInterfaceField() const;
    bool isParameterField() const;
    bool isInput() const;
    bool isOutput() const;
    bool isInOut() const;
    QString infoString();
    bool isPersistent() const;
    void setOutput();
    /// It then takes no connection, though others may connect from it.
    void setOnlySource();
    void setInOut();
    void setInterfaceField(bool flag);
    void setParameterField(bool flag);
    /// Marks the next change as the user's own; lasts for one notification.
    void setChangedFromGUI(bool flag = true);
    bool isChangedFromGUI() const;
    /// The kernel output at the start of the connection chain; null when the chain starts with anything else or is a
    /// ring.
    ORVAField* getInputField();

    void addObserver(void* listener, ORVAFieldNotifyCB* functionToCall);
    /// Removes the oldest entry of this listener.
    void removeObserver(void* listener);
    void enableNotify(bool flag);
    void setOwner(ORVAFieldOwner* owner);
    void* getInputKXField();

    virtual void removeValidator();
    /// The field owns its validator.
    virtual void setValidator(ORVAFieldValidator* val);
    virtual ORVAFieldValidator* validator();
    bool isValueUndoable() const;
    void setValueUndoable(bool flag);
    virtual QString constStringValue();
    /// Copies the source's value into this field.
    void connectedFieldChanged();
    bool isInventorField() const;
    bool isKXField() const;

signals:
    void minMaxValueChanged(ORVAField* field);
    /// Emitted by both ends of a connection that was made or removed; carries the target.
    void stateChanged(ORVAField* field);

public:
    void setInput();
    void setPersistent(bool flag);
    /// A password or the like: its value is neither shown nor recorded for undo, and only stored with the module when
    /// setPersistent asked for it.
    void setSecret(bool flag);
    bool isSecret() const;

    /// Binds the field to a scene-graph field; done once, right after creation.
    void setInventorField(SoField* field);
    SoField* inventorField() const;
    /// Binds the field to a kernel field; done once, right after creation.
    void setKXField(void* field);
    void* KXField() const;

    /// False for values that a saved network doesn't hold.
    virtual bool needsToBeStored();
    /// The scene graph moves the value as well: with its clock, or because somebody looks around in a viewer.
    void setMovedByScene();
    /// For a field that shows another: what somebody writes into either is written into both. Not so behind a
    /// connection: somebody may have changed its source, which shows nowhere else.
    void shareGivenText(const ORVAField& shown) { _givenText = shown.isConnected() ? nullptr : shown._givenText; }
    /// From now on, what the scene graph has made of the value counts as written.
    void acceptMoves();
    /// What somebody wrote into a field whose value also comes from elsewhere: from the scene graph, or from its
    /// source, beside which nothing counts. Null for all other fields.
    const QString* givenText() const;
    /// Text below the name in the tool tip; null for none.
    virtual QString additionalToolTipInfo();

    virtual void delegateConnected();
    virtual void delegateDisconnected();
    virtual void delegateDisconnecting();
    virtual void setFromField(ORVAField* field);
    /// Takes over limits, items and the like from the inner field that this interface field stands for.
    virtual void updateStateFromField(ORVAField* field);

    void emitMinMaxValueChanged();
    /// Null until the first output.
    QList<ORVAField*>* outputFields();

    /// Called by the sensor of the wrapped field.
    void inventorFieldChanged();
    void KXFieldChanged();
    static void inventorFieldChangedCB(void* user, void* data);
    static void KXFieldChangedCB(void* user, void* data);
    static void connectedFieldChangedCB(void* user, ORVAField* field);

    /// Copies a change that source has just reported. guard names the connection or synchronizer that copies, and is
    /// null where the change cannot come round to it again.
    void copyChange(ORVAField* source, const void* guard);

protected:
    enum Flag : quint32 {
        NotifyEnabled = 1u << 0,
        Proxy = 1u << 1,
        Input = 1u << 2,
        Output = 1u << 3,
        Hidden = 1u << 4,
        Copying = 1u << 5,
        WriteThrough = 1u << 6,
        WrapsInventor = 1u << 7,
        WrapsKX = 1u << 8,
        Interface = 1u << 9,
        Parameter = 1u << 10,
        ValueUndoable = 1u << 11,
        SettingUndoable = 1u << 12,
        Persistent = 1u << 13,
        EngineOutput = 1u << 14,
        Connecting = 1u << 15,
        Disconnecting = 1u << 16,
        ConnectedByCopy = 1u << 17,
        ChangedFromGUI = 1u << 18,
        Utf8Text = 1u << 19,
        Notifying = 1u << 20,
        ObserversRemoved = 1u << 21,
        TakesNumbers = 1u << 22,
        Secret = 1u << 23,
        PersistentOnRequest = 1u << 24,
        OnlySource = 1u << 25,
        SetQuietly = 1u << 26, ///< The next touch still has to bring the value to the wrapped field.
    };
    bool has(Flag flag) const { return _flags & flag; }
    void mark(Flag flag, bool on) { _flags = on ? _flags | flag : _flags & ~quint32(flag); }

    /// Tells on the stack whether a field outlived the calls made meanwhile. Costs two pointer writes.
    class Watch
    {
    public:
        explicit Watch(ORVAField* field) : _field(field), _outer(field->_watch) { field->_watch = this; }
        ~Watch();
        Watch(const Watch&) = delete;
        Watch& operator=(const Watch&) = delete;
        bool alive() const { return _field; }

    private:
        friend class ORVAField;
        ORVAField* _field;
        Watch* _outer;
    };

    /// The stored value as text, without asking the wrapped field.
    virtual QString internalStringValue();
    /// Writes the value to the wrapped field and runs the observers, at once or when that field reports the change.
    /// An observer may have deleted the field when this returns.
    virtual void notify();
    /// Runs the observers and tells the field monitor of a change by the user.
    void emitValueChanged();
    /// Brings the value in from the wrapped field.
    void updateValue();
    /// For writing back a value that isn't new: the wrapped field may have changed since it was read, and must not go
    /// back. A value that was set while notification was off stays.
    void updateBeforeWriting();

    virtual void getValueFromInventor();
    virtual void updateInventorField();
    virtual void getValueFromKX();
    virtual void updateKXField();
    /// Takes the value of a wrapped number or vector without its text. Classes that do mark TakesNumbers.
    virtual void takeNumbers(const double* numbers, int count);
    /// Equal for two fields when copying one into the other would change nothing; null for events and images.
    virtual QString valueKey();

    /// The sensor on the wrapped field; null before the first observer and for a field of another kind.
    void* inventorSensor() const;
    void* KXSensor() const;
    void createInventorSensor();
    void createKXSensor();
    void deleteInventorSensor();
    void deleteKXSensor();

    bool isConnectionPossible(ORVAField* field, bool messages);
    void addOutput(ORVAField* field);
    void removeOutput(ORVAField* field);
    /// Ends all connections of a field that is being destroyed, also while it connects or disconnects.
    void releaseFromAll();
    /// The field at the start of the connection chain, this one when unconnected; null for a ring.
    ORVAField* chainStart();

private:
    struct Observer
    {
        ORVAFieldNotifyCB* callback;
        void* user;
    };

    /// A change on its way along connections and synchronizers.
    ///
    /// Re-entry flags end a ring only while its copies call each other. A scene-graph sensor fires later, when they are
    /// down again, so the change itself remembers where it has been.
    struct Change
    {
        /// It has come through such a sensor.
        bool isLate = false;
        std::vector<const void*> passedGuards;
        /// The valueKey that it left in the scene graph.
        QString value;
    };

    /// The first field of the connection chain, from this one on, that is wanted, or else its start; null for a ring.
    template <class Predicate> ORVAField* findUpstream(Predicate isWanted);
    bool isEcho(const Change& change, ORVAField* source, const void* guard);
    /// The copied change that a late sensor reports, or a new one when the scene graph has changed the value itself.
    Change lateChange();
    void wrappedFieldChanged();
    void pullText(int (*read)(void* field, char* buffer, int size));
    QByteArray encodedValue();
    bool makeConnection(ORVAField* source);
    void attachSensor();
    void detachSensor();

    quint32 _flags;
    QString _comment;
    std::shared_ptr<QString> _givenText;
    ORVAFieldOwner* _owner = nullptr;
    ORVAField* _connectedField = nullptr;
    std::unique_ptr<QList<ORVAField*>> _outputs;
    std::vector<Observer> _observers;
    void* _wrappedField = nullptr;
    void* _sensor = nullptr;
    int (*_readInventorNumbers)(void* field, double* numbers) = nullptr;
    std::unique_ptr<ORVAFieldValidator> _validator;
    Watch* _watch = nullptr;
    /// While the field copies a change or reports a late one.
    const Change* _runningChange = nullptr;
    /// The last change that was copied into the scene graph and may come round again.
    std::unique_ptr<Change> _writtenChange;
    int _observerCount = 0;
    /// Buffer size for the wrapped field's text, from the last read.
    int _textSize = 256;
    qint16 _priority = 100;
};

/// For a write that the user asked for, which marks the document as changed: asUser(field)->setValue(2).
template <class FieldPointer> FieldPointer asUser(FieldPointer field)
{
    field->setChangedFromGUI(true);
    return field;
}
