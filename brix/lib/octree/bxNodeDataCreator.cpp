/*
 * Produces the images, statistics and gradients of octree nodes, and fetches what other volumes
 * have in their place. During building, leaves are filled from slabs and measured, then each
 * parent image is halved from the next finer level and measured in turn; the children's statistics
 * have to be there first, because the parent's are derived from them. During drawing, gradients
 * and the bricks of secondary and tag volumes are made on demand. Most results are kept in the
 * node's data, where later calls find them.
 */
#include "bxNodeDataCreator.h"

#include "bxImageConversions.h"
#include "bxImageResizer.h"
#include "bxImageStatistics.h"
#include "bxLog.h"

#include <optional>

namespace {

/// All that the node's image covers, in the voxels of the leaves.
bxIntBox getPaddedBox(const bxVolumeData& volume, const bxRenderDataOctreeNode& node)
{
    // The padding is counted in the node's own voxels, so it grows with the step. With 31 + 1
    // voxels a leaf at 0 covers 0 to 32, and a node one level up covers 62 + 2 = 64.
    return {node.getBox().min, node.getBox().max + volume.getPadSize() * node.getStep()};
}

/// Repeats the box's last plane on that axis up to the end of the image, which the box then reaches.
void repeatLastPlane(bxImage& image, bxIntBox& box, int axis)
{
    bxInt3 last = box.min, beyond = box.min, step(1);
    last[axis] = box.max[axis] - 1;
    beyond[axis] = box.max[axis];
    // A step of 0 keeps the source on the last plane while the target moves on. A box that ends at
    // 20 in an image 32 wide has its plane 19 copied to 20 through 31. The box must not be empty
    // on this axis, or there is no plane to repeat.
    step[axis] = 0;
    box.max[axis] = image.getSize()[axis];
    bxCopySubImage(image, image, last, step, beyond, box.max);
}

/// For an image of that level which begins at a node's start: its border goes on beyond the volume.
void continueBeyondVolume(bxImage& image, const bxVolumeData& volume, const bxRenderDataOctreeNode& node, int level)
{
    // Rounds up, so that a voxel only partly inside the volume counts as inside. With 39 leaf
    // voxels left at level 1 this is (38 >> 1) + 1 = 20. The node has to begin inside the volume.
    const bxInt3 insideVolume = ((volume.getSize() - node.getBox().min - 1) >> level) + 1;
    bxIntBox known({}, bxInt3::minimum(insideVolume, image.getSize()));
    for (int axis = 0; axis < 3; ++axis) {
        if (known.max[axis] < image.getSize()[axis]) {
            repeatLastPlane(image, known, axis);
        }
    }
}

/// In the voxels of the node's image.
bxInt3 getValidExtent(const bxRenderDataOctreeNode& node)
{
    return node.getValidBox().getExtent() >> node.getLevel();
}

struct NodeValues
{
    NodeValues() = default;
    explicit NodeValues(const bxRenderData& data)
        : set(data.getImageHistogram()), minValue(data.getMinValue()), maxValue(data.getMaxValue())
    {
    }
    explicit NodeValues(const bxImage& image)
    {
        // Takes in the padding as well, since filtering near the upper faces reads those voxels
        // too.
        bxComputeValueSet(image, {}, image.getSize(), set, &minValue, &maxValue);
    }

    void add(const NodeValues& other)
    {
        set |= other.set;
        minValue = std::min(minValue, other.minValue);
        maxValue = std::max(maxValue, other.maxValue);
    }

    void storeIn(bxRenderData& data) const
    {
        data.setImageHistogram(set);
        data.setMinMaxValue(minValue, maxValue);
    }

