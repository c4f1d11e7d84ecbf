#pragma once

#include "bxImage.h"
#include "bxShader.h"
#include "bxShaderCodeStreams.h"

#include <array>
#include <vector>

class bxRGBAColorTable;
class bxRenderModeIlluminated;

/// A uniform of a GLSL program, or a local parameter of an ARB program.
struct bxShaderValue
{
    std::string name;
    /// Of its GLSL type.
    int numComponents;
    std::array<float, 4> components;
};

/// What one variant of the illuminated mode's program does, and with which numbers. GLSL and ARB programs are both
/// written from this, so they draw the same picture. It is good for the frame that it was made in.
class bxShaderFeatures
{
public:
    bxShaderFeatures(const bxRenderModeIlluminated& mode, const bxShaderConfiguration& configuration);

    /// What the shader files ask for.
    const bxShaderTextValues& getTextValues() const { return _text; }
    /// With those of one light on top.
    bxShaderTextValues getTextValues(int light) const;
    /// Those that the program has, as they are in the running pass.
    std::vector<bxShaderValue> getValues() const;

    /// Sets what leads from a texel of such an image to its entry in the table.
    static void
    describeLookUp(bxShaderTextValues& text, int numBytesPerChannel, int maxValue, const bxRGBAColorTable& table);

    bool useGradients = false;
    bool useGradientTexture = false;
    bool depthPeeling = false;
    bool mask = false;
    bool perTagShading = false;
    bool clipEffect = false;
    bool preClassification = false;
    bool enhancement = false;
    bool toneShading = false;
    bool findsGreatestPlace = false;
    /// The indices of those that are on.
    std::vector<int> lights;

private:
    void describeUnits();
    void describeClassification();
    void describeSelection();
    void describeTags(const bxShaderConfiguration& configuration);
    void describeLighting(int effects);
    void addLightingValues(std::vector<bxShaderValue>& values) const;

    const bxRenderModeIlluminated& _mode;
    const bxVolumeRenderSettings& _settings;
    bxShaderTextValues _text;
};
