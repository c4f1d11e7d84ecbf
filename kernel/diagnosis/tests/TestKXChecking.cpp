#include "../../kxUtils/tests/kxReports.h"
#include "DiagnosisFixture.h"
#include "kxChecksum.h"
#include "kxErrorTest.h"
#include "kxTestInput.h"

#include <cfloat>
#include <climits>
#include <cmath>

using namespace kx;

namespace {

using Pattern = TestParams::FillPattern;

TestImgState image(const ImageVector& extent, const ImageVector& pageExt, int dataType, int pattern)
{
    return TestImgState(TestParams(extent, pageExt, dataType, Pattern(pattern)));
}

ImageVector row(KXint64 length)
{
    return {length, 1, 1, 1, 1, 1};
}

std::vector<double> voxelsOf(BaseOp& source)
{
    EXPECT_EQ(BaseOp::updateImageProps(&source, 0), KX_OK);
    std::vector<double> voxels(source.getOutImg(0)->getNumVoxels());
    void* buffer = voxels.data();
    EXPECT_EQ(BaseOp::getTile(&source, 0, source.getOutImg(0)->getImageBox(), 7, &buffer), KX_OK);
    return voxels;
}

void calculate(Checksum& checksum, BaseOp& source)
{
    checksum.getInputField(0)->attachField(*source.getOutputField(0));
    checksum.getCalculateChecksumFld().touch();
}

/// One row of given doubles, two to a page.
class Values : public BaseOp
{
public:
    explicit Values(std::vector<double> values) : BaseOp(0, 1), _values(std::move(values)) {}

    std::function<void()> beforePage = [] {};

private:
    void calcOutImageProps(int) override
    {
        getOutImg(0)->setImgExt(row(KXint64(_values.size())));
        getOutImg(0)->setPageExt(row(2));
        getOutImg(0)->setDataType(7);
    }
    void calcOutSubImage(SubImg* out, int, SubImg*) override
    {
        beforePage();
        for (size_t i = 0, x = size_t(out->getBox().first.x); i < 2; ++i, ++x) {
            static_cast<double*>(out->getData())[i] = x < _values.size() ? _values[x] : 999;
        }
    }

    std::vector<double> _values;
};

/// What a checksum should find in a test image, one voxel at a time. The pages decide the order of the additions.
class PlainLoops
{
public:
    explicit PlainLoops(const TestParams& params) : _params(params)
    {
        const ImageVector pages = params.getImgExt().divCeil(params.getPageExt());
        for (KXint64 page = 0; page < pages.componentProduct(); ++page) {
            ImageVector first = _position(page, pages), extent;
            for (int d = 0; d < 6; ++d) {
                first[d] *= params.getPageExt()[d];
                extent[d] = std::min(params.getPageExt()[d], params.getImgExt()[d] - first[d]);
            }
            for (KXint64 voxel = 0; voxel < extent.componentProduct(); ++voxel) {
                _add(first.x + voxel % extent.x, first.y + voxel / extent.x % extent.y, first.x);
            }
        }
    }

    KXint64 count = 0;
    double sum = 0, minimum = INFINITY, maximum = -INFINITY, checksum = 0;

private:
    static ImageVector _position(KXint64 number, const ImageVector& extent)
    {
        ImageVector position;
        for (int d = 0; d < 6; number /= extent[d++]) {
            position[d] = number % extent[d];
        }
        return position;
    }

