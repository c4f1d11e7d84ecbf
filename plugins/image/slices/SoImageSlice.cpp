#include "SoImageSlice.h"

#include "kxCAPI.h"
#include "kxDicomTree.h"
#include "sceneBridge.h"

#include <Inventor/nodes/SoBaseColor.h>
#include <Inventor/nodes/SoCoordinate3.h>
#include <Inventor/nodes/SoFaceSet.h>
#include <Inventor/nodes/SoLightModel.h>
#include <Inventor/nodes/SoTextureCoordinate2.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <vector>

SO_NODE_SOURCE(SoImageSlice)

namespace {

/// More than a screen shows, and few enough for a frame.
constexpr int _maxTextureSide = 4096;

struct Shades
{
    double lowest;
    double highest;
    bool areInverted;
};

/// Of a DICOM tag; empty when the image has none of that kind.
std::string textOf(const SoSFKXImage& image, const char* keyword, Tagwood::VRCType kind)
{
    const auto tags = kx::getDicomTreeFromImagePropertyExtension(
        image.getImagePropertyExtensionByType(kx::DicomTreeImagePropertyExtension::getClassTypeId()->getName()));
    const auto tag = tags ? tags->getTag(keyword, Tagwood::ALL_TAGS) : nullptr;
    return tag && Tagwood::isType(tag->info().vr(), kind) ? tag->toString() : std::string();
}

/// DICOM images may have their brightest value lowest, or stored values that fall where the real ones rise. Their tags
/// come along through filters, but a mask is no such image.
bool isInverted(const SoSFKXImage& image)
{
    const std::string colors = textOf(image, "PhotometricInterpretation", Tagwood::VRC_STRING);
    const std::string slope = textOf(image, "RescaleSlope", Tagwood::VRC_STRING);
    const bool isBrightLow = colors.compare(0, 11, "MONOCHROME1") == 0;
    const bool isFalling = !slope.empty() && slope.find('-') == slope.find_first_not_of(' ');
    return isBrightLow != isFalling && image.getMaxValue() > 1;
}

/// Colours are shown as they are. Of their 16 bits often only 12 are in use: DICOM files say so, unless they number the
/// colours of a palette, which uses all bits. Others leave it to their highest value.
Shades shadesOf(const SoSFKXImage& image)
{
    int type = 0;
    image.getType(type);
    const int uint8 = 1, uint16 = 3;
    const bool hasColors = image.getChannels() >= 3;
    if (hasColors && (type == uint8 || type == uint16)) {
        const int allBits = type == uint8 ? 8 : 16,
                  storedBits = std::atoi(textOf(image, "BitsStored", Tagwood::VRC_USHORT).c_str()),
                  neededBits = 2 * int(std::ceil(std::log2(std::clamp(image.getMaxValue(), 255., 65535.) + 1) / 2));
        const std::string colors = textOf(image, "PhotometricInterpretation", Tagwood::VRC_STRING);
        const bool hasPalette = colors.compare(0, 7, "PALETTE") == 0;
        const int bits = hasPalette ? allBits : std::min(storedBits > 0 ? storedBits : neededBits, allBits);
        return {0, std::max((1 << bits) - 1., image.getMaxValue()), false};
    }
    const double lowest = image.getMinValue();
    return {lowest, std::max(image.getMaxValue(), lowest + 1e-9), !hasColors && isInverted(image)};
}

int meanOf(const unsigned char* first, int64_t rowLength, int64_t width, int64_t height)
{
    int64_t sum = width * height / 2;
    for (int64_t y = 0; y < height; ++y) {
        sum = std::accumulate(first + y * rowLength, first + y * rowLength + width, sum);
    }
    return int(sum / (width * height));
}

} // namespace

void SoImageSlice::initClass()
{
    SO_NODE_INIT_CLASS(SoImageSlice, SoSeparator, "Separator");
}

SoImageSlice::SoImageSlice()
    : _imageSensor(scheduleCB, this), _sliceSensor(scheduleCB, this), _timeSensor(scheduleCB, this), _show(showCB, this)
{
    SO_NODE_CONSTRUCTOR(SoImageSlice);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(slice, (0));
    SO_NODE_ADD_FIELD(timePoint, (0));

    auto* const light = new SoLightModel;
    light->model = SoLightModel::BASE_COLOR;
    _texture = new SoTexture2;
    auto* const white = new SoBaseColor;
    white->rgb = SbColor(1, 1, 1);
    _texture->wrapS = _texture->wrapT = SoTexture2::CLAMP;
    auto* const place = new SoTextureCoordinate2;
    const SbVec2f corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    place->point.setValues(0, 4, corners);
    _corners = new SoCoordinate3;
    _face = new SoFaceSet;
    addChild(light);
    addChild(white);
    addChild(_texture);
    addChild(place);
    addChild(_corners);
    addChild(_face);

    _imageSensor.attach(&image);
    _sliceSensor.attach(&slice);
    _timeSensor.attach(&timePoint);
    show();
}

