#pragma once

#include "bxOctreeTraverser.h"
#include "bxProxyGeometryGenerator.h"
#include "bxQualifyParameters.h"
#include "bxTimer.h"
#include "bxWholeVolumeTextureRenderer.h"

class bxShader;

/// Walks the octree once or several times a frame: it loads the nodes of a depth, and draws them from back to front.
/// Its renderer owns it.
class bxQualifyRenderTraverser : public bxOctreeTraverser
{
public:
    explicit bxQualifyRenderTraverser(bxVastcubeRenderer& renderer) : _renderer(renderer), _generator(renderer) {}

    /// Draws at the depths given, however long it takes.
    void renderSinglePass(bxQualifyParameters& parameters);
    /// Loads depth after depth while there is time, one more than given if it fits, and draws the last complete one.
    void renderProgressive(bxQualifyParameters& parameters);

    // For the render mode, while one of these runs

    /// Around all that a pass draws; empty when that is nothing.
    bxFloatBox getPassBox();
    /// One pass over the volume. False when it was interrupted.
    bool drawPass();
    /// The next pass leaves out the nodes whose boxes give no fragment through the first shader, or none through the
    /// second that passes the depth test.
    void runOcclusionQuery(bxShader& discardShader, bxShader& plainShader);

    void clearWholeVolumeTextures() { _wholeVolume.clear(); }

private:
    using Node = bxRenderDataOctreeNode;

    struct Depths
    {
        int intensity = 0;
        int gradient = 0;
    };

    /// The nodes of that depth that have something to show, in the order of drawing.
    std::vector<Node*> collectNodes(int depth) const;
    void collectNodes(Node& node, int depth, const SMLVec3f& eye, std::vector<Node*>& nodes) const;
    /// Null when no gradient textures are drawn.
    Node* getGradientNode(Node& node, const Depths& depths) const;
    /// Where the eye is for boxes that are not moved by half the padding of that depth.
    SMLVec3f getShiftedEye(int depth) const;
    uint64_t estimateBytes(const Depths& depths) const;

    /// False when the time is up or the frame is interrupted.
    bool loadNodes(const Depths& depths);
    Depths qualify(bxQualifyParameters& parameters);
    void draw(const Depths& depths, bxQualifyParameters& parameters);
    void visitNode(Node& node, const Depths& depths, bool isDrawn);
    void keepNodesThatPass(bxShader& shader, bool testsDepth);

    bxVastcubeRenderer& _renderer;
    bxProxyGeometryGenerator _generator;
    bxWholeVolumeTextureRenderer _wholeVolume;
    bxTimer _timer;
    double _timeLimit = 0;
    Depths _drawnDepths;
    bool _mayEvictAfterDraw = false;
    /// Of the next pass, where something has already asked for them.
    std::optional<std::vector<Node*>> _passNodes;
};
