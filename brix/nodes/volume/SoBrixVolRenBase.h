#pragma once

#include "brixColorTable.h"
#include "brixVolumeSlots.h"
#include "SoBrixIncrementalUpdaterSettings.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/fields/SoSFUInt32.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/sensors/SoNodeSensor.h>
#include <Inventor/sensors/SoOneShotSensor.h>
#include <set>

class SoBrixExtension;

namespace kx {
class CurveData;
}

/// Draws one large volume: a kernel volume, a cache file or an image, in this order of precedence.
///
/// Its children, which place, refine and draw it, are its own business: they are neither written nor copied. Extension
/// nodes before it add volumes and override settings. An image is read in the first frame that shows it.
class SoBrixVolRenBase : public SoSeparator
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoBrixVolRenBase);

public:
    static void initClass();
    SoBrixVolRenBase();

    SoSFKXImage image;
    SoSFKXBase inVolume;
    SoSFKXBase outHistogram;
    SoSFBool on;
    SoSFBool autoLoad;
    SoSFTrigger loadVolume;
    SoSFFloat interactiveQuality;
    SoSFFloat staticQuality;
    SoSFFloat interactiveSamplingRate;
    SoSFFloat staticSamplingRate;
    SoSFEnum blendMode;
    SoSFEnum octreeNodeSize;
    SoSFEnum octreeParentComputationMethod;
    SoSFInt32 octreeParentComputationRank;
    SoSFUInt32 currentTimePoint;
    SoSFUInt32 maxTimePoint;
    SoSFBool force8bit;
    SoSFEnum filterVolumeData;
    SoSFBool filterLut;
    SoSFBool samplingRateSupported;
    SoSFBool has3DTextureSupport;
    SoSFBool hasARBFragmentProgramSupport;
    SoSFTrigger resetSubVolume;
    SoSFInt32 subVolumeStartX;
    SoSFInt32 subVolumeStartY;
    SoSFInt32 subVolumeStartZ;
    SoSFInt32 subVolumeEndX;
    SoSFInt32 subVolumeEndY;
    SoSFInt32 subVolumeEndZ;
    SoSFBool zbuffer;
    SoSFBool permitClipping;
    SoSFBool drawOnPlanes;
    SoSFInt32 sizeOutputX;
    SoSFInt32 sizeOutputY;
    SoSFInt32 sizeOutputZ;
    SoSFBool incrementalUpdate;
    SoSFBool highQualityStaticUpdate;
    SoSFBool staticRenderingAfterInteractionOnly;
    SoSFBool adaptQualityToWindowSize;

    using RenderSettings = bxVolumeRenderer::RenderSettings;
    enum NodeSizeEnumType { NODE_SIZE_16, NODE_SIZE_32, NODE_SIZE_64 };
    enum ParentMethod { Average, Rank };

    bxVolumeRenderer& getRenderer() { return _renderer; }
    /// Of the frame that is being drawn.
    SoBrixIncrementalUpdaterSettings& getUpdater() { return *_updaterSettings; }
    SbMatrix getVoxelToWorldMatrix() const;
    /// All 0, and false, without a volume.
    bool getVolumeSize(int& x, int& y, int& z) const;
    virtual bool useWorldCoordinates() const { return true; }
    /// Takes up a changed source without causing a frame.
    void followSource();

    // For extension nodes

    /// Claims the loader's slot for this frame. False when there is none left.
    bool updateVolume(const brixImageLoaderWrapper& loader) { return _slots.claim(loader); }
    /// True when the renderer got other voxels.
    bool loadVolumeDataIntoBrix(brixImageLoaderWrapper& loader) { return load(loader, loader.getSource()); }
    /// -1 for a loader without a slot.
    int getSecondaryIndex(const brixImageLoaderWrapper& loader) const { return _slots.getSecondaryIndex(loader); }
    /// Sets the sampling rate for the kind of frame, and the two shares of the texture memory.
    void setQuality(
        bxRenderQuality& quality, float interactiveShare, float staticShare, float interactiveRate,
        float staticRate) const;

    void write(SoWriteAction* action) override;

protected:
    ~SoBrixVolRenBase() override;

    SbBool readInstance(SoInput* input, unsigned short flags) override;
    void copyContents(const SoFieldContainer* from, SbBool copyConnections) override;

    virtual bool rayPickingNeeded() const { return false; }
    /// The action is in voxel space.
    virtual void doRayPicking(SoRayPickAction*) {}
    virtual void setupRenderSettingsIlluminated(RenderSettings&) const {}
    virtual void updateLocalLUT(kx::LUTFRampPair&) const {}
    virtual void updateLocalLUTInfo(bool) {}
    /// Null while no cache file is to be used.
    virtual const char* getCacheFileUsage() const { return nullptr; }
    virtual bool needsVolumeUpdateBecauseOfField(const SoField*) const { return false; }

private:
    static void nodeChangedCB(void* self, SoSensor*);
    void nodeChanged(const SoField* field);
    /// False while there is no source, or one that has not been taken up.
    bool updateVolume(bool force);
    bool load(brixImageLoaderWrapper& loader, const brixSource& source);
    void loadOwnVolume();
    /// The image speaks for the volume that is yet to be built from it.
    bool isImageWaiting() const { return _source.kind == brixSource::Image && _source != _slots.getIntensitySource(); }
    void updateSizeFields();
    void resetSubVolumeFields();
    void updateHistogram();

    // In SoBrixVolRenTraversal.cpp

    static void actionCallback(void* self, SoAction* action);
    void callbackGLRender(SoGLRenderAction* action);
    void callbackRayPick(SoRayPickAction* action);
    void callbackGetBoundingBox(SoGetBoundingBoxAction* action);
    bool loadVolumes(SoState* state);
    void render(SoGLRenderAction* action);
    void draw(SoGLRenderAction* action);

    // In SoBrixVolRenSettings.cpp

    void setupRenderSettings(SoAction* action, RenderSettings& settings);
    void getSubVolume(SoState* state, int start[3], int end[3]);
    void updateLut(SoState* state);

    static inline unsigned _brixIdGlobal = 1;
    const unsigned _brixId = _brixIdGlobal++;
    bxVolumeRenderer _renderer;
    brixVolumeSlots _slots{_renderer};
    brixImageLoaderWrapper _mainLoader{&image, &inVolume, bxVolumeRenderer::Intensity};
    /// What has been taken up; the renderer may not have it yet.
    brixSource _source;
    /// The extent that the sub-volume is meant for.
    std::array<int, 3> _subVolumeExtent = {};
    kx::LUTFRampPair _localLut;
    brixColorTable _table;
    std::unique_ptr<kx::CurveData> _histogramCurve;
    SoBrixIncrementalUpdaterSettings _settingsOutsideFrames;
    SoBrixIncrementalUpdaterSettings* _updaterSettings = &_settingsOutsideFrames;
    uint32_t _lastRenderCount = 0;
    /// Reading voxels handles events, which may come back to this node.
    bool _isLoading = false;
    bool _hasSkippedFrame = false;
    /// What has been told already.
    std::string _lastFault;
    std::set<std::string> _complaints;
    std::string _causeOfComplaints;
    SoNodeSensor _fieldSensor;
    SoOneShotSensor _redrawSensor;
};
