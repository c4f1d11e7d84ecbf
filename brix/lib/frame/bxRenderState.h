#pragma once

#include "bxShader.h"
#include "bxVolumeRenderSettings.h"

#include <array>
#include <optional>

/// The OpenGL state of a pass. The render mode describes it once a frame; applyToGL sets all of it.
/// As it is constructed it draws plain lines and polygons over whatever is there.
struct bxRenderState
{
    static constexpr int numUnits = 16;

    enum class BlendFunction { Off, Plain, Premultiplied, FrontToBack };

    struct Unit
    {
        /// 0 while the unit is not used.
        GLenum target = 0;
        /// Its texture matrix receives the vertex.
        bool generatesCoordinates = false;
        GLint environment = GL_MODULATE;
    };

    void applyToGL() const;
    /// Makes the shader the one in use, or none for null. False when it does not work; then none is in use.
    bool bindShader(bxShader* shader);

    bool texturing = false;
    bool wireFrame = false;
    bool depthTest = false;
    /// Fragments without any opacity are dropped.
    bool alphaTest = false;
    BlendFunction blendFunction = BlendFunction::Off;
    bxVolumeRenderSettings::BlendModeConstants blendMode = bxVolumeRenderSettings::Blend;
    /// Source and destination factor.
    std::optional<std::pair<GLenum, GLenum>> blendFunctionOverride;
    std::optional<GLenum> blendEquationOverride;
    std::array<Unit, numUnits> units;

private:
    void applyUnits() const;
    void applyBlending() const;

    bxPointer<bxShader> _activeShader;
};
