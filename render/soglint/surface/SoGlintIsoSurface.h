#pragma once

#include "gnPolygonizer.h"
#include "InvMeshHandler.h"
#include "SoGlintCompound.h"
#include "SoGlintLongWork.h"
#include "SoGlintSubVolume.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/fields/SoSFUInt32.h>
#include <Inventor/fields/SoSFVec3f.h>

/// The surface at which an image crosses a threshold, as a fine and a coarse mesh. Voxel i lies at the point i.
///
/// It draws a mesh itself, or with `useInvTree` has both drawn, picked and measured as ordinary shapes.
/// modules/std/render/glint.def describes the fields.
class SOGLINT_EXPORT SoGlintIsoSurface : public SoGlintCompound, public SoGlintSubVolume
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoGlintIsoSurface);

public:
    enum GN_POLYGONIZER_SMOOTH_MODES {
        GN_POLYGONIZER_SMOOTH_UNCORRECTED_NEIGHS = gnTMesh::GN_SMOOTH_UNCORRECTED_NEIGHS,
        GN_POLYGONIZER_SMOOTH_CORRECTED = gnTMesh::GN_SMOOTH_CORRECTED,
        GN_POLYGONIZER_SMOOTH_SHARPEN = gnTMesh::GN_SMOOTH_SHARPEN
    };
    enum GN_POLYGONIZER_COLOR_CODE {
        GN_POLYGONIZER_COLOR_EMISSION = 1,
        GN_POLYGONIZER_COLOR_AMBIENT,
        GN_POLYGONIZER_COLOR_DIFFUSE,
        GN_POLYGONIZER_COLOR_SPECULAR,
        GN_POLYGONIZER_COLOR_AMB_DIFF
    };

    static void initClass();
    SoGlintIsoSurface();

    SoSFKXImage image;
    SoSFString info;
    SoSFBool autoLoad;
    SoSFTrigger createSurface;
    SoSFUInt32 inputChannel;
    SoSFBool lowResolutionOn;
    SoSFBool invert;
    SoSFBool drawCentered;
    SoSFBool useSubVol;
    SoSFBool useMask;
    SoSFBool useInvTree;
    SoSFBool depthSort;
    SoSFUInt32 maskMask;
    SoSFBool useZBuffer;
    SoSFBool checkForBreaks;
    SoSFFloat threshold;
    SoSFBool drawNormals;
    SoSFFloat vecLen;
    SoSFFloat snap;
    SoSFUInt32 numSmoothes;
    SoSFFloat smoothFactor;
    SoSFVec3f selectionPoint;
    SoSFVec3f selectionWPoint;
    SoSFTrigger cleanUpAll;
    SoSFEnum smoothMode;
    SoSFEnum surfTraceCode;
    SoSFEnum surfNeighCode;
    SoSFEnum surfColorCode;
    SoSFUInt32 staticSteps;
    SoSFUInt32 interactiveSteps;

protected:
    ~SoGlintIsoSurface() override;

    virtual int _shouldRayPick(SoRayPickAction* action);
    virtual void _rayPick(SoRayPickAction* action);
    virtual void _render(SoGLRenderAction* action);
    virtual void _computeBB(SoGetBoundingBoxAction* action);

private:
    struct Surface
    {
        gnPolygonizer polygonizer;
        std::unique_ptr<gnTMesh> mesh;
        int steps[3] = {1, 1, 1};
        bool isOutdated = false; ///< it goes as soon as nothing uses it
    };
    /// Alpha, blue, green and red of each.
    using TraceColors = std::array<std::array<float, 4>, 16>;

    static void _myNodeCB(void* node, SoAction* action);
    void _traverse(SoAction* action);
    void _removeSurfaces(bool low, bool high);
    void _dropOutdated();
    /// Builds the meshes that are missing.
    void _updateSurface(bool force);
    void _build(Surface& surface, unsigned steps, const char* name);
    void _setVolumeInfo(const SbString& text) { info = text; }
    static TraceColors _traceColorsOf(const class SoGlintLookUpTable* table);
    void _updateTraceColors(SoState* state);
    void _recolor(Surface& surface);
    void _updateInvMeshes();
    /// True when the vertices' colours count.
    bool _setMaterial(const SbColor& diffuse, float opacity) const;
    void _restrict(gnTMesh& mesh, gnMask* mask) const;
    static short _breakChecker(void* drawing);

    SoGlintVolumeWrapper _volume{this, &image};
    Surface _low;
    Surface _high;
    TraceColors _traceColors = _traceColorsOf(nullptr);
    InvMeshHandler _meshHandler;
    bool _areInvMeshesOutdated = true;
    bool _isBuildWanted = false;
    bool _isCleanUpWanted = false;
    bool _hasBuildFailed = false; ///< traversals don't try again
    SoGlintLongWork _work{this};
    SoGlintFieldWatcher _watcher;
};
