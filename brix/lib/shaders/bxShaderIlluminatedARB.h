#pragma once

#include "bxShaderFeatures.h"
#include "kxOpenGL.h"

#include <optional>

/// The illuminated mode's program for cards without GLSL, as an ARB fragment program.
class bxShaderIlluminatedARB : public bxShader
{
public:
    explicit bxShaderIlluminatedARB(const bxRenderModeIlluminated& mode) : _mode(mode) {}

    void setup(const bxShaderConfiguration& configuration) override;
    bool bind() override;
    void unbind() override { glDisable(GL_FRAGMENT_PROGRAM_ARB); }
    void contextChanged() override { _program.destroy(); }
    bxShaderDiagnosis getShaderDiagnosis() const override { return _texts; }
    std::string getDiagnosisText() const override { return _texts.fragmentShader + "\n"; }

private:
    std::string writeProgram() const;
    void load();

    const bxRenderModeIlluminated& _mode;
    std::optional<bxShaderFeatures> _features;
    bxShaderDiagnosis _texts;
    kx::GLFragmentProgramARB _program;
    bool _hasFailed = false;
};
