#pragma once

#include "ORVABaseExport.h"

#include <deque>
#include <memory>
#include <QObject>
#include <QPointer>

class ORVACommand;

/// Records editing steps of one document and plays them back; knows whether the document differs from its saved form
/// and whether the auto-save copy is up to date. Owns the recorded commands. GUI thread.
class ORVABASE_EXPORT ORVAUndoManager : public QObject
{
    Q_OBJECT

public:
    /// Nothing is recorded while one exists. The manager may be null.
    class Pause
    {
    public:
        explicit Pause(ORVAUndoManager* manager) : _manager(manager && manager->isEnabled() ? manager : nullptr)
        {
            if (_manager) {
                _manager->setEnabled(false);
            }
        }
        ~Pause()
        {
            if (_manager) {
                _manager->setEnabled(true);
            }
        }
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

    private:
        QPointer<ORVAUndoManager> _manager;
    };

    /// All steps in its life are undone and redone as one. The manager may be null.
    class Group
    {
    public:
        explicit Group(ORVAUndoManager* manager) : _manager(manager)
        {
            if (_manager) {
                _manager->openGroup();
            }
        }
        ~Group()
        {
            if (_manager) {
                _manager->closeGroup();
            }
        }
        Group(const Group&) = delete;
        Group& operator=(const Group&) = delete;

    private:
        QPointer<ORVAUndoManager> _manager;
    };

    /// maxUndoStack: steps (groups count as one) that can be undone; -1 for no limit, 0 for none.
    ORVAUndoManager(QObject* parent, int maxUndoStack);
    ~ORVAUndoManager() override;

    /// Takes the command that undoes a step just done; it is deleted at once while recording is off.
    void addCommand(ORVACommand* command);

    /// Steps between the outermost pair are undone and redone as one.
    void openGroup();
    void closeGroup();

    bool canUndo() const { return !_undoStack.empty(); }
    bool canRedo() const { return !_redoStack.empty(); }
    bool isUndoing() const { return _mode == Undoing; }
    bool isRedoing() const { return _mode == Redoing; }

    /// Recording on or off; the recorded steps stay.
    void setEnabled(bool on) { _enabled = on; }
    bool isEnabled() const { return _enabled; }

    /// Takes effect with the next step.
    void setMaxUndoStack(int steps) { _maxUndoStack = steps; }
    int maxUndoStack() const { return _maxUndoStack; }

    bool hasChanged() const { return _changed; }
    /// For a change that no command takes back: the document stays changed until it is saved.
    void setHasChanged();
    /// After saving: undoing and redoing back to this state makes the document unchanged again.
    void clearChanged();

    bool isAutoSaveValid() const { return _autoSaveValid; }
    void setAutoSaved() { _autoSaveValid = true; }

public slots:
    void undo();
    void redo();
    void clear();

signals:
    void flagHasChanged(bool changed);
    void undoRedoChanged();

private:
    /// Newest command at the back.
    using Stack = std::deque<std::unique_ptr<ORVACommand>>;
    enum Mode { Undoing, Redoing, Recording };

    void executeGroup(Stack& stack);
    void markChanged();
    void countStep();
    void increaseUndoSize();
    void arriveAt(int changeCount);

    int _undoGroupCount = 0;
    int _groupCounter = 0;
    int _groupDepth = 0;
    bool _groupIsCounted = false;
    Mode _mode = Recording;
    int _maxUndoStack;
    bool _enabled = true;
    Stack _undoStack;
    Stack _redoStack;
    bool _changed = false;
    int _changeCount = 0;
    bool _cleanStateIsReachable = true;
    bool _autoSaveValid = false;
};
