/*
 * Draws an image as a volume and answers boxes and ray picks from the same voxels. Each of these
 * starts with _updateVolume, which loads the image if needed and permitted, and goes on only if
 * the volume is current. GLRender then passes mask, colours, textures and parameters to _renderer
 * before _draw sets the GL state and starts it. While _work is running, a nested call gets no
 * volume and merely asks for a later redraw. Outputs are written under SoGlintQuiet, so that they
 * don't set off another frame.
 */
#include "SoGlintVolRen.h"

#include "kxLUTFunction.h"
#include "kxOpenGL.h"
#include "SoGlintMask.h"
#include "SoGlintMaskElement.h"
#include "SoKXLUTElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoComplexityElement.h>
#include <Inventor/elements/SoPickStyleElement.h>

#include <utility>

namespace {

/// Smaller volumes are never drawn coarsely.
constexpr int64_t fewestVoxelsForLowRes = 0x40000;
constexpr int mostSuperSamples = 64;

// The position of a name is its value in selectMode, and rayPick casts that value to
// selectModeType. The order here must therefore be that of the enum.
constexpr const char* selectModeNames[] = {
    "VOLUME_NO_SELECTIONS",         "VOLUME_LOWER_OPACITY_SELECTION", "VOLUME_HIGHER_OPACITY_SELECTION",
    "VOLUME_LOWER_VALUE_SELECTION", "VOLUME_HIGHER_VALUE_SELECTION",  "VOLUME_MIN_OPACITY_SELECTION",
    "VOLUME_MAX_OPACITY_SELECTION", "VOLUME_MIN_VALUE_SELECTION",     "VOLUME_MAX_VALUE_SELECTION",
    "VOLUME_ENTRANCE_SELECTION",    "VOLUME_EXIT_SELECTION",          "VOLUME_ENTRANCE_EXIT_SELECTION"};

} // namespace

SO_NODE_SOURCE(SoGlintVolRen)

void SoGlintVolRen::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintVolRen, SoShape, "Shape");
    // SoKXLUT and SoGlintMask have enabled their elements wherever this node reads them.
    SO_ENABLE(SoRayPickAction, SoPickStyleElement);
}

