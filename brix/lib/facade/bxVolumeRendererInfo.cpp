// The texts of bxVolumeRenderer.

#include "bxLog.h"
#include "bxRenderMode.h"
#include "bxSystemInfo.h"
#include "bxTextStream.h"
#include "bxVastcubeRenderer.h"
#include "bxVertexCache.h"
#include "bxVolumeRenderer.h"

namespace {

/// What the nodes of one level have in memory.
struct LevelHoldings
{
    // Adds one node to the sums of its level. An image, a gradient image and a geometry with
    // textures are each optional and count as 0 or 1, while their sizes go into one common sum of
    // bytes.
    void add(const bxRenderDataOctreeNode& node)
    {
        const bxImagePointer image = node.getImage(), gradients = node.getGradientImage();
        const bxProxyGeometry* geometry = node.getData().getProxyGeometry();
        // A geometry that has no texture memory yet is treated like a missing one, so numTextures
        // counts nodes with textures and not nodes with geometry.
        const uint64_t textureBytes = geometry ? geometry->getNumTextureBytes() : 0;
        ++numNodes;
        numImages += bool(image);
        numGradients += bool(gradients);
        numTextures += textureBytes > 0;
        bytes += textureBytes + (image ? image->getNumBytes() : 0) + (gradients ? gradients->getNumBytes() : 0);
    }

    int numNodes = 0;
    int numImages = 0;
    int numGradients = 0;
    int numTextures = 0;
    uint64_t bytes = 0;
};

using HoldingsByLevel = std::array<LevelHoldings, bxVolumeData::maxNumLevels>;

// Walks the tree from the given node down and enters each valid node in all, and in visible as
// well if nothing hides it or a node above it. The depth is used as an index, so it must stay
// below maxNumLevels.
void countHoldings(
    const bxRenderDataOctreeNode& node, bool isParentVisible, HoldingsByLevel& all, HoldingsByLevel& visible)
{
    // This leaves out the whole subtree, so such nodes don't lower the percentages either.
    if (!node.isInValidRgn()) {
        return;
    }
    // Visibility is handed down: below a culled node no child counts as visible, whatever its own
    // flags say, though it still counts in all.
    const bool isVisible = isParentVisible && node.hasFlag(bxNodeFlag::inVOI) && !node.hasFlag(bxNodeFlag::culled);
    all[node.getDepth()].add(node);
    if (isVisible) {
        visible[node.getDepth()].add(node);
    }
    // A node without children fails the condition at once, which ends the recursion.
    for (int child = 0; node.hasChildren() && child < node.numChildren; ++child) {
        countHoldings(*node.getChild(child), isVisible, all, visible);
    }
}

// Writes a line for each level that holds any memory. The percentages refer to the nodes counted
// at that level and not to all that the level could have.
std::string describeHoldings(const char* label, const HoldingsByLevel& levels)
{
    bxTextStream text;
    for (size_t depth = 0; depth < levels.size(); ++depth) {
        const LevelHoldings& level = levels[depth];
        // With 3 images in 8 nodes this gives 37.5. It is called only for levels with bytes, which
        // have at least one node, so the division never meets a zero.
        const auto percent = [&](int count) { return 100.f * count / level.numNodes; };
        if (level.bytes > 0) {
            // The shift turns bytes into whole mebibytes, rounded down: 1572864 bytes show as 1,
            // and anything below 1048576 as 0.
            text << label << depth << " I: " << percent(level.numImages) << " G: " << percent(level.numGradients)
                 << " T: " << percent(level.numTextures) << " Mem: " << (level.bytes >> 20) << '\n';
        }
    }
    return text.str();
}

} // namespace

