/*
 * Draws the axes in OpenGL immediate mode, one after the other. For each axis the repetitions of
 * other axes come first, then, if it is visible, its sub-ticks, ticks, numbers, line and head.
 * Ticks are worked out once as a step, a first multiple and a count, and a common helper turns
 * distances along an axis into points, so that ticks, numbers and lines agree on direction. The
 * dirty flag does not hold drawing back: a call to draw issues everything again and then clears
 * it.
 */
#include "gnAxis.h"

#include "gnClassicNumbers.h"
#include "gnFontRaster.h"
#include "gnGLState.h"

#include <cstdio>
#include <cstring>

/// Ticks lie at whole multiples of the step, from first * step on.
struct gnAxis::Ticks
{
    double step = 0;
    double first = 0;
    // With 0 the loops over the ticks do nothing, which is how an unusable step leads to an axis
    // without ticks.
    int count = 0;

    // Multiplying afresh for each index keeps rounding errors from adding up along the axis.
    double operator[](int index) const { return (first + index) * step; }
};

namespace {

constexpr int mostTicks = 10000;
/// Of all repetitions of one axis together.
constexpr int mostRepeatedTicks = 1000000;

/// Enough to show the value within 1 % of the magnitude.
int decimalsOfTick(double value, double magnitude)
{
    value = std::abs(value) + 0.00001;
    int decimals = 0;
    // Value and tolerance grow tenfold together until the rest behind the point is small enough.
    // For 0.25 the rests are 0.25, 0.5 and about 0, against tolerances of 0.0026, 0.026 and 0.26,
    // which gives 2 decimals. As the tolerance starts at 0.0001 or more, there are at most 4.
    for (double tolerance = std::abs(magnitude) * 0.01 + 0.0001; tolerance < value - std::trunc(value + 0.00001);
         tolerance *= 10) {
        value *= 10;
        ++decimals;
    }
    return decimals;
}

void drawSegment(const gnPoint3d& from, const gnPoint3d& to)
{
    glBegin(GL_LINES);
    glVertex3fv(from.data());
    glVertex3fv(to.data());
    glEnd();
}

} // namespace

void gnAxis::getAxisColors(uint32_t words[3]) const
{
    std::copy(_colors.begin(), _colors.end(), words);
}

void gnAxis::setFontNum(int number)
{
    if (number > 3) {
        std::fputs("Warning in gnAxis:setFontNum: Font number out of range.\nUsing maximum font number.\n", stderr);
    }
    gnChange(_fontNumber, std::min(number, 3), _dirty);
}

void gnAxis::printString(const char* text) const
{
    // The raster fonts count the other way: number 0 selects font 3, and number 3 selects font 0.
    // drawNumbers measures with the same reversal and the same extra pixel, so both must change
    // together.
    gnFontRaster::printString(text, 3 - _fontNumber, 1);
}

short gnAxis::drawAxis()
{
    const gnMatrixGuard modelView;
    glTranslatef(_shift.x(), _shift.y(), _shift.z());
    drawLinearAxis();
    _dirty = 0;
    return 0;
}

void gnAxis::drawLinearAxis() const
{
    for (int axis = 0; axis < 3; ++axis) {
        drawSubLines(axis);
    }
    glFlush();
}

void gnAxis::drawSubLines(int axis) const
{
    const Ticks ticks = ticksOf(axis, _steps[axis]);
    // In the order of the flags in _multiAxis: flag 3, for yz, is axis 1 with i = 1 and so repeats
    // axis 2.
    const int otherAxes[3][2] = {{1, 2}, {0, 2}, {0, 1}};
    for (int i = 0; i < 2; ++i) {
        if (_multiAxis[2 * axis + i]) {
            drawRepetitions(axis, ticks, otherAxes[axis][i]);
        }
    }
    // The repetitions are already drawn by now, so a hidden axis still carries copies of the
    // others at its ticks.
    if (!_visibility[axis]) {
        return;
    }
    gnUseColor(_colors[axis]);
    if (_subTicking[axis]) {
        const Ticks subTicks = ticksOf(axis, _subTickSteps[axis] * _steps[axis]);
        drawTicks(axis, _origin, subTicks, _subTickScale[axis] * _markerLength[axis]);
    }
    drawTicks(axis, _origin, ticks, _markerLength[axis]);
    if (_numbering) {
        drawNumbers(axis, ticks);
    }
    drawLine(axis, _origin, _overScale[axis]);
    drawHead(axis);
}

gnAxis::Ticks gnAxis::ticksOf(int axis, float step) const
{
    step = std::abs(step);
    if (step == 0 || !std::isfinite(step)) {
        return {};
    }
    const auto [from, to] = std::minmax(_tickRange[2 * axis], _tickRange[2 * axis + 1]);
    // A step of a tenth must fit ten times, however it was rounded.
    constexpr double tolerance = 1e-6;
    const double first = std::trunc(from / step * (1 + tolerance));
    // The tolerance is added as an absolute value so that it moves a negative end up as well:
    // -2.0000002 still gives -2, not -3.
    const double last = std::floor(to / step + std::abs(to / step) * tolerance);
    const double count = last - first + 1;
    // Put as a negation so that a count that is not a number is turned away too.
    if (!(count <= mostTicks)) {
        return {};
    }
    return {step, first, int(count)};
}

