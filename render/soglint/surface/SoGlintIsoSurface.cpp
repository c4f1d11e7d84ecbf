/*
 * Builds a fine and a coarse triangle mesh of a volume at a threshold and serves drawing, bounding
 * boxes and picks, either itself or through ordinary Inventor shapes. Field changes mark surfaces
 * as outdated; _dropOutdated discards them and _updateSurface builds what is missing, on
 * createSurface or, with autoLoad, of its own accord. A callback node ahead of the shapes leads
 * actions into _traverse, which first catches up on such work. The long-work scopes guard the
 * meshes: while one is open, requests stay in flags and a later traversal serves them.
 */
#include "SoGlintIsoSurface.h"

#include "kxOpenGL.h"
#include "SoGlintLookUpTable.h"
#include "SoGlintLookUpTableElement.h"
#include "SoGlintMask.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/bundles/SoMaterialBundle.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoComplexityElement.h>
#include <Inventor/elements/SoDrawStyleElement.h>
#include <Inventor/elements/SoGLLazyElement.h>
#include <Inventor/elements/SoGLLightIdElement.h>
#include <Inventor/elements/SoPickStyleElement.h>
#include <Inventor/nodes/SoCallback.h>

#include <utility>

namespace {

// Shared by _render and the complexity switch, so that both ways of drawing change meshes at the
// same complexity.
constexpr float leastComplexityOfFineMesh = 0.4f;

int meshDrawModes(SoState* state)
{
    switch (SoDrawStyleElement::get(state)) {
    case SoDrawStyleElement::LINES:
        return gnTMesh::OUTLINES;
    case SoDrawStyleElement::POINTS:
        return gnTMesh::VERTICES;
    case SoDrawStyleElement::INVISIBLE:
        return 0;
    default:
        return gnTMesh::FILLED;
    }
}

void setEnabled(GLenum capability, bool on)
{
    (on ? glEnable : glDisable)(capability);
}

} // namespace

SO_NODE_SOURCE(SoGlintIsoSurface)

void SoGlintIsoSurface::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintIsoSurface, SoSeparator, "Separator");
    // An element can be read from an action's state only if it has been enabled for that action.
    SO_ENABLE(SoGLRenderAction, SoGLLazyElement);
    SO_ENABLE(SoGetBoundingBoxAction, SoGlintLookUpTableElement);
    SO_ENABLE(SoRayPickAction, SoPickStyleElement);
}

