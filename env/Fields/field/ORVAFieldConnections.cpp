// How fields are connected, and how a change runs along the connections.

#include "ORVAField.h"

#include "ORVAFieldOwner.h"
#include "ORVAImageField.h"

#include "kxCAPI.h"
#include "ORVAMessage.h"
#include "sceneBridge.h"

#include <algorithm>
#include <utility>

// Connections of ORVAField. Owners, hooks and signals run in the middle of connecting and disconnecting and may delete
// either end: every step after them asks the watches.

ORVAField* ORVAField::connectedField() const
{
    return _connectedField;
}

bool ORVAField::isConnected() const
{
    return _connectedField;
}

int ORVAField::outputCount() const
{
    return _outputs ? _outputs->size() : 0;
}

ORVAField* ORVAField::outputField(int index) const
{
    return _outputs ? _outputs->value(index) : nullptr;
}

QList<ORVAField*>* ORVAField::outputFields()
{
    return _outputs.get();
}

// Records only the source's side of a connection; connectFrom() sets the other side,
// _connectedField. Nothing looks for duplicates, so each call needs one removeOutput(), which
// takes out a single entry.
void ORVAField::addOutput(ORVAField* field)
{
    if (!_outputs) {
        _outputs = std::make_unique<QList<ORVAField*>>();
    }
    _outputs->append(field);
}

void ORVAField::removeOutput(ORVAField* field)
{
    if (_outputs) {
        _outputs->removeOne(field);
    } else {
        orvaWarning(metaObject()->className()).escaped(fullName()) << " trying to remove output field from empty list";
    }
}

// ---- what can be connected ----

bool ORVAField::isConnectionPossible(ORVAField* field)
{
    return isConnectionPossible(field, false);
}

bool ORVAField::isConnectionPossible(ORVAField* field, bool messages)
{
    const auto refuse = [&](const char* before, const char* after) {
        if (messages) {
            const QString names =
                field && field != this ? fullName() + QLatin1String(" from ") + field->fullName() : fullName();
            (orvaError(metaObject()->className()) << before).escaped(names) << after;
        }
        return false;
    };
    if (!field) {
        return refuse("", " : connectFrom called with NULL pointer");
    }
    if (field == this) {
        return refuse("", " : can't connect field to itself");
    }
    if (has(EngineOutput)) {
        return refuse("can't connect ", " (mismatching input/output)");
    }
    if (has(OnlySource)) {
        return refuse("can't connect ", " (it takes no connections)");
    }
    // Two in-out fields may differ in class, because this branch returns before the classes are
    // compared. An in-out string field can thus take an in-out integer field, while the same pair
    // is refused below when either of them is not in-out.
    if (isInOut() && field->isInOut()) {
        if (field->has(EngineOutput) && !has(WrapsInventor)) {
            return refuse("can't connect non inventor fields to engine outputs: ", "");
        }
        return true;
    }
    if (metaObject() != field->metaObject()) {
        return refuse("can't connect ", " (mismatching types)");
    }
    const bool receives = has(Input) || has(Proxy);
    const bool gives = field->has(Output) || field->has(Proxy);
    return (receives && gives) || refuse("can't connect ", " (mismatching input/output)");
}

bool ORVAField::isConnectionInSameNetworkPossible(ORVAField* field)
{
    return field && _owner && field->_owner && _owner->owner() == field->_owner->owner() && isConnectionPossible(field);
}

// ---- connecting ----

bool ORVAField::makeConnection(ORVAField* source)
{
    // The first three branches leave the carrying of changes to the kernel or the scene graph,
    // which connect the wrapped fields themselves. Every other pairing ends in the last branch,
    // where this field observes its source and copies its changes. False comes only from the scene
    // graph's refusal, and connectFrom() then takes back its entries.
    const bool isImage = metaObject() == &ORVAImageField::staticMetaObject;
    if (has(WrapsKX) && !has(Proxy) && source->has(WrapsKX)) {
        KXFieldConnectFrom(_wrappedField, source->_wrappedField);
    } else if (isImage && has(WrapsInventor) && !has(Proxy) && source->has(WrapsKX)) {
        InvKXImageFieldConnectFromKX(_wrappedField, source->_wrappedField);
    } else if (!isImage && has(WrapsInventor) && source->has(WrapsInventor)) {
        const bool fromEngine = source->has(EngineOutput);
        if (!(fromEngine ? InvFieldConnectFromEngineOutput
                         : InvFieldConnectFrom)(_wrappedField, source->_wrappedField)) {
            (orvaWarning(metaObject()->className()).escaped(fullName())
             << (fromEngine ? " connection not possible: " : " inventor connection not possible: "))
                .escaped(source->fullName());
            return false;
        }
    } else {
        source->addObserver(this, connectedFieldChangedCB);
        // disconnect() reads this mark to know that an observer must be removed, and the upstream
        // walks read it to see where changes are carried by copying.
        mark(ConnectedByCopy, true);
    }
    return true;
}