gnPoint3d gnAxis::pointOn(int axis, const gnPoint3d& origin, double along, float across) const
{
    gnPoint3d point = origin;
    // If the second end is below the first, distances run backwards: with ends 1 and -1, a tick at
    // 0.5 is drawn at -0.5.
    point[axis] += float(_ends[2 * axis + 1] < _ends[2 * axis] ? -along : along);
    point[axis == 0 ? 1 : 0] += across;
    return point;
}

void gnAxis::drawTicks(int axis, const gnPoint3d& origin, const Ticks& ticks, float length) const
{
    glBegin(GL_LINES);
    for (int i = 0; i < ticks.count; ++i) {
        glVertex3fv(pointOn(axis, origin, ticks[i], -length / 2).data());
        glVertex3fv(pointOn(axis, origin, ticks[i], length / 2).data());
    }
    glEnd();
}

void gnAxis::drawNumbers(int axis, const Ticks& ticks) const
{
    const gnClassicNumbers classic;
    const short font = short(3 - _fontNumber);
    const float height = gnFontRaster::getNumLinesPerChar(font);
    for (int i = 0; i < ticks.count; ++i) {
        double value = ticks[i] * _numberScale[axis] + _numberBias[axis];
        // Where scale and bias cancel, a rounding error is left: tick 3 with scale 0.1 and bias
        // -0.3 gives about -7e-9.
        if (std::abs(value) <= std::abs(_numberBias[axis]) * 1e-6) {
            value = 0; // rather than "-0.0"
        }
        // Scale and bias may ask for more decimals than the tick itself: 1000.5 follows 1000.
        const double distance = std::max(std::abs(ticks[i]), ticks.step) * std::abs(_numberScale[axis]);
        // The tolerance follows the distance from the bias, not the whole value. Tick 1 with scale
        // 0.5 and bias 1000 is 1000.5: 1 % of 0.5 keeps the decimal, while 1 % of 1000.5 would
        // drop it.
        const int decimals =
            std::max(decimalsOfTick(ticks[i], ticks[i]), decimalsOfTick(value, std::min(distance, std::abs(value))));
        char number[128];
        std::snprintf(number, sizeof number, "%.*f", decimals, value);
        const float width = std::strlen(number) * (gnFontRaster::getNumColumnsPerChar(font) + 1.0f);

        // Centred below the x axis, and left of the others.
        glRasterPos3fv(pointOn(axis, _origin, ticks[i], -0.7f * _markerLength[axis]).data());
        gnFontRaster::moveRasterPos(axis == 0 ? 1 - width / 2 : -width, axis == 0 ? 1 - height : 2 - height / 2);
        printString(number);
    }
}

void gnAxis::drawLine(int axis, const gnPoint3d& origin, float overScale) const
{
    drawSegment(
        pointOn(axis, origin, overScale * _ends[2 * axis]), pointOn(axis, origin, overScale * _ends[2 * axis + 1]));
}

void gnAxis::drawHead(int axis) const
{
    const float end = _overScale[axis] * _ends[2 * axis + 1];
    const float wing = _wingLength[axis];
    // Going 0.9 back and 0.436 sideways makes each wing as long as _wingLength, since 0.81 + 0.19
    // = 1.
    const float back = _ends[2 * axis + 1] < _ends[2 * axis] ? -0.9f * wing : 0.9f * wing;
    const gnPoint3d tip = pointOn(axis, _origin, end);
    const gnPoint3d secondWing = pointOn(axis, _origin, end - back, 0.436f * wing);
    drawSegment(tip, pointOn(axis, _origin, end - back, -0.436f * wing));
    drawSegment(tip, secondWing);
    glRasterPos3fv(secondWing.data());
    gnFontRaster::moveRasterPos(3, 4);
    printString(_texts[axis]);
}

void gnAxis::drawRepetitions(int axis, const Ticks& ticks, int repeatedAxis) const
{
    const Ticks fineTicks = ticksOf(repeatedAxis, _subTickSteps[repeatedAxis] * _steps[repeatedAxis]);
    gnUseColor(_colors[repeatedAxis]);
    for (int i = 0; i < ticks.count; ++i) {
        // The copy at 0 would fall on the repeated axis itself.
        if (ticks[i] == 0) {
            continue;
        }
        const gnPoint3d origin = pointOn(axis, _origin, ticks[i]);
        // Beyond the limit the copies keep their lines and lose only their ticks. The product fits
        // an int, as neither count exceeds 10,000.
        if (ticks.count * fineTicks.count <= mostRepeatedTicks) {
            drawTicks(repeatedAxis, origin, fineTicks, _subTickScale[repeatedAxis] * _markerLength[repeatedAxis]);
        }
        drawLine(repeatedAxis, origin, 1);
    }
}
