#include "FieldObserver.h"
#include "ORVADoubleField.h"
#include "ORVAEngineOutputField.h"
#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldSynchronizer.h"
#include "ORVAFloatField.h"
#include "ORVARotationField.h"
#include "ORVASoNodeField.h"
#include "ORVAStringField.h"
#include "ORVATriggerField.h"
#include "SceneHandles.h"

#include "sceneBridge.h"

#include <Inventor/engines/SoEngine.h>
#include <Inventor/fields/SoFields.h>
#include <Inventor/nodes/SoNode.h>
#include <QTest>

#include <set>

namespace {

QByteArray sceneText(SoField* field)
{
    SbString text;
    field->get(text);
    return text.getString();
}

std::unique_ptr<SoField> makeSceneField(const QString& type)
{
    return std::unique_ptr<SoField>(
        static_cast<SoField*>(SoType::fromName(type.toLatin1().constData()).createInstance()));
}

} // namespace

/// Fields that stay in step with the fields of scene-graph nodes. Runs in a German locale as well.
class TestSceneFields : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void everyFieldOfEveryNode();
    void valuesKeepTheirDigits_data();
    void valuesKeepTheirDigits();
    void longTexts();
    void changesTravelBothWaysOnce();
    void observerMayCorrectOrDelete();
    void ringsThroughTheSceneComeToRest();
    void ringsOfUnlikeValuesComeToRest_data();
    void ringsOfUnlikeValuesComeToRest();
    void linkedCamerasComeToRest();
    void triggersAlwaysFire();
    void triggersDoNotComeBack();
    void engineOutputs();
    void nodes();
};

void TestSceneFields::initTestCase()
{
    InvInitInventor();
    ORVAFieldFactory::init();
}

void TestSceneFields::everyFieldOfEveryNode()
{
    SoTypeList types;
    SoType::getAllDerivedFrom(SoNode::getClassTypeId(), types);
    SoType::getAllDerivedFrom(SoEngine::getClassTypeId(), types);
    std::set<std::string> kinds;
    for (int t = 0; t < types.getLength(); ++t) {
        if (!types[t].canCreateInstance()) {
            continue;
        }
        const SceneNode node(types[t].getName().getString());
        for (int i = 0; i < InvNodeGetNumFields(node.handle()); ++i) {
            auto* const sceneField = static_cast<SoField*>(InvNodeGetIndexedField(node.handle(), i));
            const QByteArray place = QByteArray(types[t].getName().getString()) + '.' +
                                     InvNodeGetIndexedFieldName(node.handle(), i) + ' ' + InvFieldGetType(sceneField);
            // It may hold the time of day, whose fractions of a second don't all come back from a text.
            if (sceneField->isOfType(SoSFTime::getClassTypeId())) {
                static_cast<SoSFTime*>(sceneField)->setValue(SbTime(1.25));
            }
            const auto field = wrap(sceneField);
            kinds.insert(InvFieldGetType(sceneField));
            const QByteArray before = sceneText(sceneField);
            const QString text = field->stringValue();
            const FieldObserver pushed(field.get());
            field->setPriority(0);
            field->setStringValue(text);
            // The first has no type name to begin with, which can't be set; the second turns its plane itself.
            if (place.startsWith("VertexAttribute.typeName") || place.startsWith("ClipPlaneManip.plane")) {
                continue;
            }
            // Some tell nobody, since the scene graph would crash on hearing of it.
            QVERIFY2(pushed.calls > 0 || !field->needsToBeStored() || !sceneField->isNotifyEnabled(), place);
            QVERIFY2(sceneText(sceneField) == before, place);
            QVERIFY2(field->stringValue() == text, place);
        }
    }
    QVERIFY(kinds.size() > 35);
}