// Needs no renderer, just a volume, and appends, so that getDataInfo can put several descriptions
// one after the other.
void bxVolumeRenderer::appendVolumeInfo(std::string& text, const bxVolumeData& volume)
{
    const bxVolumeSize& size = volume.getSize();
    const bxInt3& nodeSize = volume.getNodeSize();
    double originalMin = 0, originalMax = 0;
    volume.getOriginalMinMaxValues(originalMin, originalMax);
    bxTextStream info(5);
    info << "Current Image Octree:\n";
    info << "Volume Size        = " << size.x << ", " << size.y << ", " << size.z << '\n';
    info << "Octree Timepoints = " << size.t << '\n';
    info << "Octree U-points = " << size.u << '\n';
    info << "Max Level          = " << volume.getMaxDepth() << '\n';
    info << "Node Size          = " << nodeSize.x << ',' << nodeSize.y << ',' << nodeSize.z << '\n';
    info << "NumChannels        = " << volume.getNumChannels() << '\n';
    info << "NumBytesPerChannel = " << volume.getNumBytesPerChannel() << '\n';
    info << "DataType           = " << volume.getImageFormat().dataType << '\n';
    info << "MinValue           = " << volume.getMinValue() << '\n';
    info << "MaxValue           = " << volume.getMaxValue() << '\n';
    info << "OriginalMinValue   = " << originalMin << '\n';
    info << "OriginalMaxValue   = " << originalMax << '\n';
    info << "WorldToVoxelMatrix   = \n";
    for (int i = 0; i < 16; ++i) {
        // Breaks the line after the elements 3, 7, 11 and 15, so each row of the matrix has its
        // own line and the translation stands in the last column.
        info << volume.getMatrix().m[i] << (i % 4 == 3 ? " \n" : " ");
    }
    text += info.str();
}

void bxVolumeRenderer::getShaderDiagnosis(bxShaderDiagnosis& diagnosis) const
{
    diagnosis = _renderer->getRenderMode().getShaderDiagnosis();
}

void bxVolumeRenderer::getRenderModeInfo(std::string& text) const
{
    text = _renderer->getRenderMode().getRenderModeInfo();
}

void bxVolumeRenderer::getRenderInfo(std::string& text) const
{
    bxTextStream info(5);
    // The rate is the reciprocal of the time that draw measured last, so 0.04 seconds show as 25.
    info << _renderer->getLogText() << "FPS: " << 1 / _lastFrameTime << '\n';
    text = info.str();
}

void bxVolumeRenderer::getDataInfo(std::string& text) const
{
    const bxRenderVolumes& volumes = _renderer->getVolumes();
    const auto describe = [&](const char* heading, const bxVolumeDataPointer& volume) {
        if (volume) {
            // The heading is appended first, and the same string then goes on to appendVolumeInfo,
            // which writes behind it. A slot without a volume leaves no heading.
            appendVolumeInfo(text += heading, *volume);
        }
    };
    // The helper only appends, so the old text has to go before the first call.
    text.clear();
    describe("\nCurrent Image Octree:\n", volumes.intensity);
    // The table's size belongs to the intensity volume's section, so it is written before the tag
    // section starts, and only if there is both a volume and a table.
    if (const bxRGBAColorTableTextureProvider* provider = _renderer->findColorTableProvider();
        provider && volumes.intensity) {
        const bxInt3& size = provider->colorTable()->getSize();
        text += "LUT Size           = " + std::to_string(size.x) + "," + std::to_string(size.y) + "," +
                std::to_string(size.z) + "\n";
    }
    describe("\n\nCurrent Tag Image Octree:\n", volumes.tag.data);
    describe("\n\nCurrent Gradient Image Octree:\n", volumes.gradient);
}

void bxVolumeRenderer::getVolumePercentageInfo(std::string& text) const
{
    // The members' initialisers set all levels to zero. Without a volume they stay so, and the
    // text consists of the heading and empty lines.
    HoldingsByLevel all, visible;
    if (hasValidVolume()) {
        // The root has no parent that could hide it, hence true.
        countHoldings(*_renderer->getRootNode(), true, all, visible);
    }
    text = "Volume Percentage:\n" + describeHoldings("Volume ", all) + "\n" + describeHoldings("Visible ", visible);
}

