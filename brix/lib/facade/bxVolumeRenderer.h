#pragma once

#include "bxImageLoader.h"
#include "bxOctreeCreationSettings.h"
#include "bxPickResult.h"
#include "bxRGBAColorTableTextureProvider.h"
#include "bxShaderInputList.h"
#include "bxTransformedVolume.h"
#include "bxVolumeDataInterface.h"
#include "bxVolumeRenderSettings.h"

#include <memory>

class bxVastcubeRenderer;

/// The way into the large-volume renderer: it builds and loads volumes, draws them and picks in them.
///
/// A frame goes like this, on one thread, with a context current and OpenGL's matrices and clip planes set:
///
///     unlockContext, load or free volumes, setColorTables, applyRenderSettings, draw, lockContext
///
/// Only draw needs the context. What is freed outside a frame gives its OpenGL objects back in the next frame of
/// their context. Places are in voxels, and matrices row by row with the translation in 3, 7 and 11. Failures are told
/// on the error stream and leave the renderer usable.
class BRIXLIB_EXPORT bxVolumeRenderer
{
public:
    using RenderSettings = bxVolumeRenderSettings;

    /// The mask is one plain image. Secondary volumes have an index from 0 to 3, which the other types ignore.
    enum VolumeType { Intensity, Tag, Gradient, Mask, Secondary };

    /// Asks OpenGL what it can do, in a context of its own. False from the second call on.
    static bool globalInit();
    static int getMaximumSupportedLutBits();
    static int getMaximumSupportedDataBits(VolumeType type);
    static bool supports3DTexturesInHardware();

    // After a failure they leave the reason in fault, unless that is null.

    /// After a failure an older file of that name is unchanged.
    static bool writeCacheFile(
        bxImageLoader& loader, const bxOctreeCreationSettings& settings, const std::string& fileName,
        std::string* fault = nullptr);
    /// The caller deletes the handle. Null after a failure.
    static bxVolumeDataInterface* createVolumeFromLoader(
        bxImageLoader& loader, const bxOctreeCreationSettings& settings, std::string* fault = nullptr);
    static void appendVolumeInfo(std::string& text, const bxVolumeData& volume);

    bxVolumeRenderer();
    ~bxVolumeRenderer();
    bxVolumeRenderer(const bxVolumeRenderer&) = delete;

    // Volumes. Each load first frees what is there, and after a failure nothing is.

    void loadData(VolumeType type, bxImageLoader& loader, const bxOctreeCreationSettings& settings, int index = 0);
    void loadDataFromCacheFile(VolumeType type, const std::string& fileName, int index = 0);
    /// Shares the handle's volume.
    void loadDataFromVolumeDataInterface(VolumeType type, const bxVolumeDataInterface* volume, int index = 0);
    void freeData(VolumeType type, int index = 0);

    // Of the intensity volume; without one 0, null or the identity, and -1 as the depth

    bool hasValidVolume() const;
    void getVolumeSize(int& x, int& y, int& z) const;
    int getVolumeSizeT() const { return getHandle().getVolumeSizeT(); }
    int getVolumeSizeU() const { return getHandle().getVolumeSizeU(); }
    int getVolumeMaxDepth() const { return getHandle().getMaxDepth(); }
    int getHistogramSize() const { return getHandle().getHistogramSize(); }
    const unsigned* getHistogram() const { return getHandle().getHistogram(); }
    void getImageMinMaxValue(int& minValue, int& maxValue) const { getHandle().getMinMaxValue(minValue, maxValue); }
    void getOriginalImageMinMaxValue(double& minValue, double& maxValue) const
    {
        getHandle().getOriginalMinMaxValue(minValue, maxValue);
    }
    void getWorldToVoxelMatrix(float matrix[16]) const;
    void getVoxelToWorldMatrix(float matrix[16]) const { getHandle().getVoxelToWorldMatrix(matrix); }
    /// Its table should have 2^bits entries.
    int getRequiredLutBits() const;

    // The frame

    /// Contexts that share their objects have one identifier, all others different ones.
    void unlockContext(unsigned contextID);
    void lockContext();
    /// The intensity volume's table is the one named "lutTexture"; without it nothing is drawn.
    void setColorTables(const std::vector<bxColorTableProviderPointer>& providers);
    void setTransformedVolumes(const std::vector<bxTransformedVolumePointer>& volumes);
    /// The renderer's own list, for the caller to fill.
    bxShaderInputList* getClearedShaderInputList();
    /// Does nothing without an intensity volume.
    void applyRenderSettings(const RenderSettings& settings);
    /// Asked now and then in frames that are not interactive; true ends the frame. Null for none.
    void setBreakCheckCB(bool (*callback)(void*), void* userData);
    /// Leaves OpenGL's state as it was. False without an intensity volume or a context, or for lack of memory.
    bool draw();
    bool wasAborted() const;
    const bxRenderQualityFeedback& currentFeedback() const;

    /// Walks along the ray with the settings and tables in force, and chooses the voxel that the picture shows: in MIP
    /// and MinIP the extreme one, in Blend the first that is more opaque than the threshold. False when there is none.
    bool pickVolume(
        float x, float y, float z, float directionX, float directionY, float directionZ, float alphaThreshold,
        bxPickVoxel& voxel, bxPickResult& result);

    // Texts for people. These replace the text:

    void getShaderDiagnosis(bxShaderDiagnosis& diagnosis) const;
    void getRenderModeInfo(std::string& text) const;
    void getRenderInfo(std::string& text) const;
    void getDataInfo(std::string& text) const;
    void getVolumePercentageInfo(std::string& text) const;

    // And these append to it:

    void getRenderStatisticsInfo(std::string& text) const;
    void getHardwareInfo(std::string& text) const;

private:
    bxVolumeDataInterface getHandle() const;
    void setVolume(VolumeType type, bxVolumeData* volume, int index);
    void updateLogFile(const RenderSettings& settings);
    void logFrame() const;

    std::unique_ptr<bxVastcubeRenderer> _renderer;
    /// In seconds.
    double _lastFrameTime = 0;
    /// Empty while there is none.
    std::string _logFile;
};