SoGlintIsoSurface::SoGlintIsoSurface()
{
    SOGLINT_TRACE(SoGlintIsoSurface::SoGlintIsoSurface);
    SO_NODE_CONSTRUCTOR(SoGlintIsoSurface);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(info, (""));
    SO_NODE_ADD_FIELD(autoLoad, (FALSE));
    SO_NODE_ADD_FIELD(createSurface, ());
    SO_NODE_ADD_FIELD(inputChannel, (0));
    SO_NODE_ADD_FIELD(lowResolutionOn, (FALSE));
    SO_NODE_ADD_FIELD(invert, (FALSE));
    SO_NODE_ADD_FIELD(drawCentered, (FALSE));
    SO_NODE_ADD_FIELD(useSubVol, (FALSE));
    SO_NODE_ADD_FIELD(useMask, (FALSE));
    SO_NODE_ADD_FIELD(useInvTree, (FALSE));
    SO_NODE_ADD_FIELD(depthSort, (FALSE));
    SO_NODE_ADD_FIELD(maskMask, (65535));
    SO_NODE_ADD_FIELD(useZBuffer, (TRUE));
    SO_NODE_ADD_FIELD(checkForBreaks, (TRUE));
    SO_NODE_ADD_FIELD(threshold, (1));
    SO_NODE_ADD_FIELD(drawNormals, (FALSE));
    SO_NODE_ADD_FIELD(vecLen, (1));
    SO_NODE_ADD_FIELD(snap, (0.1f));
    SO_NODE_ADD_FIELD(numSmoothes, (0));
    SO_NODE_ADD_FIELD(smoothFactor, (0.75f));
    SO_NODE_ADD_FIELD(selectionPoint, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectionWPoint, (-1, -1, -1));
    SO_NODE_ADD_FIELD(subVolOriginX, (0));
    SO_NODE_ADD_FIELD(subVolOriginY, (0));
    SO_NODE_ADD_FIELD(subVolOriginZ, (0));
    SO_NODE_ADD_FIELD(subVolSizeX, (99999));
    SO_NODE_ADD_FIELD(subVolSizeY, (99999));
    SO_NODE_ADD_FIELD(subVolSizeZ, (99999));
    SO_NODE_ADD_FIELD(cleanUpAll, ());
    SO_NODE_ADD_FIELD(sizeOutputX, (0));
    SO_NODE_ADD_FIELD(sizeOutputY, (0));
    SO_NODE_ADD_FIELD(sizeOutputZ, (0));
    SO_NODE_ADD_FIELD(smoothMode, (GN_POLYGONIZER_SMOOTH_CORRECTED));
    SO_NODE_ADD_FIELD(surfTraceCode, (GN_POLYGONIZER_TRACE_COLS_OFF));
    SO_NODE_ADD_FIELD(surfNeighCode, (GN_POLYGONIZER_NEIGH_INVENTOR));
    SO_NODE_ADD_FIELD(surfColorCode, (GN_POLYGONIZER_COLOR_AMB_DIFF));
    SO_NODE_ADD_FIELD(staticSteps, (3));
    SO_NODE_ADD_FIELD(interactiveSteps, (6));

    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_SMOOTH_MODES, GN_POLYGONIZER_SMOOTH_UNCORRECTED_NEIGHS);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_SMOOTH_MODES, GN_POLYGONIZER_SMOOTH_CORRECTED);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_SMOOTH_MODES, GN_POLYGONIZER_SMOOTH_SHARPEN);
    SO_NODE_SET_SF_ENUM_TYPE(smoothMode, GN_POLYGONIZER_SMOOTH_MODES);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_TRACE_CODE, GN_POLYGONIZER_TRACE_COLS_OFF);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_TRACE_CODE, GN_POLYGONIZER_TRACE_COLS_8_BIT);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_TRACE_CODE, GN_POLYGONIZER_TRACE_COLS_16_BIT);
    SO_NODE_SET_SF_ENUM_TYPE(surfTraceCode, GN_POLYGONIZER_TRACE_CODE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_BLACK);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_WHITE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_THRESH);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_MIN);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_MAX);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_NEIGH_CODE, GN_POLYGONIZER_NEIGH_INVENTOR);
    SO_NODE_SET_SF_ENUM_TYPE(surfNeighCode, GN_POLYGONIZER_NEIGH_CODE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_COLOR_CODE, GN_POLYGONIZER_COLOR_EMISSION);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_COLOR_CODE, GN_POLYGONIZER_COLOR_AMBIENT);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_COLOR_CODE, GN_POLYGONIZER_COLOR_DIFFUSE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_COLOR_CODE, GN_POLYGONIZER_COLOR_SPECULAR);
    SO_NODE_DEFINE_ENUM_VALUE(GN_POLYGONIZER_COLOR_CODE, GN_POLYGONIZER_COLOR_AMB_DIFF);
    SO_NODE_SET_SF_ENUM_TYPE(surfColorCode, GN_POLYGONIZER_COLOR_CODE);

    // Has to be the first child: its callback prepares the shapes in the second before the same
    // action reaches them.
    auto* const hook = new SoCallback;
    hook->setCallback(_myNodeCB, this);
    addChild(hook);
    addChild(_meshHandler.getRoot());
    _meshHandler.setMeshOrigin(SoGlintVolumeWrapper::middleOf({0, 0, 0}));
    _meshHandler.setVisible(false);
    _meshHandler.getComplexitySwitch()->setComplexityThreshold(leastComplexityOfFineMesh);

    watchChoices(_watcher, image);
    // These three don't mark anything as outdated; _dropOutdated finds out from the volume whether
    // the meshes still fit.
    _watcher.watch({&image, &inputChannel, &autoLoad}, [this] { _updateSurface(false); });
    // Each step field spoils only its own mesh, so the other need not be built again.
    _watcher.watch({&interactiveSteps}, [this] { _removeSurfaces(true, false); });
    _watcher.watch({&staticSteps}, [this] { _removeSurfaces(false, true); });
    _watcher.watch(
        {&surfTraceCode, &surfNeighCode, &threshold, &snap, &smoothMode, &smoothFactor, &numSmoothes},
        [this] { _removeSurfaces(true, true); });
    _watcher.watch({&createSurface}, [this] { _updateSurface(true); });
    _watcher.watch({&cleanUpAll}, [this] {
        _isCleanUpWanted = true;
        _dropOutdated();
    });
}

