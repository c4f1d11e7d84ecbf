#pragma once

#include "bxMultiTexture.h"

#include <map>
#include <tuple>

class bxProxyGeometryGenerator;
class bxVastcubeRenderer;
struct bxRenderVolumes;

/// Draws a level of the volume from one texture instead of from bricks. It keeps the textures of every level and time
/// point that it has drawn, until it is cleared or the texture cache's limit is exceeded.
class bxWholeVolumeTextureRenderer
{
public:
    /// In texels, without the padding that a card may need.
    static bxInt3 getImageSize(const bxRenderVolumes& volumes, int depth);
    static bool canHold(const bxRenderVolumes& volumes, int depth);

    void render(bxVastcubeRenderer& renderer, int depth, bxProxyGeometryGenerator& generator);
    void clear() { _textures.clear(); }

private:
    static bool setupTextures(bxVastcubeRenderer& renderer, int depth, bxMultiTexture& textures);

    /// By depth, time point and u point.
    std::map<std::tuple<int, int, int>, bxPointer<bxMultiTexture>> _textures;
};