    double _value(KXint64 x, KXint64 y, KXint64 rowStart)
    {
        static const double ranges[10][2] = {{-128, 127},         {0, 255},
                                             {-32768, 32767},     {0, 65535},
                                             {INT_MIN, INT_MAX},  {0, UINT_MAX},
                                             {-FLT_MAX, FLT_MAX}, {-DBL_MAX, DBL_MAX},
                                             {-DBL_MAX, DBL_MAX}, {-0x1p63, 0x1p63 - 1024}};
        const int type = _params.getDataType();
        const double low = ranges[type][0], high = ranges[type][1], width = double(_params.getImgExt().x);
        if (_params.getFillPattern() != TestParams::FILL_X_RAMP) {
            const bool isHigh[] = {true, y % 2 == 1, (x + y) % 2 == 1};
            return isHigh[_params.getFillPattern()] ? high : low;
        }
        if (type == 7 || type == 8) {
            return (low + double(x) * (high / width)) - double(x) * (low / width);
        }
        const double step = (high - low) / width;
        _ramp = x == rowStart ? double(x) * step + low : _ramp + step;
        return type == 6 ? double(float(_ramp)) : std::trunc(_ramp);
    }

    void _add(KXint64 x, KXint64 y, KXint64 rowStart)
    {
        const double value = _value(x, y, rowStart);
        KXint64 product = 0;
        __builtin_mul_overflow(value >= -0x1p63 && value < 0x1p63 ? KXint64(value) : LLONG_MIN, x, &product);
        ++count;
        sum += value;
        checksum += double(product);
        minimum = std::min(minimum, value);
        maximum = std::max(maximum, value);
    }

    TestParams _params;
    double _ramp = 0;
};

void expectPlainTotals(const TestImgState& state)
{
    TestInput input(state);
    Checksum checksum;
    calculate(checksum, input);
    const PlainLoops plain(state.getParams());
    EXPECT_EQ(checksum.getNumVoxelFld().getIntValue(), plain.count);
    EXPECT_EQ(checksum.getVoxelSumFld().getDoubleValue(), plain.sum);
    EXPECT_EQ(checksum.getMinFld().getDoubleValue(), plain.minimum);
    EXPECT_EQ(checksum.getMaxFld().getDoubleValue(), plain.maximum);
    EXPECT_EQ(checksum.getChecksumFld().getDoubleValue(), plain.checksum);
}

using Checking = DiagnosisFixture;

} // namespace

TEST_F(Checking, theTableCombinesItsListsAndLimitsThePages)
{
    const ImageVector one(1), largest(29, 37, 31, 3, 7, 61);
    const struct
    {
        unsigned number;
        ImageVector extent, pageExt;
        int dataType, pattern;
    } cases[] = {
        {0, one, one, 1, 0},
        {13, one, {5, 3, 5, 3, 2, 3}, 2, 0},
        {120, {2, 1, 2, 1, 2, 1}, one, 1, 0},
        {1320, {512, 512, 16, 2, 1, 1}, row(32), 1, 0},
        {1495, {512, 512, 32, 1, 1, 1}, {2, 1, 11, 1, 1, 1}, 4, 0},
        {1590, largest, {56, 4, 1, 1, 1, 1}, 1, 0},
        {1680, one, one, 1, 1},
        {6719, largest, {2049, 1025, 1, 1, 1, 1}, 9, 3},
        {7000, one, one, 1, 0}};
    for (const auto& expected : cases) {
        const TestParams params = TestImgState(expected.number).getParams();
        EXPECT_TRUE(params.getImgExt() == expected.extent && params.getPageExt() == expected.pageExt)
            << expected.number;
        EXPECT_EQ(params.getDataType(), expected.dataType) << expected.number;
        EXPECT_EQ(params.getFillPattern(), expected.pattern) << expected.number;
    }
    EXPECT_TRUE(TestImgState::isBiggerThan(1079, 32768));
    EXPECT_FALSE(TestImgState::isBiggerThan(1080, 32768));
    EXPECT_FALSE(TestImgState::isBiggerThan(6720, UINT_MAX));

    TestImgState state(5);
    state.setParams(7000);
    EXPECT_EQ(state.getParamIndex(), 5);
    state.setParams(TestParams(row(1 << 30), one, 1, TestParams::FILL_STRIPES));
    EXPECT_EQ(state.getParamIndex(), -1);
    EXPECT_EQ(state.getParams().getPageExt().x, 128) << "the limit gives up there";
}