    bxValueSet set;
    // The extremes start the wrong way round, so that the first values added replace them. While
    // nothing has been added the minimum stays above the maximum, and the two can't be taken for a
    // single value.
    uint16_t minValue = 65535;
    uint16_t maxValue = 0;
};

bool measureLeaf(bxRenderDataOctreeNode& node)
{
    const bxImagePointer image = node.getImage();
    if (!image) {
        bxLogLine("bxNodeDataCreator::updateNodeStatistics(): missing image");
        return false;
    }
    const float error = bxImageStatistics().computeError(*image, {}, getValidExtent(node) + 1);
    // A leaf has nothing finer to be compared with, so one error serves as both.
    node.getData().setErrorChildren(error);
    node.getData().setErrorOriginal(error);
    NodeValues(*image).storeIn(node.getData());
    return true;
}

void measureInnerNode(const bxVolumeData& volume, bxRenderDataOctreeNode& node)
{
    NodeValues values;
    float measuredErrors = 0;
    float allErrors = 0;
    for (int i = 0; i < node.numChildren; ++i) {
        bxRenderDataOctreeNode& child = *node.getChild(i);
        if (child.isInValidRgn()) {
            values.add(NodeValues(child.getData()));
        }
        float error = child.getData().getErrorOriginal();
        // A negative error marks a child that has not been measured. It is measured here from its
        // image, or counts as 0 when it has none.
        if (error < 0) {
            const bxImagePointer image = volume.getNodeImage(&child);
            error = image ? bxImageStatistics().computeError(*image, {}, getValidExtent(child)) : 0;
            measuredErrors += error;
        }
        allErrors += error;
    }
    node.getData().setErrorChildren(measuredErrors);
    // The mean is over all children, also those outside the volume. With eight of them, two errors
    // of 4 and six of 0 give 1.
    node.getData().setErrorOriginal(allErrors / node.numChildren);

    // Its padding reaches further than the children's, and an average is a value that none of them need have.
    if (const bxImagePointer image = node.getImage()) {
        values.add(NodeValues(*image));
    }
    values.storeIn(node.getData());
}

/// The tree of another volume that is shown together with the node's.
struct MatchingTree
{
    MatchingTree(const bxVolumeData& volume, bxRenderDataOctreeNode& node, const bxVolumeData& other)
    {
        volume.findTimePoint(&node, t, u);
        // A node at t 7 beside a volume of 3 time points is matched with t 2.
        t = std::min(t, other.getSize().t - 1);
        u = std::min(u, other.getSize().u - 1);
    }

    int t = -1;
    int u = -1;
};

/// What another volume has in the place of a node.
struct ForeignBrick
{
    bxImagePointer image; ///< null when it is empty or could not be read
    // Stays unset when reading failed, which tells the callers to leave the stored value set
    // alone.
    std::optional<bxValueSet> values;
    bool isEmpty = false;
    bool isSingleValue = false;
};

ForeignBrick fetchForeignBrick(
    const bxVolumeData& volume, bxVolumeData& other, bxRenderDataOctreeNode& node, const bxVolumePlace& place,
    bool interpolates)
{
    ForeignBrick brick;
    const MatchingTree tree(volume, node, other);
    bxRenderDataOctreeNode* const twin =
        place.isAligned() ? other.getNode(node.getDepth(), node.getBox(), tree.t, tree.u) : nullptr;
    // An aligned volume may still have no node here, or one outside its valid region. Then the
    // place is sampled like that of an unaligned volume.
    if (twin && twin->isInValidRgn()) {
        brick.image = other.getNodeImage(twin);
        brick.values = twin->getData().getImageHistogram();
        // Only a twin brings this flag. A sampled brick leaves it false even if its voxels are all
        // equal.
        brick.isSingleValue = twin->hasFlag(bxNodeFlag::singleValue);
    } else {
        const bxImagePointer image = other.createImage(volume.getPaddedNodeSize());
        if (!image || !place.read(other, tree.t, tree.u, node.getBox().min, node.getLevel(), interpolates, *image)) {
            return brick;
        }
        brick.image = image;
        brick.values = NodeValues(*image).set;
    }
    // Dropping the image lets the callers use the shared image of zeros, or none, instead of
    // holding a brick of zeros for each node.
    if (brick.values->holdsOnlyZero()) {
        brick.isEmpty = true;
        brick.image = nullptr;
    }
    return brick;
}

} // namespace

