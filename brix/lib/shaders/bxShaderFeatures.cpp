#include "bxShaderFeatures.h"

#include "bxImageStatistics.h"
#include "bxRenderModeIlluminated.h"
#include "bxVastcubeRenderer.h"

namespace {

std::array<float, 4> toComponents(const SMLVec3f& three, float fourth = 0)
{
    return {three.x, three.y, three.z, fourth};
}

/// Tags beyond the number of objects have none.
const uint8_t* getWeightsOfTagZero(const bxTaggedObjectsProperties& objects)
{
    static const uint8_t none[4] = {};
    return objects.numObjects > 0 ? objects.parameters[0] : none;
}

/// The last place in a rising table that is black on the card. Between two entries that has 256 steps, and each colour
/// is rounded to eight bits.
float findLastBlack(const bxRGBAColorTable& table)
{
    for (int i = 0; i < table.getWidth(); ++i) {
        const float* const color = table.getDataPtr() + 4 * i;
        const float brightness = std::round(255 * std::max({color[0], color[1], color[2]}));
        if (brightness > 0) {
            const float numBlackSteps = std::ceil(128 / brightness) - 0.5f;
            return (i - 0.5f + numBlackSteps / 256) / table.getWidth();
        }
    }
    return 1;
}

} // namespace

bxShaderFeatures::bxShaderFeatures(const bxRenderModeIlluminated& mode, const bxShaderConfiguration& configuration)
    : _mode(mode), _settings(mode.getRenderer().getRenderSettings())
{
    int effects = configuration.perTagShading ? configuration.tagEffectMask : ~0;
    for (int effect = 0; configuration.perTagShading && configuration.constantTagWeights && effect < 4; ++effect) {
        effects &= ~((getWeightsOfTagZero(_settings.taggedObjectsProperties)[effect] == 0) << effect);
    }
    findsGreatestPlace = configuration.findsGreatestPlace;
    _text.set("findsGreatestPlace", findsGreatestPlace);
    describeUnits();
    describeSelection();
    describeTags(configuration);
    describeClassification();
    describeLighting(effects);

    const auto blendMode = _settings.blendMode;
    _text.set("blending", blendMode == _settings.Blend)
        .set("maximum", blendMode == _settings.MIP)
        .set("minimum", blendMode == _settings.MinIP);
    _text.set("summing", blendMode == _settings.Add || blendMode == _settings.ReverseSubtract);
    _text.set(
        "hidesAmongOthers",
        blendMode != _settings.Blend && mode.drawsOtherVolumes() && !_text.get("modifiesColor").empty());
    _text.set("onlyBrightens", (blendMode == _settings.MIP && !findsGreatestPlace) || !_text.get("summing").empty());
    _text.set("rayCasting", mode.castsRays()).set("hasVoxelCoord", mode.needsVoxelCoordinates());
    _text.set("drop", mode.castsRays() ? "continue" : "discard").set("otherVolumes", mode.drawsOtherVolumes());

    const bxDebugSettings& debug = _settings.debugSettings;
    _text.set("readTexture", debug.dummyShaderReadTexture).set("readTable", debug.dummyShaderReadLut);
    _text.set("readGradient", debug.dummyShaderReadGradient && useGradientTexture);
}

void bxShaderFeatures::describeUnits()
{
    const bxTextureUnits& units = _mode.getTextureUnits();
    _text.set("intensityUnit", units.intensity).set("gradientUnit", units.gradient).set("tagUnit", units.tag);
    _text.set("maskUnit", units.mask)
        .set("tableUnit", units.lookupTable)
        .set("tagObjectEffectsUnit", units.tagObjectEffects);
    _text.set("depthPeelUnit", units.depthPeel).set("nextDepthPeelUnit", units.nextDepthPeel);
    _text.set("hasTagUnit", units.tag >= 0)
        .set("hasSceneDepth", units.sceneDepth >= 0)
        .set("cubic", units.cubicKernel >= 0);
}

void bxShaderFeatures::describeSelection()
{
    const bxDepthPeelProperties& layers = _mode.getDepthPeeling().getProperties();
    depthPeeling = _mode.getTextureUnits().depthPeel >= 0;
    _text.set("depthPeeling", depthPeeling).set("depthColor", depthPeeling && layers.modifyRGBA);
    _text.set("depthTag", layers.tagMode == layers.SetAsTagValue);

    const bxMaskVolumeProperties& properties = _settings.maskVolumeProperties;
    mask = _mode.getTextureUnits().mask >= 0 && properties.mask;
    _text.set("mask", mask)
        .set("maskColor", mask && properties.modifyRGBA)
        .set("maskTag", properties.tagMode == properties.SetAsTagValue);
    _text.set("modifiesColor", !_text.get("maskColor").empty() || !_text.get("depthColor").empty());
    _text.set("binaryMask", properties.binary).set("maskThreshold", properties.binaryThreshold);
}

