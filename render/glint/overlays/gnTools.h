#pragma once

#include "GlintExport.h"
#include "gnColor4f.h"
#include "gnVector.h"

/// OpenGL calls for the value types, statistics of a volume, and charts.
class GLINT_EXPORT gnTools
{
public:
    /// A plain sample is a y, and the samples are spread evenly over the range of x. A pair is a y followed by its x.
    enum DataTypes : int {
        INT8,
        INT8_PAIRS,
        INT16,
        INT16_PAIRS,
        INT32,
        INT32_PAIRS,
        FLOAT,
        FLOAT_PAIRS,
        DOUBLE,
        DOUBLE_PAIRS
    };
    /// A packed word, red lowest, or in both other types four floats.
    enum ColorDataTypes : int { PACKED_COLORS, FLOAT_COLORS, COLOR_OBJECTS };

    enum ChartFlags : unsigned {
        POINTS = 0x1,
        TRIANGLES = 0x2,
        FILLED_TRIANGLES = 0x4,
        SQUARES = 0x8,
        FILLED_SQUARES = 0x10,
        CIRCLES = 0x20,
        FILLED_CIRCLES = 0x40,
        PLUS_SIGNS = 0x80,
        CROSSES = 0x100,
        BARS = 0x200,
        STEMS = 0x400,
        POLYLINE = 0x800,
        AXES = 0x1000,
        SAMPLE_LABELS = 0x2000,
        MEAN_X = 0x4000,
        MEAN_Y = 0x8000,
        STATISTICS_LABELS = 0x10000,
        DEVIATION_X = 0x20000,
        DEVIATION_Y = 0x40000,
        /// The x that halves the sum of the y. Shown only together with a mean or a deviation.
        MEDIAN = 0x80000
    };

    static void glVertex2fv(const gnPoint2d& point);
    static void glVertex3fv(const gnPoint3d& point);
    static void glVertex4fv(const gnPoint4d& point);
    static void glColor4fv(const gnColor4f& color);

    /// Null outputs are skipped. Without voxels the minimum is 65535 and all else 0.
    static void
    getStat(const uint16_t* values, int nx, int ny, int nz, uint16_t* min, uint16_t* max, uint64_t* sum, float* mean);
    /// The decimals worth printing for values of this magnitude.
    static int getNumDigits(float value);

    /// Draws a chart into the area from pos to pos + size, which shows dataOrigin to dataOrigin + dataRange.
    ///
    /// Samples beyond colorCount keep the last colour. markerSize is a fraction of the size, but for circles it is
    /// their radii. numberScale multiplies the numbers at the axes. An unknown type aborts the process.
    static void draw(
        const gnVector2d& pos, const gnVector2d& size, const gnVector2d& dataOrigin, const gnVector2d& dataRange,
        const void* data, long count, DataTypes dataType, const void* colors, long colorCount, ColorDataTypes colorType,
        unsigned flags, gnVector2d markerSize, gnVector2d numberScale, const gnColor4f& sampleColor,
        const gnColor4f& axisColor, const gnColor4f& meanXColor, const gnColor4f& meanYColor,
        const gnColor4f& deviationXColor, const gnColor4f& deviationYColor, const gnColor4f& medianColor);

private:
    static void getSampleCoords(long index, double x0, double dx, const void* data, DataTypes type, gnVector2d& out);
};