bool ORVAField::connectFrom(ORVAField* field)
{
    if (has(Connecting) || has(Disconnecting)) {
        orvaError(metaObject()->className()) << "can't connect a field while disconnecting/connecting the same field";
        return false;
    }
    // Tested before the old connection is touched, so a refused source leaves that connection
    // standing.
    if (!isConnectionPossible(field, true)) {
        return false;
    }
    const Watch watch(this);
    const Watch sourceWatch(field);
    if (_connectedField) {
        disconnect();
    }
    if (!watch.alive() || !sourceWatch.alive()) {
        return false;
    }

    // Until this mark goes, connectFrom() and disconnect() refuse to work on this field. Both ends
    // are entered before makeConnection(), so hooks and a dying source find a complete connection.
    mark(Connecting, true);
    _connectedField = field;
    field->addOutput(this);
    const bool made = makeConnection(field);
    // A source that dies takes the connection with it.
    const auto isStillConnected = [&] { return watch.alive() && _connectedField == field; };
    // The entries are taken back by hand: disconnect() would refuse under Connecting, and it would
    // report the end of a connection that the owner was never told of.
    if (!made && isStillConnected()) {
        field->removeOutput(this);
        _connectedField = nullptr;
        mark(Connecting, false);
        return false;
    }
    if (isStillConnected() && _owner) {
        _owner->fieldConnected(this);
    }
    if (isStillConnected()) {
        delegateConnected();
    }
    if (isStillConnected()) {
        emit stateChanged(this);
    }
    if (isStillConnected()) {
        emit field->stateChanged(this);
    }
    // Of the functions here only releaseFromAll() can end a connection while Connecting is set,
    // and it clears the mark itself. The mark is not touched on this path, since this field may be
    // gone.
    if (!isStillConnected()) {
        return false;
    }
    if (_givenText) {
        // Who connected it chose what stays when the connection ends.
        *_givenText = field->fullName();
    }
    mark(Connecting, false);
    return true;
}

void ORVAField::disconnect()
{
    if (has(Connecting) || has(Disconnecting)) {
        orvaError(metaObject()->className())
            << "can't disconnect a field while disconnecting/connecting the same field";
        return;
    }
    ORVAField* const source = _connectedField;
    if (!source) {
        return;
    }
    const Watch watch(this);
    const Watch sourceWatch(source);
    // Read before the owner's hook, which may delete the source; the choice of the library call
    // below still depends on both answers.
    const bool sourceIsInventor = source->has(WrapsInventor);
    const bool sourceIsKX = source->has(WrapsKX);

    mark(Disconnecting, true);
    // The source forgets this field before any hook runs. _connectedField stays set a little
    // longer, so that fieldDisconnecting() and delegateDisconnecting() can still see the source if
    // it lives.
    source->removeOutput(this);
    if (has(ConnectedByCopy)) {
        source->removeObserver(this);
        mark(ConnectedByCopy, false);
    }
    if (_owner) {
        _owner->fieldDisconnecting(this);
    }
    if (!watch.alive()) {
        return;
    }
    if (has(WrapsInventor) && sourceIsInventor) {
        InvFieldDisconnect(_wrappedField);
    } else if (has(WrapsKX) && sourceIsKX) {
        KXFieldDisconnect(_wrappedField);
    } else if (has(WrapsInventor) && sourceIsKX && !has(Proxy) && metaObject() == &ORVAImageField::staticMetaObject) {
        InvKXImageFieldDisconnectFromKX(_wrappedField);
    }
    if (watch.alive() && !sourceWatch.alive()) {
        _connectedField = nullptr;
    }
    if (watch.alive()) {
        delegateDisconnecting();
    }
    if (!watch.alive()) {
        return;
    }
    _connectedField = nullptr;
    delegateDisconnected();
    if (watch.alive() && _owner) {
        _owner->fieldDisconnected(this);
    }
    if (watch.alive()) {
        emit stateChanged(this);
    }
    if (watch.alive() && sourceWatch.alive()) {
        emit source->stateChanged(this);
    }
    // The mark goes last, so a hook or slot that tries to reconnect this field in between is
    // refused.
    if (watch.alive()) {
        mark(Disconnecting, false);
    }
}

