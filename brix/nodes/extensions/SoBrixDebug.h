/*
 * Declares the extension node whose fields mirror switches of the renderer; they take effect when
 * a volume node calls setupRenderSettings, not at the moment they are changed.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFUInt32.h>

/// Switches parts of the renderer on and off, and replaces its shaders.
class SoBrixDebug : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixDebug);

public:
    static void initClass();
    SoBrixDebug();

    // Master switch: while it is off, no other field reaches the settings.
    SoSFBool enabled;
    SoSFBool freezeLastViewDirection;
    SoSFBool shaderOn;
    SoSFBool texturingOn;
    SoSFBool dummyShaderOn;
    SoSFBool dummyShaderReadGradient;
    SoSFBool dummyShaderReadTexture;
    SoSFBool dummyShaderReadLut;
    SoSFString customGLSLShader;
    SoSFString customGLSLVertexShader;
    SoSFBool allowGLSLShaders;
    SoSFBool debugPicking;
    SoSFBool useWholeVolumeTextureRenderer;
    SoSFBool useRayCasting;
    SoSFBool frontToBackRendering;
    SoSFBool showOctree;
    SoSFBool showWireFrame;
    SoSFBool showVolume;
    SoSFBool showBorder;
    SoSFBool showSubVolume;
    SoSFBool enableCulling;
    SoSFBool correctAnisotropy;
    SoSFBool correctAlpha;
    SoSFBool renormalizeGradients;
    SoSFBool lockOctreeLevel;
    // Counts only while lockOctreeLevel is on; then it is both the lowest and the highest level.
    SoSFUInt32 octreeLevel;
    SoSFEnum gradientComputationMethod;
    SoSFEnum legacyMode;

    // The implicit numbers 0, 1, 2 must match brixEnums::legacyMode, which gives them their names
    // in files.
    enum LegacyRenderMode { LegacyRendererOff, LegacyRendererTexture2D, LegacyRendererTexture3D };

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixDebug() override;
};
