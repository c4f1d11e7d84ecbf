/*
 * Turns one slice of an image into a height field of quads whose points and greys come from the
 * voxel values. A change of a watched field runs _updateSurface, which empties the shape, reports
 * on the image, reads the slice and hands it to _buildMesh. The mesh's switch is turned off first
 * and on last, so a failure on the way leaves nothing to draw. Points and colours live in one
 * vertex property, shared by the separator and the mesh.
 */
#include "SoGlintIntensityProfile.h"

#include <Inventor/nodes/SoQuadMesh.h>
#include <Inventor/nodes/SoShapeHints.h>
#include <Inventor/nodes/SoSwitch.h>
#include <Inventor/nodes/SoVertexProperty.h>

SO_NODE_SOURCE(SoGlintIntensityProfile)

void SoGlintIntensityProfile::initClass()
{
    // Must have run before the first node is made. The run-time type hangs directly under
    // SoSeparator, past the C++ base SoGlintCompound.
    SO_NODE_INIT_CLASS(SoGlintIntensityProfile, SoSeparator, "Separator");
}

SoGlintIntensityProfile::SoGlintIntensityProfile()
    : _vertices(new SoVertexProperty), _mesh(new SoQuadMesh), _meshSwitch(new SoSwitch)
{
    SOGLINT_TRACE(SoGlintIntensityProfile::SoGlintIntensityProfile);
    SO_NODE_CONSTRUCTOR(SoGlintIntensityProfile);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(info, ("Input is invalid"));
    SO_NODE_ADD_FIELD(sign, (TRUE));
    SO_NODE_ADD_FIELD(min, (-999999));
    SO_NODE_ADD_FIELD(max, (999999));
    SO_NODE_ADD_FIELD(minGrey, (-999999));
    SO_NODE_ADD_FIELD(maxGrey, (999999));
    SO_NODE_ADD_FIELD(heightScale, (1));
    SO_NODE_ADD_FIELD(steps, (1));
    SO_NODE_ADD_FIELD(startZ, (0));
    SO_NODE_ADD_FIELD(startC, (0));
    SO_NODE_ADD_FIELD(startT, (0));
    SO_NODE_ADD_FIELD(startU, (0));
    SO_NODE_ADD_FIELD(extZ, (1));
    SO_NODE_ADD_FIELD(extC, (1));
    SO_NODE_ADD_FIELD(extT, (1));
    SO_NODE_ADD_FIELD(extU, (1));
    SO_NODE_ADD_FIELD(coloringMode, (OVERALL));

    SO_NODE_DEFINE_ENUM_VALUE(ColorMode, OVERALL);
    SO_NODE_DEFINE_ENUM_VALUE(ColorMode, MIN_BLACK);
    SO_NODE_DEFINE_ENUM_VALUE(ColorMode, ORIGINAL);
    SO_NODE_SET_SF_ENUM_TYPE(coloringMode, ColorMode);

    auto* const hints = new SoShapeHints;
    // Any known order has both sides lit. With the clockwise one a quad mesh's normals point inwards on both.
    hints->vertexOrdering = SoShapeHints::COUNTERCLOCKWISE;
    addChild(hints);
    // As a child too, the vertex property stays referenced when _updateSurface takes it away from
    // the mesh.
    addChild(_vertices);
    _meshSwitch->addChild(_mesh);
    addChild(_meshSwitch);
    // Fields that _updateSurface writes itself, such as info, minGrey and extZ, are left out, so
    // its own results don't start it again.
    _watcher.watch(
        {&image, &heightScale, &coloringMode, &sign, &min, &max, &steps, &startZ, &startC, &startT, &startU},
        [this] { _updateSurface(); });
}

SoGlintIntensityProfile::~SoGlintIntensityProfile() = default;

