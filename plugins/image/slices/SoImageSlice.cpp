#include "SoImageSlice.h"

#include "kxDataTypes.h"
#include "sceneBridge.h"

#include <Inventor/nodes/SoBaseColor.h>
#include <Inventor/nodes/SoCoordinate3.h>
#include <Inventor/nodes/SoFaceSet.h>
#include <Inventor/nodes/SoLightModel.h>
#include <Inventor/nodes/SoTextureCoordinate2.h>

#include <algorithm>
#include <vector>

SO_NODE_SOURCE(SoImageSlice)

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
    const int uint8 = 1;
    YTImageSize size;
    image.getSize(size);
    const int width = int(size.x), height = int(size.y), channels = size.c >= 3 ? 3 : 1;
    std::vector<unsigned char> planes(size_t(width) * size_t(height) * size_t(channels));
    const auto nearest = [](int wanted, auto count) { return std::clamp(wanted, 0, std::max(0, int(count) - 1)); };
    YTImageSize position, extent(1);
    position.z = nearest(slice.getValue(), size.z);
    position.t = nearest(timePoint.getValue(), size.t);
    extent.x = width;
    extent.y = height;
    extent.c = channels;
    const double highest = std::max(image.getMaxValue(), image.getMinValue() + 1e-9);
    if (planes.empty() ||
        !image.getScaledTile6D(planes.data(), uint8, position, extent, image.getMinValue(), highest, 0, 255)) {
        _texture->image.setValue(SbVec2s(0, 0), 0, nullptr);
        _face->numVertices.setNum(0);
        return;
    }

    // Textures begin below, with the channels of a pixel side by side.
    const size_t plane = size_t(width) * size_t(height);
    std::vector<unsigned char> pixels(planes.size());
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            for (int c = 0; c < channels; ++c) {
                pixels[(size_t(height - 1 - y) * size_t(width) + size_t(x)) * size_t(channels) + size_t(c)] =
                    planes[size_t(c) * plane + size_t(y) * size_t(width) + size_t(x)];
            }
        }
    }
    _texture->image.setValue(SbVec2s(short(width), short(height)), channels, pixels.data());

    float voxelWidth = 1, voxelHeight = 1;
    image.getVoxelSize(voxelWidth, voxelHeight);
    const float right = float(width) * voxelWidth, top = float(height) * voxelHeight;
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