SoGlintVolRen::SoGlintVolRen()
{
    SOGLINT_TRACE(SoGlintVolRen::SoGlintVolRen);
    SO_NODE_CONSTRUCTOR(SoGlintVolRen);
    SO_NODE_ADD_FIELD(onOff, (TRUE));
    SO_NODE_ADD_FIELD(blendMode, (BLEND_ADD));
    SO_NODE_ADD_FIELD(renderMode, (GN_VOL_REN_RENDER_TEXTURE));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(lowRes, (4));
    SO_NODE_ADD_FIELD(highRes, (2));
    SO_NODE_ADD_FIELD(autoLoad, (TRUE));
    SO_NODE_ADD_FIELD(loadVolume, ());
    SO_NODE_ADD_FIELD(inputChannel, (0));
    SO_NODE_ADD_FIELD(pointSizeAdjust, (TRUE));
    SO_NODE_ADD_FIELD(pointSize, (1));
    SO_NODE_ADD_FIELD(alphaAdjust, (TRUE));
    SO_NODE_ADD_FIELD(subVolOriginX, (0));
    SO_NODE_ADD_FIELD(subVolOriginY, (0));
    SO_NODE_ADD_FIELD(subVolOriginZ, (0));
    // Meant to exceed the image: getSubVolume cuts it to the extents, and followExtents replaces
    // it with the real size once a volume is loaded.
    SO_NODE_ADD_FIELD(subVolSizeX, (99999));
    SO_NODE_ADD_FIELD(subVolSizeY, (99999));
    SO_NODE_ADD_FIELD(subVolSizeZ, (99999));
    SO_NODE_ADD_FIELD(selectMode, (SoGlintVolumeWrapper::VOLUME_NO_SELECTIONS));
    SO_NODE_ADD_FIELD(selectionOpacity, (0.2f));
    SO_NODE_ADD_FIELD(selectedPoint1, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedPoint2, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedPoint12, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedWPoint1, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedWPoint2, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedWPoint12, (-1, -1, -1));
    SO_NODE_ADD_FIELD(lowResolutionOn, (FALSE));
    SO_NODE_ADD_FIELD(drawingInterrupts, (TRUE));
    SO_NODE_ADD_FIELD(zbuffer, (TRUE));
    SO_NODE_ADD_FIELD(lutInfo, (""));
    SO_NODE_ADD_FIELD(greyCenter, (0.5f));
    SO_NODE_ADD_FIELD(greyWidth, (0.5f));
    SO_NODE_ADD_FIELD(greyInvert, (FALSE));
    SO_NODE_ADD_FIELD(alphaCenter, (0.5f));
    SO_NODE_ADD_FIELD(alphaWidth, (0.5f));
    SO_NODE_ADD_FIELD(alphaInvert, (FALSE));
    SO_NODE_ADD_FIELD(localLutOn, (TRUE));
    SO_NODE_ADD_FIELD(colorFactor, (1, 1, 1));
    SO_NODE_ADD_FIELD(alphaFactor, (1));
    SO_NODE_ADD_FIELD(shading, (FALSE));
    SO_NODE_ADD_FIELD(shadingAmbient, (FALSE));
    SO_NODE_ADD_FIELD(longitude, (0));
    SO_NODE_ADD_FIELD(latitude, (0));
    // Zeros differ from the extents of a loaded image, so followExtents shows the first one whole.
    SO_NODE_ADD_FIELD(sizeOutputX, (0));
    SO_NODE_ADD_FIELD(sizeOutputY, (0));
    SO_NODE_ADD_FIELD(sizeOutputZ, (0));
    SO_NODE_ADD_FIELD(numSuperSamplesX, (0));
    SO_NODE_ADD_FIELD(numSuperSamplesY, (0));
    SO_NODE_ADD_FIELD(numSuperSamplesZ, (0));
    SO_NODE_ADD_FIELD(drawCentered, (FALSE));
    SO_NODE_ADD_FIELD(permitClipping, (TRUE));
    SO_NODE_ADD_FIELD(useMask, (FALSE));
    SO_NODE_ADD_FIELD(maskMask, (65535));

    SO_NODE_DEFINE_ENUM_VALUE(blendModeType, BLEND_ADD);
    SO_NODE_DEFINE_ENUM_VALUE(blendModeType, BLEND_MAXIMUM);
    SO_NODE_DEFINE_ENUM_VALUE(blendModeType, BLEND_MINIMUM);
    SO_NODE_SET_SF_ENUM_TYPE(blendMode, blendModeType);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_POINTS);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_POINT_MASK);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_POINT_LUT_MASK);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_POINT_GRID);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_LINE_GRID);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_POLY_GRID);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_TEXTURE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_FSVR_COLOR);
    SO_NODE_DEFINE_ENUM_VALUE(GN_VOL_REN_RENDER_MODES, GN_VOL_REN_RENDER_FSVR_GREY);
    SO_NODE_SET_SF_ENUM_TYPE(renderMode, GN_VOL_REN_RENDER_MODES);
    // The type name given here as text must match the one in SO_NODE_SET_SF_ENUM_TYPE below, by
    // which the field finds its values.
    for (int mode = 0; mode < int(std::size(selectModeNames)); ++mode) {
        fieldData->addEnumValue("selectModeType", selectModeNames[mode], mode);
    }
    SO_NODE_SET_SF_ENUM_TYPE(selectMode, selectModeType);

    // Handed over once as a pointer. _updateLut later changes only the contents, so _renderLut has
    // to stay the same object.
    _renderer.setLut(&_renderLut);
    watchChoices(_watcher, image);
    // Loads even with autoLoad off, while a change of inputChannel then waits for this trigger.
    _watcher.watch({&loadVolume}, [this] { _reload(); });
    _watcher.watch({&autoLoad, &inputChannel}, [this] {
        if (autoLoad.getValue()) {
            _reload();
        }
    });
}

