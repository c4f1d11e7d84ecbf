#include "ORVABoolField.h"
#include "ORVAColorField.h"
#include "ORVADoubleField.h"
#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldOwner.h"
#include "ORVAFloatField.h"
#include "ORVAIntegerField.h"
#include "ORVAMatrixField.h"
#include "ORVAMinMaxValidator.h"
#include "ORVAStringField.h"
#include "ORVATriggerField.h"

#include <QQmlEngine>
#include <QSignalSpy>
#include <QTest>

/// What the field types make of texts, numbers, limits and items. Runs in a German locale as well.
class TestFieldValues : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void texts_data();
    void texts();
    void formats_data();
    void formats();
    void numbersConvert();
    void limitsHoldAndFollowFields();
    void limitsSurviveFormerLimitFields();
    void snapValue();
    void enumItemsAndOldNames();
    void enumTitles();
    void enumTakesOverItems();
    void colours();
    void vectorsAndMatricesAsLists();
    void textChangesGoThroughTheOwnerOnce();
    void typeNames();
    void scripts_data();
    void scripts();

private:
    std::unique_ptr<ORVAField> create(const QString& type);
};

void TestFieldValues::initTestCase()
{
    ORVAFieldFactory::init();
}

std::unique_ptr<ORVAField> TestFieldValues::create(const QString& type)
{
    ORVAFieldCreatorBase* const creator = ORVAFieldFactory::getCreator(type);
    return std::unique_ptr<ORVAField>(creator ? creator->newField(nullptr) : nullptr);
}

void TestFieldValues::texts_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("expected");
    const struct
    {
        const char* type;
        const char* text;
        const char* expected;
    } rows[] = {
        {"int", "-7", "-7"},
        {"int", " +12abc", "12"},
        {"int", "0x1F", "31"},
        {"int", "0X1F", "0"},
        {"int", "0xZZ", "0"},
        {"int", "", "0"},
        {"int", "99999999999999999999", "2147483647"},
        {"int", "-99999999999999999999", "-2147483648"},
        {"float", "0.5", "0.5"},
        {"float", "0.1", "0.1000000015"},
        {"float", "-1.5e3 mm", "-1500"},
        {"double", "1e3", "1000"},
        {"double", "0.3333333333333333", "0.3333333333333333"},
        {"double", "0,5", "0"},
        {"double", "1e999", "inf"},
        {"double", "1e-999", "0"},
        {"double", "x", "0"},
        {"bool", "On", "TRUE"},
        {"bool", " true", "FALSE"},
        {"bool", "2", "FALSE"},
        {"string", "M\xc3\xbcller \"1\"", "M\xc3\xbcller \"1\""},
        {"trigger", "x", ""},
        {"vec2f", "0.1 1e-3", "0.1 0.001"},
        {"vec3f", "1 2", "1 2 0"},
        {"vec3f", "1 2 3 4", "1 2 3"},
        {"vec3f", "", "0 0 0"},
        {"rotation", "0 0 1\t1.5707963267948966", "0 0 1 1.570796326794897"},
        {"plane", "1 x 2", "1 0 0 0"},
        {"matrix", "", "1 0 0 0\n0 1 0 0\n0 0 1 0\n0 0 0 1"},
        {"matrix", "1 2 3", "1 2 3 0\n0 1 0 0\n0 0 1 0\n0 0 0 1"},
        {"matrix", "0.5 0 0 1 0 0.5 0 2 0 0 0.5 3 0 0 0 1", "0.5 0 0 1\n0 0.5 0 2\n0 0 0.5 3\n0 0 0 1"},
    };
    for (const auto& row : rows) {
        QTest::addRow("%s '%s'", row.type, row.text)
            << QString::fromUtf8(row.type) << QString::fromUtf8(row.text) << QString::fromUtf8(row.expected);
    }
}

void TestFieldValues::texts()
{
    QFETCH(QString, type);
    QFETCH(QString, text);
    QFETCH(QString, expected);
    const auto field = create(type);
    field->setStringValue(text);
    QCOMPARE(field->stringValue(), expected);
    field->setStringValue(expected);
    QCOMPARE(field->stringValue(), expected);
}