SoGlintIsoSurface::~SoGlintIsoSurface() = default;

// Building

void SoGlintIsoSurface::_removeSurfaces(bool low, bool high)
{
    _low.isOutdated |= low;
    _high.isOutdated |= high;
    _updateSurface(false);
}

void SoGlintIsoSurface::_dropOutdated()
{
    // A mesh may be in use further up the call stack, such as one being drawn, so nothing is freed
    // now; the flags stay set until a later call.
    if (_work.isRunning()) {
        _work.redrawLater();
        return;
    }
    if (std::exchange(_isCleanUpWanted, false)) {
        _volume.freeDataVolume(true);
    }
    _volume.setChannel(inputChannel.getValue());
    for (Surface* surface : {&_low, &_high}) {
        // The mark is read and cleared first, even when the volume decides. A mesh goes if it is
        // marked or if the volume is no longer current.
        if (!std::exchange(surface->isOutdated, false) && _volume.isCurrent()) {
            continue;
        }
        _hasBuildFailed = false;
        if (std::exchange(surface->mesh, nullptr)) {
            const SoGlintQuiet quiet(this);
            // Both copies are emptied even if only one mesh is dropped; the flag has
            // _updateInvMeshes copy the remaining one again.
            _meshHandler.setLowResMesh(nullptr);
            _meshHandler.setHighResMesh(nullptr);
            _areInvMeshesOutdated = true;
            _setVolumeInfo("No surface is built");
        }
    }
}

void SoGlintIsoSurface::_updateSurface(bool force)
{
    SOGLINT_TRACE(SoGlintIsoSurface::_updateSurface);
    // Remembers createSurface while other work runs; the next call that gets through, even an
    // unforced one, carries it out.
    _isBuildWanted |= force;
    _dropOutdated();
    if (_work.isRunning()) {
        return;
    }
    force = std::exchange(_isBuildWanted, false);
    // With both meshes present there is nothing to do, even when forced. After a failed build
    // autoLoad waits for a change, as it would otherwise try again on each traversal.
    if ((_low.mesh && _high.mesh) || !(force || (autoLoad.getValue() && !_hasBuildFailed))) {
        return;
    }

    const SoGlintLongWork::Scope building(_work);
    if (force && !_volume.isCurrent()) {
        _volume.invalidateVolume();
    }
    _volume.updateVolume(SoGlintVolumeWrapper::FLOAT, SoGlintVolumeWrapper::RANGE_OF_IMAGE, 0, 1, false);
    if (!_volume.isCurrent()) {
        return;
    }
    _setVolumeInfo("Searching maxima in data set...");
    // _build skips a mesh that exists, so after a change of staticSteps only the fine one is
    // computed.
    _build(_high, staticSteps.getValue(), "highres");
    _build(_low, interactiveSteps.getValue(), "lowres");
    _hasBuildFailed = !_high.mesh || !_low.mesh;
    if (_hasBuildFailed) {
        _setVolumeInfo(
            _low.mesh    ? "No memory for highres mesh"
            : _high.mesh ? "No memory for lowres mesh"
                         : "No memory for meshes");
    } else {
        _setVolumeInfo(SbString().sprintf(
            "(%d/%d) polygons created", int(_high.mesh->numTriangles()), int(_low.mesh->numTriangles())));
    }
    followExtents(_volume.getSizeX(), _volume.getSizeY(), _volume.getSizeZ());
}