void SoGlintIntensityProfile::_updateSurface()
{
    SOGLINT_TRACE(SoGlintIntensityProfile::_updateSurface);
    _meshSwitch->whichChild = SO_SWITCH_NONE;
    _mesh->verticesPerRow = 0;
    _mesh->verticesPerColumn = 0;
    _mesh->vertexProperty = nullptr;
    _vertices->vertex.setNum(0);
    _vertices->orderedRGBA.setNum(0);
    _vertices->materialBinding = SoVertexProperty::OVERALL;
    if (!image.isValid()) {
        info = "Input is invalid";
        return;
    }
    const SoGlintLongWork::Scope reading(_work);
    YTImageSize size, start, extent(1);
    image.getSize(size);
    // Comes before the check of the start position, so the extents are renewed even when no slice
    // can be shown.
    _describeImage(size);
    start.z = startZ.getValue();
    start.c = startC.getValue();
    start.t = startT.getValue();
    start.u = startU.getValue();
    extent.x = size.x;
    extent.y = size.y;
    // The kernel would make a slice up.
    if (start.z >= size.z || start.c >= size.c || start.t >= size.t || start.u >= size.u) {
        return;
    }
    try {
        const int floats = 6;
        std::vector<float> slice(size.x * size.y);
        if (!slice.empty() && image.getTile6D(slice.data(), floats, start, extent)) {
            _buildMesh(slice, size.x, size.y);
        }
    } catch (const std::bad_alloc&) {
        // The shape stays empty.
    }
}

void SoGlintIntensityProfile::_describeImage(const YTImageSize& size)
{
    // The highest valid index, not the count: 30 slices give 29.
    extZ = uint32_t(size.z - 1);
    extC = uint32_t(size.c - 1);
    extT = uint32_t(size.t - 1);
    extU = uint32_t(size.u - 1);
    info = SbString().sprintf(
        "Input(%dx%dx%dx%dx%dx%d) is valid", int(size.x), int(size.y), int(size.z), int(size.c), int(size.t),
        int(size.u));
    minGrey = float(image.getMinValue());
    maxGrey = float(image.getMaxValue());
}

void SoGlintIntensityProfile::_buildMesh(const std::vector<float>& slice, size_t width, size_t height)
{
    const size_t step = std::max(steps.getValue(), 1u);
    // Whole steps only: ten voxels at step 3 give three columns, at 0, 3 and 6. A quad needs two
    // points each way, so fewer leave the shape empty.
    const size_t columns = width / step, rows = height / step;
    if (columns < 2 || rows < 2) {
        return;
    }
    const double lowest = image.getMinValue(), highest = image.getMaxValue();
    const double low = std::max<double>(lowest, min.getValue()), high = std::min<double>(highest, max.getValue());
    // The lower limits keep a constant image or an empty window from dividing by zero.
    const double window = std::max(high - low, 1e-9), range = std::max(highest - lowest, 1e-9);
    const double top = sign.getValue() ? -heightScale.getValue() : heightScale.getValue();
    const int mode = coloringMode.getValue();

    std::vector<SbVec3f> points;
    std::vector<uint32_t> colors;
    points.reserve(columns * rows);
    for (size_t i = 0; i < columns * rows; ++i) {
        const size_t x = i % columns * step, y = i / columns * step;
        const double value = std::max(low, std::min<double>(slice[x + y * width], high));
        // With an image from 0 to 1000, min 200 and max 600, a value of 300 lies at a quarter of
        // the height: at -0.5 for a heightScale of 2 while sign is TRUE.
        points.emplace_back(float(x), float(y), float((value - low) / window * top));
        if (mode == MIN_BLACK || mode == ORIGINAL) {
            // The same value is grey 0.25 in MIN_BLACK and 0.3 in ORIGINAL. The upper limit
            // matters if min lies above the image's highest value: value then becomes min, and its
            // ratio over the range passes 1.
            const float grey =
                float(std::min(mode == ORIGINAL ? (value - lowest) / range : (value - low) / window, 1.0));
            colors.push_back(SbColor(grey, grey, grey).getPackedValue());
        }
    }
    _vertices->vertex.setValues(0, int(points.size()), points.data());
    if (!colors.empty()) {
        _vertices->orderedRGBA.setValues(0, int(colors.size()), colors.data());
        _vertices->materialBinding = SoVertexProperty::PER_VERTEX;
    }
    _mesh->vertexProperty = _vertices;
    _mesh->verticesPerRow = int(columns);
    _mesh->verticesPerColumn = int(rows);
    _meshSwitch->whichChild = 0;
}
