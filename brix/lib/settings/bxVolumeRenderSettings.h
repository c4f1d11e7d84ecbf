#pragma once

#include "bxEffectSettings.h"
#include "bxGradientComputationMethod.h"

#include <climits>
#include <GL/glew.h>

enum bxFilterMode { FilterNearest, FilterLinear, FilterLinearPreClass, FilterCubic };

/// Lowest and Low take gradients from the next coarser level, Lowest and Medium keep 4 bits of them. Automatic is
/// Lowest, or Medium where time and memory allow. Highest computes them for each sample if the pad size is 3 or more.
enum bxGradientQuality {
    GradientQualityAutomatic,
    GradientQualityLowest,
    GradientQualityLow,
    GradientQualityMedium,
    GradientQualityHigh,
    GradientQualityHighest
};

enum bxTriState { BRIX_AUTO, BRIX_ON, BRIX_OFF };

/// The switch's answer; for BRIX_AUTO the one given.
inline bool bxDecide(bxTriState state, bool automatic)
{
    return state == BRIX_AUTO ? automatic : state == BRIX_ON;
}

/// Overrides of what the renderer works out itself, for custom shaders.
struct bxOptimizationSettings
{
    bxTriState requiresGradients = BRIX_AUTO;
    bxTriState requiresGradientTextures = BRIX_AUTO;
    bxTriState requiresGradientMagnitude = BRIX_AUTO;
    bxTriState handlesClipPlanesInShader = BRIX_AUTO;
    bxTriState useLUTHistogramForNodeVisibilityCheck = BRIX_AUTO;
    bxTriState allowEmptyTagImages = BRIX_AUTO;
    bxTriState allowSpecializedPerTagEffectShaders = BRIX_AUTO;
};

struct bxDebugSettings
{
    bool shaderOn = true;
    /// A shader that only fetches what the next three name.
    bool dummyShaderOn = false;
    bool dummyShaderReadTexture = false;
    bool dummyShaderReadGradient = false;
    bool dummyShaderReadLut = false;
    bool debugPicking = false;
    /// Ignored where the frame buffer has no alpha.
    bool frontToBackRendering = false;
    bool showVolume = true;
    /// Levels are chosen and loaded even while showVolume is off.
    bool traverseVolume = true;
    bool showBorder = false;
    bool showSubVolume = false;
    bool showOctree = false;
    bool showWireFrame = false;
    bool allowGLSLShaders = true;
    /// Replace the generated texts unless they are empty.
    std::string customGLSLShader;
    std::string customGLSLVertexShader;
    bool enableBlendFunc = false;
    bool enableBlendEquation = false;
    int blendFuncSrc = GL_SRC_ALPHA;
    int blendFuncDst = GL_ONE_MINUS_SRC_ALPHA;
    int blendEquation = GL_FUNC_ADD;
};

/// What a frame may cost. Levels count from 0 at the root.
struct bxRenderQuality
{
    /// 0 interactive; 1 static; 2 static and in one pass, however long it takes. All but 0 can be interrupted.
    int qualityMode = 0;
    /// Kilobytes.
    std::int64_t interactiveTextureBudget = 65536;
    std::int64_t staticTextureBudget = 204800;
    /// Slices per voxel.
    float samplingRate = 2;
    /// The share of the full resolution that the screen can show along an axis.
    float projectedScale = 1;
    int minimumLevel = 1;
    int maximumLevel = 10;
    /// Seconds for loading bricks; then the frame is drawn from the last level that is complete.
    double timeBudget = 20;
};

/// What the last frame achieved.
struct bxRenderQualityFeedback
{
    int reachedLevel = 0;
    int reachedGradientLevel = 0;
    /// The levels that the frame aimed at.
    int levelLimit = 0;
    int gradientLevelLimit = 0;
    /// The finest levels that fit the two texture budgets.
    int interactiveLevel = 0;
    int staticLevel = 0;
    bool targetMissed = false;
    int frameQualityMode = 0;
};