void TestFieldValues::formats_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("format");
    QTest::addColumn<QString>("expected");
    const struct
    {
        const char* type;
        const char* format;
        const char* expected;
    } rows[] = {
        {"double", "%.2f mm", "2.50 mm"},
        {"double", "100%% = %+08.3lf\xc2\xb0", "100% = +002.500\xc2\xb0"},
        {"int", "%03ld", "002"},
        // Formats that would read or write memory, or fill it.
        {"double", "%s", "2.5"},
        {"double", "%n%f", "2.5"},
        {"double", "%f %f", "2.5"},
        {"double", "%*f", "2.5"},
        {"double", "%99999999f", "2.5"},
        {"double", "%d", "2.5"},
        {"int", "%f", "2"},
        {"int", "%d %%n %n", "2"},
        {"int", "", "2"},
    };
    for (const auto& row : rows) {
        QTest::addRow("%s '%s'", row.type, row.format)
            << QString::fromUtf8(row.type) << QString::fromUtf8(row.format) << QString::fromUtf8(row.expected);
    }
}

void TestFieldValues::formats()
{
    QFETCH(QString, type);
    QFETCH(QString, format);
    QFETCH(QString, expected);
    const auto field = create(type);
    auto* const number = qobject_cast<ORVANumberField*>(field.get());
    number->setDoubleValue(2.5);
    QCOMPARE(number->formattedStringValue(format), expected);
}

void TestFieldValues::numbersConvert()
{
    ORVAIntegerField integer(nullptr);
    integer.setDoubleValue(-2.9);
    QCOMPARE(integer.value(), -2);
    integer.setDoubleValue(1e12);
    QCOMPARE(integer.value(), std::numeric_limits<int>::max());

    ORVAFloatField single(nullptr);
    single.setValue(0.1);
    QCOMPARE(single.value(), double(0.1f));
    QCOMPARE(single.property("value").toDouble(), double(0.1f));
}

void TestFieldValues::limitsHoldAndFollowFields()
{
    ORVAIntegerField whole(nullptr);
    whole.setMinValue(2.5);
    whole.setValue(1);
    QCOMPARE(whole.value(), 3);

    ORVADoubleField value(nullptr);
    ORVADoubleField limit(nullptr);
    limit.setValue(10);
    value.setValue(50);
    value.setMaxField(&limit);
    QCOMPARE(value.value(), 10.0);
    QSignalSpy ranges(&value, &ORVAField::minMaxValueChanged);
    limit.setValue(4);
    QCOMPARE(value.value(), 4.0);
    QCOMPARE(ranges.count(), 1);
    limit.setValue(20);
    QCOMPARE(value.value(), 4.0);

    value.setMinValue(2);
    value.setValue(0);
    QCOMPARE(value.value(), 2.0);

    // An interface field takes the same limits and follows their later changes.
    ORVADoubleField interfaceField(nullptr);
    interfaceField.updateStateFromField(&value);
    value.removeMinValue();
    value.setMaxValue(3);
    QVERIFY(!interfaceField.hasMinValue());
    interfaceField.setValue(100);
    QCOMPARE(interfaceField.value(), 3.0);

    value.removeMaxValue();
    QVERIFY(!value.hasMaxValue());
    QCOMPARE(value.maxValue(), 3.0);
    value.setValue(100);
    QCOMPARE(value.value(), 100.0);
}

void TestFieldValues::limitsSurviveFormerLimitFields()
{
    ORVADoubleField value(nullptr);
    auto former = std::make_unique<ORVADoubleField>(nullptr);
    former->setValue(5);
    value.setMaxField(former.get());
    value.setMaxValue(7);
    former.reset();
    QVERIFY(value.hasMaxValue());

    // The same field as both limits, then for one side only.
    ORVADoubleField both(nullptr);
    both.setValue(3);
    value.setMinField(&both);
    value.setMaxField(&both);
    QCOMPARE(value.value(), 3.0);
    value.removeMinValue();
    both.setValue(1);
    QCOMPARE(value.value(), 1.0);
}

void TestFieldValues::snapValue()
{
    ORVADoubleField number(nullptr);
    ORVAIntegerField whole(nullptr);
    QCOMPARE(number.calcAutomaticSnapValue(10), 0.0);
    QCOMPARE(whole.calcAutomaticSnapValue(10), 1.0);
    number.setMinMaxValue(0, 1);
    whole.setMinMaxValue(0, 255);
    QCOMPARE(number.calcAutomaticSnapValue(10), 0.1);
    QCOMPARE(whole.calcAutomaticSnapValue(10), 10.0);
}