// Needs an up-to-date volume. Sets up the surface's polygonizer, runs it, smooths the result and
// colours it; a null mesh afterwards means failure, which _updateSurface reports as lack of
// memory.
void SoGlintIsoSurface::_build(Surface& surface, unsigned steps, const char* name)
{
    if (surface.mesh) {
        return;
    }
    const int x = _volume.getSizeX(), y = _volume.getSizeY(), z = _volume.getSizeZ();
    _setVolumeInfo(SbString().sprintf("Creating %s mesh (%dx%dx%d)...", name, x, y, z));
    // Keeps the step between 1 and the longest side: for 64x64x20 voxels, 0 becomes 1 and 100
    // becomes 64. Recolouring needs the same steps, hence the copy in surface.
    const int step = int(std::clamp(steps, 1u, unsigned(std::max({x, y, z}))));
    std::fill_n(surface.steps, 3, step);

    gnPolygonizer& polygonizer = surface.polygonizer;
    polygonizer.setVolumeData(static_cast<const float*>(_volume.getVolumeData()));
    polygonizer.setVolumeExt(x, y, z);
    // Distances in the float array between neighbours along x, y and z: 1, 64 and 4096 for
    // 64x64x20, so voxel (2, 1, 1) is at 4162.
    polygonizer.setStrides(1, x, x * y);
    polygonizer.setSteps(step, step, step);
    polygonizer.setDensity(threshold.getValue());
    polygonizer.setSnap(snap.getValue());
    polygonizer.setSurfTraceCode(GN_POLYGONIZER_TRACE_CODE(surfTraceCode.getValue()));
    polygonizer.setSurfNeighCode(GN_POLYGONIZER_NEIGH_CODE(surfNeighCode.getValue()));
    // _updateTraceColors changes this table later and then asks only for new colours, without
    // handing it over again.
    polygonizer.setTraceColorTable(_traceColors[0].data());
    polygonizer.setVolumeMinMax(float(_volume.getTargetMin()), float(_volume.getTargetMax()));
    surface.mesh.reset(polygonizer.perform(nullptr, nullptr));
    // A mesh that couldn't be smoothed is given up as if it had never been built.
    if (surface.mesh && numSmoothes.getValue() > 0 &&
        !surface.mesh->smooth(
            smoothFactor.getValue(), numSmoothes.getValue(), gnTMesh::GN_SMOOTH_MODES(smoothMode.getValue()))) {
        surface.mesh.reset();
    }
    _recolor(surface);
}

// Colours

SoGlintIsoSurface::TraceColors SoGlintIsoSurface::_traceColorsOf(const SoGlintLookUpTable* table)
{
    TraceColors colors;
    for (size_t i = 0; i < colors.size(); ++i) {
        auto& [alpha, blue, green, red] = colors[i];
        if (table) {
            table->getTraceColors()[i].getValue().getValue(red, green, blue);
            alpha = table->getTraceColorAlphas()[i].getValue();
        } else {
            unpackColor(trace_rgba_index_table[i], &red, &green, &blue, &alpha);
        }
    }
    return colors;
}

void SoGlintIsoSurface::_updateTraceColors(SoState* state)
{
    const TraceColors colors = _traceColorsOf(SoGlintLookUpTableElement::get(state));
    // With GN_POLYGONIZER_NEIGH_BLACK the change stays pending: the tables still differ at the
    // first drawing after another mode is chosen.
    if (colors != _traceColors && surfNeighCode.getValue() != GN_POLYGONIZER_NEIGH_BLACK) {
        _traceColors = colors;
        _recolor(_low);
        _recolor(_high);
    }
}

void SoGlintIsoSurface::_recolor(Surface& surface)
{
    if (surface.mesh) {
        // The polygonizer that built the mesh is the callback's data, so it is kept beside the
        // mesh together with its steps.
        surface.mesh->applyNewColors(gnPolygonizer::_getVoxelFunctionCB, &surface.polygonizer, surface.steps);
        _areInvMeshesOutdated = true;
    }
}

bool SoGlintIsoSurface::_setMaterial(const SbColor& diffuse, float opacity) const
{
    static constexpr GLenum components[] = {GL_EMISSION, GL_AMBIENT, GL_DIFFUSE, GL_SPECULAR};
    // The first four codes are taken to be consecutive. The subtraction is unsigned, so a code
    // below the first becomes huge and gets the fallback, like one above the fourth.
    const unsigned component = unsigned(surfColorCode.getValue()) - GN_POLYGONIZER_COLOR_EMISSION;
    glDisable(GL_COLOR_MATERIAL);
    glColorMaterial(GL_FRONT_AND_BACK, component < 4 ? components[component] : GL_AMBIENT_AND_DIFFUSE);

    SbVec4f color(diffuse[0], diffuse[1], diffuse[2], opacity);
    switch (surfNeighCode.getValue()) {
    case GN_POLYGONIZER_NEIGH_MIN:
    case GN_POLYGONIZER_NEIGH_MAX:
        glEnable(GL_COLOR_MATERIAL);
        return true;
    case GN_POLYGONIZER_NEIGH_BLACK:
        // Black and white are opaque, whatever transparency the scene asks for.
        color.setValue(0, 0, 0, 1);
        break;
    case GN_POLYGONIZER_NEIGH_WHITE:
        color.setValue(1, 1, 1, 1);
        break;
    case GN_POLYGONIZER_NEIGH_THRESH: {
        const double range = _volume.getTargetMax() - _volume.getTargetMin();
        // The threshold's place in the range: 300 between 200 and 600 gives 0.25. A constant
        // volume gives black.
        const float grey = range > 0 ? float((threshold.getValue() - _volume.getTargetMin()) / range) : 0;
        color.setValue(grey, grey, grey, opacity);
        break;
    }
    }
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE, color.getValue());
    // Without lighting GL ignores the material and shows the current colour.
    glColor4fv(color.getValue());
    return false;
}

