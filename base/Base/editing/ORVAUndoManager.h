#pragma once

#include "ORVABaseExport.h"

#include <deque>
#include <memory>
#include <QObject>
#include <QPointer>
#include <QScopeGuard>

class ORVACommand;

/// Records editing steps of one document and plays them back; knows whether the document differs from its saved form
/// and whether the auto-save copy is up to date. Owns the recorded commands. GUI thread.
class ORVABASE_EXPORT ORVAUndoManager : public QObject
{
    Q_OBJECT

public:
    /// Nothing is recorded while the result exists. The manager may be null.
    [[nodiscard]] static auto pause(ORVAUndoManager* manager)
    {
        const QPointer<ORVAUndoManager> paused(manager && manager->isEnabled() ? manager : nullptr);
        if (paused) {
            paused->setEnabled(false);
        }
        return qScopeGuard([paused] {
            if (paused) {
                paused->setEnabled(true);
            }
        });
    }
    /// All steps while the result exists are undone and redone as one. The manager may be null.
    [[nodiscard]] static auto group(ORVAUndoManager* manager)
    {
        if (manager) {
            manager->openGroup();
        }
        return qScopeGuard([open = QPointer(manager)] {
            if (open) {
                open->closeGroup();
            }
        });
    }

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
