#include "FieldObserver.h"
#include "ORVADoubleField.h"
#include "ORVAFieldList.h"
#include "ORVAFieldMonitor.h"
#include "ORVAFieldObserver.h"
#include "ORVAFieldSynchronizer.h"
#include "ORVAIntegerField.h"
#include "ORVAStringField.h"
#include "ORVATriggerField.h"

#include <QSignalSpy>
#include <QTest>

/// Notification, connections and lists of fields that wrap nothing.
class TestFields : public QObject
{
    Q_OBJECT

private slots:
    void observersMayComeAndGo();
    void owningObserverEndsWithEitherSide();
    void observerMayCorrectTheField();
    void observerMayDeleteTheField();
    void userChangesAreReportedOnce();
    void disabledNotification();
    void connectedFieldsFollow();
    void connectionRules();
    void ringsComeToRest();
    void eitherEndMayDieAnyTime();
    void synchronizedFields();
    void listsFindNames();
    void textsForPeople();
};

void TestFields::observersMayComeAndGo()
{
    ORVAIntegerField field(nullptr);
    FieldObserver* self = nullptr;
    std::unique_ptr<FieldObserver> added;
    FieldObserver leaving(&field, [&](ORVAField* f) {
        f->removeObserver(self);
        added = std::make_unique<FieldObserver>(f);
    });
    self = &leaving;
    FieldObserver staying(&field);
    field.setValue(1);
    QCOMPARE(added->calls, 1);
    field.setValue(1);
    QCOMPARE(leaving.calls, 1);
    QCOMPARE(staying.calls, 2);
    QCOMPARE(added->calls, 2);

    // A stranger's removal takes nobody else's entry; of two equal entries one goes.
    field.removeObserver(this);
    field.addObserver(&staying, [](void* user, ORVAField*) { static_cast<FieldObserver*>(user)->calls += 100; });
    field.removeObserver(&staying);
    field.touch();
    QCOMPARE(staying.calls, 102);
}

void TestFields::owningObserverEndsWithEitherSide()
{
    ORVAIntegerField staying(nullptr);
    auto leaving = std::make_unique<ORVAIntegerField>(nullptr);
    auto observer = std::make_unique<ORVAFieldObserver>();
    QStringList heard;
    observer->observe(leaving.get(), [&] { heard << "leaving"; });
    observer->observe(&staying, [&, name = QString("staying")] {
        observer.reset();
        heard << name;
    });
    observer->observe(&staying, [&] { heard << "too late"; });
    leaving->touch();
    leaving.reset();
    staying.touch();
    staying.touch();
    QCOMPARE(heard, QStringList({"leaving", "staying"}));
}

void TestFields::observerMayCorrectTheField()
{
    ORVAIntegerField field(nullptr);
    const FieldObserver even(&field, [&](ORVAField*) {
        if (field.value() % 2) {
            field.setValue(field.value() + 1);
        }
    });
    int last = 0;
    const FieldObserver reader(&field, [&](ORVAField*) { last = field.value(); });
    field.setValue(3);
    QCOMPARE(last, 4);
    QCOMPARE(even.calls, 2);
}

void TestFields::observerMayDeleteTheField()
{
    // Every road into a notification must survive it: a plain set, a copy from a source, limits and undoable texts.
    auto* field = new ORVADoubleField(nullptr);
    const FieldObserver first(field, [](ORVAField* f) { delete f; });
    const FieldObserver second(field);
    field->setValue(1);
    QCOMPARE(second.calls, 0);

    ORVADoubleField source(nullptr);
    auto* target = new ORVADoubleField(nullptr);
    QVERIFY(target->connectFrom(&source));
    const FieldObserver third(target, [](ORVAField* f) { delete f; });
    source.setValue(2);
    QCOMPARE(source.outputCount(), 0);

    auto* limited = new ORVADoubleField(nullptr);
    limited->setValue(9);
    const FieldObserver fourth(limited, [](ORVAField* f) { delete f; });
    limited->setMinMaxValue(0, 5);
    QCOMPARE(fourth.calls, 1);

    auto* connecting = new ORVADoubleField(nullptr);
    const FieldObserver fifth(connecting, [](ORVAField* f) { delete f; });
    QVERIFY(!connecting->connectFrom(&source));
    QCOMPARE(source.outputCount(), 0);
}