bool bxNodeDataCreator::fillLeafImage(
    bxVolumeData& volume, bxNodeAccessor node, const bxImage& slab, const bxInt3& origin)
{
    const bxIntBox padded = getPaddedBox(volume, *node);
    // Padded boxes overlap, so a slice can belong to two rows of leaves. With 31 + 1 voxels, slice
    // 31 is the padding of the leaf at 0 and the first plane of the leaf at 31.
    const bxIntBox part = padded.intersection({origin, origin + slab.getSize()});
    if (part.isEmpty()) {
        return false;
    }
    bxImagePointer image = node.getImage();
    if (!image) {
        if (!(image = volume.createNodeImage())) {
            return false;
        }
        node->setImage(image);
    }

    // From here on positions are in the image's voxels, whereas part is in those of the volume.
    bxIntBox filled(part.min - padded.min, part.max - padded.min);
    bxCopySubImage(*image, slab, part.min - origin, bxInt3(1), filled.min, filled.max);
    // Each axis repeats the planes that the ones before it have added, which gives the edges and the corner.
    for (int axis = 0; axis < 3; ++axis) {
        // Only the slab that holds the volume's last slice passes this on the z axis, so nothing
        // is repeated in z before that slice is there. In x, a volume 40 wide leaves the leaf at
        // 31 with 9 known voxels, and voxel 8 is repeated from 9 on.
        if (part.max[axis] == volume.getSize()[axis] && part.max[axis] < padded.max[axis]) {
            repeatLastPlane(*image, filled, axis);
        }
    }
    return true;
}

bool bxNodeDataCreator::computeParentImage(
    bxVolumeData& volume, bxNodeAccessor node, int method, int rank, bxImagePointer& scratch)
{
    // The padded box has twice as many voxels on the finer level: 64 for an image of 32. The
    // caller keeps the scratch image, so a run of nodes needs only one.
    if (!scratch && !(scratch = volume.createImage(volume.getPaddedNodeSize() * 2))) {
        return false;
    }
    if (!volume.readSubImage(node->getRoot(), node->getDepth() + 1, getPaddedBox(volume, *node), *scratch)) {
        bxLogLine("bxNodeDataCreator::computeParentImage() Warning: missing image");
        return false;
    }
    // Zeros beyond the volume would darken a thin image with every level.
    continueBeyondVolume(*scratch, volume, *node, node->getLevel() - 1);
    const bxImagePointer image = bxImageResizer().resize(*scratch, method, rank);
    if (image) {
        // Repeated after halving, because the border now has to match the parent's last plane. If
        // 40 finer voxels are inside, averaging makes parent voxel 19 from 38 and 39, but voxel 20
        // from two copies of 39. This call gives voxel 20 the value of 19.
        continueBeyondVolume(*image, volume, *node, node->getLevel());
    }
    node->setImage(image);
    return bool(image);
}

bool bxNodeDataCreator::updateNodeStatistics(bxVolumeData& volume, bxNodeAccessor node)
{
    bxRenderData& data = node->getData();
    // A node outside the volume has nothing to measure. Zero errors keep it from adding to its
    // parent's mean, and it counts as a success.
    if (!node->isInValidRgn()) {
        data.setErrorChildren(0);
        data.setErrorOriginal(0);
        return true;
    }
    if (node->hasChildren()) {
        measureInnerNode(volume, *node);
    } else if (!measureLeaf(*node)) {
        return false;
    }

    // The extremes are taken over the whole image, so with several channels equal extremes are not
    // used to share an image.
    const bool isSingleValue = volume.getNumChannels() == 1 && data.getMinValue() == data.getMaxValue();
    data.setFlags(bxNodeFlag::singleValue, isSingleValue);
    if (!isSingleValue) {
        return true;
    }
    const bxImagePointer shared = volume.getSingleValueImage(data.getMinValue());
    node->setImage(shared);
    return bool(shared);
}

void bxNodeDataCreator::updateGradientInfo(
    bxVolumeData& volume, bxNodeAccessor node, bxImagePointer& gradients, bxGradientComputationMethod method)
{
    // Cleared first, so that every early return below reports failure as null.
    gradients = nullptr;
    if (!node->isInValidRgn()) {
        return;
    }
    // One more voxel on each side than the padded node has, so that voxels at its faces also have
    // neighbours on both sides. An image of 32 needs a source of 34.
    const bxImagePointer source = volume.createImage(volume.getPaddedNodeSize() + 2);
    if (!source) {
        bxLogLine("bxNodeDataCreator::updateGradientInfo(): failed to create image");
        return;
    }
    const bxIntBox padded = getPaddedBox(volume, *node);
    const bxIntBox box(padded.min - node->getStep(), padded.max + node->getStep());
    if (!volume.readSubImage(node->getRoot(), node->getDepth(), box, *source)) {
        bxLogLine("bxNodeDataCreator::updateGradientInfo() getSubImage failed");
        return;
    }
    if (!(gradients = volume.createGradientImage(volume.getPaddedNodeSize()))) {
        return;
    }
    // Up to the second voxel beyond the volume, or through the whole padding. Further out all is flat.
    const bxInt3 last = getValidExtent(*node) + volume.getPadSize();
    // With a valid extent of 10 and padding 1, last is 11, and 11 + 1 - 32 is negative: voxels
    // past last get no gradient computed. The fill has to come before the computation, which
    // overwrites the near part.
    if ((last + 1 - gradients->getSize()).smallest() < 0) {
        gradients->fillImage(bxImageStatistics::noGradient);
    }
    bxImageStatistics().computeGradients(*source, *gradients, {}, last, volume.getVoxelSize(), method);
}

