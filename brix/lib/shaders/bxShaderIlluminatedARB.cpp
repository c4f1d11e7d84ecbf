#include "bxShaderIlluminatedARB.h"

#include "bxGLStateGuard.h"
#include "bxRenderModeIlluminated.h"
#include "bxVastcubeRenderer.h"

#include <iostream>

void bxShaderIlluminatedARB::setup(const bxShaderConfiguration& configuration)
{
    _features.emplace(_mode, configuration);
    if (std::string text = writeProgram(); text != _texts.fragmentShader) {
        _texts = {};
        _texts.fragmentShader = std::move(text);
        _program.destroy();
        _hasFailed = false;
    }
}

std::string bxShaderIlluminatedARB::writeProgram() const
{
    bxShaderTextValues text = _features->getTextValues();
    bxShaderCodeStreams code;
    if (_mode.getRenderer().getRenderSettings().debugSettings.dummyShaderOn) {
        code.appendFile("bxShaderDebug.arb", text);
        return code["debugShader"];
    }

    int index = 0;
    for (const bxShaderValue& value : _features->getValues()) {
        code["parameters"] += "PARAM " + value.name + " = program.local[" + std::to_string(index++) + "];\n";
    }
    for (int corner = 0; _features->preClassification && corner < 8; ++corner) {
        const auto centre = [=](int axis) { return std::string(corner >> axis & 1 ? "1.5, " : "0.5, "); };
        text.set("corner", corner).set("cornerOffset", centre(0) + centre(1) + centre(2) + "0");
        code.appendFile("bxShaderARBCorner.arb", text);
    }
    for (const auto& [axis, swizzle] : {std::pair("x", "raaa"), std::pair("y", "agaa"), std::pair("z", "aaba")}) {
        code.appendFile("bxShaderARBDifference.arb", text.set("axis", axis).set("offsetSwizzle", swizzle));
    }
    for (const int light : _features->lights) {
        code.appendFile("bxShaderARBLight.arb", _features->getTextValues(light));
    }
    code.appendFile("bxShaderIlluminatedARB.arb", text);
    return code["program"];
}

void bxShaderIlluminatedARB::load()
{
    const std::string& text = _texts.fragmentShader;
    _program.create();
    glBindProgramARB(GL_FRAGMENT_PROGRAM_ARB, _program.getHandle());
    glProgramStringARB(GL_FRAGMENT_PROGRAM_ARB, GL_PROGRAM_FORMAT_ASCII_ARB, GLsizei(text.size()), text.data());
    const int position = bxGetGLInteger(GL_PROGRAM_ERROR_POSITION_ARB);
    if (position < 0) {
        return;
    }
    glGetError();
    _hasFailed = true;
    _texts.fragmentShaderLog = reinterpret_cast<const char*>(glGetString(GL_PROGRAM_ERROR_STRING_ARB));
    std::cerr << _texts.fragmentShaderLog << " at " << position << '\n'
              << text.substr(std::clamp(position - 8, 0, int(text.size()))) << std::endl;
}

bool bxShaderIlluminatedARB::bind()
{
    if (!_mode.getRenderer().getRenderSettings().debugSettings.shaderOn) {
        return true;
    }
    if (!_hasFailed && !_program.getHandle()) {
        load();
    }
    if (_hasFailed) {
        return false;
    }
    glBindProgramARB(GL_FRAGMENT_PROGRAM_ARB, _program.getHandle());
    glEnable(GL_FRAGMENT_PROGRAM_ARB);
    GLuint index = 0;
    for (const bxShaderValue& value : _features->getValues()) {
        glProgramLocalParameter4fvARB(GL_FRAGMENT_PROGRAM_ARB, index++, value.components.data());
    }
    return true;
}
