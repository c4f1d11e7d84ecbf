#include "bxShaderIlluminatedGLSL.h"

#include "bxRenderModeIlluminated.h"
#include "bxVastcubeRenderer.h"

// The text

void bxShaderIlluminatedGLSL::setup(const bxShaderConfiguration& configuration)
{
    const bxShaderTextValues& text = _features.emplace(_mode, configuration).getTextValues();
    bxShaderCodeStreams code;
    writeCustomParameters(code);
    writeEffects(code);
    writeOtherVolumes(code);
    code.appendFile("bxShaderIlluminatedGLSL.glsl", text);

    const bxDebugSettings& debug = _mode.getRenderer().getRenderSettings().debugSettings;
    if (debug.dummyShaderOn) {
        code.appendFile("bxShaderDebug.glsl", text);
    }
    rebuild(
        debug.customGLSLVertexShader.empty() ? code["vertexShader"] : debug.customGLSLVertexShader,
        debug.customGLSLShader.empty() ? code[debug.dummyShaderOn ? "debugShader" : "fragmentShader"]
                                       : debug.customGLSLShader);
}

void bxShaderIlluminatedGLSL::writeCustomParameters(bxShaderCodeStreams& code) const
{
    const bxShaderInputList& inputs = _mode.getShaderInputList();
    std::string& comments = code["customParameters"];
    comments = inputs.elementCount() ? "//custom shader parameters \n" : "//no custom shader parameters \n";
    for (int i = inputs.elementCount() - 1; i >= 0; --i) {
        std::string declaration = inputs.getElement(i)->getUniformDeclaration();
        // A name must not end the comment.
        std::replace_if(declaration.begin(), declaration.end(), [](char c) { return c < ' ' || c == '\\'; }, '?');
        comments += "//" + declaration + "\n";
    }
}

void bxShaderIlluminatedGLSL::writeEffects(bxShaderCodeStreams& code) const
{
    const bxShaderFeatures& features = *_features;
    bxShaderTextValues text = features.getTextValues();
    const int numRayClipPlanes = int(getRayClipPlanes().size());
    text.set("hasRayClipPlanes", numRayClipPlanes > 0).set("rayClipPlanes", numRayClipPlanes);
    // Pieces that write to the same place run in this order.
    const std::pair<bool, const char*> pieces[] = {
        {_mode.castsRays(), "bxShaderGLSLRayCaster.glsl"},
        {features.useGradients, "bxShaderGLSLGradient.glsl"},
        {features.depthPeeling, "bxShaderGLSLDepthPeelEffect.glsl"},
        {features.mask, "bxShaderGLSLMaskVolumeEffect.glsl"},
        {features.perTagShading, "bxShaderGLSLPerTagShadingEffect.glsl"},
        {features.preClassification, "bxShaderGLSLPreFilteringSpecialColorFetch.glsl"},
        {!features.preClassification, "bxShaderGLSLIntensityVolumeFetch.glsl"},
        {!features.preClassification, "bxShaderGLSLLookupTableFetch.glsl"},
        {features.enhancement, "bxShaderGLSLEnhancement.glsl"},
        {features.toneShading, "bxShaderGLSLToneShading.glsl"}};
    for (const auto& [isOn, fileName] : pieces) {
        if (isOn) {
            code.appendFile(fileName, text);
        }
    }
    for (const int light : features.lights) {
        code.appendFile("bxShaderGLSLDirectionalLight.glsl", features.getTextValues(light));
    }
}

void bxShaderIlluminatedGLSL::writeOtherVolumes(bxShaderCodeStreams& code) const
{
    const bxVastcubeRenderer& renderer = _mode.getRenderer();
    for (const bxColorTableProviderPointer& provider : renderer.getColorTables()) {
        if (provider->textureUnit() >= 0) {
            bxShaderTextValues text;
            bxShaderFeatures::describeLookUp(text, 1, 255, *provider->colorTable());
            code["samplers"] += "uniform sampler" + text.get("tableDimension") + " " + provider->name() + ";\n";
        }
    }
    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        if (_mode.getTextureUnits().secondary[i] >= 0) {
            const bxVolumeData& volume = *renderer.getVolumes().secondary[i].data;
            appendFetchCode(
                code, renderer.getRenderSettings().secondaryVolumeSettings[i], "intensityPos", volume.getNumChannels(),
                volume.getNumBytesPerChannel(), volume.getValueMask());
        }
    }
    for (const bxTransformedVolumePointer& volume : renderer.getTransformedVolumes()) {
        if (volume->textureUnit() >= 0) {
            const bxImagePointer image = volume->image();
            code.appendFile(
                "bxShaderGLSLTransformedVolumeEffect.glsl",
                bxShaderTextValues().set("name", volume->volumeName()).set("rayCasting", _mode.castsRays()));
            appendFetchCode(
                code, volume->settings(), volume->volumeName() + "Position", image->getNumChannels(),
                image->getNumBytesPerChannel(), image->getMaxValue());
        }
    }
}

