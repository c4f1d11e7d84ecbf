#include "bxRenderModeIlluminated.h"

#include "bxDrawing.h"
#include "bxException.h"
#include "bxGLStateGuard.h"
#include "bxMultiTexture.h"
#include "bxQualifyRenderTraverser.h"
#include "bxShaderIlluminatedARB.h"
#include "bxShaderIlluminatedGLSL.h"
#include "bxTextureTransform.h"
#include "bxVastcubeRenderer.h"

#include <cmath>
#include <cstring>

namespace {

bxImagePointer createTableImage(int numChannels, int dataType)
{
    bxImagePointer image = bxImage::create(numChannels, dataType, {256, 1, 1}, 0, 255);
    if (!image) {
        throw bxOutOfMemoryException();
    }
    return image;
}

/// For each place between two texels: how far before and behind it the two linear fetches of a cubic B-spline lie,
/// and the weight of the first.
bxTexturePointer createCubicKernel()
{
    const bxImagePointer image = createTableImage(3, bxImage::Float);
    for (int i = 0; i < 256; ++i) {
        const double a = i / 255.0, b = 1 - a;
        const double w0 = b * b * b / 6, w1 = (3 * a * a * a - 6 * a * a + 4) / 6, w3 = a * a * a / 6;
        float* entry = image->getRow<float>(0, 0) + 3 * i;
        entry[0] = float(1 - w1 / (w0 + w1) + a);
        entry[1] = float(1 + w3 / (1 - w0 - w1) - a);
        entry[2] = float(w0 + w1);
    }
    bxTexturePointer texture = bxRenderMode::createTexture(image, bxBaseTexture::CUBIC_KERNEL_IMAGE, true);
    texture->setKeepImage(true);
    texture->setInternalFormat(GL_RGB16);
    return texture;
}

/// Users copy the text of a frame, which may have been one of rays.
bool isWrittenForRays(const std::string& customShader)
{
    return customShader.find("brixFirstSlice") != std::string::npos;
}

void bindFrameTexture(bxBaseTexture& texture, int unit)
{
    glActiveTexture(GL_TEXTURE0 + unit);
    texture.makeResident();
    texture.bind();
}

/// Whether the faces of a box that are turned away from the eye appear counter-clockwise.
bool isGLViewMirrored()
{
    const SMLMatrix4f matrix = bxGetGLClipSpaceMatrix();
    // The screen's right and up, and the way into it, are left-handed for a plain view.
    const auto row = [&](int index) { return SMLVec3f(matrix.m + 4 * index); };
    const bool isPerspective = row(3) != SMLVec3f::ZERO;
    return row(0).Normalized().Cross(row(1).Normalized()).Dot(row(isPerspective ? 3 : 2).Normalized()) > 0;
}

} // namespace

// What the frame needs

const bxShaderInputList& bxRenderModeIlluminated::getShaderInputList() const
{
    return _renderer.getShaderInputList();
}

int bxRenderModeIlluminated::getNumPlanesInShader() const
{
    const bxTriState choice = getSettings().optimizationSettings.handlesClipPlanesInShader;
    const int count = int(_renderer.getView().clipPlanes.size());
    return choice == BRIX_AUTO ? std::min(count, int(hasClipEffect())) : choice == BRIX_ON ? count : 0;
}

bool bxRenderModeIlluminated::hasClipEffect() const
{
    const bxTaggedObjectsProperties& objects = getSettings().taggedObjectsProperties;
    return objects.enabled && objects.clipPlaneEffect != objects.CLIP_EFFECT_OFF;
}

bool bxRenderModeIlluminated::drawsOtherVolumes() const
{
    const std::vector<bxTransformedVolumePointer>& transformed = _renderer.getTransformedVolumes();
    return std::any_of(std::begin(_units.secondary), std::end(_units.secondary), [](int unit) { return unit >= 0; }) ||
           std::any_of(transformed.begin(), transformed.end(), [](const bxTransformedVolumePointer& volume) {
               return volume->textureUnit() >= 0;
           });
}

bool bxRenderModeIlluminated::canCastRays() const
{
    const bxVolumeRenderSettings& settings = getSettings();
    const bxDebugSettings& debug = settings.debugSettings;
    // These blend each slice with the frame buffer in a way that no sum along a ray can stand for.
    const bool needsSlices =
        settings.blendMode == settings.Subtract || debug.enableBlendFunc || debug.enableBlendEquation;
    return debug.allowGLSLShaders && debug.shaderOn && !debug.dummyShaderOn && !needsSlices &&
           _renderer.getView().drawPlanes.empty() && (!settings.zbuffer || bxDepthTexture::canCopyViewport());
}

