#include "SoGlintMask.h"

#include "SoGlintMaskElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/errors/SoDebugError.h>

#include <optional>

namespace {

using MaskExtents = std::array<unsigned, 3>;

std::optional<MaskExtents> roundMaskSize(const SbVec3f& size)
{
    const double mostVoxels = 2147483648.0;
    MaskExtents extents;
    for (int axis = 0; axis < 3; ++axis) {
        if (!(size[axis] >= 0 && size[axis] <= mostVoxels)) {
            return {};
        }
        extents[axis] = unsigned(size[axis] + 0.5);
    }
    if (double(extents[0]) * extents[1] * extents[2] > mostVoxels) {
        return {};
    }
    return extents;
}

/// Null without memory. A mask that allocates its words itself would end the process then.
std::shared_ptr<gnMaskUndo> createMaskVolume(const MaskExtents& extents, unsigned undoBuffers)
{
    const size_t count = size_t(extents[0]) * extents[1] * extents[2];
    auto* const words = static_cast<uint16_t*>(std::calloc(std::max<size_t>(count, 1), sizeof(uint16_t)));
    if (!words) {
        return nullptr;
    }
    return {new gnMaskUndo(extents[0], extents[1], extents[2], words, undoBuffers), [words](gnMaskUndo* volume) {
                delete volume;
                std::free(words);
            }};
}

} // namespace

SO_NODE_SOURCE(SoGlintMask)

void SoGlintMask::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintMask, SoNode, "Node");
    SO_ENABLE(SoGLRenderAction, SoGlintMaskElement);
    SO_ENABLE(SoCallbackAction, SoGlintMaskElement);
    SO_ENABLE(SoRayPickAction, SoGlintMaskElement);
    SO_ENABLE(SoGetBoundingBoxAction, SoGlintMaskElement);
}

SoGlintMask::SoGlintMask()
{
    SOGLINT_TRACE(SoGlintMask::SoGlintMask);
    SO_NODE_CONSTRUCTOR(SoGlintMask);
    SO_NODE_ADD_FIELD(figure, (GN_MASK_BOX));
    SO_NODE_ADD_FIELD(operation, (GN_MASK_SET));
    SO_NODE_ADD_FIELD(precision, (GN_MASK_RAW));
    SO_NODE_ADD_FIELD(transform, (SbMatrix::identity()));
    SO_NODE_ADD_FIELD(shift, (0, 0, 0));
    SO_NODE_ADD_FIELD(maskMask, (1));
    SO_NODE_ADD_FIELD(morphMask, (1));
    SO_NODE_ADD_FIELD(autoDraw, (TRUE));
    SO_NODE_ADD_FIELD(draw, ());
    SO_NODE_ADD_FIELD(maxUndoTime, (1000));
    SO_NODE_ADD_FIELD(useUndoing, (FALSE));
    SO_NODE_ADD_FIELD(numUndoBufs, (0));
    SO_NODE_ADD_FIELD(undo, ());
    SO_NODE_ADD_FIELD(redo, ());
    SO_NODE_ADD_FIELD(clear, ());
    SO_NODE_ADD_FIELD(numUndos, (0));
    SO_NODE_ADD_FIELD(numRedos, (0));
    // Last, as fields are restored in this order: a mask that exists would draw after each of the others.
    SO_NODE_ADD_FIELD(size, (0, 0, 0));

    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_BOX);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_SPHERE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_CYLINDER);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_CLIPPLANE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_WEDGE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_OPEN_WEDGE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_CONE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_OPEN_CONE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_HALF_SPHERE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_QUARTER_SPHERE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_EIGHTH_SPHERE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_FILL);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_DILATE);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_FIGURES, GN_MASK_ERODE);
    SO_NODE_SET_SF_ENUM_TYPE(figure, GN_MASK_FIGURES);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_OPS, GN_MASK_SET);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_OPS, GN_MASK_AND);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_OPS, GN_MASK_OR);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_OPS, GN_MASK_XOR);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_OPS, GN_MASK_ANY);
    SO_NODE_SET_SF_ENUM_TYPE(operation, GN_MASK_OPS);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_PRECISION, GN_MASK_RAW);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_PRECISION, GN_MASK_MEDIUM);
    SO_NODE_DEFINE_ENUM_VALUE(GN_MASK_PRECISION, GN_MASK_HIGH);
    SO_NODE_SET_SF_ENUM_TYPE(precision, GN_MASK_PRECISION);

    const auto settingChanged = [this] { _nodeChanged([this] { _drawAutomatically(); }); };
    _watcher.watch({&size}, [this, settingChanged] {
        _isSizeRefused = false;
        settingChanged();
    });
    _watcher.watch(
        {&figure, &operation, &precision, &transform, &shift, &maskMask, &morphMask, &autoDraw, &maxUndoTime,
         &useUndoing, &numUndoBufs},
        settingChanged);
    _watcher.watch({&draw}, [this] { _nodeChanged([this] { _drawFigure(); }); });
    _watcher.watch({&undo}, [this] { _nodeChanged([this] { _volume->undo(1); }); });
    _watcher.watch({&redo}, [this] { _nodeChanged([this] { _volume->redo(1); }); });
    _watcher.watch({&clear}, [this] { _nodeChanged([this] { _volume->clear(); }); });
    _watcher.watch({&numUndos, &numRedos}, [this] { _updateReadOnlies(); });
}

