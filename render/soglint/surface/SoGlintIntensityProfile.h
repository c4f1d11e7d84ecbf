#pragma once

#include "SoGlintCompound.h"
#include "SoGlintLongWork.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFUInt32.h>

class SoQuadMesh;
class SoSwitch;
class SoVertexProperty;

/// One slice of an image as a landscape over its voxel indices: `min` lies at height 0, `max` at `heightScale`.
class SOGLINT_EXPORT SoGlintIntensityProfile : public SoGlintCompound
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoGlintIntensityProfile);

public:
    enum ColorMode {
        OVERALL,   ///< the scene's material
        MIN_BLACK, ///< grey from `min` to `max`
        ORIGINAL   ///< grey over the image's range
    };

    static void initClass();
    SoGlintIntensityProfile();

    SoSFKXImage image;
    SoSFString info;
    SoSFBool sign;
    SoSFFloat min;
    SoSFFloat max;
    SoSFFloat minGrey;
    SoSFFloat maxGrey;
    SoSFFloat heightScale;
    SoSFUInt32 steps;
    SoSFUInt32 startZ;
    SoSFUInt32 startC;
    SoSFUInt32 startT;
    SoSFUInt32 startU;
    SoSFUInt32 extZ;
    SoSFUInt32 extC;
    SoSFUInt32 extT;
    SoSFUInt32 extU;
    SoSFEnum coloringMode;

protected:
    ~SoGlintIntensityProfile() override;

private:
    void _updateSurface();
    void _describeImage(const YTImageSize& size);
    void _buildMesh(const std::vector<float>& slice, size_t width, size_t height);

    SoVertexProperty* _vertices;
    SoQuadMesh* _mesh;
    SoSwitch* _meshSwitch; ///< the scene graph complains of a mesh without a quad
    SoGlintLongWork _work{this};
    SoGlintFieldWatcher _watcher;
};
