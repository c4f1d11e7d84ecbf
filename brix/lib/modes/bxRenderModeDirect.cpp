#include "bxRenderModeDirect.h"

#include "bxApplyColorTable.h"
#include "bxVastcubeRenderer.h"

bool bxRenderModeDirect::beginFrame(bool)
{
    const bxRGBAColorTableTextureProvider& provider = *_renderer.findColorTableProvider();
    const auto classification = std::make_tuple(
        provider.getColorTableId(), provider.sliceDistance(), provider.usesAlphaCorrection(),
        _renderer.showsWholeSteps());
    if (std::exchange(_classification, classification) != classification) {
        _renderer.freeNodeGeometry();
    }
    _visibility.update(_renderer, _units);

    bxRenderState& state = _renderer.getRenderState();
    state.blendFunction = bxRenderState::BlendFunction::Plain;
    state.units[0].target = getSettings().use3DTextures ? GL_TEXTURE_3D : GL_TEXTURE_2D;
    state.units[0].generatesCoordinates = getSettings().use3DTextures;
    return true;
}

bool bxRenderModeDirect::prepareNodeTexture(Node& node, bxPointer<bxTexture>& texture, unsigned)
{
    if (!texture || texture->needsUpload()) {
        const bxImagePointer image = _renderer.getVolumeData()->getNodeImage(&node);
        const bxImagePointer colors = image ? bxApplyColorTable(*image, getColorTableForNode(node)) : nullptr;
        texture = createTexture(colors, bxBaseTexture::INTENSITY_IMAGE, getFilterIntensityTextures());
    }
    return bool(texture);
}

std::string bxRenderModeDirect::getRenderModeInfo() const
{
    return std::string("RenderModeDirect legacy mode using standard OpenGL ") +
           (getSettings().use3DTextures ? "3D Textures" : "2D Textures");
}

bxShaderDiagnosis bxRenderModeDirect::getShaderDiagnosis() const
{
    bxShaderDiagnosis diagnosis;
    diagnosis.fragmentShader = "// " + getRenderModeInfo();
    return diagnosis;
}