SoGlintMask::~SoGlintMask() = default;

void SoGlintMask::doAction(SoAction* action)
{
    SoGlintMaskElement::set(action->getState(), this, this);
}

void SoGlintMask::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoGlintMask::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoGlintMask::pick(SoPickAction* action)
{
    doAction(action);
}

void SoGlintMask::_nodeChanged(const std::function<void()>& edit)
{
    SOGLINT_TRACE(SoGlintMask::_nodeChanged);
    _setParams();
    if (_volume) {
        edit();
    }
    _updateReadOnlies();
}

void SoGlintMask::_setParams()
{
    _followSize();
    if (_volume) {
        _volume->setFigure(GN_MASK_FIGURES(figure.getValue()));
        _volume->setMMask(maskMask.getValue());
        _volume->setOperation(GN_MASK_OPS(operation.getValue()));
        _volume->setMorphMask(morphMask.getValue());
    }
}

void SoGlintMask::_followSize()
{
    static unsigned lastSerial = 0;
    const std::optional<MaskExtents> extents = roundMaskSize(size.getValue());
    if (extents && _volume && _volume->hasSize((*extents)[0], (*extents)[1], (*extents)[2])) {
        return;
    }
    _volume.reset();
    _volumeSerial = ++lastSerial;
    if (extents) {
        _volume = createMaskVolume(*extents, numUndoBufs.getValue());
    }
    if (!_volume && !_isSizeRefused) {
        SoDebugError::post("SoGlintMask::_setParams()#1:", "Could not create mask volume. Possible out of memory.");
    }
    _isSizeRefused = !_volume;
}

void SoGlintMask::_drawAutomatically()
{
    if (!autoDraw.getValue() || _volume->getSize() == 0) {
        return;
    }
    SbString matrix;
    transform.get(matrix);
    std::fprintf(
        stderr, "Rastering...\nMatrix: %s\nMask has size (%d %d %d), mmask is %d\n", matrix.getString(),
        int(_volume->getSizeX()), int(_volume->getSizeY()), int(_volume->getSizeZ()), _volume->getMMask());
    _drawFigure();
}

void SoGlintMask::_drawFigure()
{
    if (_volume->getFigure() < GN_MASK_FILL) {
        const SbMatrix& toMask = transform.getValue();
        if (!std::isnormal(toMask.det4())) {
            SoDebugError::post("SoGlintMask::_drawFigure:", "The transform has no inverse. No figure is drawn.");
            return;
        }
        _volume->setTransform(toMask[0], toMask.inverse()[0]);
    }
    _volume->draw();
}

void SoGlintMask::_updateReadOnlies()
{
    setIfChanged(numUndos, _volume ? _volume->getNumUndos() : 0);
    setIfChanged(numRedos, _volume ? _volume->getNumRedos() : 0);
}