bool bxRenderModeIlluminated::needsExactSums() const
{
    const bxVolumeRenderSettings& settings = getSettings();
    const bxDebugSettings& debug = settings.debugSettings;
    // The user's own shaders mostly know nothing of rays.
    const bool mayCastRays = (debug.customGLSLShader.empty() || isWrittenForRays(debug.customGLSLShader)) &&
                             debug.customGLSLVertexShader.empty() && !debug.showWireFrame;
    return mayCastRays && settings.blendMode == settings.Blend && settings.correctAlpha &&
           !_renderer.showsWholeSteps() && bxGetGLInteger(GL_RED_BITS) <= 8;
}

bool bxRenderModeIlluminated::canLookUpLast() const
{
    const bxVolumeRenderSettings& settings = getSettings();
    const bxDebugSettings& debug = settings.debugSettings;
    const bxRGBAColorTableTextureProvider& table = *_renderer.findColorTableProvider();
    // The octree's outlines are drawn among the slices.
    const bool isPlain = debug.customGLSLShader.empty() && debug.customGLSLVertexShader.empty() &&
                         !debug.showWireFrame && !debug.showOctree;
    const bool usesOnlyTable = _renderer.getVolumeData()->getNumChannels() == 1 && !classifiesFirst() &&
                               !_requiresGradients && !drawsOtherVolumes() &&
                               std::max({_units.tag, _units.tagObjectEffects, _units.mask, _units.depthPeel}) < 0;
    // Settings that rule out rays change how each slice is drawn. A slab has too few slices to gain by this.
    return settings.blendMode == settings.MIP && !_castsRays && canCastRays() && isPlain && usesOnlyTable &&
           !_renderer.showsWholeSteps() && table.filtersTexture() && table.colorTable()->isRising();
}

bool bxRenderModeIlluminated::canDrawWholeVolume() const
{
    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        if (_renderer.getVolumes().secondary[i].data && getSettings().secondaryVolumeSettings[i].enableRendering) {
            return false;
        }
    }
    return true;
}

bool bxRenderModeIlluminated::classifiesFirst() const
{
    return getSettings().filterVolumeData == FilterLinearPreClass && _renderer.getVolumeData()->getNumChannels() == 1 &&
           _renderer.findColorTableProvider()->colorTable()->is1D();
}

bool bxRenderModeIlluminated::getFilterIntensityTextures() const
{
    // Gradients that are computed for each sample are differences of interpolated values.
    const bool computesGradients = _requiresGradients && !requiresGradientTextures();
    return bxRenderMode::getFilterIntensityTextures() && (!classifiesFirst() || computesGradients);
}

bool bxRenderModeIlluminated::usesGradientTextures() const
{
    const bool useOnTheFlyGradients =
        getSettings().gradientQuality == GradientQualityHighest && _renderer.getVolumeData()->getPadSize() >= 3;
    return !_drawsWholeVolume && bxDecide(
                                     getSettings().optimizationSettings.requiresGradientTextures,
                                     _requiresGradients && !useOnTheFlyGradients);
}

