/*
 * Draws a chart of samples in the plane, with axes, markers, bars, labels and statistics chosen by
 * flag bits, and offers small helpers for vertices, colours and statistics of 16-bit values. The
 * drawing reads the samples one by one, maps each from data to the chart's area and draws it at
 * once in the current colour. It also keeps the samples, from which mean, deviation and median are
 * computed after the loop. Depth testing is off and blending is on, so the order of the steps
 * decides what lies on top.
 */
#include "gnTools.h"

#include "gnAxis.h"
#include "gnClassicNumbers.h"
#include "gnFailure.h"
#include "gnFontRaster.h"
#include "gnGLState.h"
#include "gnOutputs.h"

#include <vector>

namespace {

/// The area of a chart and the range of data that it shows. Axis 0 is x, axis 1 is y.
class Chart
{
public:
    Chart(
        const gnVector2d& position, const gnVector2d& size, const gnVector2d& origin, const gnVector2d& range,
        unsigned flags)
        : _position(position), _size(size), _origin(origin), _range(range), _flags(flags)
    {
        // Sizes and ranges below 0.001, zero and negative ones included, become 1, so that the
        // mapping does not divide by zero or mirror the chart.
        for (int axis = 0; axis < 2; ++axis) {
            _size[axis] = _size[axis] < 0.001f ? 1 : _size[axis];
            _range[axis] = _range[axis] < 0.001f ? 1 : _range[axis];
        }
    }

    // True if at least one of the given bits is set, not only if all are.
    bool shows(unsigned flags) const { return _flags & flags; }
    // The first and the last sample lie on the ends of the range: 5 samples over a range of 10 are
    // 2.5 apart. A single sample has no distance.
    double step(long count) const { return count > 1 ? _range.x() / double(count - 1) : 0; }
    gnPoint2d place(const gnVector2d& sample) const { return {place(0, sample.x()), place(1, sample.y())}; }

    void drawAxes(const gnVector2d& numberScale, const gnColor4f& color) const;
    /// In the current colour.
    void drawMarkers(const gnPoint2d& point, const gnVector2d& markerSize) const;
    void drawBarAndStem(const gnPoint2d& point, long count, const gnColor4f& color) const;
    void drawSampleLabel(const gnVector2d& sample) const;
    /// A line across the chart where the axis has this value.
    void drawLevel(int axis, double value, const char* name, gnColor4f color) const;
    void drawBand(int axis, double mean, double deviation, gnColor4f color) const;

private:
    float place(int axis, double value) const
    {
        // With position 1, size 2, origin 10 and range 20 the value 15 lands at 1 + 5 / 20 * 2 =
        // 1.5. Values outside the range land outside the area; nothing clips them.
        return float(_position[axis] + (value - _origin[axis]) / _range[axis] * _size[axis]);
    }
    float end(int axis) const { return _position[axis] + _size[axis]; }
    // A size of 1 gives 3 - 1 = 2 decimals, a size of 100 gives none.
    int decimals(int axis) const { return std::max(gnTools::getNumDigits(_size[axis]) - 1, 0); }
    // Lets levels and bands serve both axes with one piece of code: along runs on the given axis,
    // across on the other.
    static gnPoint2d point(int axis, float along, float across)
    {
        return axis == 0 ? gnPoint2d(along, across) : gnPoint2d(across, along);
    }
    void drawLabel(const gnPoint2d& at, int axis, const char* name, double value) const;

