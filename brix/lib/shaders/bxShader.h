#pragma once

#include "bxGLResource.h"
#include "bxVolumeRenderSettings.h"

/// Which variant of the illuminated mode's program a shader is.
struct bxShaderConfiguration
{
    enum Effect { Light0 = 1, Light1 = 2, ToneShading = 4, Enhancement = 8 };

    bool useTagVolume = true;
    bool perTagShading = false;
    /// With per-tag shading: every sample has the weights of tag 0.
    bool constantTagWeights = false;
    /// With per-tag shading: the effects that the program has at all.
    int tagEffectMask = 0;
    /// Instead of its colour a sample gives its place in the table.
    bool findsGreatestPlace = false;
};

/// A program on the card. Its text is written by setup, and compiled when it is first bound.
class bxShader : public bxGLResource
{
public:
    /// Whenever the settings may have changed.
    virtual void setup(const bxShaderConfiguration&) {}
    /// Puts it to use with the present values. False for a text that the card refuses, which is reported once.
    virtual bool bind() = 0;
    virtual void unbind() = 0;

    virtual bxShaderDiagnosis getShaderDiagnosis() const = 0;
    virtual std::string getDiagnosisText() const = 0;

protected:
    bxShader();
    ~bxShader() override;
};
