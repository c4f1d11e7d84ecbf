#include "TestImages.h"

#include "kxPageDispatch.h"
#include "kxValueCast.h"

#include <iterator>
#include <stdexcept>

namespace kx {

KX_CLASS_SOURCE(TestFormula)
KX_CLASS_SOURCE(TestScale)
KX_CLASS_SOURCE(TestSmooth)
KX_CLASS_SOURCE(TestSum)
KX_CLASS_SOURCE(TestFaulty)

namespace {

enum Fault {
    NoFault,
    InvalidType,
    EmptyImage,
    MinimumAboveMaximum,
    InvalidPages,
    HugePages,
    ThrowInProperties,
    HugeInput,
    ThrowInPage
};
const char* const faults[] = {"None",      "InvalidType",       "EmptyImage", "MinimumAboveMaximum", "InvalidPages",
                              "HugePages", "ThrowInProperties", "HugeInput",  "ThrowInPage"};

template <class T> T toVoxel(double number)
{
    if constexpr (std::is_arithmetic_v<T>) {
        return valueCast<T>(number);
    } else {
        return T(number);
    }
}

/// Calls row(first voxel's position, voxels, length) for every row of a page.
template <class T, class Row> void forEachRow(const TSubImg<T>& page, Row row)
{
    kx::forEachRow(
        page.getBox(), [&](const ImageVector& at, KXint64 length) { row(at, page.voxelPointer(at), length); });
}

} // namespace

TestFormula::TestFormula() : BaseOp(0, 1)
{
    handleNotificationOff();
    getFieldContainer().addField(_extent = new VectorField("extent"), true);
    _extent->setVectorValue(ImageVector(100, 80, 10, 1, 1, 1));
    getFieldContainer().addField(_pageExtent = new VectorField("pageExtent"), true);
    _pageExtent->setVectorValue(ImageVector(128, 128, 1, 1, 1, 1));
    getFieldContainer().addField(_dataType = new KXDataTypeField("dataType"), true);
    _dataType->setDataTypeValue(2);
    _offset = getFieldContainer().addDouble("offset");
    _numPages = getFieldContainer().addInt("numPages");
    handleNotificationOn();
}

void TestFormula::handleNotification(Field* field)
{
    if (field != _numPages) {
        getFieldContainer().getOutputConnectorField(0)->notifyAttachments();
    }
}

void TestFormula::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    const ImageVector extent = _extent->getVectorValue();
    image.setImgExt(extent);
    image.setPageExt(_pageExtent->getVectorValue());
    image.setDataType(_dataType->getDataTypeValue());
    image.setMinVoxelValue(_offset->getDoubleValue());
    image.setMaxVoxelValue(_offset->getDoubleValue() + double(ImageVector::dot(extent + -1, {1, 3, 7, 11, 13, 17})));
}

void TestFormula::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    _numPages->setIntValue(_numPages->getIntValue() + 1);
    dispatchPage("TestImages", out, [&](auto& page) {
        forEachRow(page, [&](const ImageVector& at, auto* voxels, KXint64 length) {
            using T = std::decay_t<decltype(*voxels)>;
            const double first = double(ImageVector::dot(at, {1, 3, 7, 11, 13, 17})) + _offset->getDoubleValue();
            for (KXint64 i = 0; i < length; ++i) {
                voxels[i] = toVoxel<T>(first + double(i));
            }
        });
    });
}

TestScale::TestScale() : BaseOp(1, 1)
{
    handleNotificationOff();
    _factor = getFieldContainer().addDouble("factor");
    _factor->setDoubleValue(1);
    _summand = getFieldContainer().addDouble("summand");
    setThreadSupport(64);
    handleNotificationOn();
}

void TestScale::handleNotification(Field* /*field*/)
{
    getFieldContainer().getOutputConnectorField(0)->notifyAttachments();
}

