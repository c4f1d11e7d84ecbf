#pragma once

#include "bxBoxSlicer.h"
#include "bxShaderFeatures.h"
#include "bxShaderGLSL.h"
#include "SMLPlane.h"

#include <optional>

/// The illuminated mode's program, put together from the pieces in the folder "texts" or given by the user.
class bxShaderIlluminatedGLSL : public bxShaderGLSL
{
public:
    explicit bxShaderIlluminatedGLSL(const bxRenderModeIlluminated& mode) : _mode(mode) {}

    void setup(const bxShaderConfiguration& configuration) override;
    bool bind() override;
    /// While it is bound: the box that is drawn next, and where its samples lie.
    void setRayCastParameters(const bxFloatBox& box, const bxSliceStack& slices);

private:
    void setUniforms() override;
    void setSamplers();
    void writeCustomParameters(bxShaderCodeStreams& code) const;
    void writeEffects(bxShaderCodeStreams& code) const;
    void writeOtherVolumes(bxShaderCodeStreams& code) const;
    void appendFetchCode(
        bxShaderCodeStreams& code, const bxSecondaryVolumeSettings& settings, const std::string& position,
        int numChannels, int numBytesPerChannel, int maxValue) const;
    /// Those that the ray caster must apply itself.
    std::vector<SMLPlane> getRayClipPlanes() const;

    const bxRenderModeIlluminated& _mode;
    std::optional<bxShaderFeatures> _features;
};