SoGlintVolRen::~SoGlintVolRen() = default;

// Voxels and colours

void SoGlintVolRen::_reload()
{
    // Noted before the attempt, because _updateVolume turns back while work is running. The next
    // call that gets through then makes up for it.
    _isReloadWanted = true;
    _updateVolume(true);
}

bool SoGlintVolRen::_updateVolume(bool force)
{
    SOGLINT_TRACE(SoGlintVolRen::_updateVolume);
    // Reached when something calls the node in the middle of its own loading, drawing or picking.
    // The voxels in use mustn't be replaced then, so the caller gets false and does nothing.
    if (_work.isRunning()) {
        _work.redrawLater();
        return false;
    }
    // The wish is used up here, whether or not the loading succeeds. It counts as force, so a
    // reload that was put off also happens with autoLoad off.
    if (std::exchange(_isReloadWanted, false)) {
        _volume.invalidateVolume();
        force = true;
    }
    _volume.setCentered(drawCentered.getValue());
    // With autoLoad off, a volume that is out of date gives false, and nothing is drawn until
    // loadVolume is triggered.
    if (_volume.isCurrent() || !(force || autoLoad.getValue())) {
        return _volume.isCurrent();
    }

    // Marks the work as running until this method returns. GLRender and rayPick open scopes of
    // their own afterwards.
    const SoGlintLongWork::Scope loading(_work);
    _renderer.updateData();
    _volume.setChannel(inputChannel.getValue());
    // One byte a voxel, as the cast for setData and the 256 entries of the colour table require.
    _volume.updateVolume(SoGlintVolumeWrapper::UINT8, SoGlintVolumeWrapper::RANGE_OF_TYPE, 0, 1, false);
    // Loading can fail. The renderer is then given no data, and the outputs keep their values.
    if (!_volume.isCurrent()) {
        return false;
    }
    const int extents[] = {_volume.getSizeX(), _volume.getSizeY(), _volume.getSizeZ()};
    _renderer.setData(static_cast<unsigned char*>(_volume.getVolumeData()), extents);
    const SoGlintQuiet noSecondFrame(this);
    followExtents(extents[0], extents[1], extents[2]);
    return true;
}

void SoGlintVolRen::_windowChanged()
{
    const SbColor& factor = colorFactor.getValue();
    // Windows first, then the factors on top of them. Clamping comes last, since a factor of 2
    // lifts an entry of 0.8 to 1.6.
    _localLut.setRGBWindow(0, 1, greyCenter.getValue(), greyWidth.getValue(), short(greyInvert.getValue()));
    _localLut.setAlphaWindow(0, 1, alphaCenter.getValue(), alphaWidth.getValue(), short(alphaInvert.getValue()));
    _localLut.multChannel(factor[0], factor[1], factor[2], alphaFactor.getValue());
    _localLut.clampLut();
}

// A table from the scene graph takes precedence. Without one, the table is built from the window
// and factor fields each time.
void SoGlintVolRen::_updateLut(SoState* state)
{
    SOGLINT_TRACE(SoGlintVolRen::_updateLut);
    kx::LUTFunction* const sceneLut = SoKXLUTElement::getLut(state);
    if (sceneLut) {
        const int bytes = 1;
        kx::LUTData<unsigned char> data(bytes);
        data.init(kx::LUTDataBase::RGBA, 0, 255, 0, 0, 0, 0, 255);
        // The scene's table is for source values, whereas the voxels are bytes. The source's
        // minimum and maximum relate the two.
        sceneLut->renderRescaled(data, _volume.getSourceMin(), _volume.getSourceMax());
        // Glint would read 255 as 255 / 256, and nothing could be opaque.
        std::array<float, 4 * 256> channels;
        // Converts 1024 bytes, four channels for each of 256 entries: 255 becomes 1 and 51 becomes
        // 0.2.
        std::transform(data.getData(), data.getData() + channels.size(), channels.begin(), [](unsigned char byte) {
            return float(byte) / 255;
        });
        _renderLut.setLut(channels.data());
    } else {
        _windowChanged();
        _renderLut.setLut(_localLut.getLutDataPtr());
    }
    // A node that is seen with and without a table would be drawn for ever.
    const SoGlintQuiet quiet(this);
    // A report, not a switch: setting localLutOn from outside doesn't choose the table, and the
    // next update overwrites it.
    setIfChanged(localLutOn, SbBool(!sceneLut));
    setIfChanged(lutInfo, sceneLut ? "Using Lut of scene graph" : "");
}

