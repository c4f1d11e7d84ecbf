/*
 * Finds out which source the volume comes from, takes it up and keeps the output fields in step
 * with it. Field changes arrive through an immediate sensor at nodeChanged, and traversals through
 * followSource; both end in updateVolume, which compares the loader's source with the one last
 * taken up. Kernel volumes and cache files are loaded at once, whereas an image only has its size
 * and time points reported until its voxels are read. The renderer, its slots and _source are
 * shared by all these steps, so _isLoading keeps a nested call from starting another.
 */
#include "SoBrixVolRenBase.h"

#include "brixEnums.h"
#include "brixMessages.h"
#include "brixQuiet.h"
#include "bxSystemInfo.h"
#include "kxBrixVolume.h"
#include "kxLists.h"
#include "SoBrixIncrementalUpdater.h"
#include "SoBrixTransform.h"
#include "SoRenderCountElement.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoPickStyleElement.h>
#include <Inventor/nodes/SoCallback.h>
#include <numeric>

namespace {

// Must match the number of addChild calls in the constructor, because readInstance removes
// whatever lies behind these children.
constexpr int numHiddenChildren = 3;

} // namespace

SO_NODE_SOURCE(SoBrixVolRenBase)

void SoBrixVolRenBase::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixVolRenBase, SoSeparator, "Separator");
    // The other elements come with the nodes that set them.
    SO_ENABLE(SoRayPickAction, SoPickStyleElement);
    SO_ENABLE(SoGLRenderAction, SoRenderCountElement);
}

SoBrixVolRenBase::SoBrixVolRenBase()
    : _fieldSensor(nodeChangedCB, this),
      _redrawSensor([](void* self, SoSensor*) { static_cast<SoNode*>(self)->touch(); }, this)
{
    SO_NODE_CONSTRUCTOR(SoBrixVolRenBase);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inVolume, (nullptr));
    SO_NODE_ADD_FIELD(outHistogram, (nullptr));
    SO_NODE_ADD_FIELD(on, (TRUE));
    SO_NODE_ADD_FIELD(autoLoad, (TRUE));
    SO_NODE_ADD_FIELD(loadVolume, ());
    SO_NODE_ADD_FIELD(interactiveQuality, (0.1f));
    SO_NODE_ADD_FIELD(staticQuality, (1));
    SO_NODE_ADD_FIELD(interactiveSamplingRate, (1));
    SO_NODE_ADD_FIELD(staticSamplingRate, (1));
    SO_NODE_ADD_FIELD(blendMode, (bxVolumeRenderSettings::Blend));
    SO_NODE_ADD_FIELD(octreeNodeSize, (NODE_SIZE_32));
    SO_NODE_ADD_FIELD(octreeParentComputationMethod, (Rank));
    SO_NODE_ADD_FIELD(octreeParentComputationRank, (4));
    SO_NODE_ADD_FIELD(currentTimePoint, (0));
    SO_NODE_ADD_FIELD(maxTimePoint, (0));
    SO_NODE_ADD_FIELD(force8bit, (FALSE));
    SO_NODE_ADD_FIELD(filterVolumeData, (FilterLinear));
    SO_NODE_ADD_FIELD(filterLut, (TRUE));
    SO_NODE_ADD_FIELD(samplingRateSupported, (TRUE));
    SO_NODE_ADD_FIELD(has3DTextureSupport, (TRUE));
    SO_NODE_ADD_FIELD(hasARBFragmentProgramSupport, (FALSE));
    SO_NODE_ADD_FIELD(resetSubVolume, ());
    SO_NODE_ADD_FIELD(subVolumeStartX, (0));
    SO_NODE_ADD_FIELD(subVolumeStartY, (0));
    SO_NODE_ADD_FIELD(subVolumeStartZ, (0));
    SO_NODE_ADD_FIELD(subVolumeEndX, (99999));
    SO_NODE_ADD_FIELD(subVolumeEndY, (99999));
    SO_NODE_ADD_FIELD(subVolumeEndZ, (99999));
    SO_NODE_ADD_FIELD(zbuffer, (TRUE));
    SO_NODE_ADD_FIELD(permitClipping, (TRUE));
    SO_NODE_ADD_FIELD(drawOnPlanes, (TRUE));
    SO_NODE_ADD_FIELD(sizeOutputX, (0));
    SO_NODE_ADD_FIELD(sizeOutputY, (0));
    SO_NODE_ADD_FIELD(sizeOutputZ, (0));
    SO_NODE_ADD_FIELD(incrementalUpdate, (TRUE));
    SO_NODE_ADD_FIELD(highQualityStaticUpdate, (FALSE));
    SO_NODE_ADD_FIELD(staticRenderingAfterInteractionOnly, (FALSE));
    SO_NODE_ADD_FIELD(adaptQualityToWindowSize, (TRUE));
    brixDefineEnum(*fieldData, blendMode, brixEnums::blendMode);
    brixDefineEnum(*fieldData, octreeNodeSize, brixEnums::nodeSize);
    brixDefineEnum(*fieldData, octreeParentComputationMethod, brixEnums::parentMethod);
    brixDefineEnum(*fieldData, filterVolumeData, brixEnums::filter);

    kx::BrixVolume::updateCacheLimits();
    hasARBFragmentProgramSupport = bxSystemInfo::instance().hasARBFragmentProgram();
    has3DTextureSupport = bxVolumeRenderer::supports3DTexturesInHardware();
    samplingRateSupported = has3DTextureSupport.getValue();
    _localLut.setRelative(true);
    _table.provider->setName("lutTexture");
    // The main volume claims its slot here, before an extension node can ask for one through
    // updateVolume.
    _slots.claim(_mainLoader);

    auto* const drawing = new SoCallback;
    drawing->setCallback(actionCallback, this);
    // The order counts, since a separator visits its children in turn: the drawing callback must
    // find the model matrix already in voxel space and the updater already visited.
    addChild(new SoBrixTransform(this));
    addChild(new SoBrixIncrementalUpdater);
    addChild(drawing);

    // Only a sensor that is not delayed tells which field has changed.
    _fieldSensor.setPriority(0);
    // Attached last, so that the values and children set above do not reach nodeChanged.
    _fieldSensor.attach(this);
}

