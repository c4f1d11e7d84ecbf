/*
 * Splits a volume into bricks, held in one octree per time point and u point, and reads boxes of
 * voxels back from them at any depth. The size, the node size and the counts of points fix the
 * layout; buildOctrees then grows the trees and marks what lies in the volume of interest. Reading
 * walks down a tree to the nodes that meet the box, takes their images from memory or from the
 * loader, and copies the parts together. The loader and the images of single values are shared
 * between threads under the volume's own mutex.
 */
#include "bxVolumeData.h"

#include "bxBits.h"
#include "bxException.h"
#include "bxImageConversions.h"
#include "bxLog.h"
#include "bxNodeDataCreator.h"
#include "bxNodeVisitors.h"
#include "bxVolumeDataCacheManager.h"

namespace {

std::atomic<int> numVolumes{0};

/// The root is wider than the volume, never just as wide.
int getDepthOfLeaves(const bxInt3& size, const bxInt3& nodeSize)
{
    // With nodes of 64, a size of 511 gives 7 + 1 = 8 and so depth 3, a root of 512. A size of 512
    // gives 9 and so depth 4, a root of 1024. Taking the largest side over the smallest node side
    // makes the root cover all axes.
    return bxCeilLog2(int64_t(size.largest()) / nodeSize.smallest() + 1);
}

void growTree(bxRenderDataOctreeNode& node, const bxIntBox& validRegion, int depth, int level)
{
    const bxIntBox validBox = node.getBox().intersection(validRegion);
    node.setDepthAndLevel(depth, level);
    // Nodes outside the volume exist too, since children come in eights, but they stay leaves
    // without a valid box.
    node.setFlags(bxNodeFlag::inValidRgn, !validBox.isEmpty());
    if (validBox.isEmpty()) {
        return;
    }
    node.setValidBox(validBox);
    if (level > 0) {
        node.createChildren();
        for (int i = 0; i < node.numChildren; ++i) {
            growTree(*node.getChild(i), validRegion, depth + 1, level - 1);
        }
    }
}

/// Returns the node's new inVOI flag.
bool markVOI(bxRenderDataOctreeNode& node, const bxFloatBox& voi, int padSize)
{
    bool hasChildInVOI = false;
    for (int i = 0; node.hasChildren() && i < node.numChildren; ++i) {
        // The operator does not stop at the first hit, so every child gets its own box and flag.
        hasChildInVOI |= markVOI(*node.getChild(i), voi, padSize);
    }

    // Neighbours meet in the middle of the voxels that both have.
    const float shift = float(node.getStep()) * float(padSize) / 2;
    bxFloatBox box(node.getBox());
    for (int axis = 0; axis < 3; ++axis) {
        // A border at 0 has no neighbour and stays. With step 4 and padding 1 the shift is 2, so 0
        // to 256 becomes 0 to 258, and 256 to 512 becomes 258 to 514.
        box.min[axis] += box.min[axis] == 0 ? 0 : shift;
        box.max[axis] += shift;
    }
    box = box.intersection(voi);
    node.getData().setVOIBox(box.isEmpty() ? bxFloatBox() : box);
    // A parent is shifted further than its children, and may have left the volume of interest while they have not.
    const bool isInVOI = !box.isEmpty() || hasChildInVOI;
    node.setFlags(bxNodeFlag::inVOI, isInVOI);
    return isInVOI;
}

/// Calls action for the nodes of that depth, or leaves above it, that meet the box and the volume, until it says false.
template <class Action>
bool forNodesInBox(bxRenderDataOctreeNode& node, int depth, const bxIntBox& box, const Action& action)
{
    if (!node.isInValidRgn() || node.getBox().intersection(box).isEmpty()) {
        return true;
    }
    if (node.getDepth() >= depth || !node.hasChildren()) {
        return action(node);
    }
    // Choosing the halves by their border leaves the other children out of the processor's cache.
    const bxInt3 middle = bxInt3::midpoint(node.getBox().min, node.getBox().max);
    int lowerOnly = 0;
    int upperOnly = 0;
    for (int axis = 0; axis < 3; ++axis) {
        // A bit in lowerOnly rules out the children that have it, one in upperOnly those that lack
        // it. In a node from 0 to 128, a box from 70 to 100 in x sets bit 0 of upperOnly, so
        // children 0, 2, 4 and 6 are skipped. Since max is exclusive, a box that ends at 64 is
        // still in the lower half.
        lowerOnly |= (box.max[axis] <= middle[axis]) << axis;
        upperOnly |= (box.min[axis] >= middle[axis]) << axis;
    }
    for (int i = 0; i < node.numChildren; ++i) {
        if (!(i & lowerOnly) && !(~i & upperOnly) && !forNodesInBox(*node.getChild(i), depth, box, action)) {
            return false;
        }
    }
    return true;
}

/// In voxels that are 2^level wide: those that begin inside the box.
bxIntBox getVoxelsBeginningIn(const bxIntBox& box, int level)
{
    // Both borders are divided by the width and rounded up. At level 2 the box from 5 to 13 gives
    // 2 to 4, the voxels that begin at 8 and 12. A border of 0 stays 0, because -1 shifts to -1.
    return {((box.min - 1) >> level) + 1, ((box.max - 1) >> level) + 1};
}

bxImagePointer createLogged(
    const bxImageFormat& format, const bxInt3& size, int maxValue, const char* creationFailure,
    const char* setupFailure)
{
    // The caller gets null in both cases of failure, and the log tells them apart.
    try {
        const bxImagePointer image =
            bxImage::create(format.numChannels, format.dataType, size, format.minValue, maxValue);
        if (!image) {
            bxLogLine(setupFailure);
        }
        return image;
    } catch (const bxOutOfMemoryException&) {
        bxLogLine(creationFailure);
        return {};
    }
}

bxImagePointer createLogged(const bxImageFormat& format, const bxInt3& size, int maxValue)
{
    return createLogged(
        format, size, maxValue, "bxVolumeData::createImage(): creating image failed",
        "bxVolumeData::createImage(): setting up image failed");
}

} // namespace