    // Position and size are in units of the drawing plane, origin and range in units of the data.
    gnVector2d _position;
    gnVector2d _size;
    gnVector2d _origin;
    gnVector2d _range;
    unsigned _flags;
};

void Chart::drawAxes(const gnVector2d& numberScale, const gnColor4f& color) const
{
    const float width = _range.x();
    const float height = _range.y();
    const uint32_t colors[] = {color.getPacked(), color.getPacked(), color.getPacked()};
    gnAxis axes;
    axes.setAxisVisibility(1, 1, 0);
    // The axes run from 0 to the range; the data's origin enters only through the bias of the
    // numbers below, already multiplied by the number scale.
    axes.setAxisEnds(0, width, 0, height, 0, 1);
    axes.setAxisTicks(0, width, 0, height, -1, 1);
    axes.setAxisStepSizes(width / 5, height / 5, 1);
    axes.setAxisMarkerLength(height / 20, width / 20, 1);
    axes.subTickingOn(1, 1, 0);
    axes.setSubTickSteps(0.2f, 0.2f, 0.1f);
    axes.setSubTickScale(0.2f, 0.2f, 1);
    axes.axisNumberingOn(1);
    axes.setAxisNumBias(_origin.x() * numberScale.x(), _origin.y() * numberScale.y(), 0);
    axes.setAxisNumScale(numberScale.x(), numberScale.y(), 0);
    axes.setAxisWingLength(0, 0, 0);
    axes.setAxisOverScale(1.02f, 1.02f, 1.02f);
    axes.setAxisTexts("X", "Y", "Z");
    axes.setFontNum(1);
    axes.setAxisColors(colors);

    // The axes are built in data units, and this transformation fits them to the chart's area: a
    // range of 20 on a size of 2 is scaled by 0.1. The guard keeps it from the samples, which
    // place has mapped already.
    const gnMatrixGuard modelView;
    glTranslatef(_position.x(), _position.y(), 0);
    glScalef(_size.x() / width, _size.y() / height, 1);
    axes.drawAxis();
}

void Chart::drawMarkers(const gnPoint2d& point, const gnVector2d& markerSize) const
{
    const float x = point.x();
    const float y = point.y();
    const gnVector2d half = _size.mult(markerSize);
    const float left = x - half.x(), right = x + half.x(), bottom = y - half.y(), top = y + half.y();
    // The flags are independent, so one sample may carry several markers at once.
    const auto drawIf = [this](unsigned flag, GLenum primitive, std::initializer_list<gnPoint2d> points) {
        if (shows(flag)) {
            gnDrawFlat(primitive, points);
        }
    };
    const auto drawCircleIf = [&](unsigned flag, GLenum primitive) {
        if (!shows(flag)) {
            return;
        }
        glBegin(primitive);
        // Ten steps of 0.62831855 make a full turn. Both primitives close themselves, so the first
        // point is not repeated.
        for (int k = 0; k < 10; ++k) {
            glVertex2f(x + markerSize.x() * std::sin(k * 0.62831855f), y + markerSize.y() * std::cos(k * 0.62831855f));
        }
        glEnd();
    };
    // The list's array lives as long as this variable, so both calls below may use it.
    const auto triangle = {gnPoint2d(left, bottom), gnPoint2d(right, bottom), gnPoint2d(x, top)};
    const auto square = {
        gnPoint2d(left, bottom), gnPoint2d(right, bottom), gnPoint2d(right, top), gnPoint2d(left, top)};
    drawIf(gnTools::POINTS, GL_POINTS, {point});
    drawIf(gnTools::TRIANGLES, GL_LINE_LOOP, triangle);
    drawIf(gnTools::FILLED_TRIANGLES, GL_POLYGON, triangle);
    drawIf(gnTools::SQUARES, GL_LINE_LOOP, square);
    drawIf(gnTools::FILLED_SQUARES, GL_POLYGON, square);
    drawCircleIf(gnTools::CIRCLES, GL_LINE_LOOP);
    drawCircleIf(gnTools::FILLED_CIRCLES, GL_POLYGON);
    drawIf(gnTools::PLUS_SIGNS, GL_LINES, {{left, y}, {right, y}, {x, bottom}, {x, top}});
    drawIf(gnTools::CROSSES, GL_LINES, {{left, bottom}, {right, top}, {left, top}, {right, bottom}});
}

void Chart::drawBarAndStem(const gnPoint2d& point, long count, const gnColor4f& color) const
{
    if (shows(gnTools::BARS)) {
        // Half a step in plane units, so that bars of evenly spaced samples touch: 5 samples on a
        // size of 2 give 0.25. A single sample has step 0 and a bar without width.
        const float half = float(step(count) / _range.x() * _size.x() / 2);
        gnDrawRectangle(GL_QUADS, point.x() - half, _position.y(), point.x() + half, point.y());
        // The outline has half the brightness of the filling, so that touching bars stay distinct.
        glColor4f(color.r() / 2, color.g() / 2, color.b() / 2, color.a());
        gnDrawRectangle(GL_LINE_LOOP, point.x() - half, _position.y(), point.x() + half, point.y());
        // The stem and the sample's label use the current colour, so the outline's must not
        // remain.
        gnTools::glColor4fv(color);
    }
    if (shows(gnTools::STEMS)) {
        gnDrawFlat(GL_LINES, {{point.x(), _position.y()}, point});
    }
}

void Chart::drawSampleLabel(const gnVector2d& sample) const
{
    char label[128];
    // Shows the data's own values, not the mapped ones. A label too long for the buffer is cut.
    std::snprintf(label, sizeof label, "(%1.*f,%1.*f)", decimals(0), sample.x(), decimals(1), sample.y());
    gnFontRaster::printLabel(place(sample).x(), place(sample).y(), label);
}

void Chart::drawLabel(const gnPoint2d& at, int axis, const char* name, double value) const
{
    char label[128];
    std::snprintf(label, sizeof label, "%s=%1.*f", name, decimals(axis), value);
    gnFontRaster::printLabel(at.x(), at.y(), label);
}

void Chart::drawLevel(int axis, double value, const char* name, gnColor4f color) const
{
    // Axis 0 gives an upright line, axis 1 a level one. The factors here and below apply to
    // coordinates, not to the size: for a chart from 0 to 1 the line runs from 0 to 1.05. The
    // label stands at the tip.
    const gnPoint2d tip = point(axis, place(axis, value), 1.05f * end(1 - axis));
    gnTools::glColor4fv(color);
    gnDrawFlat(GL_LINES, {point(axis, place(axis, value), 0.95f * _position[1 - axis]), tip});
    if (shows(gnTools::STATISTICS_LABELS)) {
        drawLabel(tip, axis, name, value);
    }
}

void Chart::drawBand(int axis, double mean, double deviation, gnColor4f color) const
{
    // The band reaches one deviation to each side of the mean and across the whole chart.
    const float low = place(axis, mean - deviation);
    const float high = place(axis, mean + deviation);
    const float start = _position[1 - axis];
    const float stop = end(1 - axis);
    gnTools::glColor4fv(color);
    gnDrawFlat(
        GL_QUADS, {point(axis, low, start), point(axis, high, start), point(axis, high, stop), point(axis, low, stop)});
    if (!shows(gnTools::STATISTICS_LABELS)) {
        return;
    }
    // The band is faint; its label must not be. It stands at an end of the bracket, as the mean's is in the middle.
    glColor3fv(color.data());
    const float bracket = 1.05f * stop;
    gnDrawFlat(
        GL_LINE_STRIP,
        {point(axis, low, stop), point(axis, low, bracket), point(axis, high, bracket), point(axis, high, stop)});
    // The number is the deviation itself, not the value at the place where the label stands.
    drawLabel(point(axis, high, bracket), axis, axis == 0 ? "StdDevX" : "StdDevY", deviation);
}

struct SampleMoments
{
    double mean = 0;
    double deviation = 0;
};

// Needs at least one sample, since the mean divides by their number; draw returns before this when
// there are none. The second pass needs the finished mean.
SampleMoments momentsOf(const std::vector<gnVector2d>& samples, int axis)
{
    SampleMoments moments;
    for (const gnVector2d& sample : samples) {
        moments.mean += sample[axis];
    }
    moments.mean /= samples.size();
    double squares = 0;
    for (const gnVector2d& sample : samples) {
        squares += (sample[axis] - moments.mean) * (sample[axis] - moments.mean);
    }
    // Divides by one less than the count: 2, 4 and 6 have the mean 4 and squares of 8 in sum, so
    // the deviation is the root of 8 / 2, which is 2. A single sample gives 0 instead of 0 / 0.
    moments.deviation = samples.size() > 1 ? std::sqrt(squares / (samples.size() - 1)) : 0;
    return moments;
}

/// The first sample's x when the sum never gets there.
double medianOf(const std::vector<gnVector2d>& samples, double step)
{
    // Takes y as the weight of x and looks for the place where the running sum reaches half of the
    // total of absolute weights. Each weight counts as spread evenly from its x over one step. For
    // x = 0, 1, 2 with y = 1, 2, 1 and step 1, half is 2; the first sample leaves 1 missing, and
    // the second gives 1 + 1 / 2 = 1.5.
    double missing = 0;
    for (const gnVector2d& sample : samples) {
        missing += std::abs(sample.y()) / 2.0;
    }
    for (const gnVector2d& sample : samples) {
        // The test for y > 0 prevents a division by zero when nothing is missing, as with weights
        // that are all 0.
        if (sample.y() > 0 && sample.y() >= missing) {
            return sample.x() + missing / sample.y() * step;
        }
        missing -= sample.y();
    }
    return samples.front().x();
}

gnColor4f colorOfSample(const void* colors, long index, gnTools::ColorDataTypes type)
{
    // Both kinds are read as four consecutive floats a sample, so the colour of sample 2 starts at
    // float 8.
    if (type == gnTools::FLOAT_COLORS || type == gnTools::COLOR_OBJECTS) {
        return gnColor4f(static_cast<const float*>(colors) + 4 * index);
    }
    if (type != gnTools::PACKED_COLORS) {
        gnAbort("Error in gnTools::draw: No such color data type %d\n", int(type));
    }
    gnColor4f color;
    color.setPacked(static_cast<const uint32_t*>(colors)[index]);
    return color;
}

template <typename Number> float numberAt(const void* data, long index)
{
    // Goes through float for each type, so large integers and doubles lose digits: 16777217
    // becomes 16777216.
    return float(static_cast<const Number*>(data)[index]);
}

gnColor4f withoutTransparency(gnColor4f color)
{
    color.a(1);
    return color;
}

} // namespace

