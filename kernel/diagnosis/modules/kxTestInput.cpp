#include "kxTestInput.h"

#include "kxHandlingOff.h"
#include "kxPageDispatch.h"
#include "kxValueCast.h"

#include <chrono>
#include <cmath>
#include <iomanip>
#include <sstream>

namespace kx {

KX_CLASS_SOURCE(TestInput)

namespace {

/// Integers keep their low bits: -1 is 255 in eight of them.
template <class T> T toVoxel(double number)
{
    if constexpr (std::is_integral_v<T>) {
        return static_cast<T>(valueCast<KXint64>(number));
    } else {
        return T(number);
    }
}

template <class T> void writeRamp(T* row, KXint64 firstX, KXint64 length, const ImageProperties& image)
{
    const double min = image.getMinVoxelValue();
    const double max = image.getMaxVoxelValue();
    const double width = double(image.getImgExt().x);
    const double step = (max - min) / width;
    if (std::isinf(step)) {
        // The range of a double is no double: go the two halves of the way apart.
        for (KXint64 i = 0; i < length; ++i) {
            const double x = double(firstX + i);
            row[i] = toVoxel<T>((min + x * (max / width)) - x * (min / width));
        }
        return;
    }
    double value = double(firstX) * step + min;
    for (KXint64 i = 0; i < length; ++i, value += step) {
        row[i] = toVoxel<T>(value);
    }
}

/// False for a pattern that does not exist.
template <class T>
bool writeRow(T* row, const ImageVector& start, KXint64 length, const ImageProperties& image, int pattern)
{
    const T values[] = {toVoxel<T>(image.getMinVoxelValue()), toVoxel<T>(image.getMaxVoxelValue())};
    switch (pattern) {
    case TestParams::FILL_MAX_VALUE:
        std::fill_n(row, length, values[1]);
        return true;
    case TestParams::FILL_STRIPES:
        std::fill_n(row, length, values[start.y & 1]);
        return true;
    case TestParams::FILL_CHECKERBOARD:
        for (KXint64 i = 0; i < length; ++i) {
            row[i] = values[(start.x + i + start.y) & 1];
        }
        return true;
    case TestParams::FILL_X_RAMP:
        writeRamp(row, start.x, length, image);
        return true;
    }
    return false;
}

template <class T> void fillPage(TSubImg<T>& page, const ImageProperties& image, int pattern, double outerValue)
{
    const SubImgBox region = SubImgBox::intersect(page.getBox(), image.getImageBox());
    if (region != page.getBox()) {
        page.fillSubImg(toVoxel<T>(outerValue));
    }
    // A page has two kinds of rows at most, those with even and with odd y. The first of each is copied to the others.
    const T* models[2] = {};
    forEachRow(region, [&](const ImageVector& start, KXint64 length) {
        T* const row = page.voxelPointer(start);
        const T*& model = models[start.y & 1];
        if (model) {
            std::copy_n(model, length, row);
        } else if (writeRow(row, start, length, image, pattern)) {
            model = row;
        } else {
            std::fill_n(row, length, toVoxel<T>(outerValue));
            KXErrorOutput.printAndNotify(
                KX_FATAL, "KX", "Function=", "TestInput::calcOutSubImage", KX_BAD_PARAMETER,
                "Continuing, but not filling output page.", "kxTestInput", __LINE__);
        }
    });
}

} // namespace

TestInput::TestInput() : BaseOp(0, 1)
{
    _init();
}

TestInput::TestInput(const TestImgState& state) : TestInput()
{
    _state = state;
}

void TestInput::_init()
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _outerValue = fields.addDouble("outerImageValue");
    _update = fields.addNotify("update");
    _numSecs = fields.addInt("numSecs");
    _runTests = fields.addNotify("runTests");
    _testNum = fields.addInt("testNum");
    _numTests = fields.addInt("numTests");
    _autoApply = fields.addBool("autoApply");
    _infoView = fields.addString("infoView");

    _numSecs->setIntValue(5);
    _autoApply->setBoolValue(true);
    _updateTest();
}

void TestInput::activateAttachments()
{
    const ModuleUse use(*this);
    BaseOp::activateAttachments();
    _updateTest();
}

void TestInput::handleNotification(Field* field)
{
    if (field == _update) {
        _announceImage();
    } else if (field == _testNum || field == _autoApply || field == _numSecs) {
        _updateTest();
    } else if (field == _runTests) {
        _runThroughImages();
    }
}

void TestInput::_updateTest()
{
    const KXint64 highest = TestImgState::getMaxIndex();
    _numTests->setIntValue(highest);
    _state = TestImgState(static_cast<unsigned>(std::min(_testNum->getIntValue(), highest)));
    _showInfo();
    if (_autoApply->getBoolValue()) {
        _announceImage();
    }
}

void TestInput::_showInfo()
{
    const TestParams& params = _state.getParams();
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << std::setprecision(8);
    text << "TestNumber  :" << _testNum->getIntValue();
    text << "\nImage Ext   :" << params.getImgExt().print("(", ",", ")");
    text << "\nPage Ext    :" << params.getPageExt().print("(", ",", ")");
    text << "\nFill Pattern:" << params.getFillPattern();
    text << "\nData Type   :" << KXNameFromDataType(params.getDataType());
    text << "\nMin Value   :" << std::setw(8) << KXDataTypeMin(params.getDataType());
    text << "\nMax Value   :" << std::setw(8) << KXDataTypeMax(params.getDataType());
    _infoView->setStringValue(text.str());
}

void TestInput::_announceImage()
{
    getOutputField(0)->notifyAttachments();
}

void TestInput::_runThroughImages()
{
    const auto start = std::chrono::steady_clock::now();
    for (unsigned number = 0; number < TestImgState::getMaxIndex(); ++number) {
        {
            const HandlingOff quiet(*this);
            _testNum->setIntValue(number);
        }
        _updateTest();
        _announceImage();
        const bool isStopped = _isStopPressed();
        const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
        if (isStopped || double(_numSecs->getIntValue()) < elapsed.count()) {
            return;
        }
    }
}

/// Any stop button counts: once one is pressed, connected modules can compute nothing more.
bool TestInput::_isStopPressed() const
{
    bool isPressed = shouldTerminate();
    while (const NotifyField* field = getPressedNotifyField()) {
        isPressed = isPressed || field == _runTests;
    }
    return isPressed;
}

void TestInput::calcOutImageProps(int /*output*/)
{
    const TestParams& params = _state.getParams();
    PagedImg& image = *getOutImg(0);
    image.setImgExt(params.getImgExt());
    image.setPageExt(params.getPageExt());
    image.setDataType(params.getDataType());
    image.setMinVoxelValue(KXDataTypeMin(params.getDataType()));
    image.setMaxVoxelValue(KXDataTypeMax(params.getDataType()));
}

SubImgBox TestInput::calcInSubImageBox(int /*input*/, const SubImgBox& /*outBox*/, int /*output*/)
{
    return SubImgBox();
}

void TestInput::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    KX_TRACE("TestInput::calcOutSubImage( )");
    dispatchPage("kxTestInput", out, [this](auto& page) {
        fillPage(page, *getOutImg(0), _state.getParams().getFillPattern(), _outerValue->getDoubleValue());
    });
}

} // namespace kx