SoImageSlice::~SoImageSlice() = default;

void SoImageSlice::scheduleCB(void* self, SoSensor*)
{
    static_cast<SoImageSlice*>(self)->_show.schedule();
}

void SoImageSlice::showCB(void* self, SoSensor*)
{
    static_cast<SoImageSlice*>(self)->show();
}

void SoImageSlice::show()
{
    YTImageSize size;
    image.getSize(size);
    const auto nearest = [](int wanted, auto count) { return std::clamp(wanted, 0, std::max(0, int(count) - 1)); };
    YTImageSize position, extent(1);
    position.z = nearest(slice.getValue(), size.z);
    position.t = nearest(timePoint.getValue(), size.t);
    extent.x = size.x;
    extent.c = size.c >= 3 ? 3 : 1;

    // Each pixel of the texture is the mean of a square.
    const int64_t side = (std::max(size.x, size.y) + _maxTextureSide - 1) / _maxTextureSide;
    const int64_t width = side ? (size.x + side - 1) / side : 0, height = side ? (size.y + side - 1) / side : 0;
    std::vector<unsigned char> pixels(size_t(width * height * extent.c));
    const Shades shades = shadesOf(image);
    // As many rows at once as keep all processors busy. Where the cache may not hold the pages until the next rows,
    // at least a page, so that none is computed twice.
    const int64_t enough = 1 << 26;
    YTImageSize page;
    image.getPageSize(page);
    int type = 0;
    unsigned bytesPerVoxel = 0;
    image.getType(type, bytesPerVoxel);
    const bool staysInCache = page.x * page.y * page.c * bytesPerVoxel / 1024 < KXCacheGetMaxSizeKB() / 2;
    const int64_t rows = std::max(staysInCache ? 0 : page.y, enough / std::max<int64_t>(1, size.x));
    const int64_t rowsAtOnce = side ? std::max<int64_t>(1, rows / side) * side : 1;
    std::vector<unsigned char> planes;
    for (int64_t top = 0; top < size.y; top += rowsAtOnce) {
        position.y = top;
        extent.y = std::min(rowsAtOnce, size.y - top);
        planes.resize(size_t(extent.x * extent.y * extent.c));
        const int uint8 = 1;
        if (!image.getScaledTile6D(planes.data(), uint8, position, extent, shades.lowest, shades.highest, 0, 255)) {
            pixels.clear();
            break;
        }
        // Textures begin below, with the channels of a pixel side by side.
        for (int64_t y = 0; y < extent.y; y += side) {
            unsigned char* pixel = &pixels[size_t((height - 1 - (top + y) / side) * width * extent.c)];
            for (int64_t x = 0; x < size.x; x += side) {
                for (int64_t c = 0; c < extent.c; ++c) {
                    const unsigned char* first = &planes[size_t((c * extent.y + y) * extent.x + x)];
                    const int mean = meanOf(first, extent.x, std::min(side, size.x - x), std::min(side, extent.y - y));
                    *pixel++ = static_cast<unsigned char>(shades.areInverted ? 255 - mean : mean);
                }
            }
        }
    }
    if (pixels.empty()) {
        _texture->image.setValue(SbVec2s(0, 0), 0, nullptr);
        _face->numVertices.setNum(0);
        return;
    }
    _texture->image.setValue(SbVec2s(short(width), short(height)), int(extent.c), pixels.data());

    float voxelWidth = 1, voxelHeight = 1;
    image.getVoxelSize(voxelWidth, voxelHeight);
    const float right = float(size.x) * voxelWidth, top = float(size.y) * voxelHeight;
    const float x = right / std::max(right, top), y = top / std::max(right, top);
    const SbVec3f corners[] = {{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}};
    _corners->point.setValues(0, 4, corners);
    _face->numVertices = 4;
}

// When the library is loaded, and after the scene graph's own statics of this file.
[[maybe_unused]] static const bool isImageSliceRegistered = [] {
    InvInitInventor();
    SoImageSlice::initClass();
    return true;
}();