std::shared_ptr<gnMask> SoGlintVolRen::_updateMask(SoGLRenderAction* action)
{
    // Without useMask the node counts as missing, which takes a mask set earlier away from the
    // renderer.
    const SoGlintMask* node = useMask.getValue() ? _volume.getMaskNode(action) : nullptr;
    const unsigned serial = node ? node->getVolumeSerial() : 0;
    // Compares serials instead of pointers, as a new volume may lie at the address of the old one.
    // If volume 3 gives way to volume 4, the renderer is told; as long as it stays 3, nothing is
    // uploaded for its sake.
    if (std::exchange(_maskSerial, serial) != serial) {
        _renderer.getRenderParams()->setMaskVolume(node ? node->getMaskVolume() : nullptr);
        _renderer.updateData();
    }
    // The renderer was given a bare pointer. The caller must hold this one until the drawing is
    // over, so that the volume outlives a change of the mask node.
    return node ? node->shareMaskVolume() : nullptr;
}

// Drawing

bool SoGlintVolRen::_needsReload(SoGLRenderAction* action)
{
    // Textures belong to a GL context, so another one needs them loaded again. Only the last
    // context is remembered: drawing in contexts 1, 2 and 1 in turn gives true each time.
    return std::exchange(_cacheContext, action->getCacheContext()) != action->getCacheContext();
}

void SoGlintVolRen::GLRender(SoGLRenderAction* action)
{
    SOGLINT_TRACE(SoGlintVolRen::GLRender);
    SoState* const state = action->getState();
    // A render cache would replay old GL commands without calling this method, and so miss new
    // voxels, masks and progress.
    SoCacheElement::invalidate(state);
    // The volume is updated before onOff is looked at, so a node that is switched off still loads
    // its image and keeps its outputs current.
    if (!_updateVolume(false) || !onOff.getValue() || !kx::OpenGL::isReady()) {
        return;
    }
    SoGlintLongWork::Scope drawing(_work);
    // Unused by name, but it keeps the mask alive until the end of this method, even if its node
    // gets another volume during the drawing.
    const std::shared_ptr<gnMask> maskInUse = _updateMask(action);
    _updateLut(state);
    // 0.4 lies below the 0.5 under which _draw turns coarse, so lowResolutionOn overrides the
    // scene's complexity.
    const float complexity = lowResolutionOn.getValue() ? 0.4f : SoComplexityElement::get(state);
    if (_needsReload(action)) {
        drawing.reportProgress("load textures");
        _renderer.updateData();
        drawing.reportProgress("ready");
    }
    _setRenderParams();
    // Set anew for each drawing, because the pointer is to the local scope and is invalid after
    // the return.
    _renderer.setBVCallback(
        gnVolRen::BreakCheck, drawingInterrupts.getValue() ? _checkForBreaks : _updateProgress, &drawing);
    _draw(complexity);
}

