/*
 * Lets a scene override the renderer's switches for the volumes that obey this node. The
 * constructor gives the fields their defaults and names their enum values; setupRenderSettings
 * later copies the fields into the render settings. Apart from the octree level and the legacy
 * mode, which act only when chosen, the values are copied unconditionally, so an enabled node also
 * imposes its defaults on what earlier extensions have set.
 */
#include "SoBrixDebug.h"

#include "brixEnums.h"

SO_NODE_SOURCE(SoBrixDebug)

void SoBrixDebug::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixDebug, SoBrixExtension, "SoBrixExtension");
}

SoBrixDebug::SoBrixDebug()
{
    SO_NODE_CONSTRUCTOR(SoBrixDebug);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(freezeLastViewDirection, (FALSE));
    SO_NODE_ADD_FIELD(shaderOn, (TRUE));
    SO_NODE_ADD_FIELD(texturingOn, (TRUE));
    SO_NODE_ADD_FIELD(dummyShaderOn, (FALSE));
    SO_NODE_ADD_FIELD(dummyShaderReadGradient, (FALSE));
    SO_NODE_ADD_FIELD(dummyShaderReadTexture, (FALSE));
    SO_NODE_ADD_FIELD(dummyShaderReadLut, (FALSE));
    SO_NODE_ADD_FIELD(customGLSLShader, (""));
    SO_NODE_ADD_FIELD(customGLSLVertexShader, (""));
    SO_NODE_ADD_FIELD(allowGLSLShaders, (TRUE));
    SO_NODE_ADD_FIELD(debugPicking, (FALSE));
    SO_NODE_ADD_FIELD(useWholeVolumeTextureRenderer, (FALSE));
    SO_NODE_ADD_FIELD(useRayCasting, (FALSE));
    SO_NODE_ADD_FIELD(frontToBackRendering, (FALSE));
    SO_NODE_ADD_FIELD(showOctree, (FALSE));
    SO_NODE_ADD_FIELD(showWireFrame, (FALSE));
    SO_NODE_ADD_FIELD(showVolume, (TRUE));
    SO_NODE_ADD_FIELD(showBorder, (FALSE));
    SO_NODE_ADD_FIELD(showSubVolume, (FALSE));
    SO_NODE_ADD_FIELD(enableCulling, (TRUE));
    SO_NODE_ADD_FIELD(correctAnisotropy, (TRUE));
    SO_NODE_ADD_FIELD(correctAlpha, (TRUE));
    SO_NODE_ADD_FIELD(renormalizeGradients, (TRUE));
    SO_NODE_ADD_FIELD(lockOctreeLevel, (FALSE));
    SO_NODE_ADD_FIELD(octreeLevel, (0));
    SO_NODE_ADD_FIELD(gradientComputationMethod, (GradientMethodSobel));
    SO_NODE_ADD_FIELD(legacyMode, (LegacyRendererOff));
    brixDefineEnum(*fieldData, gradientComputationMethod, brixEnums::gradientMethod);
    brixDefineEnum(*fieldData, legacyMode, brixEnums::legacyMode);
}

SoBrixDebug::~SoBrixDebug() = default;

void SoBrixDebug::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    // Leaves the settings as they came, so a disabled node does not undo an earlier extension.
    if (!enabled.getValue()) {
        return;
    }
    settings.freezeLastViewDirection = freezeLastViewDirection.getValue();
    settings.texturingOn = texturingOn.getValue();
    settings.useWholeVolumeTextureRenderer = useWholeVolumeTextureRenderer.getValue();
    settings.useRayCasting = useRayCasting.getValue();
    settings.enableCulling = enableCulling.getValue();
    settings.correctAnisotropy = correctAnisotropy.getValue();
    settings.correctAlpha = correctAlpha.getValue();
    settings.renormalizeGradients = renormalizeGradients.getValue();
    // The cast relies on the numbers in brixEnums::gradientMethod being those of the renderer:
    // Sobel 0, central differences 1, forward differences 2.
    settings.gradientComputationMethod = bxGradientComputationMethod(gradientComputationMethod.getValue());

    // A reference, so the lines below write into the settings themselves.
    // SoBrixFramebufferSettings fills other members of the same struct, so the two nodes do not
    // disturb each other.
    bxDebugSettings& debug = settings.debugSettings;
    debug.shaderOn = shaderOn.getValue();
    debug.dummyShaderOn = dummyShaderOn.getValue();
    debug.dummyShaderReadGradient = dummyShaderReadGradient.getValue();
    debug.dummyShaderReadTexture = dummyShaderReadTexture.getValue();
    debug.dummyShaderReadLut = dummyShaderReadLut.getValue();
    debug.allowGLSLShaders = allowGLSLShaders.getValue();
    debug.debugPicking = debugPicking.getValue();
    debug.frontToBackRendering = frontToBackRendering.getValue();
    debug.showOctree = showOctree.getValue();
    debug.showWireFrame = showWireFrame.getValue();
    debug.showVolume = showVolume.getValue();
    debug.showBorder = showBorder.getValue();
    debug.showSubVolume = showSubVolume.getValue();
    debug.customGLSLShader = customGLSLShader.getValue().getString();
    debug.customGLSLVertexShader = customGLSLVertexShader.getValue().getString();

    // Equal bounds leave a single level: with octreeLevel 3 both become 3. Unlocked, the range
    // keeps what was set before.
    if (lockOctreeLevel.getValue()) {
        settings.renderQuality.minimumLevel = settings.renderQuality.maximumLevel = int(octreeLevel.getValue());
    }
    // Only ever switches on; LegacyRendererOff leaves an earlier request standing.
    if (legacyMode.getValue() != LegacyRendererOff) {
        settings.useLegacyRenderer = true;
    }
    // The 2D mode passes both tests: legacy renderer, axis-parallel geometry and no 3D textures.
    // The 3D mode passes only the one above and leaves geometry and texture settings alone.
    if (legacyMode.getValue() == LegacyRendererTexture2D) {
        settings.geometryMode = settings.AxisParallel;
        settings.use3DTextures = false;
    }
}
