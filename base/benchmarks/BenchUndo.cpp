// Long editing sessions: steps recorded, undone and redone.

#include "BestTime.h"

#include "ORVACommand.h"
#include "ORVAUndoManager.h"

#include <QCoreApplication>
#include <QUndoStack>

namespace {

// Compares ORVAUndoManager with QUndoStack over sessions of 100,000 steps, once without a limit
// and once with the newest 32 kept. Commands of both kinds change the one global value; the
// session records the steps, undoes what the limit left and redoes it.
constexpr int steps = 100'000;

int value = 0;

class OurCommand : public ORVACommand
{
public:
    OurCommand(ORVAUndoManager& manager, int previous) : _manager(manager), _previous(previous) {}
    void execute() override { set(_manager, _previous); }
    static void set(ORVAUndoManager& manager, int newValue)
    {
        // Keeps the old value before it is overwritten. execute() comes here too, so going from 5
        // back to 3 records a command that leads to 5 again.
        manager.addCommand(new OurCommand(manager, value));
        value = newValue;
    }

private:
    ORVAUndoManager& _manager;
    int _previous;
};

class TheirCommand : public QUndoCommand
{
public:
    // Built before push() calls redo(), while value is still the old one.
    explicit TheirCommand(int newValue) : _previous(value), _new(newValue) {}
    void undo() override { value = _previous; }
    void redo() override { value = _new; }

private:
    int _previous;
    int _new;
};

template <class Record, class Manager> void session(Manager& manager, int limit, Record record)
{
    for (int i = 0; i < steps; ++i) {
        record(i);
    }
    const int undone = limit < 0 ? steps : limit;
    for (int i = 0; i < undone; ++i) {
        manager.undo();
    }
    for (int i = 0; i < undone; ++i) {
        manager.redo();
    }
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    for (const int limit : {-1, 32}) {
        compareTimes(
            limit < 0 ? "100,000 steps, undone, redone" : "100,000 steps, the newest 32 kept", "QUndoStack",
            [limit] {
                ORVAUndoManager manager(nullptr, limit);
                session(manager, limit, [&](int i) { OurCommand::set(manager, i); });
            },
            [limit] {
                QUndoStack stack;
                // For QUndoStack 0 means no limit, and the limit can only be set while the stack
                // is empty.
                stack.setUndoLimit(std::max(limit, 0));
                session(stack, limit, [&](int i) { stack.push(new TheirCommand(i)); });
            });
    }
}
