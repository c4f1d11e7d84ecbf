#pragma once

#include "bxHistogram.h"
#include "bxRenderDataOctree.h"
#include "bxVolumeDataLoader.h"
#include "SMLMatrix4f.h"

#include <map>
#include <mutex>
#include <vector>

class bxVastcubeRenderer;

struct bxImageFormat
{
    int minValue = 0;
    int maxValue = 255;
    int numChannels = 0;
    int numBytesPerChannel = 0;
    int dataType = bxImage::UInt8;
};

/// x, y and z in voxels, then the numbers of time points and u points.
struct bxVolumeSize : bxInt3
{
    int t = 1;
    int u = 1;
};

/// One large volume: an octree of bricks for each time point and u point, and what they have in common. It comes from
/// bxVolumeDataFactory or bxVolumeDataCacheReader.
///
/// Boxes and positions are in the voxels of the leaves; a depth is 0 at the root and getMaxDepth() at the leaves.
/// A t or u of -1 means the current one. Several threads may read voxels at once; the setters are for one.
class BRIXLIB_EXPORT bxVolumeData : public bxReferenceCounted
{
public:
    static constexpr int maxNumLevels = 10;
    static constexpr int maxPaddedNodeSize = 256;

    static int getNumInstances();
    /// Why no volume can be cut like this; null when one can.
    static const char* findLayoutFault(const bxInt3& size, const bxInt3& nodeSize, int padSize);
    /// Of the nodes of one octree that meet the volume, for a layout without a fault.
    static uint64_t countValidNodes(const bxInt3& size, const bxInt3& nodeSize);

    /// Throws a pointer to a new bxIllegalArgumentsException unless size and node size are positive.
    bxVolumeData(const bxInt3& size, const bxInt3& nodeSize, int padSize);
    ~bxVolumeData() override;

    // Layout

    const bxVolumeSize& getSize() const { return _size; }
    const bxInt3& getNodeSize() const { return _nodeSize; }
    int getPadSize() const { return _padSize; }
    /// The padding lies on the upper sides only.
    bxInt3 getPaddedNodeSize() const { return _nodeSize + _padSize; }
    int getMaxDepth() const { return _maxDepth; }
    bxIntBox getValidRegion() const { return {{}, _size}; }
    /// False for null.
    bool hasSameLayout(const bxVolumeData* other) const;

    const bxFloat3& getVoxelSize() const { return _voxelSize; }
    void setVoxelSize(const bxFloat3& voxelSize) { _voxelSize = voxelSize; }
    /// World to voxel.
    const SMLMatrix4f& getMatrix() const { return _matrix; }
    void setMatrix(const SMLMatrix4f& matrix) { _matrix = matrix; }

    /// Before buildOctrees. Both reset their current point to 0.
    void setNumTimePoints(int count);
    void setNumUPoints(int count);
    int getCurrentTimePoint() const { return _currentTimePoint; }
    int getCurrentUPoint() const { return _currentUPoint; }
    void setCurrentTimePoint(int t) { _currentTimePoint = t; }
    void setCurrentUPoint(int u) { _currentUPoint = u; }

    // Values

    const bxImageFormat& getImageFormat() const { return _format; }
    const bxImageFormat& getGradientImageFormat() const { return _gradientFormat; }
    void setImageFormat(int numChannels, int numBytesPerChannel, int dataType);
    void setGradientImageFormat(int numChannels, int numBytesPerChannel, int dataType);
    int getNumChannels() const { return _format.numChannels; }
    int getNumBytesPerChannel() const { return _format.numBytesPerChannel; }
    uint64_t getNodeImageNumBytes() const { return getNodeNumBytes(_format); }
    uint64_t getNodeGradientImageNumBytes() const { return getNodeNumBytes(_gradientFormat); }

    int getMinValue() const { return _format.minValue; }
    int getMaxValue() const { return _format.maxValue; }
    /// The maximum that the volume's images declare: see bxGetValueMask.
    int getValueMask() const;
    void setMinMaxValue(int minValue, int maxValue);
    void setGradientMinMaxValue(int minValue, int maxValue);
    /// Of the source, before it was scaled.
    void getOriginalMinMaxValues(double& minValue, double& maxValue) const;
    void setOriginalMinMaxValues(double minValue, double maxValue);

    /// An empty one for the range of values.
    void createHistogram();
    bxHistogram* getHistogram() const { return _histogram.get(); }
    void setHistogram(const bxPointer<bxHistogram>& histogram) { _histogram = histogram; }

    // Trees

    /// New trees whose nodes have no images yet. Always true.
    bool buildOctrees();
    /// Null when there is no such point.
    bxPointer<bxRenderDataOctree> getOctree(int t, int u) const;
    bxPointer<bxRenderDataOctree> getCurrentOctree() const { return getOctree(-1, -1); }
    /// Of the tree that the node is in. False, leaving both alone, for a node of another volume.
    bool findTimePoint(bxRenderDataOctreeNode* node, int& t, int& u) const;