void TestFieldValues::enumItemsAndOldNames()
{
    ORVAEnumField field(nullptr);
    QCOMPARE(field.stringValue(), QString(""));
    for (const char* name : {"A", "B", "C"}) {
        field.addEnumItem(name, QString(), name[0] == 'C' ? 1 : name[0] - 'A');
    }
    QCOMPARE(field.stringValue(), QString("A"));
    field.addDeprecatedName("B", "Old");

    bool deprecated = false;
    bool valid = false;
    field.setStringValueWithCheck("Old", deprecated, valid);
    QVERIFY(deprecated && valid);
    QCOMPARE(field.stringValue(), QString("B"));
    field.setStringValueWithCheck("Z", deprecated, valid);
    QVERIFY(!deprecated && !valid);
    QCOMPARE(field.stringValue(), QString("B"));
    field.setIntValue(1, false);
    QCOMPARE(field.stringValue(), QString("B"));
    QCOMPARE(
        field.deprecatedItemNames(),
        (QVariantMap{{"A", QVariantList()}, {"B", QVariantList{"Old"}}, {"C", QVariantList()}}));
    QCOMPARE(field.info().mid(1, 1), QStringList{"item: B title:\"B\" int:1"});
    field.clearEnums();
    QVERIFY(!field.currentEnum());
}

void TestFieldValues::enumTitles()
{
    ORVAEnumField field(nullptr);
    const QStringList names = {"lineWidth", "ABC_DEF", "x", "A_b", "MODE2D"};
    for (const QString& name : names) {
        field.addEnumItem(name, QString(), 0);
    }
    field.addEnumItem("given", "My Title", 0);
    QStringList titles;
    for (const ORVAEnumItem* item : field.enums()) {
        titles += item->title();
    }
    QCOMPARE(titles, (QStringList{"line Width", "Abc Def", "x", "A b", "Mode2d", "My Title"}));

    ORVAEnumField filter(nullptr);
    filter.addEnumItem("FILTER_MODE_LINEAR", QString(), 0);
    filter.addEnumItem("FILTER_MODE_NEAREST", QString(), 1);
    filter.removeTitlePrefix();
    QCOMPARE(filter.titleForItem("FILTER_MODE_NEAREST"), QString("Nearest"));
    QVERIFY(filter.setTitleForItem("FILTER_MODE_LINEAR", "Soft"));
    QCOMPARE(filter.titleValue(), QString("Soft"));
    QVERIFY(!filter.setTitleForItem("CUBIC", "Cubic"));
}

void TestFieldValues::enumTakesOverItems()
{
    ORVAEnumField inner(nullptr);
    inner.addEnumItem("One", "First", 1);
    inner.addEnumItem("Two", QString(), 2);
    inner.addDeprecatedName("Two", "Second");
    inner.setStringValue("Two");
    ORVAEnumField outer(nullptr);
    outer.updateStateFromField(&inner);
    QCOMPARE(outer.items(), (QStringList{"One", "Two"}));
    QCOMPARE(outer.stringValue(), QString("One"));
    outer.setStringValue("Second");
    outer.updateStateFromField(&inner);
    QCOMPARE(outer.stringValue(), QString("Two"));
}

void TestFieldValues::colours()
{
    ORVAColorField field(nullptr);
    field.setValue(1, 0.5, 0);
    QCOMPARE(field.hexValue(), QString("#ff8000"));
    QCOMPARE(field.colorValue(), QColor(255, 128, 0));
    field.setHexValue("#00ff00");
    QCOMPARE(field.stringValue(), QString("0 1 0"));
    field.setHexValue("no colour");
    QCOMPARE(field.stringValue(), QString("0 0 0"));
    field.setValue(2, -1, 0);
    QCOMPARE(field.hexValue(), QString("#ff0000"));
}

void TestFieldValues::vectorsAndMatricesAsLists()
{
    const auto vector = create("vec4f");
    vector->setProperty("value", QVariantList{1.5, "2.5"});
    QCOMPARE(vector->property("value").toList(), (QVariantList{1.5, 2.5, 0.0, 0.0}));
    double outside = -1;
    QVERIFY(QMetaObject::invokeMethod(vector.get(), "value", Q_RETURN_ARG(double, outside), Q_ARG(int, 4)));
    QCOMPARE(outside, 0.0);

    ORVAMatrixField matrix(nullptr);
    matrix.setMatrixValue({QVariantList{1, 2}, QVariantList{3}, 4});
    QCOMPARE(matrix.stringValue(), QString("1 2 0 0\n3 0 0 0\n0 0 0 0\n0 0 0 0"));
    QCOMPARE(matrix.value(0, 1), 2.0);
    QCOMPARE(matrix.value(-1, 1), 0.0);
    matrix.setValue(matrix.matrixValue());
    QCOMPARE(matrix.value()[1][0], 3.0);
}

