#pragma once

#include "gnAxis.h"
#include "gnBox.h"
#include "gnContour.h"
#include "gnMultiRen.h"
#include "gnText2d.h"
#include "gnTMesh.h"

#include <bitset>
#include <tuple>

/// One object of a gnMultiRen: the voxels of some labels within a box. It shows as points, contours, a surface and a
/// volume, with a frame, axes and an annotation. Each part is rebuilt only after a change that concerns it.
///
/// All colours are packed words with red lowest. Blending, depth test and the lights are the caller's.
class GLINT_EXPORT gnMulti
{
public:
    enum ContourStyles : unsigned { X_PLANES = 8, Y_PLANES = 16, Z_PLANES = 32 };

    /// Registers with the scene unless the id is -1. A null scene aborts the process.
    gnMulti(int id, gnMultiRen* scene);
    gnMulti(const gnMulti&) = delete;
    gnMulti& operator=(const gnMulti&) = delete;
    virtual ~gnMulti();

    virtual void setId(int value) { _id = value; }
    virtual int getId() const { return _id; }
    virtual void markDirty(short on) { _dirty = on; }
    virtual short isDirty() const { return _dirty; }
    virtual void active(short on) { _active = on; }
    virtual short active() const { return _active; }

    // Which voxels

    /// Takes over an array from new[]. A label outside 0 to 65535 becomes 1. Without labels all voxels belong to it.
    virtual void setSegmentIndices(int* labels, int count);
    virtual void getSegmentIndices(int** labels, int* count) const;
    /// Minima and maxima belong to it. Until they are set, and while they are empty, nothing is drawn.
    virtual void setExtends(int x1, int x2, int y1, int y2, int z1, int z2);
    virtual void getExtends(int* x1, int* x2, int* y1, int* y2, int* z1, int* z2) const;
    /// Draws the least corner of the extents at the origin.
    virtual void shiftToOrigin(short on) { _shiftToOrigin = on; }
    virtual short isShiftToOrigin() const { return _shiftToOrigin; }
    /// The bits of the scene's mask that hide it.
    virtual void setMaskMask(uint16_t bits) { _maskMask = bits; }
    virtual uint16_t getMaskMask() const { return _maskMask; }
    /// From 0, every 21st voxel, to 1, every voxel.
    virtual void setQuality(float value) { change(_quality, value, SURFACE | CONTOUR); }
    virtual float getQuality() const { return _quality; }

    // Points, contours and surface: what lies above a threshold, in the surface colour

    virtual void setSurfaceColor(uint32_t word) { change(_surfaceColor, word, SURFACE_COLORS | POINT_TABLE); }
    virtual uint32_t getSurfaceColor() const { return _surfaceColor; }
    virtual void enablePointSet(short on) { change(_pointSetOn, on, POINT_TABLE); }
    virtual short isPointSetOn() const { return _pointSetOn; }
    virtual void setIsoThresholdPoints(float value) { change(_isoThresholdPoints, value, POINT_TABLE); }
    virtual float getIsoThresholdPoints() const { return _isoThresholdPoints; }

    virtual void enableContour(short on) { change(_contourOn, on, CONTOUR); }
    virtual short isContourOn() const { return _contourOn; }
    virtual void setIsoThresholdContour(float value) { change(_isoThresholdContour, value, CONTOUR); }
    virtual float getIsoThresholdContour() const { return _isoThresholdContour; }
    /// A sum of ContourStyles; none at first.
    virtual void setContourStyle(unsigned value) { _contourStyle = value; }
    virtual unsigned getContourStyle() const { return _contourStyle; }
    /// As glLineStipple takes it.
    virtual void setLinePattern(uint16_t bits) { _linePattern = bits; }
    virtual uint16_t getLinePattern() const { return _linePattern; }
    virtual void setLineSmoothes(short count, float weight) { change(_lineSmoothing, {count, weight}, CONTOUR); }
    virtual void getLineSmoothes(short* count, float* weight) const { report(_lineSmoothing, count, weight); }

    virtual void enableSurface(short on) { change(_surfaceOn, on, SURFACE); }
    virtual short isSurfaceOn() const { return _surfaceOn; }
    virtual void setIsoThresholdSurface(float value) { change(_isoThresholdSurface, value, SURFACE); }
    virtual float getIsoThresholdSurface() const { return _isoThresholdSurface; }
    /// Lights the side of the higher values instead of the outside.
    virtual void enableInvertSurface(short on) { _invertSurfaceOn = on; }
    virtual short isInvertSurfaceOn() const { return _invertSurfaceOn; }
    virtual void setSurfSmoothes(short count, float weight) { change(_surfaceSmoothing, {count, weight}, SURFACE); }
    virtual void getSurfSmoothes(short* count, float* weight) const { report(_surfaceSmoothing, count, weight); }

    // The volume: ramps of brightness and of opacity over the values, tinted by the volume colour