// In this and the next three functions the leading :: reaches OpenGL's function; the bare name
// would find the member itself.
void gnTools::glVertex2fv(const gnPoint2d& point)
{
    ::glVertex2fv(point.data());
}

void gnTools::glVertex3fv(const gnPoint3d& point)
{
    ::glVertex3fv(point.data());
}

void gnTools::glVertex4fv(const gnPoint4d& point)
{
    ::glVertex4fv(point.data());
}

void gnTools::glColor4fv(const gnColor4f& color)
{
    ::glColor4fv(color.data());
}

void gnTools::getStat(
    const uint16_t* values, int nx, int ny, int nz, uint16_t* min, uint16_t* max, uint64_t* sum, float* mean)
{
    // A dimension of 0 or less means no values. The conversion comes first so that the product is
    // not computed in int, which large volumes would overflow.
    const size_t count = std::min({nx, ny, nz}) > 0 ? size_t(nx) * ny * nz : 0;
    // The limits start reversed, so that the first value replaces both. Without values they stay
    // at 65535 and 0, while sum and mean are 0.
    uint16_t least = 65535;
    uint16_t most = 0;
    uint64_t total = 0;
    for (size_t i = 0; i < count; ++i) {
        least = std::min(least, values[i]);
        most = std::max(most, values[i]);
        total += values[i];
    }
    gnStore(min, least);
    gnStore(max, most);
    gnStore(sum, total);
    gnStore(mean, count ? float(double(total) / count) : 0.0f);
}