SoBrixVolRenBase::~SoBrixVolRenBase()
{
    // Detached first, so that the clean-up below cannot call nodeChanged on a node that is being
    // destroyed.
    _fieldSensor.detach();
    enableNotify(FALSE);
    // The curve belongs to _histogramCurve and goes with the members, so the field must let go of
    // it before.
    outHistogram.setValue(nullptr);
    // Paths may keep the children alive.
    removeAllChildren();
}

// Files and copies

void SoBrixVolRenBase::write(SoWriteAction* action)
{
    // Bypasses the group's own write, which would put the hidden children into the file.
    SoNode::write(action);
}

SbBool SoBrixVolRenBase::readInstance(SoInput* input, unsigned short flags)
{
    const SbBool isRead = inherited::readInstance(input, flags);
    // Children listed in a file are appended behind the hidden ones. With two of them there are
    // five, and index 3 is removed twice, because the rest move up.
    while (getNumChildren() > numHiddenChildren) {
        removeChild(numHiddenChildren);
    }
    // The saved sizes tell which extent the saved sub-volume was made for. If the volume that is
    // loaded later has the same size, updateSizeFields leaves the sub-volume alone.
    _subVolumeExtent = {sizeOutputX.getValue(), sizeOutputY.getValue(), sizeOutputZ.getValue()};
    return isRead;
}

void SoBrixVolRenBase::copyContents(const SoFieldContainer* from, SbBool copyConnections)
{
    const brixQuiet quiet(*this);
    // Bypasses the group's copying of children, as the copy has made its own in its constructor.
    SoNode::copyContents(from, copyConnections);
    _subVolumeExtent = static_cast<const SoBrixVolRenBase*>(from)->_subVolumeExtent;
    // Nobody would tell the copy when these objects go.
    outHistogram.setValue(_histogramCurve.get());
    // A connected field gets its value through the connection, so only a loose pointer has to be
    // cleared.
    if (!inVolume.isConnected()) {
        inVolume.setValue(nullptr);
    }
}

