#include "bxRenderMode.h"

#include "bxQualifyRenderTraverser.h"
#include "bxTextureTransform.h"
#include "bxVastcubeRenderer.h"

const bxVolumeRenderSettings& bxRenderMode::getSettings() const
{
    return _renderer.getRenderSettings();
}

void bxRenderMode::renderPasses(bxQualifyRenderTraverser& traverser)
{
    traverser.drawPass();
}

void bxRenderMode::setupNodeTextureTransforms(const Node& node, unsigned kinds) const
{
    const bxLinearTextureTransform transform(node.getBox().min, getTextureSize() * node.getStep());
    if (kinds & bxNodeData::Gradient) {
        transform.apply(_units.gradient);
    }
    if (kinds & bxNodeData::Tag && _units.tag >= 0) {
        transform.apply(_units.tag);
    }
    if (kinds & bxNodeData::Intensity) {
        transform.apply(_units.intensity);
    }
}

bxInt3 bxRenderMode::getTextureSize() const
{
    return bxBaseTexture::getSizeFor(_renderer.getVolumeData()->getPaddedNodeSize());
}

bool bxRenderMode::getFilterIntensityTextures() const
{
    return getSettings().filterVolumeData != FilterNearest;
}

bool bxRenderMode::getUseParentGradientImage() const
{
    return unsigned(getSettings().gradientQuality - GradientQualityMedium) >
           GradientQualityHighest - GradientQualityMedium;
}

bool bxRenderMode::getReduceGradientImagePrecision() const
{
    const bxGradientQuality quality = getSettings().gradientQuality;
    return quality != GradientQualityLow && quality != GradientQualityHigh && quality != GradientQualityHighest;
}

uint64_t bxRenderMode::getNodeTextureBytes() const
{
    const bxRenderVolumes& volumes = _renderer.getVolumes();
    uint64_t bytes = volumes.intensity->getNodeImageNumBytes();
    if (getSettings().force8bit) {
        bytes /= volumes.intensity->getNumBytesPerChannel();
    }
    if (_units.tag >= 0) {
        bytes += volumes.tag.data->getNodeImageNumBytes();
    }
    for (int i = 0; i < volumes.numSecondaryVolumes; ++i) {
        bytes += _units.secondary[i] >= 0 ? volumes.secondary[i].data->getNodeImageNumBytes() : 0;
    }
    return bytes;
}

uint64_t bxRenderMode::getNodeGradientBytes() const
{
    const uint64_t bytes = _renderer.getVolumeData()->getNodeGradientImageNumBytes();
    return requiresGradientTextures() ? bytes / (getReduceGradientImagePrecision() ? 2 : 1) : 0;
}

uint64_t bxRenderMode::estimateTextureMemory() const
{
    return getNodeTextureBytes() + getNodeGradientBytes() / (getUseParentGradientImage() ? 8 : 1);
}

bxRGBAColorTable& bxRenderMode::getColorTableForNode(const Node& node) const
{
    bxRGBAColorTableTextureProvider& provider = *_renderer.findColorTableProvider();
    const bool showsWholeSteps = _renderer.showsWholeSteps() && getSettings().use3DTextures;
    return showsWholeSteps ? *provider.colorTable() : *provider.colorTableForNodeHeight(node.getLevel());
}

bxTexturePointer bxRenderMode::createTexture(const bxImagePointer& image, bxBaseTexture::Kind kind, bool linear)
{
    if (!image) {
        return {};
    }
    bxTexturePointer texture = bxBaseTexture::alloc();
    texture->setFilterTexture(linear);
    texture->setImage(image, kind);
    return texture;
}

bxTexturePointer bxRenderMode::createIntensityTexture(const bxImagePointer& image, bxBaseTexture::Kind kind) const
{
    bxTexturePointer texture = createTexture(image, kind, getFilterIntensityTextures());
    if (texture && getSettings().force8bit && image->getNumChannels() == 1) {
        texture->setInternalFormat(GL_LUMINANCE8);
    }
    return texture;
}