// Having no slices is not an error: readSubImage then takes the whole node's image.
bxImagePointer bxVolumeDataLoader::loadSlices(bxRenderDataOctreeNode*, int, int)
{
    return {};
}

int bxVolumeData::getNumInstances()
{
    return numVolumes;
}

const char* bxVolumeData::findLayoutFault(const bxInt3& size, const bxInt3& nodeSize, int padSize)
{
    if (size.smallest() < 1) {
        return "the volume is empty";
    }
    // This also turns away node sizes below 2, so it must come before getDepthOfLeaves, which
    // divides by the node size.
    if (padSize < 1 || padSize > nodeSize.smallest() / 2) {
        return "the pad size is below 1 or above half the node size";
    }
    // Subtracting from the limit cannot overflow, as adding the padding to a huge node size could.
    if (nodeSize.largest() > maxPaddedNodeSize - padSize) {
        return "the padded node size is above 256";
    }
    if (getDepthOfLeaves(size, nodeSize) >= maxNumLevels) {
        return "the octree needs more than ten levels";
    }
    return nullptr;
}

uint64_t bxVolumeData::countValidNodes(const bxInt3& size, const bxInt3& nodeSize)
{
    uint64_t count = 0;
    for (int level = getDepthOfLeaves(size, nodeSize); level >= 0; --level) {
        // Rounded up on each axis. A cube of 100 with nodes of 32 has 1, 2 and 4 nodes a side at
        // levels 2, 1 and 0, which makes 1 + 8 + 64 = 73.
        const bxInt3 numNodes = (size - 1) / (nodeSize * (1 << level)) + 1;
        count += uint64_t(numNodes.x) * numNodes.y * numNodes.z;
    }
    return count;
}