void bxShaderFeatures::describeTags(const bxShaderConfiguration& configuration)
{
    const bxTaggedObjectsProperties& objects = _settings.taggedObjectsProperties;
    perTagShading = configuration.perTagShading;
    clipEffect = perTagShading && !configuration.constantTagWeights &&
                 objects.clipPlaneEffect != objects.CLIP_EFFECT_OFF &&
                 !_mode.getRenderer().getView().clipPlanes.empty();
    _text.set("useTagVolume", configuration.useTagVolume && _mode.getTextureUnits().tag >= 0);
    _text.set("perTagShading", perTagShading).set("constantTagWeights", configuration.constantTagWeights);
    _text.set("clipEffect", clipEffect)
        .set("clipEffectAdds", objects.clipPlaneEffect == objects.CLIP_EFFECT_ADD_OFFSET);
    _text.set("clipEffectValue", objects.clipPlaneEffectValue / 255.f);

    std::string weights;
    for (int effect = 0; effect < 4; ++effect) {
        weights += (effect ? ", " : "") + _text.toText(getWeightsOfTagZero(objects)[effect] / 255.f);
    }
    _text.set("tagWeights", weights);
}

void bxShaderFeatures::describeLookUp(
    bxShaderTextValues& text, int numBytesPerChannel, int maxValue, const bxRGBAColorTable& table)
{
    // A texel of n bits is value / (2^n - 1); the middle of the value's entry is (value + 0.5) / 2^n.
    if (numBytesPerChannel == 1) {
        text.set("indexScale", 255.f / 256).set("indexOffset", 0.5f / 256);
    } else if (numBytesPerChannel == 2) {
        text.set("indexScale", 65535.f / 65536).set("indexOffset", 0.5f / (1 << bxBaseTexture::getValueBits(maxValue)));
    } else {
        text.set("indexScale", 1.f).set("indexOffset", 0.f);
    }
    text.set("tableDimension", table.is1D() ? "1D" : table.is2D() ? "2D" : "3D");
    text.set("tableSwizzle", table.is1D() ? ".x" : table.is2D() ? ".xy" : ".xyz");
}

void bxShaderFeatures::describeClassification()
{
    const bxVastcubeRenderer& renderer = _mode.getRenderer();
    const bxVolumeData& volume = *renderer.getVolumeData();
    const bxRGBAColorTable& table = *renderer.findColorTableProvider()->colorTable();
    const bool hasColors = volume.getNumChannels() == 4;
    preClassification = _mode.classifiesFirst();
    _text.set("rgbaVolume", hasColors).set("preClassification", preClassification).set("tableHasRows", !table.is1D());
    describeLookUp(_text, volume.getNumBytesPerChannel(), volume.getValueMask(), table);

    const bool scales = _settings.scaleTagDataToLutHeight;
    const float height = float(table.getHeight());
    _text.set("rowScale", (scales ? table.getNumRows() : 255) / height).set("rowOffset", scales ? 0 : 0.5f / height);
    // The rows that only fill the table up are not for scaled tags.
    _text.set("lastRow", scales ? (table.getNumRows() - 0.5f) / height : 1);
}

void bxShaderFeatures::describeLighting(int effects)
{
    const bxVolumeIlluminationSettings& light = _settings.illuminationSettings;
    useGradients = _mode.requiresGradients();
    useGradientTexture = useGradients && _mode.requiresGradientTextures();
    effects = useGradients ? effects : 0;
    for (int index = 0; index < (perTagShading ? 2 : light.numLights); ++index) {
        if (light.directionalLights[index].enabled && (perTagShading ? effects >> index & 1 : useGradients)) {
            lights.push_back(index);
        }
    }
    const bool enhances = effects & bxShaderConfiguration::Enhancement;
    const bool boundary = enhances && light.boundaryEnhancement.enabled;
    const bool silhouette = enhances && light.silhouetteEnhancement.enabled;
    enhancement = boundary || silhouette;
    toneShading = effects & bxShaderConfiguration::ToneShading && light.toneShading.enabled;
    _text.set("useGradients", useGradients)
        .set("useGradientTexture", useGradientTexture)
        .set("toneShading", toneShading);
    _text.set("enhancement", enhancement).set("boundary", boundary).set("silhouette", silhouette);
    _text.set("normalizeGradient", !useGradientTexture || _settings.renormalizeGradients);

    // No gradient is stored as 128, which is not quite the middle of eight bits, and less so of four.
    const float noise = !useGradientTexture ? 2e-6f : _mode.getReduceGradientImagePrecision() ? 0.125f : 0.02f;
    _text.set("squaredGradientNoise", noise * noise);
}

