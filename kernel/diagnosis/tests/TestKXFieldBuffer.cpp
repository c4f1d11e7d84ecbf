#include "../../kxUtils/tests/kxReports.h"
#include "DiagnosisFixture.h"
#include "kxBaseOp.h"
#include "kxFieldContainerBuffer.h"

using namespace kx;

namespace {

class FieldBuffer : public DiagnosisFixture
{
protected:
    static FieldContainer& fieldsOf(const Module& module)
    {
        return static_cast<BaseOp*>(module.get())->getFieldContainer();
    }

    static void writeCase(FieldContainer& fields, unsigned caseNumber, bool validValues)
    {
        FieldContainerBuffer buffer(fields);
        buffer.setArbitraryFieldSettings(caseNumber, validValues);
        EXPECT_TRUE(buffer.copyTo(fields, false, false));
    }
};

} // namespace

TEST_F(FieldBuffer, aSnapshotUndoesEveryCase)
{
    Reports reports;
    const Module module(
        "TestFields", {{"double", "0.1"}, {"string", "two\nlines"}, {"enum", "Deep Blue"}, {"intMulti", "1 2"}});
    FieldContainer& fields = fieldsOf(module);
    const FieldContainerBuffer snapshot(fields);
    ASSERT_EQ(snapshot.getNumElements(), fields.getSize());
    std::set<std::string> unchanged;
    std::map<std::string, std::string> before;
    for (unsigned i = 0; i < fields.getSize(); ++i) {
        unchanged.insert(fields.getField(i)->getName());
        before[fields.getField(i)->getName()] = fields.getField(i)->getStringValue();
    }
    for (const bool validValues : {true, false}) {
        for (unsigned caseNumber = 0; caseNumber <= snapshot.getMaxNumArbitraySettings(); ++caseNumber) {
            writeCase(fields, caseNumber, validValues);
            EXPECT_TRUE(FieldContainerBuffer(fields) != snapshot);
            for (const auto& [name, value] : before) {
                if (module.value(name.c_str()) != value) {
                    unchanged.erase(name);
                }
            }
            ASSERT_TRUE(snapshot.copyTo(fields, false, true));
            EXPECT_EQ(FieldContainerBuffer(fields).getContainerAsString(), snapshot.getContainerAsString());
            EXPECT_TRUE(FieldContainerBuffer(fields) == snapshot);
        }
    }
    EXPECT_EQ(unchanged, (std::set<std::string>{"dicomTagList", "input0", "notify", "output0", "pointer", "soNode"}));
    EXPECT_TRUE(reports.infos.empty());
}

TEST_F(FieldBuffer, caseAndFlagChooseTheValue)
{
    const struct
    {
        unsigned caseNumber;
        bool validValues;
        const char *field, *value;
    } cases[] = {{6, true, "int", "-2147483648"}, {4, true, "enum", "Green"},
                 {5, false, "enum", "Red"},       {8, true, "color", "1 1 1"},
                 {8, false, "color", "1 -2 9"},   {8, false, "double", "19.2"},
                 {5, true, "dataType", "int64"},  {7, true, "string", "+\xfc-\xfc+.------"}};
    const Module module("TestFields");
    for (const auto& expected : cases) {
        writeCase(fieldsOf(module), expected.caseNumber, expected.validValues);
        EXPECT_EQ(module.value(expected.field), expected.value);
    }

    UniversalTypeField universal;
    FieldContainerBuffer().setArbitraryUniversalTypeFieldValue(&universal, 12, false);
    EXPECT_EQ(universal.getDataType(), 2);
    EXPECT_EQ(universal.getStringValue(), "-19824");
}

TEST_F(FieldBuffer, onlyInputsGetObjects)
{
    const Module module("TestObjects");
    const std::string outputs = module.value("outObject") + module.value("OutObject");
    writeCase(fieldsOf(module), 5, true);
    EXPECT_STREQ(static_cast<BaseField*>(module.field("inObject"))->getBaseValue()->getTypeIdName(), "DiscList");
    EXPECT_EQ(module.value("outObject") + module.value("OutObject"), outputs);
}

TEST_F(FieldBuffer, aCaseThatDoesNotExistIsReportedAndTakenAsTheFirst)
{
    Reports reports;
    const char* const items[] = {"a", "b", "c", "d"};
    FieldContainer fields;
    fields.addInt("width");
    fields.addEnum("letter", items, 4);
    fields.addEnum("none", items, 0);
    FieldContainerBuffer buffer(fields);
    buffer.setArbitraryFieldSettings(9, true);
    EXPECT_EQ(buffer.getContainerAsString(), "IntFieldwidth : 1\nEnumFieldletter : 1\nEnumFieldnone : \n");
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(reports.infos[0].functionName, "FieldContainerBuffer::setArbitraryFieldSettings, case rt==IntField");
}

TEST_F(FieldBuffer, entriesFindTheirFieldsByNameAndClass)
{
    FieldContainer original, larger, other;
    original.addInt("a")->setIntValue(1);
    original.addInt("b")->setIntValue(2);
    for (const char* name : {"b", "c", "a"}) {
        larger.addInt(name);
    }
    const IntField& same = *other.addInt("a");
    const DoubleField& changed = *other.addDouble("b");
    const FieldContainerBuffer buffer(original);
    EXPECT_EQ(buffer.checkSimilarity(original), 0);
    EXPECT_EQ(buffer.checkSimilarity(larger), 1);
    EXPECT_EQ(buffer.checkSimilarity(other), -1);
    EXPECT_FALSE(buffer.copyTo(other, false, false));
    EXPECT_EQ(same.getIntValue(), 0);
    EXPECT_TRUE(buffer.copyTo(other, true, false));
    EXPECT_TRUE(same.getIntValue() == 1 && changed.getDoubleValue() == 0);
}

TEST_F(FieldBuffer, notificationsAreAsTheyWereAlsoAfterAFailure)
{
    Reports reports;
    struct Refusing : IntField
    {
        void setStringValue(const std::string&) override { throw 1; }
    };
    FieldContainer fields;
    fields.addInt("a");
    Field::disableNotifications();
    EXPECT_TRUE(FieldContainerBuffer(fields).copyTo(fields, false, true));
    EXPECT_FALSE(Field::isEnabledNotifications());
    Field::enableNotifications();

    fields.addField(new Refusing, true);
    EXPECT_FALSE(FieldContainerBuffer(fields).copyTo(fields, false, true));
    EXPECT_TRUE(Field::isEnabledNotifications());
    EXPECT_EQ(reports.infos.size(), 1u);
}
