#pragma once

#include "bxEffectSettings.h"
#include "bxWholeImageTexture.h"

struct bxTransformedVolumeSettings : bxSecondaryVolumeSettings
{
    enum TransformMode { ScaleToImage, UseWorldCoordinates };

    /// Null unless it has a place of its own.
    const float* getOwnMatrix() const { return transformMode == UseWorldCoordinates ? worldToVoxelMatrix : nullptr; }

    /// Row by row.
    float worldToVoxelMatrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    TransformMode transformMode = ScaleToImage;
};

/// A secondary volume in one texture, which may lie anywhere in the intensity volume. Whoever draws makes it and hands
/// it to bxVolumeRenderer::setTransformedVolumes. It is drawn while it has an image and enableRendering is set.
///
/// In the shader its name is the sampler, and the stem of NAMEPosition and NAMETransform.
class BRIXLIB_EXPORT bxTransformedVolume : public bxReferenceCounted, public bxWholeImageTexture
{
public:
    static bxTransformedVolume* alloc() { return new bxTransformedVolume; }
    static int getNumInstances() { return _numInstances; }

    bxTransformedVolume() { ++_numInstances; }
    bxTransformedVolume(const bxTransformedVolume&) = delete;

    void loadVolume(bxImageLoader& loader)
    {
        load(loader, "bxTransformedVolume: could not create transformed volume image");
    }

    bxTransformedVolumeSettings& settings() { return _settings; }
    const bxTransformedVolumeSettings& settings() const { return _settings; }
    std::string volumeName() const { return _settings.volumeName; }

    /// The renderer's choice for the frame; -1 while it is not drawn.
    int textureUnit() const { return _textureUnit; }
    void setTextureUnit(int unit) { _textureUnit = unit; }
    void bindTexture() const { bind(_textureUnit, _settings.filterData, _settings.getOwnMatrix()); }

protected:
    ~bxTransformedVolume() override { --_numInstances; }

private:
    static inline std::atomic<int> _numInstances{0};

    bxTransformedVolumeSettings _settings;
    int _textureUnit = -1;
};

using bxTransformedVolumePointer = bxPointer<bxTransformedVolume>;
