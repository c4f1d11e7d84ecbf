/*
 * Turns field changes into edits of a mask volume and keeps a text from which the mask can be
 * drawn again. The watchers set up in the constructor route their edits through _nodeChanged,
 * which first hands the fields to the volume, replacing it if its size differs, then runs the edit
 * and last brings the counters and _drawings up to date. _lines runs parallel to the volume's undo
 * history: drawings in force come first, undone ones after them. Traversal merely puts the node
 * into SoGlintMaskElement, where later nodes find it.
 */
#include "SoGlintMask.h"

#include "kxSystemInfo.h"
#include "SoGlintMaskElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/errors/SoDebugError.h>

#include <locale>
#include <optional>
#include <sstream>

namespace {

using MaskExtents = std::array<unsigned, 3>;

/// What is drawn anew for an undo takes no longer than that, in ms, as long as there are copies.
constexpr double mostUndoTime = 200;

// Rounds halves up, so 2.5 becomes 3 and 2.4 becomes 2. Zero is a valid extent and leads to an
// empty mask. Nothing is returned for a size that can't be had.
std::optional<MaskExtents> roundMaskSize(const SbVec3f& size)
{
    const double mostVoxels = 2147483648.0;
    MaskExtents extents;
    for (int axis = 0; axis < 3; ++axis) {
        // Written as a negation so that NaN is refused too, since it fails both comparisons. The
        // conversion to unsigned below is undefined for negative or huge values.
        if (!(size[axis] >= 0 && size[axis] <= mostVoxels)) {
            return {};
        }
        extents[axis] = unsigned(size[axis] + 0.5);
    }
    // Multiplied as double, because 65536 * 65536 would already wrap to 0 in 32 bits. 2048 x 1024
    // x 1024 is exactly the limit and still passes.
    if (double(extents[0]) * extents[1] * extents[2] > mostVoxels) {
        return {};
    }
    return extents;
}

/// Null without memory. A mask that allocates its words itself would end the process then.
std::shared_ptr<gnMaskUndo> createMaskVolume(const MaskExtents& extents, unsigned undoBuffers)
{
    const size_t count = size_t(extents[0]) * extents[1] * extents[2];
    // The words must start as zeros, for an empty mask. At least one is requested, as calloc may
    // answer null for none, which would look like a lack of memory.
    auto* const words = static_cast<uint16_t*>(std::calloc(std::max<size_t>(count, 1), sizeof(uint16_t)));
    if (!words) {
        return nullptr;
    }
    // The deleter frees the words after the volume that works on them. As it travels with the
    // shared pointer, a drawing that still holds the volume keeps its words alive too.
    return {new gnMaskUndo(extents[0], extents[1], extents[2], words, undoBuffers), [words](gnMaskUndo* volume) {
                delete volume;
                std::free(words);
            }};
}

/// For numbers that look the same in every language.
template <class Stream> Stream plainStream(const char* text = "")
{
    Stream stream(text);
    // Otherwise a program locale with a decimal comma or grouped digits would write text that
    // another locale reads differently.
    stream.imbue(std::locale::classic());
    // Nine significant digits are enough to get back the same float.
    stream.precision(9);
    return stream;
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
    SO_NODE_ADD_FIELD(numUndoBufs, (4));
    SO_NODE_ADD_FIELD(undo, ());
    SO_NODE_ADD_FIELD(redo, ());
    SO_NODE_ADD_FIELD(clear, ());
    SO_NODE_ADD_FIELD(numUndos, (0));
    SO_NODE_ADD_FIELD(numRedos, (0));
    SO_NODE_ADD_FIELD(_drawings, (""));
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

    // Goes with the fields that are only stored as well: with autoDraw on, a change of any field
    // in this list draws the figure once more.
    const auto settingChanged = [this] { _nodeChanged([this] { _drawAutomatically(); }); };
    // A new size may fail with a message of its own. Drawings that waited for this size take
    // precedence over drawing the current figure.
    _watcher.watch({&size}, [this] {
        _isSizeRefused = false;
        _nodeChanged([this] {
            if (!_restoreDrawings()) {
                _drawAutomatically();
            }
        });
    });
    // The node's own writes end up here too, and _restoreDrawings recognises them by
    // _settledDrawings.
    _watcher.watch({&_drawings}, [this] { _nodeChanged([this] { _restoreDrawings(); }); });
    _watcher.watch(
        {&figure, &operation, &precision, &transform, &shift, &maskMask, &morphMask, &autoDraw, &maxUndoTime,
         &useUndoing, &numUndoBufs},
        settingChanged);
    // Works with autoDraw off as well, unlike the changes of settings.
    _watcher.watch({&draw}, [this] { _nodeChanged([this] { _drawFigure(transform.getValue()); }); });
    _watcher.watch({&undo}, [this] { _nodeChanged([this] { _volume->undo(1); }); });
    _watcher.watch({&redo}, [this] { _nodeChanged([this] { _volume->redo(1); }); });
    _watcher.watch({&clear}, [this] {
        _nodeChanged([this] {
            // Undone lines are dropped before the clear, while the volume's redo count still
            // belongs to them.
            _lines.resize(_countDrawings());
            _volume->clear();
        });
    });
    // These fields are outputs. A value set from outside is replaced by the volume's own count.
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
    // Tested only now, since _setParams may have created, replaced or dropped the volume. The
    // edits can therefore use _volume without a test of their own.
    if (_volume) {
        edit();
    }
    _updateReadOnlies();
}

void SoGlintMask::_setParams()
{
    // Has to come first: a volume created here knows none of the settings below.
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
    const std::optional<MaskExtents> extents = roundMaskSize(size.getValue());
    // With the same extents the volume stays, along with its voxels and its undo history.
    if (extents && _volume && _volume->hasSize((*extents)[0], (*extents)[1], (*extents)[2])) {
        return;
    }
    // A refused size passes through here with zero extents, so that the old volume and its lines
    // go and the serial moves on. The empty volume made on the way is dropped right after.
    _createVolume(extents.value_or(MaskExtents{}));
    if (!extents) {
        _volume.reset();
    }
    // Without a volume, each further change of a field tries again. The flag keeps that to one
    // message until size is set anew.
    if (!_volume && !_isSizeRefused) {
        SoDebugError::post("SoGlintMask::_setParams()#1:", "Could not create mask volume. Possible out of memory.");
    }
    _isSizeRefused = !_volume;
}

void SoGlintMask::_createVolume(const MaskExtents& extents)
{
    // Shared by all nodes. The first volume gets 1, which leaves 0 to mean no mask in
    // SoGlintVolRen.
    static unsigned lastSerial = 0;
    // Released before the new one is allocated, so that both needn't fit into memory, unless a
    // drawing still holds the old one.
    _volume.reset();
    _volumeSerial = ++lastSerial;
    _lines.clear();
    // The one place where numUndoBufs is read, so a change of it takes effect with the next
    // volume.
    _volume = createMaskVolume(extents, numUndoBufs.getValue());
    if (_volume) {
        _volume->setMaxUndoTime(mostUndoTime);
    }
}

void SoGlintMask::_drawAutomatically()
{
    // _volume isn't tested for null here, so this may only be called as an edit of _nodeChanged.
    if (!autoDraw.getValue() || _volume->getSize() == 0) {
        return;
    }
    SbString matrix;
    transform.get(matrix);
    std::fprintf(
        stderr, "Rastering...\nMatrix: %s\nMask has size (%d %d %d), mmask is %d\n", matrix.getString(),
        int(_volume->getSizeX()), int(_volume->getSizeY()), int(_volume->getSizeZ()), _volume->getMMask());
    _drawFigure(transform.getValue());
}

void SoGlintMask::_drawFigure(const SbMatrix& toMask)
{
    // The figures from GN_MASK_FILL on aren't placed by a matrix, so they can be drawn whatever
    // the transform is. This relies on the order of the enum.
    if (_volume->getFigure() < GN_MASK_FILL) {
        // Refuses zero, infinity and NaN, but also denormal values: a scale of 1e-13 on each axis
        // has the determinant 1e-39, too small for a normal float.
        if (!std::isnormal(toMask.det4())) {
            SoDebugError::post("SoGlintMask::_drawFigure:", "The transform has no inverse. No figure is drawn.");
            return;
        }
        _volume->setTransform(toMask[0], toMask.inverse()[0]);
    }
    // The words take no memory before the first figure.
    if (_lines.empty() && !kx::SystemInfo::hasFreeMemoryOrSwap(_volume->getSize() * _volume->getTypeSize())) {
        SoDebugError::post("SoGlintMask::_drawFigure:", "Out of memory. No figure is drawn.");
        return;
    }
    // A new drawing ends what could be redone. With five lines and two redos, three stay and the
    // new line becomes the fourth. This must precede draw(), which changes the redo count.
    _lines.resize(_countDrawings());
    _volume->draw();
    auto line = plainStream<std::ostringstream>();
    // The order is a format: figure, operation, mask, morph mask, then the matrix row by row.
    // _restoreDrawings reads it back in the same order.
    line << _volume->getFigure() << ' ' << _volume->getOperation() << ' ' << _volume->getMMask() << ' '
         << _volume->getMorphMask();
    for (int i = 0; i < 16; ++i) {
        line << ' ' << toMask[i / 4][i % 4];
    }
    _lines.push_back(line.str());
}

size_t SoGlintMask::_countDrawings() const
{
    // Five lines and two redos give three. The subtraction is unsigned, so the volume must never
    // have more redos than there are lines.
    return _lines.size() - (_volume ? _volume->getNumRedos() : 0);
}

void SoGlintMask::_storeDrawings()
{
    auto text = plainStream<std::ostringstream>();
    const size_t count = _countDrawings();
    // With lines there is a volume, as _createVolume empties them whenever it is replaced. Without
    // lines the text stays empty and names no extents.
    if (count > 0) {
        text << _volume->getSizeX() << ' ' << _volume->getSizeY() << ' ' << _volume->getSizeZ();
    }
    for (size_t i = 0; i < count; ++i) {
        text << '\n' << _lines[i];
    }
    // Set before the field, so that a watcher told of the write finds both equal and draws nothing
    // again.
    _settledDrawings = text.str().c_str();
    setIfChanged(_drawings, _settledDrawings);
}

bool SoGlintMask::_restoreDrawings()
{
    auto text = plainStream<std::istringstream>(_drawings.getValue().getString());
    // An empty text names no extents and so takes the volume's own. It fits any size and restores
    // an empty mask.
    MaskExtents extents{_volume->getSizeX(), _volume->getSizeY(), _volume->getSizeZ()};
    if (_drawings.getValue().getLength() > 0) {
        text >> extents[0] >> extents[1] >> extents[2];
    }
    // A text for other extents stays in the field and is tried again when size changes.
    if (_drawings.getValue() == _settledDrawings || !_volume->hasSize(extents[0], extents[1], extents[2])) {
        return false;
    }
    // Even with the same extents, since the lines must be drawn onto an empty mask. It also
    // empties _lines, which _drawFigure fills again below.
    _createVolume(extents);
    int drawnFigure, drawnOperation;
    uint16_t bits, morphBits;
    SbMatrix toMask;
    // Ends with the text or at the first number that can't be read. What was drawn until then
    // stays.
    while (_volume && text >> drawnFigure >> drawnOperation >> bits >> morphBits) {
        for (int i = 0; i < 16; ++i) {
            text >> toMask[i / 4][i % 4];
        }
        _volume->setFigure(GN_MASK_FIGURES(drawnFigure));
        _volume->setOperation(GN_MASK_OPS(drawnOperation));
        _volume->setMMask(bits);
        _volume->setMorphMask(morphBits);
        _drawFigure(toMask);
    }
    // The replay has left the settings of its last line in the volume. Now those of the fields
    // apply again.
    _setParams();
    return true;
}

// A text that waits for another size survives only while nothing is drawn: the first figure
// replaces it.
void SoGlintMask::_updateReadOnlies()
{
    setIfChanged(numUndos, _volume ? _volume->getNumUndos() : 0);
    setIfChanged(numRedos, _volume ? _volume->getNumRedos() : 0);
    // What others have set waits for its size, which comes later when a network is loaded.
    if (_drawings.getValue() == _settledDrawings || _countDrawings() > 0) {
        _storeDrawings();
    }
}