    void countLeafNodes();
    int getNumLeafNodes() const { return _numLeafNodes; }
    int getNumValidLeafNodes() const { return _numValidLeafNodes; }
    void setNumLeafNodes(int count) { _numLeafNodes = count; }
    void setNumValidLeafNodes(int count) { _numValidLeafNodes = count; }

    bxIntBox getVOI() const { return _voi; }
    /// Clamps the volume of interest to the volume, and gives every node its inVOI flag and VOI box.
    void setVOI(const bxIntBox& voi);
    /// On all nodes of all trees.
    void setNodeFlags(uint32_t mask, bool on);
    void clearNodeFlags(uint32_t mask) { setNodeFlags(mask, false); }

    bxPointer<bxVolumeDataLoader> getLoader() const;
    void setLoader(const bxPointer<bxVolumeDataLoader>& loader);
    /// The one that draws it, not owned.
    bxVastcubeRenderer* getRenderer() const { return _renderer; }
    void setRenderer(bxVastcubeRenderer* renderer) { _renderer = renderer; }

    // New images in the volume's formats: unwritten, and null when there is no memory

    bxImagePointer createNodeImage() const;
    bxImagePointer createImage(const bxInt3& size) const;
    bxImagePointer createImage(int size) const { return createImage(bxInt3(size)); }
    bxImagePointer createGradientImage(const bxInt3& size) const;

    /// The node image that is filled with this value, shared by all such nodes.
    bxImagePointer findSingleValueImage(uint32_t value) const;
    /// The first one for a value stays.
    void addSingleValueImage(uint32_t value, const bxImagePointer& image);
    /// Finds it or makes it.
    bxImagePointer getSingleValueImage(uint32_t value);

    // Reading. What is loaded on the way stays in memory until somebody flushes bxVolumeDataCacheManager.

    /// The node's image, loaded if need be, and touched. Null when it can't be had.
    bxImagePointer getNodeImage(bxRenderDataOctreeNode* node) const;

    /// Fills image, which has the volume's (or its gradients') format, from the nodes of that depth. Its first voxel
    /// is the one that holds box.min. What lies outside the box or the volume becomes 0. A depth below 0 takes every
    /// second, fourth... voxel of the root. False when the box misses the volume or a node can't be had.
    /// Gradients that a node lacks are computed by GradientMethodSobel.
    bool readSubImage(int depth, const bxIntBox& box, bxImage& image, int t = -1, int u = -1, bool gradient = false);
    /// The same from the tree with this root.
    bool
    readSubImage(bxRenderDataOctreeNode* root, int depth, const bxIntBox& box, bxImage& image, bool gradient = false);
    /// Whether readSubImage would need no loader.
    bool isRegionLoaded(int depth, const bxIntBox& box, int t = -1, int u = -1) const;

    /// The node with exactly this box. Both load its image, and give null when that fails.
    bxRenderDataOctreeNode* getNode(int depth, const bxIntBox& box, int t = -1, int u = -1) const;
    /// A position on the border of two nodes belongs to the lower one, whose padding has that voxel.
    bxRenderDataOctreeNode* getNodeAtLevel(int depth, const bxInt3& position, int t = -1, int u = -1) const;

private:
    uint64_t getNodeNumBytes(const bxImageFormat& format) const;
    bxImagePointer getNodeGradientImage(bxRenderDataOctreeNode* node);
    /// Whether the cache can keep all nodes of that level in a box. Otherwise those would be dropped before the next
    /// slice of them is read.
    bool fitsIntoCache(const bxIntBox& box, int level) const;
    /// Null unless that is much less than the whole node.
    bxImagePointer loadSlices(bxRenderDataOctreeNode& node, int first, int count) const;
    bxRenderDataOctreeNode* findNode(int depth, const bxInt3& position, int t, int u) const;
    bxRenderDataOctreeNode* withImage(bxRenderDataOctreeNode* node) const;

    std::vector<bxPointer<bxRenderDataOctree>> _octrees; ///< at t + u * _size.t
    bxVolumeSize _size;
    int _currentTimePoint = 0;
    int _currentUPoint = 0;
    bxFloat3 _voxelSize{1};
    bxIntBox _voi;
    SMLMatrix4f _matrix;
    bxInt3 _nodeSize;
    int _padSize;
    int _maxDepth = 0;
    int _numLeafNodes = 0;
    int _numValidLeafNodes = 0;
    bxImageFormat _format;
    bxImageFormat _gradientFormat{0, 255, 4, 1, bxImage::UInt8};
    double _originalMinValue = 0;
    double _originalMaxValue = 0;
    bxPointer<bxHistogram> _histogram;
    bxVastcubeRenderer* _renderer = nullptr;

    mutable std::mutex _mutex; ///< for the two below
    bxPointer<bxVolumeDataLoader> _loader;
    std::map<uint32_t, bxImagePointer> _singleValueImages;
};

using bxVolumeDataPointer = bxPointer<bxVolumeData>;