struct bxShaderDiagnosis
{
    std::string fragmentShader;
    std::string vertexShader;
    std::string fragmentShaderLog;
    std::string vertexShaderLog;
    std::string programLinkLog;
};

struct bxViewFrustum
{
    bool perspective = false;
    float nearDistance = 0;
    float farDistance = 0;
    /// In voxels: the screen points (0, 0), (0, 1), (1, 1) and (1, 0) on the near plane, then on the far plane.
    /// While they span no space, nothing is culled.
    float corners[8][3] = {};
};

/// All choices of one frame; callers know it as bxVolumeRenderer::RenderSettings.
///
/// Places are voxels of the intensity volume, where voxel i reaches from i to i + 1. The record describes OpenGL's
/// matrices and clip planes, it does not set them: the caller has.
struct bxVolumeRenderSettings
{
    enum RenderMode { Direct = 1, Illuminated };
    enum BlendModeConstants { Blend, MIP, MinIP, Add, ReverseSubtract, Subtract };
    enum GeometryMode { AxisParallel, ViewPlaneParallel };

    static constexpr int numSecondaryVolumes = 4;
    static constexpr int maxClipPlanes = 16;
    static constexpr int maxDrawPlanes = 8;

    /// A GeometryMode; only the legacy renderer has a choice.
    int geometryMode = ViewPlaneParallel;
    BlendModeConstants blendMode = Blend;
    RenderMode renderMode = Direct;
    bool useWholeVolumeTextureRenderer = false;
    bool useRayCasting = false;
    bool texturingOn = true;
    bool zbuffer = true;
    bool use3DTextures = true;
    /// More slices where voxels are long. The table's opacity is then that of the voxels' shortest side, whichever way
    /// one looks.
    bool correctAnisotropy = false;
    /// The picture's opacity does not depend on the number of slices.
    bool correctAlpha = false;
    bool enableCulling = true;
    bool renormalizeGradients = true;
    bxGradientQuality gradientQuality = GradientQualityMedium;
    bxGradientComputationMethod gradientComputationMethod = GradientMethodSobel;
    bxFilterMode filterVolumeData = FilterLinear;
    bool writeLogFile = false;
    /// The last two clip planes bound a slab, which gets one slice for each voxel unless it is seen from the side.
    bool slabMode = false;
    bool filterTagData = false;
    bool scaleTagDataToLutHeight = false;
    /// The view, clip planes and draw planes of the last frame stay in force.
    bool freezeLastViewDirection = false;
    bool force8bit = false;
    /// Fixed-function OpenGL, without any effect.
    bool useLegacyRenderer = false;
    bxVolumeIlluminationSettings illuminationSettings;
    /// Secondary volumes are not lit, so these have no effect.
    bxVolumeIlluminationSettings secondaryIlluminationSettings[numSecondaryVolumes];
    bxTaggedObjectsProperties taggedObjectsProperties;
    bxMaskVolumeProperties maskVolumeProperties;
    bxOptimizationSettings optimizationSettings;
    bxSecondaryVolumeSettings secondaryVolumeSettings[numSecondaryVolumes];
    bxDebugSettings debugSettings;
    bxRenderQuality renderQuality;
    bxViewFrustum viewFrustum;
    /// Voxels to eye space, row by row with the translation in 3, 7 and 11.
    float modelViewMatrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    /// A plane is its normal n and distance d. A clip plane keeps the points x with n . x >= d.
    int numClipPlanes = 0;
    float clipPlanes[maxClipPlanes][4] = {};
    /// With any of these, the volume is shown on them instead of as a whole.
    int numDrawPlanes = 0;
    float drawPlanes[maxDrawPlanes][4] = {};
    /// The volume of interest: its first voxel, then the one after its last.
    int subVolume[6] = {0, 0, 0, INT_MAX, INT_MAX, INT_MAX};
    /// Not owned; used until the frame is drawn.
    bxDepthPeelInterface* depthPeelLayers = nullptr;
    int currentTimePoint = 0;
    int uPoint = 0;
    /// Empty for "BRIX_Renderer.log".
    std::string logFile;
};