void TestSceneFields::valuesKeepTheirDigits_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("text");
    const struct
    {
        const char* type;
        const char* text;
    } rows[] = {
        {"SFFloat", "0.1000000015"},
        {"SFFloat", "-1.048576e+12"},
        {"SFDouble", "0.1234567890123456"},
        {"SFInt32", "-2147483648"},
        {"SFUInt32", "2147483647"},
        {"SFShort", "-300"},
        {"SFUShort", "65535"},
        {"SFBool", "TRUE"},
        {"SFVec2f", "0.1 0.2"},
        {"SFVec3f", "0.1 -2.5 1e-07"},
        {"SFVec4f", "0.1 0.2 0.3 1234567"},
        {"SFColor", "0.1 0.2 0.3"},
        {"SFPlane", "0 0 1 0.7"},
        {"SFMatrix", "0.1 0 0 0\n0 1 0 0\n0 0 1 0\n0.25 0 0 1"},
        {"SFString", "a \"b\" \xc3\xbc"},
        {"MFString", "[ \"a b\",\n    \"\xc3\xbc\" ]"},
    };
    for (const auto& row : rows) {
        QTest::addRow("%s %s", row.type, row.text) << QString::fromUtf8(row.type) << QString::fromUtf8(row.text);
    }
}

void TestSceneFields::valuesKeepTheirDigits()
{
    QFETCH(QString, type);
    QFETCH(QString, text);
    const auto sceneField = makeSceneField(type);
    const auto field = wrap(sceneField.get());
    field->setStringValue(text);
    // A second field sees what the first one wrote.
    QCOMPARE(wrap(sceneField.get())->stringValue(), text);
}

void TestSceneFields::longTexts()
{
    SoSFString sceneField;
    const auto field = wrap(&sceneField);
    for (const int length : {70000, 255, 256, 65535, 65536}) {
        const QString text = QString(length, QChar(0xfc));
        field->setStringValue(text);
        QCOMPARE(field->stringValue(), text);
    }
}

void TestSceneFields::changesTravelBothWaysOnce()
{
    const SceneNode cone("SoCone");
    const auto height = wrap(cone.field("height"));
    // Without observers the change is over at once.
    height->setStringValue("3");
    QCOMPARE(static_cast<SoSFFloat*>(cone.field("height"))->getValue(), 3.0f);

    ORVADoubleField plain(nullptr);
    QVERIFY(plain.connectFrom(height.get()));
    QCOMPARE(plain.value(), 3.0);
    const FieldObserver seen(height.get());
    const FieldObserver seenPlain(&plain);
    height->setStringValue("4");
    QCOMPARE(seen.calls, 0);
    QVERIFY(settleScene());
    QCOMPARE(seen.calls, 1);
    QCOMPARE(seenPlain.calls, 1);
    QCOMPARE(plain.value(), 4.0);

    static_cast<SoSFFloat*>(cone.field("height"))->setValue(5);
    QVERIFY(settleScene());
    QCOMPARE(seen.calls, 2);
    QCOMPARE(plain.value(), 5.0);
    cone.set("height", "5.5");
    QCOMPARE(
        qobject_cast<ORVANumberField*>(wrap(cone.field("height")).get())->formattedStringValue("%s"), QString("5.5"));

    // The same value again is a change like any other.
    height->setStringValue("5");
    QVERIFY(settleScene());
    QCOMPARE(seenPlain.calls, 3);

    height->setPriority(0);
    height->setStringValue("6");
    QCOMPARE(seen.calls, 4);

    // Scene fields connect inside the scene graph.
    const auto radius = wrap(cone.field("bottomRadius"));
    QVERIFY(radius->connectFrom(height.get()));
    static_cast<SoSFFloat*>(cone.field("height"))->setValue(7);
    QCOMPARE(radius->stringValue(), QString("7"));
    radius->disconnect();
    static_cast<SoSFFloat*>(cone.field("height"))->setValue(8);
    QCOMPARE(radius->stringValue(), QString("7"));

    cone.set("bottomRadius", "9");
    radius->enableNotify(false);
    radius->touch();
    radius->enableNotify(true);
    radius->touch();
    QCOMPARE(radius->stringValue(), QString("9"));
    radius->enableNotify(false);
    radius->setStringValue("3");
    radius->enableNotify(true);
    radius->touch();
    QCOMPARE(radius->stringValue(), QString("3"));
}

