#include "bxNodeTextureFactory.h"

#include "bxException.h"
#include "bxNodeDataCreator.h"
#include "bxRenderMode.h"
#include "bxVastcubeRenderer.h"

#include <cstring>

bxTexturePointer bxNodeTextureFactory::uniformNodeTexture(const bxImage& image, GLenum format)
{
    uint32_t value = 0;
    std::memcpy(&value, image.getDataPtr(), image.getNumBytesPerVoxel());
    bxTexturePointer& texture = _uniformTextures[{value, image.getNumBytesPerVoxel(), image.getMaxValue(), format}];
    if (!texture) {
        const bxImagePointer voxel = image.clone(1, 1, 1);
        if (!voxel) {
            throw bxOutOfMemoryException();
        }
        voxel->fillImage(value);
        texture = bxRenderMode::createTexture(voxel, bxBaseTexture::INTENSITY_IMAGE, false);
        texture->setKeepImage(true);
        texture->setInternalFormat(format);
    }
    return texture;
}

bxTexturePointer bxNodeTextureFactory::createIntensityTexture(bxRenderDataOctreeNode& node)
{
    const bxImagePointer image = _renderer.getVolumeData()->getNodeImage(&node);
    if (image && node.hasFlag(bxNodeFlag::singleValue)) {
        return uniformNodeTexture(*image, _renderer.getRenderSettings().force8bit ? GL_LUMINANCE8 : 0);
    }
    return _renderer.getRenderMode().createIntensityTexture(image, bxBaseTexture::INTENSITY_IMAGE);
}

bxTexturePointer bxNodeTextureFactory::createGradientTexture(bxRenderDataOctreeNode& node, GLenum format) const
{
    bxVolumeData& volume = *_renderer.getVolumeData();
    bxVolumeData* magnitudes = _renderer.getVolumes().gradient.get();
    const bxRenderDataOctreeNode::Pin pin(node);
    if (!node.getGradientImage() && !magnitudes && node.hasFlag(bxNodeFlag::gradientCached) && volume.getLoader()) {
        volume.getLoader()->loadNodeData(&node, false, true);
    }
    // A gradient volume that does not match leaves the node without; then the computed magnitudes stay.
    for (bxVolumeData* second : {magnitudes, static_cast<bxVolumeData*>(nullptr)}) {
        if (!node.getGradientImage()) {
            bxNodeDataCreator::updateNodeGradientImage(
                volume, &node, _renderer.getRenderSettings().gradientComputationMethod, second);
        }
    }
    bxTexturePointer texture =
        bxRenderMode::createTexture(node.getGradientImage(), bxBaseTexture::GRADIENT_IMAGE, true);
    if (texture) {
        texture->setInternalFormat(format);
    }
    return texture;
}

// The node lets go of the images of other volumes at once: no cache could take them from it.

bxTexturePointer bxNodeTextureFactory::createTagTexture(bxRenderDataOctreeNode& node)
{
    const bxCompanionVolume& tags = _renderer.getVolumes().tag;
    const bool interpolates = _renderer.getRenderSettings().filterTagData;
    const bxImagePointer image =
        bxNodeDataCreator::getTagImage(*_renderer.getVolumeData(), *tags.data, &node, tags.place, interpolates, false);
    node.removeTagInfo();
    if (image && (node.hasFlag(bxNodeFlag::tagSingleValue) || image == tags.data->findSingleValueImage(0))) {
        return uniformNodeTexture(*image);
    }
    return bxRenderMode::createTexture(image, bxBaseTexture::TAG_IMAGE, interpolates);
}

bxTexturePointer bxNodeTextureFactory::createSecondaryTexture(bxRenderDataOctreeNode& node, int index)
{
    const bxCompanionVolume& secondary = _renderer.getVolumes().secondary[index];
    const bool interpolates = _renderer.getRenderSettings().secondaryVolumeSettings[index].filterData;
    const bxImagePointer image = bxNodeDataCreator::getSecondaryImage(
        *_renderer.getVolumeData(), *secondary.data, &node, secondary.place, interpolates, index);
    node.getData().releaseSecondaryImage(index);
    if (image && (node.getData().hasSecondaryFlag(index, bxSecondaryFlag::singleValue) ||
                  image == secondary.data->findSingleValueImage(0))) {
        return uniformNodeTexture(*image);
    }
    return bxRenderMode::createTexture(image, bxBaseTexture::SECONDARY_IMAGE, interpolates);
}
