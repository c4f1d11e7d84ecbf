#pragma once

#include "brixImageLoaderWrapper.h"

#include <array>

/// Knows which source each volume of one renderer has come from, and loads those that have changed.
///
/// In every frame the extension nodes claim their slots anew; of two that want the same, the later gets it. A load
/// that fails is told once, and not tried again until the source is another or has been forgotten.
class brixVolumeSlots
{
public:
    explicit brixVolumeSlots(bxVolumeRenderer& renderer) : _renderer(renderer) {}

    void beginClaims();
    /// False for a secondary volume when all four slots are taken.
    bool claim(const brixImageLoaderWrapper& loader);
    /// Frees what nobody has claimed.
    void endClaims();
    /// -1 for a loader without a slot.
    int getSecondaryIndex(const brixImageLoaderWrapper& loader) const;

    /// Does nothing, and gives false, for a loader without a slot or a source that is there already.
    bool load(
        brixImageLoaderWrapper& loader, const brixSource& source, const bxOctreeCreationSettings& settings,
        bool force8bit);
    /// Input has ended a load since beginClaims. The next frame begins it anew.
    bool wasInterrupted() const { return _wasInterrupted; }
    void freeIntensity() { free(_slots[0]); }
    /// What could not be loaded is tried again.
    void forgetFailures();
    const brixSource& getIntensitySource() const { return _slots[0].source; }
    /// Another number whenever the renderer has got new voxels.
    unsigned getGeneration() const { return _generation; }

private:
    struct Slot
    {
        bxVolumeRenderer::VolumeType type;
        int index = 0;
        unsigned claimant = 0;
        brixSource source = {};
        bool hasFailed = false;
    };

    void free(Slot& slot);
    std::string read(const Slot& slot, brixImageLoaderWrapper& loader, const bxOctreeCreationSettings& settings);

    bxVolumeRenderer& _renderer;
    bool _wasInterrupted = false;
    std::array<Slot, 8> _slots = {
        {{bxVolumeRenderer::Intensity},
         {bxVolumeRenderer::Tag},
         {bxVolumeRenderer::Gradient},
         {bxVolumeRenderer::Mask},
         {bxVolumeRenderer::Secondary, 0},
         {bxVolumeRenderer::Secondary, 1},
         {bxVolumeRenderer::Secondary, 2},
         {bxVolumeRenderer::Secondary, 3}}};
    unsigned _generation = 0;
    bool _hasTooMany = false;
    bool _hadTooMany = false;
};