void TestSceneFields::observerMayCorrectOrDelete()
{
    const SceneNode cone("SoCone");
    auto* height = new ORVAFloatField(nullptr);
    height->setInventorField(cone.field("height"));
    const FieldObserver limit(height, [&](ORVAField*) {
        if (height->value() > 10) {
            height->setValue(10);
        }
    });
    height->setValue(50);
    QVERIFY(settleScene());
    QCOMPARE(static_cast<SoSFFloat*>(cone.field("height"))->getValue(), 10.0f);
    QCOMPARE(limit.calls, 2);

    const FieldObserver killer(height, [](ORVAField* field) { delete field; });
    height->setValue(1);
    QVERIFY(settleScene());
    QCOMPARE(killer.calls, 1);

    // The same while the scene field itself changes.
    height = new ORVAFloatField(nullptr);
    height->setInventorField(cone.field("height"));
    height->setPriority(0);
    const FieldObserver second(height, [](ORVAField* field) { delete field; });
    height->setValue(2);
    QCOMPARE(second.calls, 1);
}

void TestSceneFields::ringsThroughTheSceneComeToRest()
{
    const SceneNode cone("SoCone");
    const auto height = wrap(cone.field("height"));
    const auto radius = wrap(cone.field("bottomRadius"));
    ORVADoubleField plain(nullptr);
    QVERIFY(plain.connectFrom(height.get()));
    QVERIFY(height->connectFrom(&plain));
    plain.setValue(0.1);
    QVERIFY(settleScene());
    QCOMPARE(static_cast<SoSFFloat*>(cone.field("height"))->getValue(), 0.1f);
    static_cast<SoSFFloat*>(cone.field("height"))->setValue(0.3f);
    QVERIFY(settleScene());
    QCOMPARE(float(plain.value()), 0.3f);
    height->disconnectAll();

    const ORVAFieldSynchronizer synchronizer(nullptr, height.get(), radius.get());
    height->setStringValue("2");
    QVERIFY(settleScene());
    QCOMPARE(radius->stringValue(), QString("2"));
    radius->setStringValue("3");
    QVERIFY(settleScene());
    QCOMPARE(height->stringValue(), QString("3"));
}

void TestSceneFields::ringsOfUnlikeValuesComeToRest_data()
{
    QTest::addColumn<QString>("sceneType");
    QTest::addColumn<QString>("plainType");
    QTest::newRow("number and flag") << "SFFloat"
                                     << "bool";
    QTest::newRow("flag and number") << "SFBool"
                                     << "int";
    QTest::newRow("vectors of two lengths") << "SFVec3f"
                                            << "vec4f";
}

void TestSceneFields::ringsOfUnlikeValuesComeToRest()
{
    QFETCH(QString, sceneType);
    QFETCH(QString, plainType);
    const std::unique_ptr<SoField> sceneFields[] = {makeSceneField(sceneType), makeSceneField(sceneType)};
    const auto first = wrap(sceneFields[0].get());
    const auto second = wrap(sceneFields[1].get());
    const std::unique_ptr<ORVAField> plain(ORVAFieldFactory::getCreator(plainType)->newField(nullptr));
    first->setStringValue("1");
    // One step of the ring is inside the scene graph.
    QVERIFY(second->connectFrom(first.get()));
    QVERIFY(plain->connectFrom(second.get()));
    QVERIFY(first->connectFrom(plain.get()));
    QVERIFY(settleScene());
    plain->setStringValue("1");
    QVERIFY(settleScene());
}

void TestSceneFields::linkedCamerasComeToRest()
{
    // Two macro modules that show their cameras' orientations, connected both ways. An axis and an angle seldom come
    // back from the scene graph with the same digits.
    SoSFRotation cameras[2];
    const std::unique_ptr<ORVAField> inner[] = {wrap(&cameras[0]), wrap(&cameras[1])};
    ORVARotationField left(nullptr);
    ORVARotationField right(nullptr);
    const ORVAFieldSynchronizer leftMacro(nullptr, &left, inner[0].get());
    const ORVAFieldSynchronizer rightMacro(nullptr, &right, inner[1].get());
    left.setValue(0, 0, 1, 0);
    QVERIFY(right.connectFrom(&left));
    QVERIFY(left.connectFrom(&right));
    QVERIFY(settleScene());
    const FieldObserver seen(&left);
    for (int i = 1; i < 100; ++i) {
        const SbRotation turn(SbVec3f(1, float(i), 7), 0.03f * float(i));
        cameras[i % 2] = turn;
        const int before = seen.calls;
        QVERIFY(settleScene());
        QVERIFY(seen.calls - before <= 4);
        QVERIFY(cameras[0].getValue().equals(turn, 1e-4f) && cameras[1].getValue().equals(turn, 1e-4f));
    }
}