void SoGlintVolRen::_setRenderParams()
{
    const auto samples = [](const SoSFInt32& field) {
        // Clamped before the conversion, which would make 4294967295 of -1. So -1 gives 0 and 1000
        // gives 64.
        return unsigned(std::clamp(field.getValue(), 0, mostSuperSamples));
    };
    _renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(renderMode.getValue()));
    gnRenderParams& params = *_renderer.getRenderParams();
    // Clamped to the loaded volume, so the fields may hold any values. rayPick uses the same box,
    // which keeps picks to the part that is shown.
    params.setSubVolume(getSubVolume(_volume));
    params.setMaskMask(uint16_t(maskMask.getValue()));
    params.setInterpolSlices(samples(numSuperSamplesX), samples(numSuperSamplesY), samples(numSuperSamplesZ));
    params.setAlphaAdjust(short(alphaAdjust.getValue()));
    params.setVoxelSize(_volume.getVoxelSizeX(), _volume.getVoxelSizeY(), _volume.getVoxelSizeZ());
    params.setShading(short(shading.getValue()));
    params.setAmbientShading(short(shadingAmbient.getValue()));
    params.setShadingAngles(longitude.getValue(), latitude.getValue());
}

// Changes much state and restores none of it. It must run under the attribute guard of _draw, or
// the nodes that follow would inherit it.
void SoGlintVolRen::_setGLState() const
{
    switchOffSceneEffects();
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glLineWidth(1);
    glDisable(GL_LIGHTING);
    // Only ever switches the test off. With zbuffer on, the scene's own setting holds.
    if (!zbuffer.getValue()) {
        glDisable(GL_DEPTH_TEST);
    }
    if (!permitClipping.getValue()) {
        GLint planes = 0;
        // The number of planes depends on the GL implementation, so it is asked for. Disabling one
        // that isn't in use does no harm.
        glGetIntegerv(GL_MAX_CLIP_PLANES, &planes);
        for (GLint plane = 0; plane < planes; ++plane) {
            glDisable(GL_CLIP_PLANE0 + plane);
        }
    }
    glColor4f(1, 1, 1, 1);
    glEnable(GL_BLEND);
    const int mode = blendMode.getValue();
    // glBlendEquation is null where GL doesn't offer it. Maximum and minimum then fall back to
    // blending by alpha.
    if ((mode == BLEND_MAXIMUM || mode == BLEND_MINIMUM) && glBlendEquation) {
        glBlendFunc(GL_ONE, GL_ZERO);
        glBlendEquation(mode == BLEND_MAXIMUM ? GL_MAX : GL_MIN);
    } else {
        // BLEND_ADD lays a sample over what is there, in proportion to its alpha: 0.25 takes a
        // quarter of the new colour and three quarters of the old.
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    }
}

void SoGlintVolRen::_draw(float complexity)
{
    // Widened first, since 2048 voxels along each axis make 2 to the power of 33, too many for an
    // int.
    const int64_t voxels = int64_t(_volume.getSizeX()) * _volume.getSizeY() * _volume.getSizeZ();
    // Takes both a low complexity and at least 262144 voxels, as many as a cube of 64 has.
    const bool isCoarse = complexity < 0.5f && voxels >= fewestVoxelsForLowRes;
    const int longestAxis = std::max({_volume.getSizeX(), _volume.getSizeY(), _volume.getSizeZ()});
    // Textures are drawn with step 1 in either case. The other modes take lowRes or highRes,
    // raised to at least 1 and limited by the longest axis.
    const int step = renderMode.getValue() == GN_VOL_REN_RENDER_TEXTURE
                         ? 1
                         : std::clamp((isCoarse ? lowRes : highRes).getValue(), 1, longestAxis);

    // The three guards restore attributes and matrices when this method returns, in reverse order.
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard textureMatrix(GL_TEXTURE);
    // Stands between the two matrix guards on purpose: here it resets the texture matrix, while
    // after the second one it would wipe out the model view that the translation needs.
    glLoadIdentity();
    const gnMatrixGuard modelView;
    const SbVec3f origin = _volume.getOrigin();
    glTranslatef(origin[0], origin[1], origin[2]);
    _setGLState();
    // Points grow with the step to fill the gaps it leaves: size 1 with step 4 gives 4. Zero and
    // negative sizes are left out, as glPointSize treats them as errors.
    if (const float size = pointSize.getValue() * float(pointSizeAdjust.getValue() ? step : 1); size > 0) {
        glPointSize(size);
    }
    _renderer.draw(isCoarse, step, step, step);
}

