#include "bxQualifyRenderTraverser.h"

#include "bxDrawing.h"
#include "bxGLStateGuard.h"
#include "bxRenderMode.h"
#include "bxTextureCache.h"
#include "bxVastcubeRenderer.h"
#include "bxVolumeDataCacheManager.h"

#include <set>

namespace {

bool reachesNearPlane(const bxFloatBox& box, const SMLMatrix4f& toClipSpace)
{
    for (int index = 0; index < 8; ++index) {
        const bxFloat3 corner = box.getCorner(index);
        float distance = toClipSpace(2, 3) + toClipSpace(3, 3);
        for (int axis = 0; axis < 3; ++axis) {
            distance += (toClipSpace(2, axis) + toClipSpace(3, axis)) * corner[axis];
        }
        if (distance <= 0) {
            return true;
        }
    }
    return false;
}

} // namespace

// Finding the nodes

SMLVec3f bxQualifyRenderTraverser::getShiftedEye(int depth) const
{
    const bxVolumeData& volume = *_renderer.getVolumeData();
    return _renderer.getView().eyePosition -
           SMLVec3f::ONE * ((volume.getPadSize() << (volume.getMaxDepth() - depth)) / 2.f);
}

std::vector<bxRenderDataOctreeNode*> bxQualifyRenderTraverser::collectNodes(int depth) const
{
    std::vector<Node*> nodes;
    collectNodes(*_renderer.getRootNode(), depth, getShiftedEye(depth), nodes);
    if (_renderer.getRenderMode().drawsFrontToBack()) {
        std::reverse(nodes.begin(), nodes.end());
    }
    return nodes;
}

void bxQualifyRenderTraverser::collectNodes(Node& node, int depth, const SMLVec3f& eye, std::vector<Node*>& nodes) const
{
    if (!node.isInValidRgn() || !node.hasFlag(bxNodeFlag::inVOI) ||
        node.hasFlag(bxNodeFlag::culled | bxNodeFlag::transparent)) {
        return;
    }
    if (node.getDepth() == depth) {
        if (!node.getData().getVOIBox().isEmpty()) {
            nodes.push_back(&node);
        }
        return;
    }
    const bxRenderView& view = _renderer.getView();
    const bxFloat3& centre = node.getCenter();
    const int* order = getViewDependentNodeOrder(
        view.frustum.perspective ? eye - SMLVec3f(centre.x, centre.y, centre.z) : -view.rayDirection);
    for (int i = 0; i < Node::numChildren; ++i) {
        collectNodes(*node.getChild(order[i]), depth, eye, nodes);
    }
}

bxRenderDataOctreeNode* bxQualifyRenderTraverser::getGradientNode(Node& node, const Depths& depths) const
{
    Node* ancestor = _renderer.getRenderMode().requiresGradientTextures() ? &node : nullptr;
    while (ancestor && ancestor->getDepth() > depths.gradient) {
        ancestor = ancestor->getParent();
    }
    return ancestor;
}

uint64_t bxQualifyRenderTraverser::estimateBytes(const Depths& depths) const
{
    const std::vector<Node*> nodes = collectNodes(depths.intensity);
    std::set<Node*> gradientNodes;
    for (Node* node : nodes) {
        gradientNodes.insert(getGradientNode(*node, depths));
    }
    const bxRenderMode& mode = _renderer.getRenderMode();
    return nodes.size() * mode.getNodeTextureBytes() + gradientNodes.size() * mode.getNodeGradientBytes();
}

// Choosing the depth

void bxQualifyRenderTraverser::renderSinglePass(bxQualifyParameters& parameters)
{
    parameters.chosenDepth = parameters.intensityDepth;
    parameters.chosenGradientDepth = parameters.gradientDepth;
    draw({parameters.intensityDepth, parameters.gradientDepth}, parameters);
}

void bxQualifyRenderTraverser::renderProgressive(bxQualifyParameters& parameters)
{
    _timer.reset();
    _timeLimit = parameters.timeLimit;
    parameters.chosenDepth = parameters.intensityDepth;
    parameters.chosenGradientDepth = parameters.gradientDepth;
    const Depths depths = qualify(parameters);
    _renderer.getRenderStatistics().currentFrame()._qualifyTime = _timer.getValue();
    draw(depths, parameters);
}

bxQualifyRenderTraverser::Depths bxQualifyRenderTraverser::qualify(bxQualifyParameters& parameters)
{
    const int target = parameters.intensityDepth;
    const auto at = [&](int depth) { return Depths{depth, std::max(0, depth - (target - parameters.gradientDepth))}; };
    for (int depth = 0; depth <= target; ++depth) {
        if (!loadNodes(at(depth))) {
            return at(std::max(parameters.minimumDepth, depth - 1));
        }
    }

    // The choice of the target knew nothing of nodes that the tables hide.
    if (target < parameters.maximumDepth) {
        if (estimateBytes(at(target + 1)) > parameters.memoryLimit) {
            return at(target);
        }
        parameters.chosenDepth = target + 1;
        return at(loadNodes(at(target + 1)) ? target + 1 : target);
    }
    const Depths fineGradients = {target, target};
    if (_renderer.getRenderSettings().gradientQuality == GradientQualityAutomatic &&
        _renderer.getRenderMode().requiresGradientTextures() && estimateBytes(fineGradients) < parameters.memoryLimit) {
        parameters.chosenGradientDepth = target;
        return loadNodes(fineGradients) ? fineGradients : at(target);
    }
    return at(target);
}

