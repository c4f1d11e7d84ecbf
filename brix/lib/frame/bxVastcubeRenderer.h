#pragma once

#include "bxFrustumNodeCuller.h"
#include "bxPickResult.h"
#include "bxRenderState.h"
#include "bxRenderStatistics.h"
#include "bxRenderView.h"
#include "bxRenderVolumes.h"
#include "bxRGBAColorTableTextureProvider.h"
#include "bxShaderInputList.h"
#include "bxTransformedVolume.h"

#include <functional>

class bxQualifyRenderTraverser;
class bxRenderMode;

/// The renderer behind bxVolumeRenderer. It holds what a frame is made of, and runs the frame: cull the octree, choose
/// the levels, and let the traverser draw them through the render mode.
///
/// A volume's nodes hold the textures and marks of one renderer at a time, its owner. Renderers that share a volume
/// take it over from each other when they draw or pick.
class bxVastcubeRenderer
{
public:
    using Settings = bxVolumeRenderSettings;

    bxVastcubeRenderer();
    ~bxVastcubeRenderer();

    // What is drawn

    /// Null frees them.
    void setVolumeData(const bxVolumeDataPointer& volume);
    void setTagVolumeData(const bxVolumeDataPointer& volume);
    void setGradientVolumeData(const bxVolumeDataPointer& volume);
    void setSecondaryVolumeData(int index, const bxVolumeDataPointer& volume);
    bxWholeImageTexture& getMask() { return _volumes.mask; }
    const bxRenderVolumes& getVolumes() const { return _volumes; }
    bxVolumeData* getVolumeData() const { return _volumes.intensity.get(); }
    /// Of the current time point.
    bxRenderDataOctreeNode* getRootNode() const { return getVolumeData()->getCurrentOctree()->getRoot(); }

    void setTransformedVolumes(const std::vector<bxTransformedVolumePointer>& volumes);
    const std::vector<bxTransformedVolumePointer>& getTransformedVolumes() const { return _transformedVolumes; }
    void setColorTables(const std::vector<bxColorTableProviderPointer>& providers);
    const std::vector<bxColorTableProviderPointer>& getColorTables() const { return _colorTables; }
    /// Null unless there is one that has a table.
    bxRGBAColorTableTextureProvider* findColorTableProvider(const std::string& name = "lutTexture") const;
    bxShaderInputList& getShaderInputList() { return _shaderInputs; }

    // How it is drawn

    /// Needs an intensity volume.
    void setRenderSettings(const Settings& settings);
    /// As they are in force: what the card or the mode can't do is switched off.
    const Settings& getRenderSettings() const { return _settings; }
    const bxRenderView& getView() const { return _view; }
    bxRenderMode& getRenderMode() const { return *_renderMode; }
    bxRenderState& getRenderState() { return _renderState; }
    /// False while the illuminated mode stands in for the direct one.
    bool getIlluminationAllowed() const { return _isIlluminationAllowed; }
    /// Slices parallel to a slab, one for each voxel. Seen from the side, the slab is cut out of the volume instead.
    bool isSlabMode() const { return _settings.slabMode && _view.slabNormal != SMLVec3f::ZERO; }
    const SMLVec3f& getSliceNormal() const { return isSlabMode() ? _view.slabNormal : _view.viewDirection; }
    /// Whether each sample has the table's own opacity, however thick the slices are.
    bool showsWholeSteps() const { return isSlabMode() || !_view.drawPlanes.empty(); }
    /// Between the slices of a leaf, in voxels.
    float getSliceDistance() const { return getOpacityStep() / getAnisotropy(); }
    /// The same in the unit of length that the table's opacity belongs to: the shortest side of a voxel.
    float getOpacityStep() const;
    /// The clip planes behind which nothing is shown; the shader has its own use for the others.
    std::vector<SMLPlane> getCuttingPlanes() const;

    // The frame

    /// Brings the nodes in line with this renderer's volumes and settings. Needs an intensity volume.
    void takeVolume();
    /// Frees the textures of all nodes, if they are this renderer's.
    void freeNodeGeometry();
    /// The same, but only after a tag or secondary volume has gone or come.
    void flushTextures();
    /// Needs an intensity volume and a current context.
    void render();

    void setBreakCheck(std::function<bool()> check) { _breakCheck = std::move(check); }
    /// Asks the callback in frames that may be interrupted. Once true it stays so for the frame.
    bool checkForBreak();
    bool wasAborted() const { return _wasAborted; }
    const bxRenderQualityFeedback& getFeedback() const { return _feedback; }
    /// How the last frame's levels were chosen.
    const std::string& getLogText() const { return _logText; }
    bxRenderStatistics& getRenderStatistics() { return _statistics; }

    /// What debugPicking shows.
    bxPickResult& getLastPick() { return _lastPick; }

private:
    Settings restrictToHardware(const Settings& settings) const;
    void releaseVolume();
    /// Whether the nodes' gradients differ from those that any other user of the volume would compute.
    bool hasOwnGradients() const;
    void invalidateGradients();
    float getAnisotropy() const { return _settings.correctAnisotropy ? _view.anisotropy : 1; }
    bool canDrawVolume() const;
    void drawFrame();
    bool setupFrame(bool allowWholeVolume);
    float cullNodes();
    void qualifyAndRender(float visibleFraction);

    bxRenderVolumes _volumes;
    bool _haveVolumesChanged = true;
    std::vector<bxTransformedVolumePointer> _transformedVolumes;
    std::vector<bxColorTableProviderPointer> _colorTables;
    bxShaderInputList _shaderInputs;

    Settings _settings;
    bxRenderView _view;
    bool _isIlluminationAllowed = false;
    bxRenderState _renderState;
    bxRenderStatistics _statistics;
    bxFrustumNodeCuller _culler;
    std::unique_ptr<bxRenderMode> _renderMode;
    std::unique_ptr<bxQualifyRenderTraverser> _traverser;

    std::function<bool()> _breakCheck;
    bool _wasAborted = false;
    bxRenderQualityFeedback _feedback;
    std::string _logText;
    bxPickResult _lastPick;
};
