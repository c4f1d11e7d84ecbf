#include "ORVAUndoManager.h"

#include "ORVACommand.h"
#include "ORVAMessage.h"

#include <limits>
#include <QScopedValueRollback>

ORVACommand::~ORVACommand() = default;

ORVAUndoManager::ORVAUndoManager(QObject* parent, int maxUndoStack) : QObject(parent), _maxUndoStack(maxUndoStack) {}

ORVAUndoManager::~ORVAUndoManager() = default;

void ORVAUndoManager::addCommand(ORVACommand* command)
{
    std::unique_ptr<ORVACommand> owned(command);
    if (!owned || !_enabled) {
        return;
    }
    markChanged();

    const bool isInGroup = _groupDepth > 0;
    const bool startsStep = !isInGroup || !_groupIsCounted;
    _groupIsCounted = isInGroup;
    if (_mode == Recording) {
        // What was undone before cannot come back after a new step.
        _redoStack.clear();
        if (startsStep) {
            countStep();
        }
    }
    if (_maxUndoStack == 0) {
        // Earlier steps, from before the limit was set, cannot be undone past this one.
        if (_mode == Recording) {
            _undoStack.clear();
            _undoGroupCount = 0;
        }
        return;
    }

    owned->setGroupId(isInGroup ? _groupCounter : -1);
    if (_mode == Undoing) {
        _redoStack.push_back(std::move(owned));
    } else {
        _undoStack.push_back(std::move(owned));
        if (startsStep) {
            increaseUndoSize();
        }
    }
    if (!isInGroup) {
        emit undoRedoChanged();
    }
}

void ORVAUndoManager::openGroup()
{
    if (_groupDepth++ == 0) {
        _groupIsCounted = false;
        _groupCounter = _groupCounter == std::numeric_limits<int>::max() ? 0 : _groupCounter + 1;
    }
}

void ORVAUndoManager::closeGroup()
{
    if (_groupDepth == 0) {
        orvaError("ORVAUndoManager") << "closeGroup() called too often!";
        return;
    }
    if (--_groupDepth == 0 && _enabled) {
        emit undoRedoChanged();
    }
}

void ORVAUndoManager::setHasChanged()
{
    _cleanStateIsReachable = false;
    markChanged();
}

void ORVAUndoManager::markChanged()
{
    _autoSaveValid = false;
    if (!_changed) {
        _changed = true;
        emit flagHasChanged(true);
    }
}

void ORVAUndoManager::clearChanged()
{
    if (_changed) {
        _changeCount = 0;
        _cleanStateIsReachable = true;
        _changed = false;
        emit flagHasChanged(false);
    }
}

void ORVAUndoManager::undo()
{
    {
        const QScopedValueRollback<Mode> mode(_mode, Undoing);
        if (!_undoStack.empty()) {
            --_undoGroupCount;
            executeGroup(_undoStack);
            arriveAt(_changeCount - 1);
        }
    }
    emit undoRedoChanged();
}

void ORVAUndoManager::redo()
{
    {
        const QScopedValueRollback<Mode> mode(_mode, Redoing);
        if (!_redoStack.empty()) {
            executeGroup(_redoStack);
            arriveAt(_changeCount + 1);
        }
    }
    emit undoRedoChanged();
}

void ORVAUndoManager::clear()
{
    _undoStack.clear();
    _redoStack.clear();
    _undoGroupCount = 0;
    if (_enabled) {
        emit undoRedoChanged();
    }
}

/// Executes the newest step. Its commands record their inverses as one group on the other stack.
void ORVAUndoManager::executeGroup(Stack& stack)
{
    markChanged();
    const int group = stack.back()->groupId();
    openGroup();
    do {
        // Off the stack first: a command that clears the manager must not delete itself.
        const std::unique_ptr<ORVACommand> command = std::move(stack.back());
        stack.pop_back();
        command->execute();
    } while (group != -1 && !stack.empty() && stack.back()->groupId() == group);
    closeGroup();
}

void ORVAUndoManager::countStep()
{
    // After undoing beyond the saved state a new step leads away from it for good.
    if (_changeCount < 0) {
        _cleanStateIsReachable = false;
    }
    ++_changeCount;
}

void ORVAUndoManager::arriveAt(int changeCount)
{
    _changeCount = changeCount;
    if (_changeCount == 0 && _cleanStateIsReachable && _changed) {
        _changed = false;
        emit flagHasChanged(false);
    }
}

/// Counts a step on the undo stack and drops the oldest ones beyond the limit.
void ORVAUndoManager::increaseUndoSize()
{
    ++_undoGroupCount;
    if (_maxUndoStack < 0) {
        return;
    }
    while (!_undoStack.empty() && _undoGroupCount > _maxUndoStack) {
        const int group = _undoStack.front()->groupId();
        do {
            _undoStack.pop_front();
        } while (group != -1 && !_undoStack.empty() && _undoStack.front()->groupId() == group);
        --_undoGroupCount;
    }
}

#include "moc_ORVAUndoManager.cpp"
