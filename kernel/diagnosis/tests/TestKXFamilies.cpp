// Single families of the general tester, in this process.

#include "DiagnosisFixture.h"
#include "kxErrorCollector.h"
#include "kxGeneralTester.h"

#include <climits>
#include <map>

using namespace kx;

/// Has the fields and pages that a test asks for, and notes what happens to any of its instances.
class Probe : public BaseOp
{
    KX_CLASS(Probe, BaseOp)
public:
    Probe() : BaseOp(1, 1) { addFields(getFieldContainer()); }
    int handleInput(int /*input*/, int /*state*/) const override { return ALLOW_INPUT; }

    void handleNotification(Field* field) override
    {
        const auto* const base = dynamic_cast<BaseField*>(field);
        const Base* const object = base ? base->getBaseValue() : nullptr;
        heard[field->getName()] += (object ? object->getTypeIdName() : field->getStringValue()) + "|";
    }

    void calcOutImageProps(int output) override
    {
        PagedImg& image = *getOutImg(output);
        if (getInImg(0)) {
            imageSizes.push_back(image.getNumVoxels());
        }
        image.setImgExt(ImageVector(1));
        image.setPageExt(pageExt);
    }

    static inline void (*addFields)(FieldContainer&);
    static inline ImageVector pageExt;
    static inline std::map<std::string, std::string> heard;
    static inline std::vector<KXuint64> imageSizes;
};
KX_CLASS_SOURCE(Probe)

namespace {

class Families : public DiagnosisFixture
{
protected:
    void SetUp() override
    {
        DiagnosisFixture::SetUp();
        if (!Probe::getClassTypeId()) {
            Probe::initClass();
        }
        Probe::addFields = [](FieldContainer&) {};
        Probe::pageExt = {128, 128, 1, 1, 1, 1};
        Probe::heard.clear();
        Probe::imageSizes.clear();
    }

    static std::vector<TestInfos::Entry> apply(unsigned tests, unsigned imgSizeLimit = 0)
    {
        Probe probe;
        TestInfos infos;
        ErrorCollector collector;
        const unsigned time = 200000;
        EXPECT_EQ(GeneralTester(infos).applyTests(probe, collector, tests, 0, imgSizeLimit, time, time) & tests, tests);
        return infos.getEntries();
    }
};

TEST_F(Families, EachSwitchHasItsOwnNames)
{
    Probe::addFields = [](FieldContainer& fields) {
        for (const char* name : {"", "size", "size", "size", "Width", "width", "out_1", "h\344"}) {
            fields.addInt(name);
        }
    };
    const auto lists = [](unsigned tests) {
        std::string text;
        for (const TestInfos::Entry& entry : apply(tests)) {
            text += std::to_string(entry.kind) + ": " + entry.second + "\n";
        }
        return text;
    };
    EXPECT_EQ(lists(GeneralTester::FieldNames), "63: h\344\n64: size, size, size\n65: Width\n");
    EXPECT_EQ(lists(GeneralTester::FieldStyles), "66: , Width, out_1, h\344\n");
    EXPECT_EQ(lists(GeneralTester::FieldTypes | GeneralTester::FieldReferences), "");
}

TEST_F(Families, UsualPagesHaveBounds)
{
    const std::pair<ImageVector, size_t> cases[] = {
        {{128, 128, 1, 1, 1, 1}, 0}, {{64, 32, 2, 1, 1, 1}, 0},   {{16, 16, 8, 1, 1, 1}, 0}, {{16, 16, 2, 4, 1, 1}, 0},
        {{256, 256, 1, 1, 1, 1}, 1}, {{32, 32, 1, 1, 1, 1}, 1},   {{8, 256, 1, 1, 1, 1}, 1}, {{256, 8, 1, 1, 1, 1}, 1},
        {{512, 16, 1, 1, 1, 1}, 1},  {{16, 16, 128, 1, 1, 1}, 1}, {{16, 16, 1, 8, 1, 1}, 1}, {{64, 64, 1, 1, 2, 1}, 1},
        {{64, 64, 1, 1, 1, 2}, 1},   {{64, 64, 3, 1, 1, 1}, 1}};
    for (const auto& [page, numMessages] : cases) {
        Probe::pageExt = page;
        EXPECT_EQ(apply(GeneralTester::PageExtents).size(), numMessages) << page.x << " " << page.y << " " << page.z;
    }
}

TEST_F(Families, ValuesAndObjectsGoToInputsOnly)
{
    Probe::addFields = [](FieldContainer& fields) {
        static const char* const items[] = {"A", "B", "C"};
        fields.addEnum("choice", items, 3);
        fields.addInt("number");
        fields.addString("fileName");
        fields.addField(new ColorField("color"), true);
        fields.addBase("inputList");
        fields.addBase("OUTobj");
    };
    using Heard = decltype(Probe::heard);
    apply(GeneralTester::ArbitraryFieldValues);
    EXPECT_EQ(
        Probe::heard, (Heard{
                          {"choice", "A|B|C|"},
                          {"color", "0 0 0|1 0 0|0 1 0|0 0 1|0.3 0.2 0.4|0.5 1 0.3|1 1 1|"},
                          {"inputList", "0|Probe|XMarkerList|PointList|SphereList|VectorList|"}}));

    Probe::heard.clear();
    apply(GeneralTester::BaseInputsWithoutTouches);
    const std::string objects = "RasterFunction|0|XMarkerList|DiscList|";
    EXPECT_EQ(Probe::heard["inputList"], objects + objects);
    EXPECT_EQ(Probe::heard.count("OUTobj"), 0u);
}

TEST_F(Families, TheSizeLimitSkipsSmallerImages)
{
    apply(GeneralTester::MultipleInputImages, 0);
    EXPECT_EQ(Probe::imageSizes.size(), 6719u);

    Probe::imageSizes.clear();
    apply(GeneralTester::MultipleInputImages, 32768);
    ASSERT_EQ(Probe::imageSizes.size(), 4u * 5 * 120 - 1);
    EXPECT_EQ(*std::min_element(Probe::imageSizes.begin(), Probe::imageSizes.end()), 32768u);
}

TEST(Rounds, TheSecondGoesNoFurtherThanTheFirst)
{
    struct Timer : BaseTester
    {
        long stepsOfRound(bool isSecond, unsigned milliseconds, long most)
        {
            _beginRound(isSecond ? Round::Second : Round::First);
            startTimeCounting(milliseconds);
            long steps = 0;
            while (steps < most && !isTimeExceeded()) {
                ++steps;
            }
            return steps;
        }
    } timer;
    const long first = timer.stepsOfRound(false, 1, LONG_MAX);
    EXPECT_EQ(timer.stepsOfRound(true, 200000, first + 1), first);
    EXPECT_EQ(timer.stepsOfRound(false, 200000, first + 1), first + 1);
}

} // namespace