bool bxRenderModeIlluminated::beginFrame(bool allowWholeVolume)
{
    const bxVolumeRenderSettings& settings = getSettings();
    const bxVolumeIlluminationSettings& light = settings.illuminationSettings;
    const bool isLit = light.toneShading.enabled || light.silhouetteEnhancement.enabled ||
                       light.boundaryEnhancement.enabled || light.directionalLights[0].enabled ||
                       light.directionalLights[1].enabled || light.directionalLights[2].enabled;
    const bool isBlended = settings.blendMode == settings.Blend;
    _requiresGradients = bxDecide(
        settings.optimizationSettings.requiresGradients, isLit && isBlended && _renderer.getIlluminationAllowed());
    _drawsWholeVolume = settings.useWholeVolumeTextureRenderer && allowWholeVolume && canDrawWholeVolume();
    const bool needsSums = needsExactSums();
    const bool prefersRays = needsSums || isWrittenForRays(settings.debugSettings.customGLSLShader);
    _castsRays = (settings.useRayCasting || prefersRays) && canCastRays();
    for (const bxColorTableProviderPointer& table : _renderer.getColorTables()) {
        table->setFine(needsSums && _castsRays);
    }

    bxTextureUnitAllocator::Needs needs;
    needs.gradientTextures = usesGradientTextures();
    needs.sceneDepth = _castsRays && settings.zbuffer && bxGetGLInteger(GL_DEPTH_BITS) > 0;
    needs.voxelCoordinates = hasClipEffect();
    _units = _allocator.assign(needs);
    _castsRays &= !needs.sceneDepth || _units.sceneDepth >= 0;
    _looksUpLast = canLookUpLast();
    _peeling.beginFrame(_units.depthPeel >= 0 ? settings.depthPeelLayers : nullptr, drawsOtherVolumes());

    _drawsFrontToBack = settings.debugSettings.frontToBackRendering && isBlended && _units.depthPeel < 0 &&
                        bxGetGLInteger(GL_ALPHA_BITS) > 0;
    bxRenderState& state = _renderer.getRenderState();
    state.blendFunction =
        _drawsFrontToBack ? bxRenderState::BlendFunction::FrontToBack : bxRenderState::BlendFunction::Premultiplied;

    bxFrameRecord& frame = _renderer.getRenderStatistics().currentFrame();
    bxTimer timer;
    _visibility.update(_renderer, _units);
    chooseTagShaders();
    updateTagObjectEffects();
    frame._updateColorTableTime += timer.getValue();

    timer.reset();
    setupShaders();
    const bool works = state.bindShader(_mainShader.get());
    state.bindShader(nullptr);
    frame._shaderSetupTime += timer.getValue();
    return works;
}

void bxRenderModeIlluminated::chooseTagShaders()
{
    const bxVolumeRenderSettings& settings = getSettings();
    const bxMaskVolumeProperties& mask = settings.maskVolumeProperties;
    // Then a sample's tag need not be one of its node's.
    const bool changesTags = hasClipEffect() || _peeling.getProperties().tagMode != bxDepthPeelProperties::Off ||
                             (mask.mask && mask.tagMode != mask.Off);
    _allowsEmptyTagImages = bxDecide(settings.optimizationSettings.allowEmptyTagImages, !changesTags);
    _usesGeneralEffectShader = !bxDecide(
        settings.optimizationSettings.allowSpecializedPerTagEffectShaders, !changesTags && !settings.filterTagData);
}

void bxRenderModeIlluminated::updateTagObjectEffects()
{
    if (_units.tagObjectEffects < 0) {
        _effectsTexture = {};
        return;
    }
    const bxTaggedObjectsProperties& objects = getSettings().taggedObjectsProperties;
    uint8_t weights[256][numEffects] = {};
    std::fill_n(_effectTags, numEffects, bxValueSet());
    for (int tag = 0; tag < std::min(objects.numObjects, 256); ++tag) {
        for (int effect = 0; effect < numEffects; ++effect) {
            weights[tag][effect] = objects.parameters[tag][effect];
            if (weights[tag][effect] && _visibility.isTagVisible(tag)) {
                _effectTags[effect].set(tag);
            }
        }
    }
    if (!_effectsTexture) {
        _effectsTexture = bxBaseTexture::alloc();
        _effectsTexture->setKeepImage(true);
    }
    _effectsTexture->setFilterTexture(objects.interpolateParameters);
    if (!_effectsTexture->hasImage() ||
        std::memcmp(_effectsTexture->getImage()->getDataPtr(), weights, sizeof weights) != 0) {
        const bxImagePointer image = createTableImage(numEffects, bxImage::UInt8);
        std::memcpy(image->getDataPtr(), weights, sizeof weights);
        _effectsTexture->setImage(image, bxBaseTexture::TAGGED_OBJECT_MASK_IMAGE);
    }
}

// Shaders

void bxRenderModeIlluminated::setupShaders()
{
    if (const bool useGLSL = getSettings().debugSettings.allowGLSLShaders; useGLSL != _areShadersGLSL) {
        _areShadersGLSL = useGLSL;
        _mainShader = _taglessShader = _placeShader = {};
        std::fill_n(_perTagShaders, allEffects, bxPointer<bxShader>());
    }
    bxShaderConfiguration configuration;
    configuration.perTagShading = _units.tagObjectEffects >= 0;
    configuration.tagEffectMask = allEffects;
    setupShader(_mainShader, configuration);
    if (_looksUpLast) {
        bxShaderConfiguration places = configuration;
        places.findsGreatestPlace = true;
        setupShader(_placeShader, places);
    }
    if (_units.tag >= 0) {
        bxShaderConfiguration tagless = configuration;
        tagless.useTagVolume = false;
        tagless.constantTagWeights = true;
        setupShader(_taglessShader, tagless);
    }
    for (int effects = 0; configuration.perTagShading && effects < allEffects; ++effects) {
        configuration.tagEffectMask = effects;
        setupShader(_perTagShaders[effects], configuration);
    }
}