TEST_F(Checking, totalsEqualPlainLoopsForAllPatternsTypesAndPagings)
{
    Reports reports;
    const ImageVector extent(13, 7, 3, 2, 2, 3);
    const ImageVector pagings[] = {
        extent, ImageVector(1), {5, 3, 2, 3, 1, 2}, {32, 32, 1, 1, 1, 1}, {1, 4, 1, 1, 1, 5}};
    for (int pattern = 0; pattern < 4; ++pattern) {
        for (int type = 0; type < 10; ++type) {
            for (const ImageVector& pageExt : pagings) {
                SCOPED_TRACE(testing::Message() << pattern << ", " << type << ", " << pageExt.print("", " ", ""));
                expectPlainTotals(image(extent, pageExt, type, pattern));
            }
        }
    }
    expectPlainTotals(TestImgState(6503)); // a ramp of 512 x 512 x 32 voxels of int16
    EXPECT_TRUE(reports.infos.empty());
}

TEST_F(Checking, patternsLieWhereTheyShould)
{
    const double top = FLT_MAX;
    const struct
    {
        int dataType, pattern;
        std::vector<double> voxels;
    } cases[] = {
        {0, 1, {-128, -128, -128, 127, 127, 127}},
        {1, 2, {0, 255, 0, 255, 0, 255}},
        {1, 3, {0, 85, 170, 0, 85, 170}},
        {12, 2, {-top, top, -top, top, -top, top}}};
    for (const auto& expected : cases) {
        TestInput input(image({3, 2, 1, 1, 1, 1}, {2, 3, 1, 1, 1, 1}, expected.dataType, expected.pattern));
        EXPECT_EQ(voxelsOf(input), expected.voxels);
    }
    TestInput doubles(image(row(4), row(3), 7, 3));
    const std::vector<double> ramp = voxelsOf(doubles);
    for (size_t x = 0; x < 4; ++x) {
        EXPECT_NEAR(ramp[x] / DBL_MAX, double(x) / 2 - 1, 1e-15);
    }
}

TEST_F(Checking, aPageHasTheOuterValueWhereNoPatternIs)
{
    Reports reports;
    struct Pages : TestInput
    {
        using TestInput::TestInput;
        std::vector<uint8_t> page(KXint64 length)
        {
            getOuterFillValueFld().setDoubleValue(-2.5);
            updateImageProps(this, 0);
            std::vector<uint8_t> voxels(size_t(length), 1);
            SubImg out;
            out.setDataType(1);
            out.setBox({ImageVector(), row(length) + -1});
            out.setData(voxels.data());
            calcOutSubImage(&out, 0, nullptr);
            return voxels;
        }
    };
    EXPECT_EQ(Pages(image(row(3), row(5), 1, 3)).page(5), (std::vector<uint8_t>{0, 85, 170, 254, 254}));
    EXPECT_EQ(Pages(image(row(2), row(2), 1, 4)).page(2), (std::vector<uint8_t>{254, 254}));
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(reports.infos[0].handling.find("Continuing, but not filling output page."), 0u);
}

TEST_F(Checking, testInputDescribesAndAnnouncesTheChosenImage)
{
    const Module input("TestInput", {{"testNum", "9999"}, {"numTests", "10"}});
    EXPECT_EQ(input.value("numTests"), "6719");
    EXPECT_EQ(
        input.value("infoView"),
        "TestNumber  :9999\nImage Ext   :(29,37,31,3,7,61)\nPage Ext    :(2049,1025,1,1,1,1)\nFill Pattern:3\n"
        "Data Type   :int64\nMin Value   :-9.223372e+18\nMax Value   :9.223372e+18");

    int announced = 0;
    const KXSensor sensor(input.field("output0"), [&](void*) { ++announced; });
    input.set("testNum", "1");
    EXPECT_EQ(announced, 1);
    input.set("autoApply", "FALSE");
    input.set("testNum", "-1");
    EXPECT_TRUE(input.has("infoView", "unsigned int8\nMin Value   :       0\nMax Value   :     255"));
    EXPECT_EQ(announced, 1);
    input.touch("update");
    EXPECT_EQ(announced, 2);
}