void bxVolumeRenderer::getRenderStatisticsInfo(std::string& text) const
{
    bxTextStream info;
    // draw ends with nextFrame, so frame 1 is the last finished one, and the current one is still
    // being filled.
    info << "Render Statistics:\n" << _renderer->getRenderStatistics().getFrame(1).getText() << "\nMemory Info:\n";
    // These counts belong to the classes and not to this renderer, so with several renderers in
    // the program they cover the objects of all.
    info << "Num Images         = " << bxImage::getNumInstances() << '\n';
    info << "Num Nodes          = " << bxRenderDataOctreeNode::getNumInstances() << '\n';
    info << "Num Textures       = " << bxTexture::getNumInstances() << '\n';
    info << "Num Proxies        = " << bxProxyGeometry::getNumInstances() << '\n';
    text += info.str();
}

// updateLogFile calls this while it holds the log's mutex, so nothing in here may lock that mutex.
void bxVolumeRenderer::getHardwareInfo(std::string& text) const
{
    const bxSystemInfo& system = bxSystemInfo::instance();
    // The answers bring their own line ends, which is why the lines that use them add none.
    const auto yesOrNo = [](bool yes) { return yes ? "Yes\n" : "No\n"; };
    bxTextStream info;
    info << "System Info:       " << system.getOSInfo() << '\n';
    info << "Processor Info:    " << system.processorModel() << (system.hasMMX() ? " MMX" : "")
         << (system.hasSSE() ? " SSE" : "") << (system.hasSSE2() ? " SSE2" : "") << '\n';
    info << "Num Physical CPUs: " << system.getNumPhysicalProcessors() << '\n';
    info << "Num Logical  CPUs: " << system.getNumVirtualProcessors() << '\n';
    info << "GL version:        " << system.getGLVersion() << '\n';
    info << "GL renderer:       " << system.getGLRenderer() << '\n';
    info << "GL vendor:         " << system.getGLVendor() << '\n';
    info << "Supports 3D textures:        " << yesOrNo(system.supports3DTexture());
    info << "Can Emulate Color Table:     " << yesOrNo(system.canEmulateColorTable());
    info << "Supports Compiled VAs:       " << yesOrNo(system.supportsCompiledVertexArray());
    info << "Supports Blend Min/Max:      " << yesOrNo(system.supportsBlendMinMax());
    info << "Max texture size:            " << system.getMaxTextureSize() << '\n';
    info << "Max PixelMap size:           " << system.getMaxPixelMapSize() << '\n';
    info << "Num Texture image units:     " << system.getNumTextureImageUnits() << '\n';
    info << "Num Texture coords:          " << system.getNumTextureCoordsUnits() << '\n';
    info << "\nGL extensions:" << system.getGLExtensions() << '\n';
    text += info.str();
}

void bxVolumeRenderer::logFrame() const
{
    bxLog& log = bxLog::instance();
    // Held to the end, so that the lines of one frame stay together when other threads lock the
    // log too.
    const std::lock_guard lock(log.getMutex());
    // The time is kept in seconds: 0.025 is written as 25ms.
    log << "Time for frame: " << _lastFrameTime * 1000 << "ms\n"
        << _renderer->getRenderStatistics().getFrame(1).getText();
    log << "Num images    : " << bxImage::getNumInstances() << "\n";
    log << "Num nodes     : " << bxRenderDataOctreeNode::getNumInstances() << "\n";
    log << "Num textures  : " << bxTexture::getNumInstances() << "\n";
    log << "Num proxies  : " << bxProxyGeometry::getNumInstances() << "\n";
    // One flush at the end of the block brings the whole frame out at once, before the next one
    // begins.
    log << "Num vertex caches : " << bxVertexCache::getNumInstances() << "\n" << bxFlush;
}