// Traversals

void SoGlintIsoSurface::_myNodeCB(void* node, SoAction* action)
{
    static_cast<SoGlintIsoSurface*>(node)->_traverse(action);
}

void SoGlintIsoSurface::_traverse(SoAction* action)
{
    _updateSurface(false);
    // _updateSurface has closed its own scope by now, so this traversal came in the middle of
    // other work of this node and must leave the meshes alone.
    if (_work.isRunning()) {
        return;
    }
    const bool isDrawing = action->isOfType(SoGLRenderAction::getClassTypeId());
    if (isDrawing) {
        // Comes before the copies are renewed below, so that they take the new colours.
        _updateTraceColors(action->getState());
    }
    // Every action brings the shapes up to date before it meets them, so no cache is made of the former ones.
    _meshHandler.setVisible(useInvTree.getValue());
    _volume.setCentered(drawCentered.getValue());
    if (useInvTree.getValue()) {
        _updateInvMeshes();
    } else if (!_low.mesh && !_high.mesh) {
        return;
    } else if (isDrawing) {
        _render(static_cast<SoGLRenderAction*>(action));
    } else if (action->isOfType(SoGetBoundingBoxAction::getClassTypeId())) {
        _computeBB(static_cast<SoGetBoundingBoxAction*>(action));
    } else if (action->isOfType(SoRayPickAction::getClassTypeId())) {
        _rayPick(static_cast<SoRayPickAction*>(action));
    }
}

void SoGlintIsoSurface::_updateInvMeshes()
{
    if (std::exchange(_areInvMeshesOutdated, false)) {
        const SoGlintQuiet quiet(this);
        // Must come before the meshes, as it applies only to those set afterwards. In the Inventor
        // mode the shapes go without vertex colours and take the scene's material.
        _meshHandler.setUseColors(surfNeighCode.getValue() != GN_POLYGONIZER_NEIGH_INVENTOR);
        _meshHandler.setLowResMesh(_low.mesh.get());
        _meshHandler.setHighResMesh(_high.mesh.get());
    }
}

// The mesh gets a bare mask pointer, so the caller has to hold the mask until the drawing is over.
void SoGlintIsoSurface::_restrict(gnTMesh& mesh, gnMask* mask) const
{
    const gnBBox box = getSubVolume(_volume);
    mesh.subVolOn(short(useSubVol.getValue()));
    // Each upper bound is handed over less one: a box from 10 to 20 becomes 10 to 19.
    mesh.setSubVolume(box.x1(), box.x2() - 1, box.y1(), box.y2() - 1, box.z1(), box.z2() - 1);
    mesh.setMask(mask);
    mesh.setMaskMask(uint16_t(maskMask.getValue()));
}

