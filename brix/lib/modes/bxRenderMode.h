#pragma once

#include "bxBaseTexture.h"
#include "bxBoxSlicer.h"
#include "bxNodeVisibility.h"
#include "bxProxyGeometry.h"
#include "bxVolumeRenderSettings.h"

class bxQualifyRenderTraverser;
class bxRGBAColorTable;

/// How bricks become pixels: which textures a node needs, on which units, and with which shader. Its renderer owns it.
///
/// In a frame the renderer calls beginFrame, then the traverser renderPasses. Each pass calls bindFrameTextures, and
/// for each node prepareNodeTexture, setupNodeTextureTransforms, and selectShader or drawRayCastNode.
class bxRenderMode
{
public:
    using Node = bxRenderDataOctreeNode;

    explicit bxRenderMode(bxVastcubeRenderer& renderer) : _renderer(renderer) {}
    virtual ~bxRenderMode() = default;
    bxRenderMode(const bxRenderMode&) = delete;

    /// Settles all that the queries below answer, and completes the render state. False when nothing can be drawn.
    virtual bool beginFrame(bool allowWholeVolume) = 0;
    virtual void renderPasses(bxQualifyRenderTraverser& traverser);
    /// What all nodes of that depth share.
    virtual void bindFrameTextures(int /*depth*/) {}
    /// Gives the node's texture these kinds of bxNodeData, ready for upload. False when one can't be had.
    virtual bool prepareNodeTexture(Node& node, bxPointer<bxTexture>& texture, unsigned kinds) = 0;
    void setupNodeTextureTransforms(const Node& node, unsigned kinds) const;
    /// For the polygons of the node, or of the whole volume for null. False when they are not to be drawn.
    virtual bool selectShader(const Node*) { return true; }
    /// Only while castsRays.
    virtual void drawRayCastNode(const Node*, const bxFloatBox&, const bxSliceStack&) {}

    virtual bool requiresGradientTextures() const { return false; }
    /// Of the clip planes, from the first on. The others cut.
    virtual int getNumPlanesInShader() const { return 0; }
    virtual bool drawsWholeVolume() const { return false; }
    virtual bool castsRays() const { return false; }
    /// Whether the shader interpolates the colours of voxels instead of their values.
    virtual bool classifiesFirst() const { return false; }
    virtual bool drawsFrontToBack() const { return false; }
    /// Of the intensity textures of the pass, in texels.
    virtual bxInt3 getTextureSize() const;
    const bxTextureUnits& getTextureUnits() const { return _units; }

    virtual std::string getRenderModeInfo() const = 0;
    virtual bxShaderDiagnosis getShaderDiagnosis() const = 0;

    /// The nodes have changed.
    void setVisibilityOutdated() { _visibility.setOutdated(); }

    virtual bool getFilterIntensityTextures() const;
    bool getUseParentGradientImage() const;
    bool getReduceGradientImagePrecision() const;

    /// The bytes of one node's textures without the gradients, of its gradients, and of both when the parent's
    /// gradients are shared out.
    uint64_t getNodeTextureBytes() const;
    uint64_t getNodeGradientBytes() const;
    uint64_t estimateTextureMemory() const;

    /// The main table with the opacity of the node's slices.
    bxRGBAColorTable& getColorTableForNode(const Node& node) const;
    /// Both give null for null.
    static bxTexturePointer createTexture(const bxImagePointer& image, bxBaseTexture::Kind kind, bool linear);
    bxTexturePointer createIntensityTexture(const bxImagePointer& image, bxBaseTexture::Kind kind) const;

protected:
    const bxVolumeRenderSettings& getSettings() const;

    bxVastcubeRenderer& _renderer;
    bxTextureUnits _units;
    bxNodeVisibility _visibility;
};