bxVolumeData::bxVolumeData(const bxInt3& size, const bxInt3& nodeSize, int padSize)
    : _size{size}, _voi({}, size), _nodeSize(nodeSize), _padSize(padSize)
{
    if (size.smallest() < 1 || nodeSize.smallest() < 1) {
        throw new bxIllegalArgumentsException;
    }
    // Counted after the check, because no destructor runs to take the count back when a
    // constructor throws.
    ++numVolumes;
}

bxVolumeData::~bxVolumeData()
{
    --numVolumes;
}

// Layout and values

bool bxVolumeData::hasSameLayout(const bxVolumeData* other) const
{
    return other && _size == other->_size && _nodeSize == other->_nodeSize && _padSize == other->_padSize;
}

void bxVolumeData::setNumTimePoints(int count)
{
    // This count is the row length in getOctree's index, so it has to be set before the trees are
    // built. Going back to point 0 keeps the current one in range.
    _size.t = count;
    _currentTimePoint = 0;
}

void bxVolumeData::setNumUPoints(int count)
{
    _size.u = count;
    _currentUPoint = 0;
}

void bxVolumeData::setImageFormat(int numChannels, int numBytesPerChannel, int dataType)
{
    // The range of values is kept; setMinMaxValue changes it separately.
    _format = {_format.minValue, _format.maxValue, numChannels, numBytesPerChannel, dataType};
}

void bxVolumeData::setGradientImageFormat(int numChannels, int numBytesPerChannel, int dataType)
{
    _gradientFormat = {_gradientFormat.minValue, _gradientFormat.maxValue, numChannels, numBytesPerChannel, dataType};
}

uint64_t bxVolumeData::getNodeNumBytes(const bxImageFormat& format) const
{
    const bxInt3 size = getPaddedNodeSize();
    // Widening the first factor makes the whole product 64 bits wide.
    return uint64_t(size.x) * size.y * size.z * format.numChannels * format.numBytesPerChannel;
}

int bxVolumeData::getValueMask() const
{
    return bxGetValueMask(_format.maxValue);
}

void bxVolumeData::setMinMaxValue(int minValue, int maxValue)
{
    _format.minValue = minValue;
    _format.maxValue = maxValue;
}

void bxVolumeData::setGradientMinMaxValue(int minValue, int maxValue)
{
    _gradientFormat.minValue = minValue;
    _gradientFormat.maxValue = maxValue;
}

void bxVolumeData::getOriginalMinMaxValues(double& minValue, double& maxValue) const
{
    minValue = _originalMinValue;
    maxValue = _originalMaxValue;
}

void bxVolumeData::setOriginalMinMaxValues(double minValue, double maxValue)
{
    _originalMinValue = minValue;
    _originalMaxValue = maxValue;
}

void bxVolumeData::createHistogram()
{
    // Needs the range of values to be set first. Values from 0 to 4095 make 4096 and so 12 bits;
    // the difference is taken in 64 bits because a full int range would overflow.
    _histogram = new bxHistogram(bxCeilLog2(int64_t(_format.maxValue) - _format.minValue + 1));
}

// Trees

bool bxVolumeData::buildOctrees()
{
    _octrees.clear();
    _maxDepth = getDepthOfLeaves(_size, _nodeSize);
    for (int64_t i = 0; i < int64_t(_size.t) * _size.u; ++i) {
        const bxPointer<bxRenderDataOctree> octree = new bxRenderDataOctree;
        octree->setExtent(_size);
        // The children's boxes come from the root's, so it must be set before the tree grows.
        octree->getRoot()->setBox({{}, _nodeSize * (1 << _maxDepth)});
        growTree(*octree->getRoot(), getValidRegion(), 0, _maxDepth);
        _octrees.push_back(octree);
    }
    // Goes back to the whole volume, and gives the nodes of the new trees their boxes and inVOI
    // flags.
    setVOI(getValidRegion());
    return true;
}