void TestFields::userChangesAreReportedOnce()
{
    ORVAFieldMonitor::init();
    ORVAIntegerField field(nullptr);
    QSignalSpy reports(ORVAFieldMonitor::self(), &ORVAFieldMonitor::fieldChangedFromGUI);
    field.setChangedFromGUI();
    field.setValue(1);
    QCOMPARE(reports.count(), 0);
    QVERIFY(!field.isChangedFromGUI());

    ORVATriggerField receiver(nullptr);
    ORVAFieldMonitor::self()->addFieldChangedFromGUIObserver(&receiver, SLOT(touch()));
    field.setChangedFromGUI();
    field.setValue(2);
    field.setValue(3);
    QCOMPARE(reports.count(), 1);
    ORVAFieldMonitor::self()->removeFieldChangedFromGUIObserver(&receiver);
    ORVAFieldMonitor::cleanup();
    QVERIFY(!ORVAFieldMonitor::self());
}

void TestFields::disabledNotification()
{
    ORVAIntegerField field(nullptr);
    const FieldObserver observer(&field);
    field.enableNotify(false);
    field.setValue(1);
    field.touch();
    QCOMPARE(observer.calls, 0);
    field.enableNotify(true);
    field.setValue(1);
    QCOMPARE(observer.calls, 1);
}

void TestFields::connectedFieldsFollow()
{
    ORVAIntegerField number(nullptr);
    ORVAStringField text(nullptr);
    ORVATriggerField trigger(nullptr);
    number.setValue(5);
    const FieldObserver fired(&trigger);
    QSignalSpy states(&text, &ORVAField::stateChanged);
    QVERIFY(text.connectFrom(&number));
    QVERIFY(trigger.connectFrom(&text));
    QCOMPARE(text.value(), QString("5"));
    QCOMPARE(fired.calls, 0);
    number.setValue(6);
    QCOMPARE(text.value(), QString("6"));
    QCOMPARE(fired.calls, 1);
    QCOMPARE(number.outputField(0), &text);
    QVERIFY(!number.outputField(1) && !number.outputField(-1));

    // A new source replaces the old one.
    ORVAStringField other(nullptr);
    other.setValue("other");
    QVERIFY(text.connectFromUndoable(&other));
    number.setValue(7);
    QCOMPARE(text.value(), QString("other"));
    QCOMPARE(number.outputCount(), 0);
    other.disconnectOutputs();
    QVERIFY(!text.isConnected());
    // Connected, disconnected, connected, its output connected, disconnected.
    QCOMPARE(states.count(), 5);
}

void TestFields::connectionRules()
{
    ORVADoubleField a(nullptr);
    ORVADoubleField b(nullptr);
    ORVAStringField text(nullptr);
    QVERIFY(!a.connectFrom(nullptr));
    QVERIFY(!a.connectFrom(&a));
    a.setInput();
    b.setInput();
    text.setOutput();
    QVERIFY(!a.connectFrom(&b));
    QVERIFY(!a.connectFrom(&text));
    b.setOutput();
    QVERIFY(a.isConnectionPossible(&b));
    QVERIFY(!b.isConnectionPossible(&a));
    b.setProxy(true);
    a.setProxy(true);
    QVERIFY(b.connectFrom(&a));
}

void TestFields::ringsComeToRest()
{
    ORVAStringField a(nullptr);
    ORVAIntegerField b(nullptr);
    QVERIFY(b.connectFrom(&a));
    QVERIFY(a.connectFrom(&b));
    const FieldObserver seenA(&a);
    const FieldObserver seenB(&b);
    a.setValue("12 apples");
    QCOMPARE(b.value(), 12);
    QCOMPARE(a.value(), QString("12"));
    QVERIFY(seenA.calls <= 2 && seenB.calls <= 2);
    QVERIFY(!a.getInputField());
}

void TestFields::eitherEndMayDieAnyTime()
{
    auto source = std::make_unique<ORVAStringField>(nullptr);
    ORVAStringField target(nullptr);
    QVERIFY(target.connectFrom(source.get()));
    source.reset();
    QVERIFY(!target.isConnected());

    // The source dies while the connection is being made.
    source = std::make_unique<ORVAStringField>(nullptr);
    const FieldObserver killer(&target, [&](ORVAField*) { source.reset(); });
    QVERIFY(!target.connectFrom(source.get()));
    QVERIFY(!target.isConnected());
    ORVAStringField next(nullptr);
    QVERIFY(target.connectFrom(&next));
}