// The source

void SoBrixVolRenBase::nodeChangedCB(void* self, SoSensor* sensor)
{
    // Null when the node has changed without a field, as after the touch() of the redraw sensor;
    // there is no source to check then.
    if (const SoField* field = static_cast<SoNodeSensor*>(sensor)->getTriggerField()) {
        static_cast<SoBrixVolRenBase*>(self)->nodeChanged(field);
    }
}

void SoBrixVolRenBase::nodeChanged(const SoField* field)
{
    if (field == &loadVolume) {
        updateVolume(true);
    } else if (field == &resetSubVolume) {
        resetSubVolumeFields();
    } else if (field == &image || field == &inVolume || field == &autoLoad || needsVolumeUpdateBecauseOfField(field)) {
        updateVolume(false);
    } else if (field == &sizeOutputX || field == &sizeOutputY || field == &sizeOutputZ) {
        // A network is being restored, and its sub-volume with it.
        const std::array<int, 3> saved = {sizeOutputX.getValue(), sizeOutputY.getValue(), sizeOutputZ.getValue()};
        // The fields are restored one at a time, so a triple with a 0 in it is not complete yet.
        if (saved[0] && saved[1] && saved[2]) {
            _subVolumeExtent = saved;
        }
    }
}

void SoBrixVolRenBase::followSource()
{
    // The transform child calls this whenever it needs its matrix. For an unchanged source
    // updateVolume returns early, so the usual cost is one comparison.
    const brixQuiet quiet(*this);
    updateVolume(false);
}

bool SoBrixVolRenBase::updateVolume(bool force)
{
    if (_isLoading) {
        return false;
    }
    const brixSource source = _mainLoader.getSource(getCacheFileUsage());
    // With autoLoad off, a changed source is left alone and the answer is false, until loadVolume
    // forces it. An unchanged source is not loaded again.
    if (!force && (source == _source || !autoLoad.getValue())) {
        return source == _source && source.kind != brixSource::None;
    }
    // Noted before loading, so that a source that fails still counts as taken up and is not tried
    // again on every traversal.
    _source = source;
    _slots.freeIntensity();
    if (force) {
        _slots.forgetFailures();
    }
    if (source.kind == brixSource::Image || source.kind == brixSource::None) {
        updateHistogram();
        updateSizeFields();
    } else {
        loadOwnVolume();
    }
    // True means only that there is a source; a failed load does not make it false.
    return source.kind != brixSource::None;
}

bool SoBrixVolRenBase::load(brixImageLoaderWrapper& loader, const brixSource& source)
{
    const int padSize = 3;
    // The three enum values 0, 1 and 2 give edges of 16, 32 and 64, and the clamp keeps any other
    // number within them. An edge of 32 consists of 29 voxels of its own and 3 of padding.
    const int edge = 16 << std::clamp(octreeNodeSize.getValue(), 0, 2);
    const bxOctreeCreationSettings settings = {
        bxInt3(edge - padSize), padSize, octreeParentComputationMethod.getValue(),
        octreeParentComputationRank.getValue()};
    return _slots.load(loader, source, settings, force8bit.getValue());
}

void SoBrixVolRenBase::loadOwnVolume()
{
    // When the renderer gets no other voxels, the histogram and the size fields stay as they are.
    if (load(_mainLoader, _source)) {
        const brixQuiet quiet(*this);
        updateHistogram();
        updateSizeFields();
    }
}

bool SoBrixVolRenBase::getVolumeSize(int& x, int& y, int& z) const
{
    x = y = z = 0;
    // The image answers while its voxels wait to be read and also while they are being read,
    // whatever the slot names by then. In all other cases the renderer does.
    if (!isImageWaiting() && !(_isLoading && _source.kind == brixSource::Image)) {
        _renderer.getVolumeSize(x, y, z);
    } else if (image.isValid()) {
        image.getSize(x, y, z);
    }
    return x && y && z;
}