bxImagePointer bxNodeDataCreator::updateNodeGradientImage(
    bxVolumeData& volume, bxNodeAccessor node, bxGradientComputationMethod method, bxVolumeData* second)
{
    bxImagePointer magnitudes;
    if (second) {
        const MatchingTree tree(volume, *node, *second);
        const bool hasImage = node->hasFlag(bxNodeFlag::imageCached) || node.getImage();
        bxRenderDataOctreeNode* const twin =
            hasImage ? second->getNode(node->getDepth(), node->getBox(), tree.t, tree.u) : nullptr;
        magnitudes = twin ? second->getNodeImage(twin) : nullptr;
        // Decided before any gradients are computed, so a second volume that doesn't fit costs no
        // work and leaves the stored image in place.
        if (!magnitudes || magnitudes->getLayout() != bxImage::Layout::OneByte) {
            return node->getGradientImage();
        }
    }
    bxImagePointer gradients;
    updateGradientInfo(volume, node, gradients, method);
    if (gradients && magnitudes) {
        bxMergeIntoAlpha(*magnitudes, *gradients);
    }
    // Also stores null, so after a failed computation the node no longer holds its earlier
    // gradients.
    node->setGradientImage(gradients);
    return gradients;
}

bxImagePointer bxNodeDataCreator::getSecondaryImage(
    bxVolumeData& volume, bxVolumeData& secondary, bxNodeAccessor node, const bxVolumePlace& place, bool interpolates,
    int index)
{
    bxRenderData& data = node->getData();
    // The stored image is returned whatever place and interpolates now say. When either changes,
    // it must be removed from the node first.
    if (const bxImagePointer known = data.getSecondaryImage(index)) {
        return known;
    }
    const ForeignBrick brick = fetchForeignBrick(volume, secondary, *node, place, interpolates);
    if (brick.values) {
        data.setSecondaryHistogram(index, *brick.values);
    }
    data.setSecondaryFlags(index, bxSecondaryFlag::empty, brick.isEmpty);
    data.setSecondaryFlags(index, bxSecondaryFlag::singleValue, brick.isSingleValue);
    // An empty brick and one that could not be read both end as the shared zeros. As these are
    // stored, the next call returns at the check above.
    const bxImagePointer image = brick.image ? brick.image : secondary.getSingleValueImage(0);
    data.setSecondaryImage(index, image);
    return image;
}

bxImagePointer bxNodeDataCreator::getTagImage(
    bxVolumeData& volume, bxVolumeData& tags, bxNodeAccessor node, const bxVolumePlace& place, bool interpolates,
    bool keepEmpty)
{
    bxRenderData& data = node->getData();
    bxImagePointer image = data.getTagImage();
    if (image) {
        return image;
    }
    // A null image alone doesn't tell whether the tags were fetched. The flag remembers that they
    // were empty, so with keepEmpty later calls read nothing; after a failed read it stays clear
    // and the next such call tries again.
    if (!data.hasFlag(bxNodeFlag::tagImageEmpty)) {
        const ForeignBrick brick = fetchForeignBrick(volume, tags, *node, place, interpolates);
        if (brick.values) {
            data.setTagImageHistogram(*brick.values);
        }
        data.setFlags(bxNodeFlag::tagImageEmpty, brick.isEmpty);
        data.setFlags(bxNodeFlag::tagSingleValue, brick.isSingleValue);
        image = brick.image;
    }
    if (!image && !keepEmpty) {
        image = tags.getSingleValueImage(0);
    }
    data.setTagImage(image);
    return image;
}
