#pragma once

#include "gnLookUpTable.h"
#include "gnVolRen.h"
#include "SoGlintLongWork.h"
#include "SoGlintSubVolume.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/fields/SoSFUInt32.h>
#include <Inventor/fields/SoSFVec3f.h>
#include <Inventor/nodes/SoShape.h>

/// Draws one channel of an image as a translucent volume, one unit a voxel, and picks voxels in it.
///
/// The image's range is scaled to 0 to 255, coloured by the scene's table or else by the node's own two ramps.
/// modules/std/render/glint.def describes the fields.
class SOGLINT_EXPORT SoGlintVolRen : public SoShape, public SoGlintSubVolume
{
    using inherited = SoShape;
    SO_NODE_HEADER(SoGlintVolRen);

public:
    enum blendModeType { BLEND_MAXIMUM, BLEND_ADD, BLEND_MINIMUM };
    using selectModeType = SoGlintVolumeWrapper::SelectionModes;

    static void initClass();
    SoGlintVolRen();

    SoSFBool onOff;
    SoSFEnum blendMode;
    SoSFEnum renderMode;
    SoSFKXImage image;
    SoSFInt32 lowRes;
    SoSFInt32 highRes;
    SoSFBool autoLoad;
    SoSFTrigger loadVolume;
    SoSFUInt32 inputChannel;
    SoSFBool pointSizeAdjust;
    SoSFFloat pointSize;
    SoSFBool alphaAdjust;
    SoSFEnum selectMode;
    SoSFFloat selectionOpacity;
    SoSFVec3f selectedPoint1;
    SoSFVec3f selectedPoint2;
    SoSFVec3f selectedPoint12;
    SoSFVec3f selectedWPoint1;
    SoSFVec3f selectedWPoint2;
    SoSFVec3f selectedWPoint12;
    SoSFBool lowResolutionOn;
    SoSFBool drawingInterrupts;
    SoSFBool zbuffer;
    SoSFString lutInfo;
    SoSFFloat greyCenter;
    SoSFFloat greyWidth;
    SoSFBool greyInvert;
    SoSFFloat alphaCenter;
    SoSFFloat alphaWidth;
    SoSFBool alphaInvert;
    SoSFBool localLutOn;
    SoSFColor colorFactor;
    SoSFFloat alphaFactor;
    SoSFBool shading;
    SoSFBool shadingAmbient;
    SoSFFloat longitude;
    SoSFFloat latitude;
    SoSFInt32 numSuperSamplesX;
    SoSFInt32 numSuperSamplesY;
    SoSFInt32 numSuperSamplesZ;
    SoSFBool drawCentered;
    SoSFBool permitClipping;
    SoSFBool useMask;
    SoSFUInt32 maskMask;

    void GLRender(SoGLRenderAction* action) override;
    void rayPick(SoRayPickAction* action) override;

protected:
    ~SoGlintVolRen() override;

    void computeBBox(SoAction* action, SbBox3f& box, SbVec3f& center) override;
    void generatePrimitives(SoAction* action) override;

    /// True when the volume is ready.
    bool _updateVolume(bool force);
    void _updateLut(SoState* state);
    void _windowChanged();
    bool _needsReload(SoGLRenderAction* action);

private:
    void _reload();
    std::shared_ptr<gnMask> _updateMask(SoGLRenderAction* action);
    void _setRenderParams();
    void _setGLState() const;
    void _draw(float complexity);
    static void _checkForBreaks(void* renderer, void* drawing, void* result);
    static void _updateProgress(void* renderer, void* drawing, void* result);

    SoGlintVolumeWrapper _volume{this, &image};
    gnVolRen _renderer;
    gnLookUpTable _renderLut;
    gnLookUpTable _localLut;
    unsigned _maskSerial = 0; ///< of the renderer's mask; 0 for none
    uint32_t _cacheContext = 0;
    bool _isReloadWanted = false;
    SoGlintLongWork _work{this};
    SoGlintFieldWatcher _watcher;
};