    virtual void enableVolume(short on) { change(_volumeOn, on, VOLUME_TABLE); }
    virtual short isVolumeOn() const { return _volumeOn; }
    virtual void setVolumeColor(uint32_t word) { change(_volumeColor, word, VOLUME_TABLE); }
    virtual uint32_t getVolumeColor() const { return _volumeColor; }
    virtual void setIntensityWindow(float center, float width, bool invert)
    {
        change(_intensityWindow, {center, width, invert}, VOLUME_TABLE);
    }
    virtual void getIntensityWindow(float* center, float* width, bool* invert) const
    {
        report(_intensityWindow, center, width, invert);
    }
    virtual void setAlphaWindow(float center, float width, bool invert)
    {
        change(_alphaWindow, {center, width, invert}, VOLUME_TABLE);
    }
    virtual void getAlphaWindow(float* center, float* width, bool* invert) const
    {
        report(_alphaWindow, center, width, invert);
    }
    /// The volume's table, up to date. Null if there is none yet and none is to be created.
    virtual gnLookUpTable16* getLut(short create);

    // Frame, axes and annotation

    virtual void setTextColor(uint32_t word);
    virtual uint32_t getTextColor() const { return _textColor; }
    virtual void setLineColor(uint32_t word);
    virtual uint32_t getLineColor() const { return _lineColor; }
    virtual void setBoxColor(uint32_t word);
    virtual uint32_t getBoxColor() const { return _boxColor; }
    virtual void setBackgroundColor(uint32_t word);
    virtual uint32_t getBackgroundColor() const { return _backgroundColor; }

    // Kept for the caller; they don't change the picture

    virtual void setResolution(float value) { change(_resolution, value, SURFACE | CONTOUR); }
    virtual float getResolution() const { return _resolution; }
    virtual void setMinIntensity(float value) { _minIntensity = value; }
    virtual float getMinIntensity() const { return _minIntensity; }
    virtual void setMaxIntensity(float value) { _maxIntensity = value; }
    virtual float getMaxIntensity() const { return _maxIntensity; }

    virtual void draw(float);

    /// A gnCubeCallback for an object: voxels of other labels count as 0.
    static void getVolumePixelCB(
        void* object, int position[3], int steps[3], int strides[3], int offsets[8], float values[8],
        unsigned short& skip);
    /// An object's surface colour, in the mesh's order.
    static uint32_t getVoxelFunctionCB(gnTMesh* mesh, void* object, float position[3], int steps[3]);
    /// The break checks of meshes and contours, and of gnGradRen.
    static short _breakCheckerCB(void* scene);
    static void _breakCheckerCB2(void* renderer, void* scene, void* result);

private:
    enum Parts : unsigned {
        POINT_TABLE = 1,
        VOLUME_TABLE = 2,
        CONTOUR = 4,
        SURFACE = 8,
        SURFACE_COLORS = 16,
        ALL_PARTS = 31
    };

    /// A table, and an array in which the object's labels have it and all others are transparent.
    struct Coloring
    {
        gnLookUpTable16 table;
        gnLookUpArray16 rows;
    };
    using Window = std::tuple<float, float, bool>;
    using Smoothing = std::tuple<short, float>;

    template <typename Value> void change(Value& stored, const Value& value, unsigned parts)
    {
        _stale |= stored != value ? parts : 0;
        stored = value;
    }

    template <typename... Values> static void report(const std::tuple<Values...>& values, Values*... outputs)
    {
        std::apply([&](Values... each) { (gnStore(outputs, each), ...); }, values);
    }

    /// True once after each change.
    bool takeStale(Parts part);
    int step() const;
    std::array<int, 3> strides() const;
    void updateIdxFlagTable();
    void bindRows(Coloring& coloring) const;
    void updateLut(short create);
    void drawVoxels(Coloring& coloring, GN_GRAD_REN_RENDER_MODES mode);
    void restrict(gnRestrictedDrawing& drawing) const;
    void checkAndDrawPointSet();
    void checkAndDrawVolume();
    void checkAndDrawContour();
    void checkAndDrawSurface();
    void buildSurface();

    int _id;
    gnMultiRen* _scene;
    short _dirty = 1;
    short _active = 1;

    std::unique_ptr<int[]> _labels;
    int _labelCount = 0;
    std::bitset<65536> _hasLabel;
    gnBBox _extents;
    short _shiftToOrigin = 0;
    uint16_t _maskMask = 0;
    float _quality = 0.5f;

    uint32_t _surfaceColor = 0xffffffff;
    short _pointSetOn = 0;
    float _isoThresholdPoints = 1;
    short _contourOn = 0;
    float _isoThresholdContour = 1;
    unsigned _contourStyle = 0;
    uint16_t _linePattern = 0xffff;
    Smoothing _lineSmoothing{0, 0.5f};
    short _surfaceOn = 0;
    float _isoThresholdSurface = 1;
    short _invertSurfaceOn = 0;
    Smoothing _surfaceSmoothing{0, 0.5f};

    short _volumeOn = 0;
    uint32_t _volumeColor = 0xffffffff;
    Window _intensityWindow{32768, 32768, false};
    Window _alphaWindow{32768, 32768, false};

    uint32_t _textColor = 0x80808080;
    uint32_t _lineColor = 0x80808080;
    uint32_t _boxColor = 0x80808080;
    uint32_t _backgroundColor = 0x44444444;
    gnAxis _axes;
    gnBox _frame;
    gnText2d _annotation;

    float _resolution = 0.5f;
    float _minIntensity = 0;
    float _maxIntensity = 1;

    unsigned _stale = ALL_PARTS;
    /// Of the scene's data that surface and contour were found in.
    unsigned _dataStamp = 0;
    std::unique_ptr<Coloring> _pointColoring;
    std::unique_ptr<Coloring> _volumeColoring;
    std::unique_ptr<gnContour> _contour;
    std::unique_ptr<gnTMesh> _mesh;
};