void bxShaderIlluminatedGLSL::appendFetchCode(
    bxShaderCodeStreams& code, const bxSecondaryVolumeSettings& settings, const std::string& position, int numChannels,
    int numBytesPerChannel, int maxValue) const
{
    bxShaderTextValues text;
    text.set("name", settings.volumeName).set("position", position).set("hasColors", numChannels > 2);
    text.set("hasTable", !settings.associatedLutName.empty()).set("table", settings.associatedLutName);
    text.set("combineBlend", settings.combineMode == CombineBlend)
        .set("combineAdd", settings.combineMode == CombineAdd);
    text.set("combineMax", settings.combineMode == CombineMax)
        .set("blending", _features->getTextValues().get("blending"));
    if (!settings.associatedLutName.empty()) {
        const bxRGBAColorTable& table =
            *_mode.getRenderer().findColorTableProvider(settings.associatedLutName)->colorTable();
        bxShaderFeatures::describeLookUp(text, numBytesPerChannel, maxValue, table);
    }
    code.appendFile("bxShaderGLSLSecondaryVolumeShader.glsl", text);
}

std::vector<SMLPlane> bxShaderIlluminatedGLSL::getRayClipPlanes() const
{
    return _mode.castsRays() ? _mode.getRenderer().getCuttingPlanes() : std::vector<SMLPlane>();
}

// The values

bool bxShaderIlluminatedGLSL::bind()
{
    return !_mode.getRenderer().getRenderSettings().debugSettings.shaderOn || bxShaderGLSL::bind();
}

void bxShaderIlluminatedGLSL::setUniforms()
{
    const PFNGLUNIFORM1FVPROC setters[] = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
    for (const bxShaderValue& value : _features->getValues()) {
        setters[value.numComponents - 1](getUniform(value.name), 1, value.components.data());
    }
    setSamplers();

    if (_mode.castsRays()) {
        GLfloat viewport[4];
        glGetFloatv(GL_VIEWPORT, viewport);
        glUniform4fv(getUniform("brixViewport"), 1, viewport);
    }
    int planeIndex = 0;
    for (const SMLPlane& plane : getRayClipPlanes()) {
        glUniform4f(
            getUniform("brixClipPlanes[" + std::to_string(planeIndex++) + "]"), plane.normal.x, plane.normal.y,
            plane.normal.z, plane.d);
    }
    const bxShaderInputList& inputs = _mode.getShaderInputList();
    for (int i = inputs.elementCount() - 1; i >= 0; --i) {
        if (const GLint location = getUniform(inputs.getElement(i)->getName()); location >= 0) {
            inputs.getElement(i)->setUniform(location);
        }
    }
}

void bxShaderIlluminatedGLSL::setSamplers()
{
    const bxVastcubeRenderer& renderer = _mode.getRenderer();
    const bxTextureUnits& units = _mode.getTextureUnits();
    std::vector<std::pair<std::string, int>> samplers = {
        {"intensityTexture", units.intensity},
        {"tagTexture", units.tag},
        {"gradientTexture", units.gradient},
        {"maskTexture", units.mask},
        {"taggedObjectMaskTexture", units.tagObjectEffects},
        {"cubicFilterTexture", units.cubicKernel},
        {"depthTexture", units.depthPeel},
        {"brixNextDepthTexture", units.nextDepthPeel},
        {"brixSceneDepth", units.sceneDepth}};
    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        samplers.emplace_back(renderer.getRenderSettings().secondaryVolumeSettings[i].volumeName, units.secondary[i]);
    }
    for (const bxColorTableProviderPointer& provider : renderer.getColorTables()) {
        samplers.emplace_back(provider->name(), provider->textureUnit());
    }
    for (const bxTransformedVolumePointer& volume : renderer.getTransformedVolumes()) {
        samplers.emplace_back(volume->volumeName(), volume->textureUnit());
        if (volume->textureUnit() >= 0) {
            const SMLMatrix4f matrix =
                volume->getTextureTransform(*renderer.getVolumeData(), volume->settings().getOwnMatrix());
            glUniformMatrix4fv(getUniform(volume->volumeName() + "Transform"), 1, GL_TRUE, matrix.m);
        }
    }
    for (const auto& [name, unit] : samplers) {
        if (unit >= 0) {
            glUniform1i(getUniform(name), unit);
        }
    }
}

void bxShaderIlluminatedGLSL::setRayCastParameters(const bxFloatBox& box, const bxSliceStack& slices)
{
    glUniform3f(getUniform("texMin"), box.min.x, box.min.y, box.min.z);
    glUniform3f(getUniform("texMax"), box.max.x, box.max.y, box.max.z);
    glUniform4f(
        getUniform("brixFirstSlice"), slices.normal.x, slices.normal.y, slices.normal.z,
        float(slices.getDistance(slices.first)));
    glUniform1f(getUniform("step"), float(slices.step));
    glUniform1f(getUniform("brixSliceCount"), float(slices.last - slices.first + 1));
}