bxPointer<bxRenderDataOctree> bxVolumeData::getOctree(int t, int u) const
{
    t = t == -1 ? _currentTimePoint : t;
    u = u == -1 ? _currentUPoint : u;
    // With 3 time points, t = 2 and u = 1 give index 5. A t that is too large has to be caught by
    // itself, as t = 3 and u = 0 would land on the first tree of u = 1. For u the number of trees
    // is limit enough.
    const size_t index = size_t(t) + size_t(u) * _size.t;
    return t >= 0 && t < _size.t && u >= 0 && index < _octrees.size() ? _octrees[index] : nullptr;
}

bool bxVolumeData::findTimePoint(bxRenderDataOctreeNode* node, int& t, int& u) const
{
    const bxRenderDataOctreeNode* const root = node->getRoot();
    for (size_t index = 0; index < _octrees.size(); ++index) {
        // Comparing roots finds the tree of a node at any depth. The index is then split the way
        // getOctree puts it together: 5 with 3 time points is t = 2 and u = 1.
        if (_octrees[index]->getRoot() == root) {
            t = int(index % _size.t);
            u = int(index / _size.t);
            return true;
        }
    }
    return false;
}

void bxVolumeData::countLeafNodes()
{
    if (!_octrees.empty()) {
        // One tree is enough, since buildOctrees grows them all from the same size and node size.
        const bxCountNodesVisitor counts(_octrees.front()->getRoot());
        _numLeafNodes = counts.numLeaves;
        _numValidLeafNodes = counts.numValidLeaves;
    }
}

void bxVolumeData::setVOI(const bxIntBox& voi)
{
    // A box that lies outside collapses to nothing: with a size of 100, 120 to 150 becomes 100 to
    // 100, and no node is left inVOI.
    const auto clamp = [this](const bxInt3& corner) { return bxInt3::maximum(bxInt3::minimum(corner, _size), {}); };
    _voi = {clamp(voi.min), clamp(voi.max)};
    for (const auto& octree : _octrees) {
        octree->setVOI(_voi);
        markVOI(*octree->getRoot(), bxFloatBox(_voi), _padSize);
    }
}

void bxVolumeData::setNodeFlags(uint32_t mask, bool on)
{
    for (const auto& octree : _octrees) {
        if (on) {
            const bxSetNodeFlagVisitor visitor(octree->getRoot(), mask);
        } else {
            const bxClearNodeFlagVisitor visitor(octree->getRoot(), mask);
        }
    }
}

bxPointer<bxVolumeDataLoader> bxVolumeData::getLoader() const
{
    const std::lock_guard lock(_mutex);
    // The caller's own reference keeps the loader alive if setLoader replaces it meanwhile.
    return _loader;
}

void bxVolumeData::setLoader(const bxPointer<bxVolumeDataLoader>& loader)
{
    const std::lock_guard lock(_mutex);
    _loader = loader;
}

// Images

bxImagePointer bxVolumeData::createNodeImage() const
{
    return createLogged(
        _format, getPaddedNodeSize(), getValueMask(), "bxVolumeData::createNodeImage(): creating up image failed",
        "bxVolumeData::createNodeImage(): setting up image failed");
}

bxImagePointer bxVolumeData::createImage(const bxInt3& size) const
{
    return createLogged(_format, size, getValueMask());
}

bxImagePointer bxVolumeData::createGradientImage(const bxInt3& size) const
{
    return createLogged(_gradientFormat, size, _gradientFormat.maxValue);
}

bxImagePointer bxVolumeData::findSingleValueImage(uint32_t value) const
{
    const std::lock_guard lock(_mutex);
    const auto found = _singleValueImages.find(value);
    return found == _singleValueImages.end() ? nullptr : found->second;
}

void bxVolumeData::addSingleValueImage(uint32_t value, const bxImagePointer& image)
{
    const std::lock_guard lock(_mutex);
    // Keeps the image that is already there if another thread was quicker.
    _singleValueImages.emplace(value, image);
}

