/*
 * Has the render mode prepare the node's 3-D texture, and the generator slice the node's box at
 * the node's step.
 */
#include "bxDynamicVPPGeometry.h"

#include "bxProxyGeometryGenerator.h"
#include "bxRenderMode.h"
#include "bxVastcubeRenderer.h"

bxTexture*
bxDynamicVPPGeometry::prepareTextures(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, unsigned kinds)
{
    // The order matters: _texture starts out null and is used only after the mode has prepared it.
    const bool isReady = renderer.getRenderMode().prepareNodeTexture(node, _texture, kinds) && _texture->makeResident();
    return isReady ? _texture.get() : nullptr;
}

void bxDynamicVPPGeometry::render(
    bxVastcubeRenderer&, bxRenderDataOctreeNode& node, bxProxyGeometryGenerator& generator)
{
    generator.drawBox(&node, node.getData().getVOIBox(), node.getStep());
}