void ORVAField::disconnectOutputs()
{
    const Watch watch(this);
    // Counts the outputs that stay because they are themselves connecting or disconnecting, and is
    // also the index of the next one to try. With outputs A, B, C where B refuses, A goes and
    // leaves B, C; B stays and the count becomes 1; C at index 1 goes, and the loop ends with one
    // entry left.
    int refused = 0;
    while (watch.alive() && refused < outputCount()) {
        ORVAField* const output = _outputs->at(refused);
        output->disconnect();
        if (watch.alive() && _outputs->value(refused) == output) {
            ++refused;
        }
    }
}

void ORVAField::disconnectAll()
{
    const Watch watch(this);
    disconnect();
    if (watch.alive()) {
        disconnectOutputs();
    }
}

void ORVAField::releaseFromAll()
{
    // A field that dies while it connects or disconnects must not be refused.
    const auto release = [](ORVAField* field) {
        field->mark(Connecting, false);
        field->mark(Disconnecting, false);
        field->disconnect();
    };
    release(this);
    // disconnect() takes the output off this list before it runs any hook, so first() is another
    // entry in the next round and the loop comes to an end.
    while (outputCount() > 0) {
        release(_outputs->first());
    }
}

// ---- the same through the owner, who records it for undo ----

bool ORVAField::connectFromUndoable(ORVAField* field)
{
    if (!_owner) {
        disconnect();
        return connectFrom(field);
    }
    if (_connectedField) {
        _owner->disconnectUndoable(this, _connectedField);
    }
    return _owner->connectUndoable(this, field);
}

void ORVAField::disconnectUndoable()
{
    if (!_owner) {
        disconnect();
    } else if (_connectedField) {
        _owner->disconnectUndoable(this, _connectedField);
    }
}

void ORVAField::disconnectOutputsUndoable()
{
    const Watch watch(this);
    // Counts as in disconnectOutputs(). Each output goes through its own owner, which need not be
    // the owner of this field.
    int refused = 0;
    while (watch.alive() && refused < outputCount()) {
        ORVAField* const output = _outputs->at(refused);
        output->disconnectUndoable();
        if (watch.alive() && _outputs->value(refused) == output) {
            ++refused;
        }
    }
}

void ORVAField::disconnectAllUndoable()
{
    const Watch watch(this);
    disconnectUndoable();
    if (watch.alive()) {
        disconnectOutputsUndoable();
    }
}

// ---- values along connections ----

template <class Predicate> ORVAField* ORVAField::findUpstream(Predicate isWanted)
{
    // A second walker at half the pace is met only in a ring.
    ORVAField* field = this;
    // In a ring A, B, C both start at A. After five steps field has passed B, C, A, B and meets
    // behind on C, so the result is null. By then field has gone all the way round, and no wanted
    // field was overlooked.
    ORVAField* behind = this;
    for (bool stepBehind = false; field->_connectedField && !isWanted(field); stepBehind = !stepBehind) {
        field = field->_connectedField;
        if (stepBehind) {
            behind = behind->_connectedField;
        }
        if (field == behind) {
            return nullptr;
        }
    }
    // Either the wanted field or, if none was met, the unconnected start of the chain. Callers
    // that need the predicate to hold must test the result again.
    return field;
}

void ORVAField::connectedFieldChangedCB(void* user, ORVAField*)
{
    static_cast<ORVAField*>(user)->connectedFieldChanged();
}

void ORVAField::connectedFieldChanged()
{
    // A change that comes back while this field is still copying stops here. One that comes back
    // after the copy has ended is left to isEcho().
    if (has(Copying) || !_connectedField) {
        return;
    }
    const Watch watch(this);
    // A field that copies without a guard has just found that no ring lies before it.
    const bool isInRing = !findUpstream([](const ORVAField* field) {
        // This keeps the walk short in a chain: if the copy of A runs the copy of B behind it, B
        // stops at A after one step. Without such a field a null result means a ring, and this
        // field becomes the guard that marks its own place in it.
        return field->has(Copying) && field->_runningChange && field->_runningChange->passedGuards.empty();
    });
    mark(Copying, true);
    copyChange(_connectedField, isInRing ? this : nullptr);
    if (watch.alive()) {
        mark(Copying, false);
    }
}