void bxRenderModeIlluminated::setupShader(bxPointer<bxShader>& shader, const bxShaderConfiguration& configuration)
{
    if (!shader && _areShadersGLSL) {
        shader = new bxShaderIlluminatedGLSL(*this);
    } else if (!shader) {
        shader = new bxShaderIlluminatedARB(*this);
    }
    shader->setup(configuration);
}

bxShader& bxRenderModeIlluminated::getShaderFor(const Node* node) const
{
    if (_looksUpLast) {
        return *_placeShader;
    }
    if (!node || _units.tag < 0) {
        return *_mainShader;
    }
    if (_allowsEmptyTagImages && node->hasFlag(bxNodeFlag::tagImageEmpty)) {
        return *_taglessShader;
    }
    if (_units.tagObjectEffects < 0 || _usesGeneralEffectShader || !node->hasFlag(bxNodeFlag::tagHistogramSet)) {
        return *_mainShader;
    }
    int effects = 0;
    for (int effect = 0; effect < numEffects; ++effect) {
        effects |= node->getData().getTagImageHistogram().intersects(_effectTags[effect]) << effect;
    }
    return effects == allEffects ? *_mainShader : *_perTagShaders[effects];
}

bool bxRenderModeIlluminated::selectShader(const Node* node)
{
    return _renderer.getRenderState().bindShader(&getShaderFor(node));
}

// Drawing

void bxRenderModeIlluminated::renderPasses(bxQualifyRenderTraverser& traverser)
{
    if (_castsRays && _units.sceneDepth >= 0) {
        _sceneDepth.bindCopyOfViewport(_units.sceneDepth);
        // Older texts that users copied compare each sample.
        if (getSettings().debugSettings.customGLSLShader.find("sampler2DShadow brixSceneDepth") == std::string::npos) {
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_NONE);
        }
    }
    if (_units.depthPeel >= 0) {
        _peeling.renderPasses(traverser, _units, _areShadersGLSL);
        return;
    }
    _looksUpLast = _looksUpLast &&
                   _greatestPlaces.draw(_renderer.getRenderState(), _units.lookupTable, traverser.getPassBox(), [&] {
                       traverser.drawPass();
                   });
    if (!_looksUpLast) {
        traverser.drawPass();
    }
}

void bxRenderModeIlluminated::bindFrameTextures(int depth)
{
    _depth = depth;
    const bxVolumeData& volume = *_renderer.getVolumeData();
    for (const bxColorTableProviderPointer& table : _renderer.getColorTables()) {
        if (table->textureUnit() >= 0) {
            bxBaseTexture* texture = _renderer.showsWholeSteps()
                                         ? table->texture()
                                         : table->textureForNodeHeight(volume.getMaxDepth() - depth);
            bindFrameTexture(*texture, table->textureUnit());
        }
    }
    for (const bxTransformedVolumePointer& transformed : _renderer.getTransformedVolumes()) {
        if (transformed->textureUnit() >= 0) {
            transformed->bindTexture();
        }
    }
    if (_units.mask >= 0) {
        const bxMaskVolumeProperties& properties = getSettings().maskVolumeProperties;
        const bxWholeImageTexture& mask = _renderer.getVolumes().mask;
        mask.bind(_units.mask, properties.interpolate, properties.getOwnMatrix());
        bxTextureTransform(mask.getTextureTransform(volume, properties.getOwnMatrix())).apply(_units.mask);
    }
    if (_units.tagObjectEffects >= 0) {
        bindFrameTexture(*_effectsTexture, _units.tagObjectEffects);
    }
    if (_units.cubicKernel >= 0) {
        _cubicKernel = _cubicKernel ? _cubicKernel : createCubicKernel();
        bindFrameTexture(*_cubicKernel, _units.cubicKernel);
    }
    for (int i = 0; i < getShaderInputList().samplerCount(); ++i) {
        getShaderInputList().getSampler(i)->bindTexture();
    }
    if (_castsRays) {
        prepareRayCasting();
    }
}