// The second argument is the scope that GLRender registered with the callback, and the answer goes
// out as a short. The argument true is all that sets this apart from _updateProgress.
void SoGlintVolRen::_checkForBreaks(void*, void* drawing, void* result)
{
    *static_cast<short*>(result) = static_cast<SoGlintLongWork::Scope*>(drawing)->shouldStopDrawing(true);
}

void SoGlintVolRen::_updateProgress(void*, void* drawing, void* result)
{
    *static_cast<short*>(result) = static_cast<SoGlintLongWork::Scope*>(drawing)->shouldStopDrawing(false);
}

// Box and picks

void SoGlintVolRen::computeBBox(SoAction*, SbBox3f& box, SbVec3f& center)
{
    // Without a current volume, box and centre stay as they came in.
    if (_updateVolume(false)) {
        _volume.getBoundingBox(box, center);
    }
}

// Produces no triangles, so a callback action gets none from this node. It just brings the volume
// up to date.
void SoGlintVolRen::generatePrimitives(SoAction*)
{
    std::puts("generate primitives called");
    _updateVolume(false);
}

void SoGlintVolRen::rayPick(SoRayPickAction* action)
{
    SOGLINT_TRACE(SoGlintVolRen::rayPick);
    if (!_updateVolume(false) || !isPickedAsShape(action->getState(), "SoGlintVolRen::_shouldRayPick:")) {
        return;
    }
    // Whoever listens to the outputs may change the node.
    const SoGlintLongWork::Scope picking(_work);
    // Picks heed clipping planes under the same condition as the drawing, so that what is cut away
    // isn't hit.
    _volume.setClipped(permitClipping.getValue());
    // A pick may come before any drawing or after a change of colours, and the selection by
    // opacity needs the current table.
    _updateLut(action->getState());
    const gnBBox box = getSubVolume(_volume);
    SbVec3f first, second;
    const int result = _volume.rayPick(
        action, &_renderLut, selectModeType(selectMode.getValue()), selectionOpacity.getValue(), first, second,
        useMask.getValue() ? _volume.getMaskNode(action) : nullptr, 65535, box.x1(), box.y1(), box.z1(), box.x2(),
        box.y2(), box.z2(), false);
    // The outputs below would otherwise cause a redraw, though a pick changes nothing in the
    // picture.
    const SoGlintQuiet pictureStays(this);
    const auto report = [&](const SbVec3f& point, SoSFVec3f& voxelField, SoSFVec3f& worldField) {
        // For a VOXEL result the point names a voxel, and its middle is used as the place in
        // space. The voxel field still gets the point itself. Other results are places already.
        const SbVec3f place = result == SoGlintVolumeWrapper::VOXEL ? SoGlintVolumeWrapper::middleOf(point) : point;
        action->addIntersection(place + _volume.getOrigin());
        voxelField = point;
        selectedPoint12 = point;
        worldField = _volume.toWorld(place);
        selectedWPoint12 = _volume.toWorld(place);
    };
    // The wrapper always returns its one hit in first, even if that is the exit, which belongs in
    // selectedPoint2. After NOTHING, the outputs keep the values of an earlier pick.
    if (result == SoGlintVolumeWrapper::EXIT) {
        report(first, selectedPoint2, selectedWPoint2);
    } else if (result != SoGlintVolumeWrapper::NOTHING) {
        report(first, selectedPoint1, selectedWPoint1);
    }
    // Reported last, so with two hits selectedPoint12 and selectedWPoint12 end up with the exit.
    if (result == SoGlintVolumeWrapper::ENTRY_AND_EXIT) {
        report(second, selectedPoint2, selectedWPoint2);
    }
}