void SoGlintIsoSurface::_render(SoGLRenderAction* action)
{
    SOGLINT_TRACE(SoGlintIsoSurface::_render);
    SoState* const state = action->getState();
    // Keeps the drawing out of render caches: it may be broken off midway, and a cache would
    // replay the unfinished surface.
    SoCacheElement::invalidate(state);
    const bool isCoarse = lowResolutionOn.getValue() || SoComplexityElement::get(state) < leastComplexityOfFineMesh;
    gnTMesh* const mesh = (isCoarse ? _low : _high).mesh.get();
    if (!mesh || !kx::OpenGL::isReady()) {
        return;
    }
    SoGlintLongWork::Scope drawing(_work);
    const SoGlintMask* maskNode = useMask.getValue() ? _volume.getMaskNode(action) : nullptr;
    const std::shared_ptr<gnMask> mask = maskNode ? maskNode->shareMaskVolume() : nullptr;
    _restrict(*mesh, mask.get());
    mesh->sortingOn(short(depthSort.getValue()));
    // Belongs together with glFrontFace below: invert turns the normals and the winding at once,
    // and changing one alone would light the wrong side.
    mesh->setVecSign(invert.getValue() ? 1 : -1);
    mesh->setBreakCallback(_breakChecker, &drawing);
    // The coarse mesh is drawn without break checks, so there is a whole surface to see even when
    // fine ones are broken off.
    mesh->breakCheckingOn(!isCoarse && checkForBreaks.getValue());

    // The scene graph remembers what it has sent, so it must send before the attributes are saved.
    SoMaterialBundle material(action);
    material.sendFirst();
    // The guards undo the settings and the translation when the method ends, so later nodes don't
    // see them.
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard modelView;
    const SbVec3f origin = SoGlintVolumeWrapper::middleOf(_volume.getOrigin());
    glTranslatef(origin[0], origin[1], origin[2]);
    switchOffSceneEffects();
    // Lighting from both sides takes the front to be where the normals point.
    glFrontFace(invert.getValue() ? GL_CCW : GL_CW);
    // An id below 0 means that no light is on; lighting is then left as it is.
    if (SoGLLightIdElement::get(state) >= 0) {
        setEnabled(GL_LIGHTING, SoLazyElement::getLightModel(state) != SoLazyElement::BASE_COLOR);
    }
    setEnabled(GL_DEPTH_TEST, useZBuffer.getValue());
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    const bool hasVertexColors =
        _setMaterial(SoLazyElement::getDiffuse(state, 0), 1 - SoLazyElement::getTransparency(state, 0));
    const int normals = drawNormals.getValue() ? gnTMesh::TRIANGLE_NORMALS | gnTMesh::VERTEX_NORMALS : 0;
    mesh->draw(meshDrawModes(state) | normals, vecLen.getValue(), hasVertexColors);
}

// The data is the Scope that lives in _render, so the callback may be used only while that drawing
// runs.
short SoGlintIsoSurface::_breakChecker(void* drawing)
{
    // A mesh asks after every few thousand triangles.
    return static_cast<SoGlintLongWork::Scope*>(drawing)->shouldStopDrawing(true, 20);
}

void SoGlintIsoSurface::_computeBB(SoGetBoundingBoxAction* action)
{
    SbBox3f box;
    SbVec3f center;
    _volume.getBoundingBox(box, center);
    // An action with a reset path may clear its box before or after this node, hence the two calls
    // around the extension.
    action->checkResetBefore();
    action->extendBy(box);
    // The centre moves with the transformations ahead, like the box.
    action->setCenter(center, TRUE);
    action->checkResetAfter();
}

int SoGlintIsoSurface::_shouldRayPick(SoRayPickAction* action)
{
    return isPickedAsShape(action->getState(), "SoGlintIsoSurface::_shouldRayPick:");
}

// Has the volume follow the ray instead of testing triangles, with the threshold and mask bits
// that the drawn surface uses. A miss leaves both selection fields as they were.
void SoGlintIsoSurface::_rayPick(SoRayPickAction* action)
{
    SOGLINT_TRACE(SoGlintIsoSurface::_rayPick);
    const gnBBox part = useSubVol.getValue() ? getSubVolume(_volume) : gnBBox(0, -1, 0, -1, 0, -1);
    SbVec3f voxel, unused;
    if (_shouldRayPick(action) &&
        _volume.rayPick(
            action, nullptr, SoGlintVolumeWrapper::VOLUME_HIGHER_VALUE_SELECTION, threshold.getValue(), voxel, unused,
            useMask.getValue() ? _volume.getMaskNode(action) : nullptr, uint16_t(maskMask.getValue()), part.x1(),
            part.y1(), part.z1(), part.x2(), part.y2(), part.z2(), false)) {
        // Listeners to the two fields may start traversals or change this node's fields; _traverse
        // and _dropOutdated hold back while the scope is open.
        const SoGlintLongWork::Scope reporting(_work);
        const SbVec3f place = SoGlintVolumeWrapper::middleOf(voxel);
        action->addIntersection(place + _volume.getOrigin());
        // This field keeps the voxel's indices, while the reported intersection and the world
        // position lie at the voxel's middle.
        selectionPoint = voxel;
        selectionWPoint = _volume.toWorld(place);
    }
}