namespace {

/// Sets texts the way a module does, and counts the undo steps.
class UndoOwner : public ORVAFieldOwner
{
public:
    UndoOwner() : ORVAFieldOwner(nullptr) {}
    bool isSelected() const override { return false; }
    bool isPersistent() override { return true; }
    ORVANetwork* owner() override { return nullptr; }
    QString fullName() override { return "Owner"; }
    bool connectUndoable(ORVAField* field, ORVAField* source) override { return field->connectFrom(source); }
    void disconnectUndoable(ORVAField* field, ORVAField*) override { field->disconnect(); }
    void fieldSetStringValueUndoable(ORVAField* field, const QString& value) override
    {
        ++steps;
        field->setStringValue(value);
    }

    int steps = 0;
};

} // namespace

void TestFieldValues::textChangesGoThroughTheOwnerOnce()
{
    UndoOwner owner;
    ORVAStringField field(&owner);
    field.setValueUndoable(true);
    field.setStringValue("a");
    QCOMPARE(owner.steps, 0);
    field.setOwner(&owner);
    field.setStringValue("b");
    QCOMPARE(owner.steps, 1);
    QCOMPARE(field.value(), QString("b"));
    field.setValue(QString());
    QVERIFY(!field.value().isNull());
}

void TestFieldValues::typeNames()
{
    const struct
    {
        const char* name;
        const char* fieldClass;
        int kind;
    } rows[] = {
        {"INTEGER", "ORVAIntegerField", 0},
        {"SFInt32", "ORVAIntegerField", 0},
        {"SoSFDouble", "ORVADoubleField", 0},
        {"MFVec3f", "ORVAStringField", 0},
        {"MFTrigger", "ORVAStringField", 8},
        {"NotifyField", "ORVATriggerField", 8},
        {"SFEnum", "ORVAEnumField", 1},
        {"SoSFKXImage", "ORVAImageField", 2},
        {"InputConnectorField", "ORVAImageField", 3},
        {"OutputConnectorField", "ORVAImageField", 4},
        {"SFNode", "ORVASoNodeField", 5},
        {"BaseField", "ORVAKXBaseField", 6},
        {"SoSFKXConnector", "ORVAImageField", 7},
        {"EngineOutput", "ORVAEngineOutputField", 0},
    };
    for (const auto& row : rows) {
        ORVAFieldCreatorBase* const creator = ORVAFieldFactory::getCreator(row.name);
        QVERIFY2(creator, row.name);
        QCOMPARE(creator->fieldKind, row.kind);
        QCOMPARE(create(row.name)->getClassName(), QString(row.fieldClass));
    }
    QVERIFY(!ORVAFieldFactory::getCreator(""));
}

void TestFieldValues::scripts_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("expected");
    const struct
    {
        const char* type;
        const char* script;
        const char* expected;
    } rows[] = {
        {"int", "f.setValue(5); f.value + 1", "6"},
        {"int", "f.getClassName() === 'ORVAIntegerField' && f.type === 'Integer'", "true"},
        {"int", "f.connectFrom(source); f.connectedField() === source", "true"},
        {"int", "f.setMinField(source); f.hasMinValue()", "true"},
        {"double", "f.value = 2.5; f.formattedStringValue('%.2f')", "2.50"},
        {"vec3f", "f.setValue(1, 2, 3); f.setValue([4, 5]); f.value.join()", "4,5,0"},
        {"matrix", "f.setValue([[1, 2], [3]]); f.value[1][0]", "3"},
        {"enum", "f.addEnumItem('A', '', 1); f.addEnumItem('B', '', 2); f.value = 'B'; f.titleValue()", "B"},
        {"image", "f.dataType() === 'invalid' && f.usedPages() + f.sizeX() === 0", "true"},
        {"string", "source.stateChanged.connect(x => f.setValue(x.getName())); source.connectFrom(f); f.value",
         "source"},
    };
    for (const auto& row : rows) {
        QTest::addRow("%s: %s", row.type, row.script) << row.type << row.script << row.expected;
    }
}

void TestFieldValues::scripts()
{
    QFETCH(QString, type);
    QFETCH(QString, script);
    QFETCH(QString, expected);
    const auto field = create(type);
    const auto source = create("int");
    source->setObjectName("source");
    QJSEngine engine;
    const auto offer = [&](const char* name, ORVAField* object) {
        QQmlEngine::setObjectOwnership(object, QQmlEngine::CppOwnership);
        engine.globalObject().setProperty(name, engine.newQObject(object));
    };
    offer("f", field.get());
    offer("source", source.get());
    QCOMPARE(engine.evaluate(script).toString(), expected);
}

QTEST_MAIN(TestFieldValues)
#include "TestFieldValues.moc"
