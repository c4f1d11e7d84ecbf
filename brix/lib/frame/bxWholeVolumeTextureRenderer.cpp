/*
 * Draws one level of a volume as a single texture. For the depth, time point and u point, render
 * looks up a set of textures, lets setupTextures fill the slots that still lack one, and then
 * draws a box over the volume of interest. A depth grows towards finer data and a level towards
 * coarser, so level = maximum depth - depth, and a texel spans 1 << level voxels.
 */
#include "bxWholeVolumeTextureRenderer.h"

#include "bxException.h"
#include "bxProxyGeometryGenerator.h"
#include "bxRenderMode.h"
#include "bxTextureCache.h"
#include "bxTextureTransform.h"
#include "bxVastcubeRenderer.h"

namespace {

/// What a volume has in the place of the intensity volume, whose size at that level is given. Null when it can't be
/// read.
bxImagePointer
readWholeLevel(bxVolumeData& volume, const bxVolumePlace& place, int level, const bxInt3& size, bool interpolates)
{
    const bxImagePointer image = volume.createImage(size);
    if (!image) {
        throw bxOutOfMemoryException();
    }
    // The level is turned back into a depth with this volume's own maximum depth, not with the
    // intensity volume's.
    const bool isRead =
        place.isAligned()
            ? volume.readSubImage(volume.getMaxDepth() - level, volume.getValidRegion(), *image)
            : place.read(
                  volume, volume.getCurrentTimePoint(), volume.getCurrentUPoint(), {}, level, interpolates, *image);
    return isRead ? image : bxImagePointer();
}

} // namespace

bxInt3 bxWholeVolumeTextureRenderer::getImageSize(const bxRenderVolumes& volumes, int depth)
{
    const int level = volumes.intensity->getMaxDepth() - depth;
    // Rounds up, so that a partly filled texel at the far edge counts: 100 voxels at level 3 give
    // (100 + 7) >> 3 = 13 texels, not 12.
    return (volumes.intensity->getSize() + ((1 << level) - 1)) >> level;
}

bool bxWholeVolumeTextureRenderer::canHold(const bxRenderVolumes& volumes, int depth)
{
    const bxVolumeData& volume = *volumes.intensity;
    return bxBaseTexture::canHoldVolume(
        getImageSize(volumes, depth), volume.getNumChannels() * volume.getNumBytesPerChannel());
}

bool bxWholeVolumeTextureRenderer::setupTextures(bxVastcubeRenderer& renderer, int depth, bxMultiTexture& textures)
{
    const bxRenderVolumes& volumes = renderer.getVolumes();
    const bxRenderMode& mode = renderer.getRenderMode();
    const int level = volumes.intensity->getMaxDepth() - depth;
    const bxInt3 size = getImageSize(volumes, depth);

    bxMultiTexture::Slot& intensity = textures[bxMultiTexture::Intensity];
    intensity.unit = mode.getTextureUnits().intensity;
    if (intensity.lacksTexture()) {
        const bxImagePointer image = readWholeLevel(*volumes.intensity, {}, level, size, false);
        intensity.texture = mode.createIntensityTexture(image, bxBaseTexture::WHOLE_VOLUME_IMAGE);
    }
    if (intensity.isInUse()) {
        // Set on each call, as the mode's choice may change while the texture stays in the map.
        intensity.texture->setFilterTexture(mode.getFilterIntensityTextures());
    }
    bxMultiTexture::Slot& tag = textures[bxMultiTexture::Tag];
    tag.unit = mode.getTextureUnits().tag;
    if (tag.lacksTexture()) {
        // Goes into both the reading and the texture, so a tag texture that is kept has the
        // filtering it was made with.
        const bool interpolates = renderer.getRenderSettings().filterTagData;
        const bxImagePointer image = readWholeLevel(*volumes.tag.data, volumes.tag.place, level, size, interpolates);
        tag.texture = mode.createTexture(image, bxBaseTexture::WHOLE_VOLUME_IMAGE, interpolates);
    }
    return !intensity.lacksTexture() && !tag.lacksTexture() && textures.makeResident();
}

void bxWholeVolumeTextureRenderer::render(bxVastcubeRenderer& renderer, int depth, bxProxyGeometryGenerator& generator)
{
    if (!renderer.getRenderSettings().debugSettings.showVolume) {
        return;
    }
    const bxVolumeData& volume = *renderer.getVolumeData();
    const std::tuple key(depth, volume.getCurrentTimePoint(), volume.getCurrentUPoint());
    // The cache evicts none of these, and a long time series would fill the card.
    const bxTextureCache& cache = *bxTextureCache::instance();
    // Only a new key can trigger this, so a set that is already there is never dropped just before
    // it is drawn.
    if (!_textures.count(key) && cache.getUsedBytes() > cache.getTextureMemoryLimit()) {
        clear();
    }
    // The entry stays when the setup fails, and the next frame tries again for the slots that are
    // empty.
    bxPointer<bxMultiTexture>& textures = _textures[key];
    if (!textures) {
        textures = new bxMultiTexture;
    }
    if (!setupTextures(renderer, depth, *textures) || !textures->bind()) {
        return;
    }
    // With a maximum depth of 5, depth 3 gives 4 voxels per texel, and 128 texels then span 512
    // voxels.
    const int step = 1 << (volume.getMaxDepth() - depth);
    const bxRenderMode& mode = renderer.getRenderMode();
    bxLinearTextureTransform({}, mode.getTextureSize() * step).apply(mode.getTextureUnits().intensity);
    generator.drawBox(nullptr, bxFloatBox(volume.getVOI()), step);
}
