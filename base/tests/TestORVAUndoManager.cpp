#include "ORVACommand.h"
#include "ORVAUndoManager.h"

#include <deque>
#include <QSignalSpy>
#include <QtTest>
#include <random>
#include <vector>

namespace {

/// A document of numbers, edited through undoable calls as the environment's documents are.
class Document
{
public:
    explicit Document(int limit) : manager(nullptr, limit) {}

    void set(size_t index, int value)
    {
        const int previous = values[index];
        values[index] = value;
        manager.addCommand(new SetValue(*this, index, previous));
    }

    std::vector<int> values = std::vector<int>(4);
    ORVAUndoManager manager;

private:
    class SetValue : public ORVACommand
    {
    public:
        SetValue(Document& document, size_t index, int value) : _document(document), _index(index), _value(value) {}
        void execute() override { _document.set(_index, _value); }

    private:
        Document& _document;
        size_t _index;
        int _value;
    };
};

/// What a user expects of undo: a row of states and a place in it.
struct Reference
{
    struct State
    {
        std::vector<int> values;
        int id;
    };
    std::deque<State> states;
    size_t current = 0;
    int savedId = 0;
    int lastId = 0;
    size_t limit;

    explicit Reference(size_t steps, std::vector<int> values) : limit(steps)
    {
        states.push_back({std::move(values), 0});
    }
    void step(std::vector<int> values)
    {
        states.resize(current + 1);
        states.push_back({std::move(values), ++lastId});
        if (++current > limit) {
            states.pop_front();
            --current;
        }
    }
    bool canUndo() const { return current > 0; }
    bool canRedo() const { return current + 1 < states.size(); }
    bool hasChanged() const { return states[current].id != savedId; }
};

} // namespace

class TestORVAUndoManager : public QObject
{
    Q_OBJECT

private slots:
    void randomEditingAgreesWithReference_data();
    void randomEditingAgreesWithReference();
    void savedStateIsFoundAgainOnlyWhereItIs();
    void recordingOffDropsCommands();
    void closingTooOftenIsRepaired();
};

void TestORVAUndoManager::randomEditingAgreesWithReference_data()
{
    QTest::addColumn<int>("limit");
    QTest::newRow("few steps") << 3;
    QTest::newRow("as in networks") << 32;
    QTest::newRow("no limit") << -1;
}

void TestORVAUndoManager::randomEditingAgreesWithReference()
{
    QFETCH(int, limit);
    Document document(limit);
    ORVAUndoManager& manager = document.manager;
    Reference reference(size_t(limit), document.values);
    std::mt19937 random(1);
    const auto pick = [&random](int count) { return int(random() % unsigned(count)); };
    int nextValue = 1;

    for (int i = 0; i < 10'000; ++i) {
        const int action = pick(20);
        if (action < 5) {
            document.set(size_t(pick(4)), nextValue++);
            reference.step(document.values);
        } else if (action < 9) {
            const int edits = pick(5);
            manager.openGroup();
            for (int edit = 0; edit < edits; ++edit) {
                manager.openGroup();
                document.set(size_t(pick(4)), nextValue++);
                manager.closeGroup();
            }
            manager.closeGroup();
            if (edits > 0) {
                reference.step(document.values);
            }
        } else if (action < 14) {
            manager.undo();
            reference.current -= reference.canUndo();
        } else if (action < 18) {
            manager.redo();
            reference.current += reference.canRedo();
        } else if (action == 18) {
            manager.clearChanged();
            reference.savedId = reference.states[reference.current].id;
        } else if (pick(10) == 0) {
            manager.setHasChanged();
            reference.savedId = -1;
        } else if (pick(20) == 0) {
            manager.clear();
            reference.states = {reference.states[reference.current]};
            reference.current = 0;
        }
        QCOMPARE(document.values, reference.states[reference.current].values);
        QCOMPARE(manager.canUndo(), reference.canUndo());
        QCOMPARE(manager.canRedo(), reference.canRedo());
        QVERIFY2(manager.hasChanged() == reference.hasChanged(), qPrintable(QString::number(i)));
    }
}

void TestORVAUndoManager::savedStateIsFoundAgainOnlyWhereItIs()
{
    Document document(-1);
    ORVAUndoManager& manager = document.manager;
    QSignalSpy flag(&manager, &ORVAUndoManager::flagHasChanged);
    document.set(0, 1);
    manager.clearChanged();
    manager.setAutoSaved();
    manager.undo();
    QVERIFY(manager.hasChanged());
    QVERIFY(!manager.isAutoSaveValid());
    manager.redo();
    QVERIFY(!manager.hasChanged());
    QCOMPARE(flag, (QList<QVariantList>{{true}, {false}, {true}, {false}}));

    manager.undo();
    document.set(0, 2);
    document.set(0, 3);
    manager.undo();
    QCOMPARE(document.values[0], 2);
    QVERIFY(manager.hasChanged());
}

void TestORVAUndoManager::recordingOffDropsCommands()
{
    Document document(-1);
    document.manager.setEnabled(false);
    document.manager.openGroup();
    document.set(0, 1);
    document.manager.closeGroup();
    QVERIFY(!document.manager.canUndo());
    QVERIFY(!document.manager.hasChanged());
}

void TestORVAUndoManager::closingTooOftenIsRepaired()
{
    Document document(-1);
    QSignalSpy changes(&document.manager, &ORVAUndoManager::undoRedoChanged);
    document.manager.closeGroup();
    document.manager.openGroup();
    document.set(0, 1);
    document.set(1, 1);
    QCOMPARE(changes.size(), 0);
    document.manager.closeGroup();
    QCOMPARE(changes.size(), 1);
    document.manager.undo();
    QCOMPARE(document.values, std::vector<int>(4));
}

QTEST_APPLESS_MAIN(TestORVAUndoManager)
#include "TestORVAUndoManager.moc"