int gnTools::getNumDigits(float value)
{
    // Counts the limits above the magnitude: 1000 gives 0, 20 gives 2, 1 gives 3, and 0 gives the
    // greatest result, 6.
    constexpr float limits[] = {500, 50, 5, 0.5f, 0.05f, 0.005f};
    return int(
        std::count_if(std::begin(limits), std::end(limits), [&](float limit) { return std::abs(value) < limit; }));
}

void gnTools::getSampleCoords(long index, double x0, double dx, const void* data, DataTypes type, gnVector2d& out)
{
    using Reader = float (*)(const void*, long);
    static const Reader readers[] = {
        numberAt<int8_t>, numberAt<int16_t>, numberAt<int32_t>, numberAt<float>, numberAt<double>};
    if (type < INT8 || type > DOUBLE_PAIRS) {
        gnAbort("Error in gnTools::getSampleCoords: No such data type %d\n", int(type));
    }
    // Half the type's number selects the reader and an odd number means pairs. The enumerators
    // thus have to alternate between single values and pairs, in the order of the readers.
    const Reader read = readers[type / 2];
    // Pairs are stored with y first: sample 3 has y in element 6 and x in element 7, and x0 and dx
    // play no part. Single values are y, and their x is counted from x0 in steps of dx.
    out = type % 2 ? gnVector2d(read(data, 2 * index + 1), read(data, 2 * index))
                   : gnVector2d(float(x0 + index * dx), read(data, index));
}