void TestFields::synchronizedFields()
{
    auto inner = std::make_unique<ORVADoubleField>(nullptr);
    ORVADoubleField outer(nullptr);
    const FieldObserver seen(&outer);
    ORVAFieldSynchronizer synchronizer(nullptr, inner.get(), &outer);
    inner->setValue(0.5);
    QCOMPARE(outer.value(), 0.5);
    outer.setValue(2);
    QCOMPARE(inner->value(), 2.0);
    QCOMPARE(seen.calls, 2);

    const FieldObserver limit(inner.get(), [&outer](ORVAField* field) {
        auto* const number = static_cast<ORVADoubleField*>(field);
        if (number->value() > 10) {
            number->setValue(10);
        } else if (number->value() == 9) {
            outer.setValue(8);
        }
    });
    outer.setValue(20);
    QCOMPARE(inner->value(), 10.0);
    QCOMPARE(outer.value(), 10.0);
    outer.setValue(9);
    QCOMPARE(inner->value(), 8.0);
    QCOMPARE(outer.value(), 8.0);
    inner->setMaxValue(5);
    outer.setValue(7);
    QCOMPARE(outer.value(), 5.0);
    const FieldObserver otherLimit(&outer, [&outer](ORVAField*) {
        if (outer.value() < 3) {
            outer.setValue(3);
        }
    });
    inner->setValue(2);
    QCOMPARE(inner->value(), 2.0);
    inner.reset();
    outer.setValue(3);
}

void TestFields::listsFindNames()
{
    ORVAStringField lower(nullptr);
    ORVAStringField upper(nullptr);
    ORVAStringField plain(nullptr);
    lower.setObjectName("name");
    upper.setObjectName("NAME");
    plain.setObjectName("value");
    lower.setInterfaceField(true);
    upper.setInterfaceField(true);
    for (const bool indexed : {false, true}) {
        ORVAFieldList list;
        if (indexed) {
            list.setUseHash();
        }
        for (ORVAField* field : {&lower, &plain, &upper}) {
            list.append(field);
        }
        bool caseDiffers = false;
        QCOMPARE(list.findFieldByName("Name", caseDiffers), indexed ? &upper : &lower);
        QVERIFY(caseDiffers);
        QCOMPARE(list.findFieldByName("name", caseDiffers), &lower);
        QCOMPARE(list.findFieldByName("NAME", caseDiffers), &upper);
        QCOMPARE(list.findFieldByName("value", caseDiffers), &plain);
        QVERIFY(!caseDiffers);
        QVERIFY(!list.findFieldByName("", caseDiffers));

        ORVAFieldList::setGlobalFieldList(&list);
        QCOMPARE(ORVAFieldList::findGlobalField("name"), &upper);
        ORVAFieldList::setGlobalFieldList(nullptr);
        QVERIFY(!ORVAFieldList::findGlobalField("value"));

        ORVAFieldList interfaceFields;
        interfaceFields.setUseHash();
        interfaceFields.append(&plain);
        list.takeInterfaceFields(interfaceFields);
        QCOMPARE(list.fieldNames(), QStringList{"value"});
        QCOMPARE(interfaceFields.fieldNames(), (QStringList{"name", "NAME"}));
        QVERIFY(!interfaceFields.findFieldByName("value", caseDiffers));
        QVERIFY(!list.findFieldByName("name", caseDiffers));
    }
}

void TestFields::textsForPeople()
{
    ORVAIntegerField field(nullptr);
    field.setObjectName("count");
    QCOMPARE(field.toolTipInfo(), QString("Integer count"));
    field.setComment("How many");
    QCOMPARE(field.toolTipInfo(), QString("How many\nInteger count"));
    QCOMPARE(field.nameAndType(), QString("count (Integer)"));
    QCOMPARE(field.infoString(), QString("ORVAIntegerField <null>.count value: 0"));
}

QTEST_MAIN(TestFields)
#include "TestFields.moc"