void TestSceneFields::triggersDoNotComeBack()
{
    SoSFTrigger sceneTrigger;
    const auto inner = wrap(&sceneTrigger);
    ORVATriggerField outer(nullptr);
    const FieldObserver fired(&outer);
    {
        const ORVAFieldSynchronizer synchronizer(nullptr, &outer, inner.get());
        outer.touch();
        QVERIFY(settleScene());
        QCOMPARE(fired.calls, 1);
        sceneTrigger.touch();
        QVERIFY(settleScene());
        QCOMPARE(fired.calls, 2);
    }
    QVERIFY(inner->connectFrom(&outer));
    QVERIFY(outer.connectFrom(inner.get()));
    sceneTrigger.touch();
    QVERIFY(settleScene());
    QCOMPARE(fired.calls, 3);
}

void TestSceneFields::triggersAlwaysFire()
{
    SoSFTrigger sceneTrigger;
    const auto trigger = wrap(&sceneTrigger);
    ORVATriggerField next(nullptr);
    QVERIFY(next.connectFrom(trigger.get()));
    const FieldObserver fired(&next);
    for (int i = 0; i < 2; ++i) {
        trigger->touch();
        QVERIFY(settleScene());
    }
    QCOMPARE(fired.calls, 2);
}

void TestSceneFields::engineOutputs()
{
    const SceneNode engine("SoCalculator");
    const SceneNode cone("SoCone");
    engine.field("expression")->set("\"oa = 2.5\"");
    ORVAEngineOutputField output(nullptr);
    output.setInventorField(static_cast<SoField*>(InvEngineGetOutput(engine.handle(), "oa")));
    const FieldObserver seen(&output);
    output.touch();
    QVERIFY(output.stringValue().isNull());
    QVERIFY(!output.isIgnored());

    const auto height = wrap(cone.field("height"));
    QVERIFY(height->connectFrom(&output));
    QCOMPARE(height->stringValue(), QString("2.5"));
    ORVADoubleField plain(nullptr);
    QVERIFY(!plain.connectFrom(&output));
    QVERIFY(!output.connectFrom(height.get()));
    height->disconnect();

    // What the scene graph refuses leaves the field unconnected.
    SoSFNode sceneField;
    const auto node = wrap(&sceneField);
    QVERIFY(!node->connectFrom(height.get()));
    QVERIFY(!node->isConnected());
    QCOMPARE(height->outputCount(), 0);
}

void TestSceneFields::nodes()
{
    const SceneNode cone("SoCone");
    auto* const coneNode = static_cast<SoNode*>(cone.handle());
    ORVASoNodeField empty(nullptr);
    QVERIFY(empty.nodeType().isNull());
    QCOMPARE(empty.persistentString(), QString(""));

    SoSFNode sceneField;
    const auto wrapped = wrap(&sceneField);
    auto* const holder = qobject_cast<ORVASoNodeField*>(wrapped.get());
    holder->setValue(coneNode);
    QVERIFY(empty.connectFrom(holder));
    QCOMPARE(empty.value(), coneNode);
    QVERIFY(empty.isNodeDerivedFrom("Shape"));
    QVERIFY(!empty.isNodeDerivedFrom("Group"));
    QVERIFY(empty.persistentString().contains("Cone {"));
    const FieldObserver seen(&empty);
    empty.disconnect();
    QVERIFY(!empty.value());
    QCOMPARE(seen.calls, 1);

    // A field that has no node to give clears it.
    ORVAStringField text(nullptr);
    empty.setValue(coneNode);
    QVERIFY(empty.connectFrom(&text));
    QVERIFY(!empty.value());
}

QTEST_MAIN(TestSceneFields)
#include "TestSceneFields.moc"