bool bxQualifyRenderTraverser::loadNodes(const Depths& depths)
{
    for (Node* node : collectNodes(depths.intensity)) {
        if (_timer.getValue() > _timeLimit || _renderer.checkForBreak()) {
            return false;
        }
        visitNode(*node, depths, false);
    }
    return true;
}

// Drawing

void bxQualifyRenderTraverser::draw(const Depths& depths, bxQualifyParameters& parameters)
{
    parameters.intensityDepth = depths.intensity;
    parameters.gradientDepth = depths.gradient;
    parameters.estimatedBytes = estimateBytes(depths);
    if (_renderer.wasAborted()) {
        return;
    }
    const bxTimer timer;
    _drawnDepths = depths;
    _mayEvictAfterDraw = parameters.mode == 2;
    _passNodes.reset();
    bxTextureCache::instance()->clearOverflowFlag();
    _renderer.getRenderMode().renderPasses(*this);
    _renderer.getRenderStatistics().currentFrame()._renderTime = timer.getValue();
}

bxFloatBox bxQualifyRenderTraverser::getPassBox()
{
    if (_renderer.getRenderMode().drawsWholeVolume()) {
        return bxFloatBox(_renderer.getVolumeData()->getVOI());
    }
    _passNodes = collectNodes(_drawnDepths.intensity);
    bxFloatBox box;
    for (const Node* node : *_passNodes) {
        const bxFloatBox& part = node->getData().getVOIBox();
        box = box.isEmpty() ? part
                            : bxFloatBox(bxFloat3::minimum(box.min, part.min), bxFloat3::maximum(box.max, part.max));
    }
    return box;
}

bool bxQualifyRenderTraverser::drawPass()
{
    const int depth = _drawnDepths.intensity;
    const std::vector<Node*> nodes = _passNodes ? *std::exchange(_passNodes, std::nullopt) : collectNodes(depth);
    bxRenderMode& mode = _renderer.getRenderMode();
    _renderer.getRenderState().applyToGL();
    mode.bindFrameTextures(depth);
    bxVolumeDataCacheManager::self()->flush(); // the tables of this depth count too
    _generator.setup(getShiftedEye(depth));

    if (mode.drawsWholeVolume()) {
        _wholeVolume.render(_renderer, depth, _generator);
    } else {
        for (size_t i = 0; i < nodes.size() && !_renderer.checkForBreak(); ++i) {
            visitNode(*nodes[i], _drawnDepths, true);
            // When not all fit, keeping the first ones serves the next frame; keeping the last ones would serve none.
            if (_mayEvictAfterDraw && bxTextureCache::instance()->getOverflowFlag()) {
                nodes[i]->getData().freeProxyGeometry();
            }
        }
    }
    _renderer.getRenderState().bindShader(nullptr);
    return !_renderer.wasAborted();
}

void bxQualifyRenderTraverser::visitNode(Node& node, const Depths& depths, bool isDrawn)
{
    {
        const bxTextureCache::Pin pin;
        Node* gradientNode = getGradientNode(node, depths);
        const unsigned kinds = bxNodeData::Intensity | bxNodeData::Tag | (gradientNode == &node) * bxNodeData::Gradient;
        const bool hasGradients = !gradientNode || gradientNode == &node ||
                                  _generator.prepareNode(*gradientNode, bxNodeData::Gradient, isDrawn);
        if (hasGradients && _generator.prepareNode(node, kinds, isDrawn) && isDrawn) {
            _generator.generateNodeGeometry(node);
        }
    }
    node.touch();
    bxVolumeDataCacheManager::self()->flush();
}

// Occlusion

void bxQualifyRenderTraverser::runOcclusionQuery(bxShader& discardShader, bxShader& plainShader)
{
    if (_renderer.getRenderMode().drawsWholeVolume() || !GLEW_ARB_depth_clamp) {
        return;
    }
    _passNodes = collectNodes(_drawnDepths.intensity);
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_TRANSFORM_BIT);
    bxGLStateGuard::disableClipPlanes();
    glEnable(GL_DEPTH_CLAMP);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDepthMask(GL_FALSE);
    keepNodesThatPass(discardShader, false);
    if (_renderer.getRenderState().depthTest) {
        keepNodesThatPass(plainShader, true);
    }
    glDisable(GL_DEPTH_CLAMP);
    glPopAttrib();
}

void bxQualifyRenderTraverser::keepNodesThatPass(bxShader& shader, bool testsDepth)
{
    bxRenderState state;
    state.depthTest = testsDepth;
    state.applyToGL();
    std::vector<Node*>& nodes = *_passNodes;
    if (nodes.empty() || !state.bindShader(&shader)) {
        return;
    }
    // All are asked before the first answer is awaited.
    std::vector<GLuint> queries(nodes.size());
    glGenQueries(GLsizei(queries.size()), queries.data());
    for (size_t i = 0; i < nodes.size(); ++i) {
        glBeginQuery(GL_SAMPLES_PASSED, queries[i]);
        bxDrawSolidBox(nodes[i]->getData().getVOIBox());
        glEndQuery(GL_SAMPLES_PASSED);
    }
    state.bindShader(nullptr);

    const SMLMatrix4f toClipSpace = bxGetGLClipSpaceMatrix();
    size_t numKept = 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
        GLuint numSamples = 0;
        glGetQueryObjectuiv(queries[i], GL_QUERY_RESULT, &numSamples);
        // With its front cut off, a box shows only its back, which may well be hidden.
        if (numSamples > 0 || (testsDepth && reachesNearPlane(nodes[i]->getData().getVOIBox(), toClipSpace))) {
            nodes[numKept++] = nodes[i];
        }
    }
    nodes.resize(numKept);
    glDeleteQueries(GLsizei(queries.size()), queries.data());
}