bxImagePointer bxVolumeData::getSingleValueImage(uint32_t value)
{
    if (const bxImagePointer known = findSingleValueImage(value)) {
        return known;
    }
    // Creating and filling happen outside the lock, so other threads need not wait. Looking the
    // value up again afterwards gives all of them the same image, or null if none could be
    // created.
    if (const bxImagePointer image = createNodeImage()) {
        image->fillImage(value);
        addSingleValueImage(value, image);
    }
    return findSingleValueImage(value);
}

// Reading

bxImagePointer bxVolumeData::getNodeImage(bxRenderDataOctreeNode* node) const
{
    if (bxImagePointer image = node->getImage()) {
        node->touch();
        return image;
    }
    // Without the pin the cache could drop the new image between the end of loading and the call
    // of getImage.
    const bxRenderDataOctreeNode::Pin pin(*node);
    const bxPointer<bxVolumeDataLoader> loader = getLoader();
    return loader && loader->loadNodeData(node, true, false) ? node->getImage() : nullptr;
}

bxImagePointer bxVolumeData::getNodeGradientImage(bxRenderDataOctreeNode* node)
{
    if (bxImagePointer gradients = node->getGradientImage()) {
        node->touch();
        return gradients;
    }
    return bxNodeDataCreator::updateNodeGradientImage(*this, node, GradientMethodSobel);
}

bool bxVolumeData::readSubImage(int depth, const bxIntBox& box, bxImage& image, int t, int u, bool gradient)
{
    const auto octree = getOctree(t, u);
    return octree && readSubImage(octree->getRoot(), depth, box, image, gradient);
}

bool bxVolumeData::readSubImage(
    bxRenderDataOctreeNode* root, int depth, const bxIntBox& box, bxImage& image, bool gradient)
{
    const bxImageFormat& format = gradient ? _gradientFormat : _format;
    const bxIntBox clipped = box.intersection(getValidRegion());
    // A negative depth asks for voxels coarser than the root's. The limit keeps the shifts below
    // small.
    if (clipped.isEmpty() || depth < -maxNumLevels || image.getNumChannels() != format.numChannels ||
        image.getNumBytesPerChannel() != format.numBytesPerChannel) {
        return false;
    }

    // From here on in the voxels of that depth.
    const int level = _maxDepth - std::min(depth, _maxDepth);
    // What the output image covers, with the box's corner rounded down. At level 2 a box from 5 to
    // 13 starts at voxel 1, which begins at 4, and an image of 3 voxels covers 1 to 4.
    const bxIntBox window(box.min >> level, (box.min >> level) + image.getSize());
    const bxIntBox wanted = window.intersection({clipped.min >> level, getVoxelsBeginningIn(clipped, level).max});
    // Voxels outside the volume read as 0. Clearing is skipped when the copies below fill the
    // whole image.
    if (wanted != window) {
        image.fillImage(0);
    }
    if (wanted.isEmpty()) {
        return true;
    }

    // Ends just after the beginning of the last voxel, because a voxel is read from the node in
    // which it begins. At level 2 the voxels 1 to 4 become 4 to 13; going on to 16 could bring in
    // a neighbour that has nothing to give.
    const bxIntBox wantedInLeaves(wanted.min * (1 << level), (wanted.max - 1) * (1 << level) + 1);
    // Slices are loaded for images only, so gradients take the usual way whatever their size.
    const bool fitsCache = gradient || fitsIntoCache(wantedInLeaves, level);
    return forNodesInBox(*root, depth, wantedInLeaves, [&](bxRenderDataOctreeNode& node) {
        const bxIntBox part = wanted.intersection(getVoxelsBeginningIn(node.getBox(), level));
        // In trees from buildOctrees this is 1 unless depth is negative. Then the root stands in,
        // and at depth -2 every fourth of its voxels is taken.
        const int step = 1 << (level - node.getLevel());
        // From the node's corner, in its own voxels. At level 1, a node that begins at 128 has its
        // corner at voxel 64, so a part from voxel 70 starts at 6.
        bxInt3 start = part.min * step - (node.getBox().min >> node.getLevel());
        bxImagePointer source;
        if (!fitsCache && !node.getImage()) {
            source = loadSlices(node, start.z, (part.getExtent().z - 1) * step + 1);
        }
        if (source) {
            // The loaded slices begin with the first one wanted, not with the node's.
            start.z = 0;
        } else {
            source = gradient ? getNodeGradientImage(&node) : getNodeImage(&node);
        }
        if (!source) {
            // Ends the walk; the parts that were already copied stay in the image.
            return false;
        }
        bxCopySubImage(image, *source, start, bxInt3(step), part.min - window.min, part.max - window.min);
        return true;
    });
}