void bxRenderModeIlluminated::prepareRayCasting()
{
    // The far faces of a box are there even when the eye is inside. The shader cuts the rays, not OpenGL the faces.
    bxGLStateGuard::disableClipPlanes();
    glEnable(GL_CULL_FACE);
    glFrontFace(isGLViewMirrored() ? GL_CW : GL_CCW);
    glCullFace(GL_FRONT);
}

bxInt3 bxRenderModeIlluminated::getTextureSize() const
{
    if (!_drawsWholeVolume) {
        return bxRenderMode::getTextureSize();
    }
    const int depth = std::min(_depth, _renderer.getVolumeData()->getMaxDepth());
    return bxBaseTexture::getSizeFor(bxWholeVolumeTextureRenderer::getImageSize(_renderer.getVolumes(), depth));
}

bool bxRenderModeIlluminated::prepareNodeTexture(Node& node, bxPointer<bxTexture>& texture, unsigned kinds)
{
    if (!texture) {
        texture = new bxMultiTexture;
    }
    bxMultiTexture& textures = static_cast<bxMultiTexture&>(*texture);
    bool isComplete = true;
    const auto fill = [&](int index, unsigned kind, int unit, const auto& create) {
        bxMultiTexture::Slot& slot = textures[index];
        slot.unit = kinds & kind ? unit : -1;
        if (slot.lacksTexture()) {
            slot.texture = create();
            isComplete &= bool(slot.texture);
        }
    };

    const GLenum gradientFormat = getReduceGradientImagePrecision() ? GL_RGBA4 : GL_RGBA8;
    if (bxTexturePointer& gradients = textures[bxMultiTexture::Gradient].texture;
        gradients && gradients->getInternalFormat() != gradientFormat) {
        gradients = {};
    }
    fill(bxMultiTexture::Intensity, bxNodeData::Intensity, _units.intensity, [&] {
        return _factory.createIntensityTexture(node);
    });
    if (textures[bxMultiTexture::Intensity].isInUse()) {
        textures[bxMultiTexture::Intensity].texture->setFilterTexture(getFilterIntensityTextures());
    }
    fill(bxMultiTexture::Gradient, bxNodeData::Gradient, _units.gradient, [&] {
        return _factory.createGradientTexture(node, gradientFormat);
    });
    fill(bxMultiTexture::Tag, bxNodeData::Tag, _units.tag, [&] { return _factory.createTagTexture(node); });
    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        fill(bxMultiTexture::FirstSecondary + i, bxNodeData::Intensity, _units.secondary[i], [&] {
            return _factory.createSecondaryTexture(node, i);
        });
    }
    return isComplete;
}

void bxRenderModeIlluminated::drawRayCastNode(const Node* node, const bxFloatBox& box, const bxSliceStack& slices)
{
    if (selectShader(node)) {
        static_cast<bxShaderIlluminatedGLSL&>(getShaderFor(node)).setRayCastParameters(box, slices);
        bxDrawSolidBox(box);
    }
}

// Diagnosis

std::string bxRenderModeIlluminated::getRenderModeInfo() const
{
    if (!_mainShader) {
        return {};
    }
    std::string text = _mainShader->getDiagnosisText() + "\n";
    for (int effects = 0; _units.tagObjectEffects >= 0 && effects <= allEffects; ++effects) {
        const bxShader& shader = effects == allEffects ? *_mainShader : *_perTagShaders[effects];
        text += "// per tag shading shader " + std::to_string(effects) + "\n" + shader.getDiagnosisText() + "\n\n";
    }
    const std::pair<const char*, int> units[] = {
        {"Intensity unit: ", _units.intensity}, {"Tag unit: ", _units.tag},
        {"Gradient unit: ", _units.gradient},   {"Mask unit: ", _units.mask},
        {"LUT unit: ", _units.lookupTable},     {"TagObjectEffects unit: ", _units.tagObjectEffects}};
    for (const auto& [label, unit] : units) {
        text += unit >= 0 ? label + std::to_string(unit) + "\n" : "";
    }
    return text;
}

bxShaderDiagnosis bxRenderModeIlluminated::getShaderDiagnosis() const
{
    return _mainShader ? _mainShader->getShaderDiagnosis() : bxShaderDiagnosis();
}