bxShaderTextValues bxShaderFeatures::getTextValues(int light) const
{
    bxShaderTextValues text = _text;
    text.set("light", light).set("lightWeight", light == 0 ? "x" : "y");
    return text.set("specular", _settings.illuminationSettings.directionalLights[light].specularIntensity > 0);
}

std::vector<bxShaderValue> bxShaderFeatures::getValues() const
{
    const bxMaterialProperties& material = _settings.illuminationSettings.material;
    std::vector<bxShaderValue> values = {{"material", 4, {1, material.ambient, 0, material.specularity}}};
    if (depthPeeling) {
        const bxDepthPeeling& peeling = _mode.getDepthPeeling();
        const bxDepthPeelProperties& layers = peeling.getProperties();
        const bool isInside = peeling.getPeelLayerParity();
        const float tag = (isInside ? layers.insideTagValue : layers.outsideTagValue) / 255.f;
        values.push_back({"depthFactor", 4, {peeling.getPixelScale(0), peeling.getPixelScale(1), 1, tag}});
        values.push_back(
            {"depthColor", 4,
             isInside ? toComponents(SMLVec3f(layers.insideColor), layers.insideAlpha)
                      : toComponents(SMLVec3f(layers.outsideColor), layers.outsideAlpha)});
    }
    if (mask) {
        const bxMaskVolumeProperties& properties = _settings.maskVolumeProperties;
        values.push_back(
            {"maskInsideColor", 4, toComponents(SMLVec3f(properties.insideColor), properties.insideAlpha)});
        values.push_back(
            {"maskOutsideColor", 4, toComponents(SMLVec3f(properties.outsideColor), properties.outsideAlpha)});
        values.push_back({"maskInsideTag", 1, {properties.insideTagValue / 255.f}});
        values.push_back({"maskOutsideTag", 1, {properties.outsideTagValue / 255.f}});
    }
    if (clipEffect) {
        const SMLPlane& plane = _mode.getRenderer().getView().clipPlanes[0];
        values.push_back({"clipPlane0", 4, toComponents(plane.normal, plane.d)});
    }
    if (findsGreatestPlace) {
        values.push_back(
            {"brixLastBlack", 1, {findLastBlack(*_mode.getRenderer().findColorTableProvider()->colorTable())}});
    }
    const bxFloat3 size(_mode.getTextureSize());
    const std::array<float, 4> texel = {1 / size.x, 1 / size.y, 1 / size.z, 0};
    if (preClassification || _mode.getTextureUnits().cubicKernel >= 0) {
        values.push_back({"texSize", 3, {size.x, size.y, size.z}});
        values.push_back({"texSizeInv", 4, texel});
        values.push_back({"lu_bias", 2, {255.f / 256, 0.5f / 256}});
    }
    if (useGradients && !useGradientTexture) {
        values.push_back({"gradientOffset", 4, texel});
        const bxFloat3 slopeScale =
            bxImageStatistics::getSlopeScale(_mode.getRenderer().getVolumeData()->getVoxelSize());
        values.push_back({"slopeScale", 3, {slopeScale.x, slopeScale.y, slopeScale.z}});
    }
    addLightingValues(values);
    return values;
}

void bxShaderFeatures::addLightingValues(std::vector<bxShaderValue>& values) const
{
    const bxVolumeIlluminationSettings& settings = _settings.illuminationSettings;
    const bxRenderView& view = _mode.getRenderer().getView();
    if (enhancement) {
        const bxBoundaryEnhancementSettings& boundary = settings.boundaryEnhancement;
        values.push_back({"eyeVector", 3, toComponents(-view.sightDirection)});
        values.push_back(
            {"gradientParams",
             4,
             {settings.enhancementAlphaMix, boundary.factor, boundary.exponent, boundary.gradientBias}});
        values.push_back(
            {"silhouetteParams", 2, {settings.silhouetteEnhancement.factor, settings.silhouetteEnhancement.exponent}});
    }
    for (const int index : lights) {
        const bxDirectionalLightProperties& light = settings.directionalLights[index];
        const SMLVec3f diffuse = SMLVec3f(light.color) * light.diffuseIntensity * settings.material.diffuse;
        values.push_back({"lightVector" + std::to_string(index), 3, toComponents(view.lights[index].light)});
        values.push_back({"halfVector" + std::to_string(index), 3, toComponents(view.lights[index].half)});
        values.push_back(
            {"lightColor" + std::to_string(index), 4,
             toComponents(diffuse, light.specularIntensity * settings.material.specular)});
    }
    if (toneShading) {
        const bxToneShadingProperties& tone = settings.toneShading;
        values.push_back({"toneVector", 3, toComponents(view.toneShadingLight)});
        values.push_back({"warmColor", 4, toComponents(SMLVec3f(tone.warmColor), tone.warmDiffuse)});
        values.push_back({"coldColor", 4, toComponents(SMLVec3f(tone.coldColor), tone.coldDiffuse)});
    }
}