bool bxVolumeData::fitsIntoCache(const bxIntBox& box, int level) const
{
    const bxInt3 width = _nodeSize * (1 << level);
    // Counts the nodes touched on each axis: with a width of 64, a box from 60 to 130 gives 2 - 0
    // + 1 = 3. The product is taken in double, so it cannot overflow.
    const bxInt3 numNodes = (box.max - 1) / width - box.min / width + 1;
    return double(numNodes.x) * numNodes.y * numNodes.z * double(getNodeImageNumBytes()) <=
           double(bxVolumeDataCacheManager::self()->getCacheLimit());
}

bxImagePointer bxVolumeData::loadSlices(bxRenderDataOctreeNode& node, int first, int count) const
{
    const bxPointer<bxVolumeDataLoader> loader = getLoader();
    // Slices are asked for only up to half of the node, for example 34 of 68; beyond that the
    // whole image is read.
    return loader && 2 * count <= getPaddedNodeSize().z ? loader->loadSlices(&node, first, count) : nullptr;
}

bool bxVolumeData::isRegionLoaded(int depth, const bxIntBox& box, int t, int u) const
{
    const auto octree = getOctree(t, u);
    const bxIntBox clipped = box.intersection(getValidRegion());
    return octree && !clipped.isEmpty() &&
           forNodesInBox(*octree->getRoot(), depth, clipped, [=](bxRenderDataOctreeNode& node) {
               // Looks only at what is in memory and loads nothing. A leaf above the wanted depth
               // counts as missing, so a depth below the leaves gives false, whereas readSubImage
               // falls back to the leaves.
               return node.getDepth() >= depth && node.getImage();
           });
}

bxRenderDataOctreeNode* bxVolumeData::getNode(int depth, const bxIntBox& box, int t, int u) const
{
    bxRenderDataOctreeNode* const node = findNode(depth, bxInt3::midpoint(box.min, box.max), t, u);
    // The middle of the box leads to one candidate, and only an exact match of the boxes counts.
    return node && node->getBox() == box ? withImage(node) : nullptr;
}

bxRenderDataOctreeNode* bxVolumeData::getNodeAtLevel(int depth, const bxInt3& position, int t, int u) const
{
    return withImage(findNode(depth, position, t, u));
}

bxRenderDataOctreeNode* bxVolumeData::findNode(int depth, const bxInt3& position, int t, int u) const
{
    const auto octree = getOctree(t, u);
    if (!octree) {
        return nullptr;
    }
    bxRenderDataOctreeNode* node = octree->getRoot();
    // The root's upper border is let in as well.
    if (position.smallest() < 0 || (node->getBox().max - position).smallest() < 0) {
        return nullptr;
    }
    while (node && node->getDepth() < depth) {
        const bxInt3 middle = bxInt3::midpoint(node->getBox().min, node->getBox().max);
        // The index has bit 0 for x, 1 for y and 2 for z. A position on the middle itself goes to
        // the lower child: between 0 and 128, 64 leads to the half from 0 to 64.
        node = node->getChild((position.x > middle.x) + 2 * (position.y > middle.y) + 4 * (position.z > middle.z));
    }
    return node;
}

bxRenderDataOctreeNode* bxVolumeData::withImage(bxRenderDataOctreeNode* node) const
{
    // Nodes outside the volume have no image and are returned as they are. Any other node is
    // returned only if its image is in memory or can be loaded.
    return node && (!node->isInValidRgn() || getNodeImage(node)) ? node : nullptr;
}