void TestScale::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    const double factor = _factor->getDoubleValue();
    const double summand = _summand->getDoubleValue();
    dispatchPage("TestImages", out, in, [&](auto& page, auto& input) {
        const SubImgBox box = page.getBox();
        auto* const to = page.voxelPointer(box.first);
        const auto* const from = input.voxelPointer(box.first);
        using T = std::decay_t<decltype(*to)>;
        const KXint64 count = KXint64(page.getNumVoxels());
        for (KXint64 i = 0; i < count; ++i) {
            to[i] = toVoxel<T>(static_cast<double>(from[i]) * factor + summand);
        }
    });
}

SubImgBox TestSmooth::calcInSubImageBox(int /*input*/, const SubImgBox& outBox, int /*output*/)
{
    SubImgBox box = outBox;
    --box.first.x;
    ++box.last.x;
    return box;
}

void TestSmooth::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    dispatchPage("TestImages", out, in, [&](auto& page, auto& input) {
        forEachRow(page, [&](const ImageVector& at, auto* voxels, KXint64 length) {
            using T = std::decay_t<decltype(*voxels)>;
            const auto* const from = input.voxelPointer(at);
            for (KXint64 i = 0; i < length; ++i) {
                voxels[i] = toVoxel<T>(
                    (static_cast<double>(from[i - 1]) + static_cast<double>(from[i]) +
                     static_cast<double>(from[i + 1])) /
                    3);
            }
        });
    });
}

int TestSum::handleInput(int input, int /*state*/) const
{
    return input == 1 ? ALLOW_INPUT : INVALIDATE_OUTPUT;
}

void TestSum::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    image.setDataType(7);
    if (const PagedImg* second = getUpdatedInImg(1)) {
        image.setMinVoxelValue(image.getMinVoxelValue() + second->getMinVoxelValue());
        image.setMaxVoxelValue(image.getMaxVoxelValue() + second->getMaxVoxelValue());
    }
}

void TestSum::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    double* const sum = static_cast<double*>(out->getData());
    const double* const first = static_cast<const double*>(in[0].getData());
    const double* const second = static_cast<const double*>(in[1].getData());
    for (size_t i = 0; i < out->getNumVoxels(); ++i) {
        sum[i] = first[i] + (second ? second[i] : 0);
    }
}

TestFaulty::TestFaulty() : BaseOp(1, 1)
{
    handleNotificationOff();
    _fault = getFieldContainer().addEnum("fault", faults, int(std::size(faults)));
    handleNotificationOn();
}

void TestFaulty::handleNotification(Field* /*field*/)
{
    getFieldContainer().getOutputConnectorField(0)->notifyAttachments();
}

void TestFaulty::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    switch (_fault->getEnumValue()) {
    case InvalidType:
        image.setDataType(-2);
        break;
    case EmptyImage:
        image.setOutOfDate();
        break;
    case MinimumAboveMaximum:
        image.setMinVoxelValue(3);
        image.setMaxVoxelValue(-4);
        break;
    case InvalidPages:
        image.setPageExt({0, 1, -1, 3, 2, 7});
        break;
    case HugePages:
        image.setPageExt({65536, 65536, 65536, 65536, 1, 1}); // as many voxels as 64 bits can't count
        break;
    case ThrowInProperties:
        throw std::runtime_error("This module throws in its properties.");
    }
}

SubImgBox TestFaulty::calcInSubImageBox(int /*input*/, const SubImgBox& outBox, int /*output*/)
{
    return _fault->getEnumValue() == HugeInput ? SubImgBox(ImageVector(0), {100000, 100000, 100000, 0, 0, 0}) : outBox;
}

void TestFaulty::calcOutSubImage(SubImg* out, int output, SubImg* in)
{
    if (_fault->getEnumValue() == ThrowInPage) {
        throw std::runtime_error("This module throws in its pages.");
    }
    BaseOp::calcOutSubImage(out, output, in);
}

} // namespace kx
