#pragma once

#include "bxRenderMode.h"

/// Fixed-function OpenGL. Bricks are classified before they are uploaded, so a new table means new textures.
/// It knows neither light nor any other effect.
class bxRenderModeDirect : public bxRenderMode
{
public:
    using bxRenderMode::bxRenderMode;

    bool beginFrame(bool allowWholeVolume) override;
    bool prepareNodeTexture(Node& node, bxPointer<bxTexture>& texture, unsigned kinds) override;
    std::string getRenderModeInfo() const override;
    bxShaderDiagnosis getShaderDiagnosis() const override;

private:
    /// All that the nodes' colours were made with.
    std::tuple<unsigned, float, bool, bool> _classification;
};