TEST_F(Checking, aRunEndsWithItsTimeItsButtonOrTheTable)
{
    TestInput input;
    const auto run = [&](KXint64 seconds) {
        input.getNumSecsFld().setIntValue(seconds);
        input.getRunTestsFld().touch();
        return input.getTestState().getParamIndex();
    };
    EXPECT_EQ(run(-1), 0);
    EXPECT_EQ(run(100000), 6718);
    KXHostSetBreakCheckCB(&input, [](void* module, void** pressed) {
        static bool wasPressed = false;
        const TestInput& self = *static_cast<TestInput*>(module);
        if (self.getTestIdxFld().getIntValue() == 7 && !std::exchange(wasPressed, true)) {
            *pressed = &self.getRunTestsFld();
        }
        return 0;
    });
    EXPECT_EQ(run(100000), 7);
    KXHostSetBreakCheckCB(nullptr, nullptr);
}

TEST_F(Checking, weightsAreCutAndProductsWrap)
{
    const struct
    {
        std::vector<double> voxels;
        double checksum;
        KXint64 integer;
    } cases[] = {
        {{-3, 5}, 5, 5},
        {{7, 0, -2.5, 0.9, 1}, 0, 0},
        {{0, NAN}, -0x1p63, LLONG_MIN},
        {{0, 1e19, 0x1p62}, -0x1p64, LLONG_MIN}};
    for (const auto& expected : cases) {
        Values values(expected.voxels);
        Checksum checksum;
        calculate(checksum, values);
        EXPECT_EQ(checksum.getChecksumFld().getDoubleValue(), expected.checksum);
        EXPECT_EQ(checksum.getIntChecksumFld().getIntValue(), expected.integer);
        EXPECT_LE(checksum.getMinFld().getDoubleValue(), checksum.getMaxFld().getDoubleValue());
    }
}

TEST_F(Checking, comparisonsFollowTheirFieldsAndFormAChain)
{
    Reports reports;
    Values values({-3, 5});
    Checksum first, second;
    second.getCascdeInputFld().attachField(first.getReportOutputFld());
    EXPECT_EQ(second.getStatusFld().getStringValue(), "No result yet");
    second.getDescriptionFld().setStringValue("Second");
    second.getFieldContainer().getField("postKXError")->setStringValue("TRUE");
    calculate(first, values);
    calculate(second, values);
    const StringField& report = second.getReportOutputFld();
    EXPECT_EQ(
        report.getStringValue(), "Checksum Test : Checksum comparison failed\nSecond : Checksum comparison failed");
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(reports.infos[0].handling, "Checksum comparison failed");

    second.getControlCheckSumFld().setDoubleValue(5);
    EXPECT_EQ(report.getStringValue(), "Checksum Test : Checksum comparison failed");
    first.getEpsilonFld().setDoubleValue(-0.5);
    first.getControlCheckSumFld().setDoubleValue(5.6);
    EXPECT_NE(report.getStringValue(), "");
    first.getControlCheckSumFld().setDoubleValue(5.5);
    EXPECT_EQ(report.getStringValue(), "");
    EXPECT_EQ(first.getStatusFld().getStringValue(), "Okay");

    values.getOutputField(0)->notifyAttachments();
    EXPECT_EQ(first.getStatusFld().getStringValue(), "No result yet");
    first.getControlCheckSumFld().setDoubleValue(0);
    EXPECT_EQ(first.getStatusFld().getStringValue(), "No result yet") << "no voxel was read";
}