void gnTools::draw(
    const gnVector2d& pos, const gnVector2d& size, const gnVector2d& dataOrigin, const gnVector2d& dataRange,
    const void* data, long count, DataTypes dataType, const void* colors, long colorCount, ColorDataTypes colorType,
    unsigned flags, gnVector2d markerSize, gnVector2d numberScale, const gnColor4f& sampleColor,
    const gnColor4f& axisColor, const gnColor4f& meanXColor, const gnColor4f& meanYColor,
    const gnColor4f& deviationXColor, const gnColor4f& deviationYColor, const gnColor4f& medianColor)
{
    // The statistics below divide by the number of samples and fall back on the first one, so
    // there must be one.
    if (count < 1) {
        return;
    }
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    glEnable(GL_LINE_SMOOTH);
    glHint(GL_LINE_SMOOTH_HINT, GL_NICEST);
    glDisable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);

    const gnClassicNumbers classic;
    const Chart chart(pos, size, dataOrigin, dataRange, flags);
    if (chart.shows(AXES)) {
        chart.drawAxes(numberScale, axisColor);
    }

    std::vector<gnVector2d> samples(count);
    gnColor4f color = sampleColor;
    for (long i = 0; i < count; ++i) {
        getSampleCoords(i, dataOrigin.x(), chart.step(count), data, dataType, samples[i]);
        const gnColor4f previousColor = color;
        // When there are fewer colours than samples, the last colour stays for the rest;
        // sampleColor serves only when none is read.
        if (colors && i < colorCount) {
            color = colorOfSample(colors, i, colorType);
        }
        const gnPoint2d point = chart.place(samples[i]);
        glColor4fv(color);
        chart.drawMarkers(point, markerSize);
        chart.drawBarAndStem(point, count, color);
        // Each segment is drawn on its own, since a strip could not stay open across the loop
        // while markers begin their own primitives. With smooth shading it runs from the previous
        // sample's colour to this one's.
        if (chart.shows(POLYLINE) && i > 0) {
            glBegin(GL_LINES);
            glColor4fv(previousColor);
            glVertex2fv(chart.place(samples[i - 1]));
            glColor4fv(color);
            glVertex2fv(point);
            glEnd();
        }
        if (chart.shows(SAMPLE_LABELS)) {
            chart.drawSampleLabel(samples[i]);
        }
    }

    const SampleMoments x = momentsOf(samples, 0);
    const SampleMoments y = momentsOf(samples, 1);
    // MEDIAN by itself draws nothing; at least one of the four other statistics must be on as
    // well.
    if (chart.shows(MEDIAN) && chart.shows(MEAN_X | MEAN_Y | DEVIATION_X | DEVIATION_Y)) {
        chart.drawLevel(0, medianOf(samples, chart.step(count)), "Median", withoutTransparency(medianColor));
    }
    // The bands come before the mean lines, which would otherwise be tinted by them.
    if (chart.shows(DEVIATION_X)) {
        chart.drawBand(0, x.mean, x.deviation, deviationXColor);
    }
    if (chart.shows(DEVIATION_Y)) {
        chart.drawBand(1, y.mean, y.deviation, deviationYColor);
    }
    if (chart.shows(MEAN_X)) {
        chart.drawLevel(0, x.mean, "Avr", withoutTransparency(meanXColor));
    }
    if (chart.shows(MEAN_Y)) {
        chart.drawLevel(1, y.mean, "Avr", meanYColor);
    }
}