SbMatrix SoBrixVolRenBase::getVoxelToWorldMatrix() const
{
    SbMatrix matrix;
    if (_source.kind == brixSource::Image) {
        image.getVoxelToWorldMatrix(matrix);
        return matrix;
    }
    _renderer.getVoxelToWorldMatrix(matrix[0]);
    // Inventor multiplies row vectors and keeps the translation in the last row, so the renderer's
    // matrix has to be transposed. The one from the image field is used as it comes.
    return matrix.transpose();
}

// The outputs

void SoBrixVolRenBase::updateSizeFields()
{
    // Without a source they wait for one: a network gets its connections after its fields.
    if (_source.kind == brixSource::None) {
        return;
    }
    std::array<int, 3> size;
    const bool hasVolume = getVolumeSize(size[0], size[1], size[2]);
    // Without a volume the old extent is kept, so the same volume coming back finds its sub-volume
    // untouched. The comparison is made before the size fields are written, because those writes
    // can reach nodeChanged, which changes _subVolumeExtent too.
    const bool isOtherExtent = hasVolume && std::exchange(_subVolumeExtent, size) != size;
    brixSetIfOther(sizeOutputX, size[0]);
    brixSetIfOther(sizeOutputY, size[1]);
    brixSetIfOther(sizeOutputZ, size[2]);
    if (isOtherExtent) {
        resetSubVolumeFields();
    }

    const int numTimePoints = isImageWaiting() ? image.getTimePoints() : _renderer.getVolumeSizeT();
    // Five time points give 4 as the last index. None at all would give -1, which must not wrap
    // around in the unsigned field.
    const auto last = uint32_t(std::max(numTimePoints - 1, 0));
    brixSetIfOther(maxTimePoint, last);
    // Without a volume the last index says nothing, and limiting to it would throw away the chosen
    // time point.
    if (hasVolume && currentTimePoint.getValue() > last) {
        currentTimePoint = last;
    }
}

void SoBrixVolRenBase::resetSubVolumeFields()
{
    int x = 0, y = 0, z = 0;
    getVolumeSize(x, y, z);
    subVolumeStartX = 0;
    subVolumeStartY = 0;
    subVolumeStartZ = 0;
    // The end is the size itself, one past the last voxel. Without a volume all six fields become
    // 0.
    subVolumeEndX = x;
    subVolumeEndY = y;
    subVolumeEndZ = z;
}

void SoBrixVolRenBase::updateHistogram()
{
    std::unique_ptr<kx::CurveData> curve;
    if (_renderer.getHistogramSize() > 0) {
        curve = std::make_unique<kx::CurveData>();
        brixColorTable::Range range;
        _renderer.getImageMinMaxValue(range.storedMin, range.storedMax);
        _renderer.getOriginalImageMinMaxValue(range.originalMin, range.originalMax);
        // Stored values 0 to 4095 for original values -1024 to 3071 have the same width of 4095,
        // so each bin stands for one original value. Stored values 0 to 255 for the same image do
        // not, and the curve stays empty.
        const int width = range.storedMax - range.storedMin;
        // Counts of rescaled values would be those of no value of the image.
        if (std::trunc(range.originalMax - range.originalMin) == width) {
            // A width of 255 allows 256 bins, but no more are read than the renderer holds.
            const int count = std::min(_renderer.getHistogramSize(), width + 1);
            const std::vector<float> counts(_renderer.getHistogram(), _renderer.getHistogram() + count);
            std::vector<float> values(counts.size());
            // Bin i belongs to the original value originalMin + i.
            std::iota(values.begin(), values.end(), range.originalMin);
            curve->setX(count, values.data(), 1);
            curve->setY(count, counts.data(), 1);
        }
    }
    // The old curve lives until nobody names it.
    _histogramCurve.swap(curve);
    // Null when the renderer has no histogram. The previous curve is now in the local pointer and
    // is freed on return, after the field has moved on.
    brixSetIfOther(outHistogram, _histogramCurve.get());
}
