// What a volume node tells the renderer before each frame and each pick.

#include "SoBrixVolRenBase.h"

#include "brixMessages.h"
#include "bxTextureCache.h"
#include "SoBrixDrawOnPlane.h"
#include "SoBrixDrawPlaneElement.h"
#include "SoBrixExtension.h"
#include "SoBrixExtensionElement.h"
#include "SoKXLUTElement.h"

#include <algorithm>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoClipPlaneElement.h>
#include <Inventor/elements/SoModelMatrixElement.h>
#include <Inventor/elements/SoViewingMatrixElement.h>
#include <Inventor/elements/SoViewportRegionElement.h>
#include <Inventor/elements/SoViewVolumeElement.h>
#include <Inventor/SbXfBox3f.h>

namespace {

// Writes the plane in voxel space as its normal followed by its distance from the origin. The
// plane is passed by value because transform changes it. With voxels 2 units wide, a plane at z =
// 10 becomes 0, 0, 1, 5.
void writePlane(SbPlane plane, const SbMatrix& worldToVoxel, float target[4])
{
    plane.transform(worldToVoxel);
    std::copy_n(plane.getNormal().getValue(), 3, target);
    target[3] = plane.getDistanceFromOrigin();
}

void setupClipPlanes(SoState* state, bxVolumeRenderSettings& settings)
{
    const SoClipPlaneElement* planes = SoClipPlaneElement::getInstance(state);
    const SbMatrix worldToVoxel = SoModelMatrixElement::get(state).inverse();
    // Planes beyond the renderer's maximum are dropped, in the order in which the scene lists
    // them.
    settings.numClipPlanes = std::min(planes ? planes->getNum() : 0, settings.maxClipPlanes);
    for (int i = 0; i < settings.numClipPlanes; ++i) {
        // TRUE asks for the plane in world space, which is what the inverse model matrix expects.
        writePlane(planes->get(i, TRUE), worldToVoxel, settings.clipPlanes[i]);
    }
}

void setupDrawPlanes(SoState* state, bxVolumeRenderSettings& settings)
{
    const std::vector<SoBrixDrawOnPlane*> planes = SoBrixDrawPlaneElement::get(state);
    const SbMatrix worldToVoxel = SoModelMatrixElement::get(state).inverse();
    settings.numDrawPlanes = std::min(int(planes.size()), settings.maxDrawPlanes);
    for (int i = 0; i < settings.numDrawPlanes; ++i) {
        writePlane(planes[i]->getPlane(), worldToVoxel, settings.drawPlanes[i]);
    }
}

void setupModelView(SoState* state, bxVolumeRenderSettings& settings)
{
    SbMatrix matrix = SoModelMatrixElement::get(state);
    // Model first, then view, as row vectors require. The transposed copy below turns the product
    // round for the renderer.
    matrix.multRight(SoViewingMatrixElement::get(state));
    std::copy_n(matrix.transpose()[0], 16, settings.modelViewMatrix);
}

void setupViewFrustum(SoState* state, bxVolumeRenderSettings& settings)
{
    const SbViewVolume& view = SoViewVolumeElement::get(state);
    bxViewFrustum& frustum = settings.viewFrustum;
    frustum.perspective = view.getProjectionType() == SbViewVolume::PERSPECTIVE;
    frustum.nearDistance = view.getNearDist();
    // The depth of a view volume is counted from the near plane: near 5 and depth 95 put the far
    // plane at 100.
    frustum.farDistance = view.getNearDist() + view.getDepth();
    float distances[] = {frustum.nearDistance, frustum.farDistance};
    // Only the order of the corners changes: with near -10 and far 20, corners 0 to 3 lie at 20
    // and corners 4 to 7 at -10, while nearDistance stays -10.
    if (settings.slabMode && distances[0] < 0) {
        std::swap(distances[0], distances[1]);
    }
    const SbMatrix worldToVoxel = SoModelMatrixElement::get(state).inverse();
    const SbVec2f screen[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    for (int i = 0; i < 8; ++i) {
        SbVec3f corner;
        // The first four corners use the first distance and the last four the second. Corner 6,
        // for example, takes distances[1] and the screen corner (1, 1).
        worldToVoxel.multVecMatrix(view.getPlanePoint(distances[i / 4], screen[i % 4]), corner);
        std::copy_n(corner.getValue(), 3, frustum.corners[i]);
    }
}

/// About twice the pixels that the edge of a voxel covers.
float calcProjectToScreenScale(SoState* state)
{
    SbXfBox3f voxel(SbVec3f(0, 0, 0), SbVec3f(1, 1, 1));
    voxel.transform(SoModelMatrixElement::get(state));
    // The box is projected as a share of the window, so it must be multiplied by the window's size
    // to give pixels.
    const SbVec2f share = SoViewVolumeElement::get(state).projectBox(voxel.project());
    const SbVec2s window = SoViewportRegionElement::get(state).getWindowSize();
    // The diagonal of a cube is √3 edges long, hence the divisor. A share of 0.01 both ways in a
    // window of 1000 by 1000 is a diagonal of about 14.1 pixels, and the result is about 16.3.
    return 2 * std::hypot(share[0] * window[0], share[1] * window[1]) / std::sqrt(3.f);
}

} // namespace

// Fills the settings from general to special: the node's fields, then the subclass, then the
// extension nodes, which can therefore override what came before. It serves frames and picks
// alike, and what depends on a camera or window is left to frames.
void SoBrixVolRenBase::setupRenderSettings(SoAction* action, RenderSettings& settings)
{
    SoState* const state = action->getState();
    const bool isFrame = action->isOfType(SoGLRenderAction::getClassTypeId());
    settings.correctAnisotropy = settings.correctAlpha = true;
    settings.blendMode = RenderSettings::BlendModeConstants(blendMode.getValue());
    settings.zbuffer = zbuffer.getValue();
    settings.filterVolumeData = bxFilterMode(filterVolumeData.getValue());
    // The field may hold more than the volume has: 7 with a maxTimePoint of 4 gives 4.
    settings.currentTimePoint = int(std::min(currentTimePoint.getValue(), maxTimePoint.getValue()));
    settings.force8bit = force8bit.getValue();
    settings.use3DTextures = bxVolumeRenderer::supports3DTexturesInHardware();
    // Stacks of 2D textures can only be cut along the axes of the volume, whereas a 3D texture
    // allows slices facing the viewer.
    settings.geometryMode = settings.use3DTextures ? settings.ViewPlaneParallel : settings.AxisParallel;

    setQuality(
        settings.renderQuality, interactiveQuality.getValue(), staticQuality.getValue(),
        interactiveSamplingRate.getValue(), staticSamplingRate.getValue());
    _updaterSettings->chooseQuality(settings.renderQuality, _renderer.getVolumeMaxDepth());
    if (isFrame && adaptQualityToWindowSize.getValue()) {
        settings.renderQuality.projectedScale = calcProjectToScreenScale(state);
    }
    setupRenderSettingsIlluminated(settings);
    if (permitClipping.getValue()) {
        setupClipPlanes(state, settings);
    }
    if (drawOnPlanes.getValue()) {
        setupDrawPlanes(state, settings);
    }
    // The array holds the three starts followed by the three ends.
    getSubVolume(state, settings.subVolume, settings.subVolume + 3);

    std::vector<bxTransformedVolumePointer> transformedVolumes;
    for (SoBrixExtension* extension : SoBrixExtensionElement::get(state)) {
        extension->setupRenderSettings(settings, *this);
        extension->collectTransformedVolumes(transformedVolumes);
    }
    // Called even with an empty list, so that volumes of an extension that has left the scene do
    // not stay with the renderer.
    _renderer.setTransformedVolumes(transformedVolumes);
    // A pick may have a ray and no camera.
    if (isFrame) {
        setupModelView(state, settings);
        setupViewFrustum(state, settings);
    }
}

void SoBrixVolRenBase::setQuality(
    bxRenderQuality& quality, float interactiveShare, float staticShare, float interactiveRate, float staticRate) const
{
    // The shares are taken of kilobytes, not bytes. A limit of 1048576 kilobytes and a share of
    // 0.1 give a budget of 104857.
    const auto kilobytes = float(bxTextureCache::instance()->getTextureMemoryLimit() >> 10);
    quality.interactiveTextureBudget = int64_t(kilobytes * interactiveShare);
    quality.staticTextureBudget = int64_t(kilobytes * staticShare);
    // A rate of 1 in the field reaches the renderer as 2. Only the rate depends on the kind of
    // frame; both budgets are set each time.
    quality.samplingRate = 2 * (_updaterSettings->interactive ? interactiveRate : staticRate);
}

void SoBrixVolRenBase::getSubVolume(SoState* state, int start[3], int end[3])
{
    const SoSFInt32* const fields[3][2] = {
        {&subVolumeStartX, &subVolumeEndX}, {&subVolumeStartY, &subVolumeEndY}, {&subVolumeStartZ, &subVolumeEndZ}};
    for (int axis = 0; axis < 3; ++axis) {
        start[axis] = fields[axis][0]->getValue();
        end[axis] = fields[axis][1]->getValue();
    }
    for (SoBrixExtension* extension : SoBrixExtensionElement::get(state)) {
        // Each extension receives the range as the ones before it left it. Limits are applied
        // afterwards, so an extension may go beyond the volume.
        extension->getSubVolume(*this, start, end);
    }
    int size[3];
    getVolumeSize(size[0], size[1], size[2]);
    for (int axis = 0; axis < 3; ++axis) {
        // For a size of 512 the default end of 99999 becomes 512. A start of 300 with an end of
        // 100 is put in order as 100 to 300. Without a volume the size is 0, and so is the whole
        // range.
        const int a = std::clamp(start[axis], 0, size[axis]), b = std::clamp(end[axis], 0, size[axis]);
        start[axis] = std::min(a, b);
        end[axis] = std::max(a, b);
    }
}

// Chooses between the scene's table and the node's own, fills the provider from it and hands all
// tables to the renderer. The value ranges are read anew each time, because they depend on the
// volume that is loaded.
void SoBrixVolRenBase::updateLut(SoState* state)
{
    brixColorTable::Range range;
    _renderer.getImageMinMaxValue(range.storedMin, range.storedMax);
    _renderer.getOriginalImageMinMaxValue(range.originalMin, range.originalMax);
    // Created before the first table update, so that faults of the scene's table and of the local
    // one end up in the same message.
    brixErrorListener errors;
    kx::LUTFunction* const sceneLut = SoKXLUTElement::getLut(state);
    // The scene's table comes first; the local one steps in when there is none or when the
    // provider cannot be filled from it.
    const bool isLocal = !sceneLut || !_table.update(*sceneLut, range);
    if (isLocal) {
        updateLocalLUT(_localLut);
        _table.update(_localLut, range);
    }
    if (const std::string fault = errors.finish(); !fault.empty()) {
        brixReportError("SoBrixVolRen: " + fault);
    }
    updateLocalLUTInfo(isLocal);
    _table.provider->setFilterTexture(filterLut.getValue());

    // The node's own table has index 0, and the extensions append theirs in the order of the
    // scene.
    std::vector<bxColorTableProviderPointer> tables = {_table.provider};
    for (SoBrixExtension* extension : SoBrixExtensionElement::get(state)) {
        extension->collectColorTables(tables);
    }
    _renderer.setColorTables(tables);
}