void ORVAField::copyChange(ORVAField* source, const void* guard)
{
    // Connections inside the kernel and the scene graph carry a change on without this function.
    const ORVAField* const sender = source->findUpstream(
        [](const ORVAField* field) { return field->_runningChange || field->has(ConnectedByCopy); });
    // A change already running upstream is continued with the guards it has passed; otherwise a
    // new one begins. A field connected by copy ends the search, because a change from further up
    // would have to run through that field's own copyChange().
    Change change = sender && sender->_runningChange ? *sender->_runningChange : Change();
    if (guard) {
        if (isEcho(change, source, guard)) {
            return;
        }
        change.passedGuards.push_back(guard);
    }

    const Watch watch(this);
    // Copies that setFromField() sets off find the guards through this pointer. It points to a
    // local variable, so the outer value must be put back before the function ends, unless the
    // field itself is gone.
    const Change* const outer = std::exchange(_runningChange, &change);
    setFromField(source);
    if (!watch.alive()) {
        return;
    }
    _runningChange = outer;
    if (has(WrapsInventor) && has(NotifyEnabled) && !change.passedGuards.empty()) {
        // The scene graph may report this write when _runningChange is no longer set; lateChange()
        // then finds the guards here. The key is taken after the write, so it describes the value
        // as stored.
        change.value = valueKey();
        _writtenChange = std::make_unique<Change>(std::move(change));
    }
}

bool ORVAField::isEcho(const Change& change, ORVAField* source, const void* guard)
{
    if (!change.isLate) {
        return false;
    }
    // copyChange() adds the guard after this test, so the first pass counts 0 and the second 1.
    // The second is still copied if the values differ; the third counts 2 and ends whatever the
    // value. A null key leaves nothing to compare, so there the second pass already ends.
    const auto passes = std::count(change.passedGuards.begin(), change.passedGuards.end(), guard);
    const QString value = valueKey();
    if (value.isNull()) {
        return passes > 0;
    }
    // A value may come back once, as the scene graph has stored it. Rotations and values of different types would go on
    // for ever without becoming the same.
    return passes > 1 || value == source->valueKey();
}

ORVAField::Change ORVAField::lateChange()
{
    Change change;
    ORVAField* const written =
        findUpstream([](const ORVAField* field) { return field->_writtenChange || field->has(ConnectedByCopy); });
    if (written && written->_writtenChange) {
        // A different key means that the value was changed again after the recorded write. The old
        // guards don't belong to that change, so it starts without any.
        const bool isUnchanged = written->valueKey() == written->_writtenChange->value;
        if (isUnchanged) {
            change = *written->_writtenChange;
        }
        // A value's change is kept for the sensors of the fields behind; an event can't be told from the next one.
        if (!isUnchanged || change.value.isNull()) {
            written->_writtenChange.reset();
        }
    }
    change.isLate = true;
    return change;
}

void ORVAField::setFromField(ORVAField* field)
{
    // Text serves as the common form, since in-out fields of different classes can be connected.
    setStringValue(field->stringValue());
}

void ORVAField::updateStateFromField(ORVAField*) {}

void ORVAField::delegateConnected()
{
    // Two fields of the same library are left to that library's connection. Others get their first
    // value here, as the observer is only called for later changes.
    const bool isCarriedOutside =
        (has(WrapsInventor) && _connectedField->has(WrapsInventor)) || (has(WrapsKX) && _connectedField->has(WrapsKX));
    if (!isCarriedOutside) {
        setFromField(_connectedField);
    }
}

void ORVAField::delegateDisconnected() {}

void ORVAField::delegateDisconnecting() {}

ORVAField* ORVAField::chainStart()
{
    // Nothing is wanted, so the walk goes on to the field without a connection: this field itself
    // if it has none, or null in a ring.
    return findUpstream([](const ORVAField*) { return false; });
}

ORVAField* ORVAField::getInputField()
{
    ORVAField* const start = chainStart();
    return start && start->has(WrapsKX) && start->has(Output) ? start : nullptr;
}

void* ORVAField::getInputKXField()
{
    ORVAField* const input = getInputField();
    return input ? input->KXField() : nullptr;
}