TEST_F(Checking, anImageThatWasNotReadToItsEndIsNeverOkay)
{
    Values values({0, 0, 0});
    Checksum checksum;
    calculate(checksum, values);
    EXPECT_EQ(checksum.getStatusFld().getStringValue(), "Okay");

    values.beforePage = [] { throw 1; };
    values.getOutputField(0)->notifyAttachments();
    EXPECT_ANY_THROW(calculate(checksum, values));
    EXPECT_NE(checksum.getReportOutputFld().getStringValue(), "");

    values.beforePage = [&] { values.getOutputField(0)->notifyAttachments(); };
    calculate(checksum, values);
    EXPECT_EQ(checksum.getStatusFld().getStringValue(), KXGetErrorCodeDescription(KX_OPERATION_INTERRUPTED));

    Checksum alone;
    alone.getCalculateChecksumFld().touch();
    EXPECT_NE(alone.getReportOutputFld().getStringValue(), "") << "there is no image";
}

TEST_F(Checking, autoComputeCalculatesOnceForEachCause)
{
    TestInput input;
    const Module checksum("Checksum", {{"cascadeInput", "stored"}, {"status", "Okay"}});
    EXPECT_EQ(checksum.value("cascadeInput") + checksum.value("status"), "No result yet");
    int calculations = 0;
    const KXSensor sensor(
        checksum.field("status"), [&](void*) { calculations += checksum.has("status", "calculating"); });
    static_cast<Field*>(checksum.field("input0"))->attachField(*input.getOutputField(0));
    EXPECT_EQ(calculations, 0);
    checksum.set("autoCompute", "TRUE");
    EXPECT_EQ(calculations, 1);
    input.getTestIdxFld().setIntValue(240);
    EXPECT_EQ(calculations, 2);
    EXPECT_EQ(checksum.value("voxelSum"), "765");
    KXBeginLoadFields(checksum.get());
    KXEndLoadFields(checksum.get());
    EXPECT_EQ(calculations, 3);
}

TEST_F(Checking, errorTestReportsAndThrows)
{
    Reports reports;
    ErrorTest module;
    module.getMessTypeFld().setEnumValue(KX_PROGRAMMING_ERROR);
    module.getMessTextFld().setStringValue("text");
    const std::pair<const char*, KXMessageType> buttons[] = {
        {"informationPrint", KX_INFORMATION},
        {"warningPrint", KX_WARNING},
        {"errorPrint", KX_ERROR},
        {"fatalPrint", KX_FATAL}};
    for (const auto& [name, type] : buttons) {
        module.getFieldContainer().getField(name)->touch();
        EXPECT_EQ(reports.infos.back().messageType, type);
        EXPECT_NE(reports.infos.back().message.find("ProgrammingError"), std::string::npos);
        EXPECT_EQ(reports.infos.back().handling.substr(0, 4), "text");
    }
    module.getOtherPrintFld().touch();
    module.getDebugPrintFld().touch();
    module.getAssertFld().touch();
    ASSERT_EQ(reports.infos.size(), 5u);
    EXPECT_TRUE(reports.infos[4].messageType == KX_OTHER && reports.infos[4].message == "text");
    EXPECT_THROW(module.getExecuteErrThrowFld().touch(), int);
    EXPECT_THROW(module.getExecuteMsgThrowFld().touch(), std::string);
}

TEST_F(Checking, errorTestEndsTheProcess)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    ErrorTest module;
    module.getMessTypeFld().setEnumValue(3);
    EXPECT_EXIT(module.getExit0Fld().touch(), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(module.getStdCerrPrintFld().touch();
                module.getExitWithCodeFld().touch(), testing::ExitedWithCode(3), "Default Message Text");
    EXPECT_DEATH(module.getAbortFld().touch(), "");
    EXPECT_DEATH(module.getNullAccessFld().touch(), "");
    EXPECT_DEATH(module.getExecuteThrowFld().touch(), "terminate");
}
