#pragma once

#include "GlintExport.h"
#include "gnOutputs.h"
#include "gnPoint.h"

#include <array>
#include <cstdint>

/// A cross of three axes with ticks, numbers, arrow heads and names, drawn in the current transformation.
///
/// Three values are those of the x, y and z axis. A setter that changes something marks the object dirty;
/// getters skip null pointers.
class GLINT_EXPORT gnAxis
{
public:
    virtual ~gnAxis() = default;

    void markDirty(short dirty) { _dirty = dirty; }
    short isDirty() const { return _dirty; }

    void setAxisVisibility(short x, short y, short z) { gnChange(_visibility, {x, y, z}, _dirty); }
    void getAxisVisibility(short* x, short* y, short* z) const { gnStoreEach({x, y, z}, _visibility); }

    /// Where the axes cross.
    void setAxisOrigin(float x, float y, float z) { gnChange(_origin, {x, y, z}, _dirty); }
    void getAxisOrigin(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _origin); }

    void setAxisShift(float x, float y, float z) { gnChange(_shift, {x, y, z}, _dirty); }
    void getAxisShift(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _shift); }

    /// Relative to the origin.
    void setAxisEnds(float x1, float x2, float y1, float y2, float z1, float z2)
    {
        gnChange(_ends, {x1, x2, y1, y2, z1, z2}, _dirty);
    }
    void getAxisEnds(float* x1, float* x2, float* y1, float* y2, float* z1, float* z2) const
    {
        gnStoreEach({x1, x2, y1, y2, z1, z2}, _ends);
    }

    /// The lines reach this many times as far as the ends.
    void setAxisOverScale(float x, float y, float z) { gnChange(_overScale, {x, y, z}, _dirty); }
    void getAxisOverScale(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _overScale); }

    void setAxisWingLength(float x, float y, float z) { gnChange(_wingLength, {x, y, z}, _dirty); }
    void getAxisWingLength(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _wingLength); }

    /// The texts are not copied and must outlive their use.
    void setAxisTexts(const char* x, const char* y, const char* z) { gnChange(_texts, {x, y, z}, _dirty); }
    void getAxisTexts(const char** x, const char** y, const char** z) const { gnStoreEach({x, y, z}, _texts); }

    /// Packed words, red lowest.
    void setAxisColors(const uint32_t words[3]) { gnChange(_colors, {words[0], words[1], words[2]}, _dirty); }
    void getAxisColors(uint32_t words[3]) const;

    /// The ranges that get ticks.
    void setAxisTicks(float x1, float x2, float y1, float y2, float z1, float z2)
    {
        gnChange(_tickRange, {x1, x2, y1, y2, z1, z2}, _dirty);
    }
    void getAxisTicks(float* x1, float* x2, float* y1, float* y2, float* z1, float* z2) const
    {
        gnStoreEach({x1, x2, y1, y2, z1, z2}, _tickRange);
    }

    /// An axis has no ticks if its step is 0, is not finite or gives more than 10,000.
    void setAxisStepSizes(float x, float y, float z) { gnChange(_steps, {x, y, z}, _dirty); }
    void getAxisStepSizes(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _steps); }

    /// The ticks of the x axis run along y, those of the others along x.
    void setAxisMarkerLength(float x, float y, float z) { gnChange(_markerLength, {x, y, z}, _dirty); }
    void getAxisMarkerLength(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _markerLength); }

    void subTickingOn(short x, short y, short z) { gnChange(_subTicking, {x, y, z}, _dirty); }
    void isSubTickingOn(short* x, short* y, short* z) const { gnStoreEach({x, y, z}, _subTicking); }

    /// Fractions of the step sizes.
    void setSubTickSteps(float x, float y, float z) { gnChange(_subTickSteps, {x, y, z}, _dirty); }
    void getSubTickSteps(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _subTickSteps); }

    /// Fractions of the marker lengths.
    void setSubTickScale(float x, float y, float z) { gnChange(_subTickScale, {x, y, z}, _dirty); }
    void getSubTickScale(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _subTickScale); }

    /// With xy the y axis is repeated at every tick of the x axis, and so on.
    void setMultiAxis(short xy, short xz, short yx, short yz, short zx, short zy)
    {
        gnChange(_multiAxis, {xy, xz, yx, yz, zx, zy}, _dirty);
    }
    void getMultiAxis(short* xy, short* xz, short* yx, short* yz, short* zx, short* zy) const
    {
        gnStoreEach({xy, xz, yx, yz, zx, zy}, _multiAxis);
    }

    void axisNumberingOn(short on) { gnChange(_numbering, on, _dirty); }
    short isAxisNumberingOn() const { return _numbering; }

    /// The tick at t is numbered t * scale + bias.
    void setAxisNumScale(float x, float y, float z) { gnChange(_numberScale, {x, y, z}, _dirty); }
    void getAxisNumScale(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _numberScale); }
    void setAxisNumBias(float x, float y, float z) { gnChange(_numberBias, {x, y, z}, _dirty); }
    void getAxisNumBias(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _numberBias); }

    /// From 0, the smallest, to 3.
    void setFontNum(int number);
    int getFontNum() const { return _fontNumber; }

    /// Prints at the raster position, spaced one pixel wider than gnFontRaster does.
    void printString(const char* text) const;
    /// Clears the dirty flag; always 0.
    short drawAxis();

protected:
    void drawLinearAxis() const;
    /// One axis with all that belongs to it.
    void drawSubLines(int axis) const;

private:
    struct Ticks;

    Ticks ticksOf(int axis, float step) const;
    gnPoint3d pointOn(int axis, const gnPoint3d& origin, double along, float across = 0) const;
    void drawTicks(int axis, const gnPoint3d& origin, const Ticks& ticks, float length) const;
    void drawNumbers(int axis, const Ticks& ticks) const;
    void drawLine(int axis, const gnPoint3d& origin, float overScale) const;
    void drawHead(int axis) const;
    void drawRepetitions(int axis, const Ticks& ticks, int repeatedAxis) const;

    short _dirty = 1;
    short _numbering = 0;
    int _fontNumber = 0;
    std::array<short, 3> _visibility{1, 1, 1};
    std::array<short, 3> _subTicking{};
    std::array<short, 6> _multiAxis{};
    std::array<const char*, 3> _texts{};
    std::array<uint32_t, 3> _colors{0xffffffff, 0xffffffff, 0xffffffff};
    std::array<float, 6> _ends{-1, 1, -1, 1, -1, 1};
    std::array<float, 6> _tickRange{0, 1, 0, 1, 0, 1};
    gnPoint3d _origin;
    gnPoint3d _shift;
    gnPoint3d _numberBias;
    gnPoint3d _numberScale{1, 1, 1};
    gnPoint3d _steps{1, 1, 1};
    gnPoint3d _markerLength;
    gnPoint3d _wingLength{0.5f, 0.5f, 0.5f};
    gnPoint3d _overScale{1.1f, 1.1f, 1.1f};
    gnPoint3d _subTickSteps{0.5f, 0.5f, 0.5f};
    gnPoint3d _subTickScale{0.25f, 0.25f, 0.25f};
};
