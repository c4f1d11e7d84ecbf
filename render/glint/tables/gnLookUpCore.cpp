#include "gnLookUpCore.h"

#include "gnAllocate.h"
#include "gnColor4f.h"
#include "gnFailure.h"
#include "gnOutputs.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// Alpha, blue, green, red.
const std::uint32_t trace_rgba_index_table[16] = {
    0xffffffff, 0xff808080, 0xff2c00dc, 0xff7d76ff, 0xff29d100, 0xff6fff8f, 0xffed3d2f, 0xffff8a7d,
    0xffad00a1, 0xffff61e4, 0xffc1ae00, 0xfffaff80, 0xff32999d, 0xff5ef9ff, 0x10ffffff, 0x00ffffff};

const char* const trace_color_name_table[16] = {
    "White",       "Grey", "Red",         "Light Red",    "Green",
    "Light Green", "Blue", "Light Blue",  "Dark Magenta", "Magenta",
    "Dark Cyan",   "Cyan", "Dark Yellow", "Yellow",       "Half Transparent",
    "Transparent"};

unsigned gnLookUpCore::_changeCounter = 0;

namespace {

constexpr unsigned traceColorCount = 16;

/// Not a number gives 0.
float clampChannel(float value)
{
    return value > 0 ? std::min(value, 1.0f) : 0.0f;
}

void unpackEntry(std::uint32_t word, float rgba[4])
{
    for (int channel = 0; channel < 4; ++channel) {
        rgba[channel] = float(word >> 8 * channel & 0xff) / 256;
    }
}

gnColor4f defaultTraceColor(unsigned index)
{
    gnColor4f color;
    color.setPacked(trace_rgba_index_table[index]);
    return color;
}

struct CurvePoint
{
    float x;
    float y;
};

std::vector<CurvePoint> clampAndSortCurve(unsigned count, float* points)
{
    std::vector<CurvePoint> curve;
    for (unsigned i = 0; i < count; ++i) {
        const float x = points[2 * i];
        const float y = points[2 * i + 1];
        if (clampChannel(x) != x || clampChannel(y) != y) {
            std::fprintf(
                stderr,
                "Warning in gnLookUpCore::setPiecewiseLinear: Lut sample (%f,%f) out of range.\n"
                "Clamping them to [0,1].\n",
                x, y);
        }
        curve.push_back({clampChannel(x), clampChannel(y)});
    }
    std::stable_sort(curve.begin(), curve.end(), [](CurvePoint a, CurvePoint b) { return a.x < b.x; });
    for (const CurvePoint& point : curve) {
        *points++ = point.x;
        *points++ = point.y;
    }
    return curve;
}

} // namespace

template <class Edit> void gnLookUpCore::editEntries(Edit edit)
{
    for (unsigned i = 0; i < getNumElems(); ++i) {
        edit(entry(i), i);
    }
    makeRGBACopy();
}

gnLookUpCore::gnLookUpCore(unsigned id, unsigned bitWidth) : _bitWidth(bitWidth), _id(id)
{
    try {
        _packed.resize(std::size_t(1) << bitWidth);
        _floats.resize(_packed.size() * 4 * maxPushs);
    } catch (const std::exception&) {
        gnAbort("gnLookUpCore::gnLookUpCore::Could not allocate memory.\n");
    }
    for (unsigned i = 0; i < traceColorCount; ++i) {
        const gnColor4f color = defaultTraceColor(i);
        _traceColors[i] = {color.r(), color.g(), color.b(), color.a()};
    }
    makeRamp();
}

gnLookUpCore::gnLookUpCore(const gnLookUpCore& other)
{
    *this = other;
}

gnLookUpCore& gnLookUpCore::operator=(const gnLookUpCore& other)
{
    if (this == &other) {
        return *this;
    }
    gnAllocateOrExit("gnLookUpCore::gnLookUpCore(gnLokkUpCore &orig)::Could not allocate memory.", [&] {
        _packed = other._packed;
        _floats = other._floats;
    });
    _traceColors = other._traceColors;
    _pushLevel = other._pushLevel;
    _bitWidth = other._bitWidth;
    _id = other._id;
    updateChangeID();
    return *this;
}

gnLookUpCore::~gnLookUpCore() = default;

void gnLookUpCore::updateChangeID()
{
    _changeId = _changeCounter++;
}

// Entries

void gnLookUpCore::getLut(float* entries) const
{
    std::copy_n(_floats.begin(), 4 * _packed.size(), entries);
}

void gnLookUpCore::getLut(std::uint32_t* entries) const
{
    std::copy(_packed.begin(), _packed.end(), entries);
}

void gnLookUpCore::setLut(const float* entries)
{
    std::copy_n(entries, 4 * _packed.size(), _floats.begin());
    makeRGBACopy();
}

void gnLookUpCore::setLut(const std::uint32_t* entries)
{
    std::copy_n(entries, _packed.size(), _packed.begin());
    makeFloatCopy();
}

void gnLookUpCore::getLut9Channels(std::uint16_t* channels) const
{
    const unsigned count = 4 * std::min(getNumElems(), 512u);
    for (unsigned i = 0; i < count; ++i) {
        channels[i] = std::uint16_t(clampChannel(_floats[i]) * 511.9999f);
    }
}

void gnLookUpCore::setElement(unsigned index, float r, float g, float b, float a)
{
    const float rgba[4] = {r, g, b, a};
    setElement(index, rgba);
}

void gnLookUpCore::setElement(unsigned index, const float rgba[4])
{
    std::copy_n(rgba, 4, entry(index));
    _packed[index] = gnColor4f(rgba).getPacked();
}

void gnLookUpCore::setElement(unsigned index, std::uint32_t packed)
{
    _packed[index] = packed;
    unpackEntry(packed, entry(index));
}

void gnLookUpCore::getElement(unsigned index, float* r, float* g, float* b, float* a) const
{
    gnStoreEach({r, g, b, a}, entry(index));
}

void gnLookUpCore::getElement(unsigned index, float rgba[4]) const
{
    std::copy_n(entry(index), 4, rgba);
}

void gnLookUpCore::makeRGBACopy()
{
    for (unsigned i = 0; i < getNumElems(); ++i) {
        _packed[i] = gnColor4f(entry(i)).getPacked();
    }
    updateChangeID();
}

void gnLookUpCore::makeFloatCopy()
{
    for (unsigned i = 0; i < getNumElems(); ++i) {
        unpackEntry(_packed[i], entry(i));
    }
    updateChangeID();
}

// Whole-table edits

void gnLookUpCore::makeRamp()
{
    const float step = 1.0f / float(getNumElems() - 1);
    editEntries([=](float* rgba, unsigned i) { std::fill_n(rgba, 4, float(i) * step); });
}

void gnLookUpCore::setColor(float r, float g, float b, float a, unsigned transparent)
{
    const float color[4] = {r, g, b, a};
    const float nothing[4] = {};
    editEntries([&](float* rgba, unsigned i) { std::copy_n(i < transparent ? nothing : color, 4, rgba); });
}

void gnLookUpCore::setColor(std::uint32_t packed, unsigned transparent)
{
    for (unsigned i = 0; i < getNumElems(); ++i) {
        _packed[i] = i < transparent ? 0 : packed;
    }
    makeFloatCopy();
}

void gnLookUpCore::setChannels(short red, short green, short blue, short alpha, float value)
{
    const short chosen[4] = {red, green, blue, alpha};
    editEntries([&](float* rgba, unsigned) {
        for (int channel = 0; channel < 4; ++channel) {
            rgba[channel] = chosen[channel] ? value : rgba[channel];
        }
    });
}

void gnLookUpCore::setChannels(const float* red, const float* green, const float* blue, const float* alpha)
{
    for (unsigned i = 0; i < getNumElems(); ++i) {
        setElement(i, red[i], green[i], blue[i], alpha[i]);
    }
    updateChangeID();
}

void gnLookUpCore::setChannel(short channel, float value)
{
    if (channel < 0 || channel > 3) {
        gnAbort("Error in gnLookUpCore::setChannel: channel number out of range\n");
    }
    editEntries([=](float* rgba, unsigned) { rgba[channel] = value; });
}

void gnLookUpCore::setChannel(short channel, const float* values)
{
    editEntries([=](float* rgba, unsigned i) { rgba[channel] = values[i]; });
}

void gnLookUpCore::copyChannel(short source, short red, short green, short blue, short alpha)
{
    const int from = source >= 0 && source < 3 ? source : 3;
    const short chosen[4] = {red, green, blue, alpha};
    editEntries([&](float* rgba, unsigned) {
        for (int channel = 0; channel < 4; ++channel) {
            rgba[channel] = rgba[chosen[channel] ? from : channel];
        }
    });
}

void gnLookUpCore::multChannel(float red, float green, float blue, float alpha)
{
    const float factors[4] = {red, green, blue, alpha};
    editEntries([&](float* rgba, unsigned) {
        for (int channel = 0; channel < 4; ++channel) {
            rgba[channel] *= factors[channel];
        }
    });
}

void gnLookUpCore::invertChannel(short red, short green, short blue, short alpha)
{
    clampLut();
    const short chosen[4] = {red, green, blue, alpha};
    editEntries([&](float* rgba, unsigned) {
        for (int channel = 0; channel < 4; ++channel) {
            rgba[channel] = chosen[channel] ? 1 - rgba[channel] : rgba[channel];
        }
    });
}

void gnLookUpCore::clampLut()
{
    float* values = getLutDataPtr();
    std::transform(values, values + 4 * _packed.size(), values, clampChannel);
    updateChangeID();
}

void gnLookUpCore::swapRGB()
{
    editEntries([](float* rgba, unsigned) { std::swap(rgba[0], rgba[2]); });
}

void gnLookUpCore::swapRGBA()
{
    editEntries([](float* rgba, unsigned) { std::reverse(rgba, rgba + 4); });
}

void gnLookUpCore::repeat(unsigned k)
{
    const unsigned period = 1u << std::min(k - 1, _bitWidth);
    for (unsigned i = period; i < getNumElems(); ++i) {
        std::copy_n(entry(i % period), 4, entry(i));
    }
    makeRGBACopy();
}

void gnLookUpCore::addLut(const gnLookUpCore& other, float red, float green, float blue, float alpha)
{
    const float factors[4] = {red, green, blue, alpha};
    const std::size_t count = 4 * std::min(_packed.size(), other._packed.size());
    for (std::size_t i = 0; i < count; ++i) {
        _floats[i] += factors[i % 4] * other._floats[i];
    }
    updateChangeID();
}

void gnLookUpCore::adjustAlphas(short direction, float exponentX, float exponentY, float exponentZ, short channel)
{
    if (direction < 1 || direction > 6) {
        std::fputs(
            " Error in gnLookUpCore::adjustAlphas: Drawing direction is invald.\n"
            " Using direction 1 instead.\n",
            stderr);
        direction = 1;
    }
    const float exponent = direction <= 2 ? exponentZ : direction <= 4 ? exponentY : exponentX;
    // An opacity above 1 has no real power.
    editEntries(
        [=](float* rgba, unsigned) { rgba[channel] = 1 - std::pow(1 - clampChannel(rgba[channel]), exponent); });
}

// Windows and curves

void gnLookUpCore::setWindow(short channel, float center, float width, short invert)
{
    center = std::clamp(center, 0.0f, float(getNumElems() - 1));
    const float low = center - width * 0.5f;
    const float high = center + width * 0.5f;
    const float slope = width != 0 ? 1 / width : FLT_MAX;
    editEntries([=](float* rgba, unsigned index) {
        const float i = float(index);
        rgba[channel] = i <= low ? 0 : i >= high ? 1 : (i - low) * slope;
    });
    if (invert) {
        invertChannel(channel == 0, channel == 1, channel == 2, channel == 3);
    }
}

void gnLookUpCore::setWindow(short channel, float rangeStart, float rangeEnd, float center, float width, short invert)
{
    const float low = std::min(rangeStart, rangeEnd);
    const float range = std::max(rangeStart, rangeEnd) - low;
    const float last = float(getNumElems() - 1);
    const bool falling = (invert != 0) != (width < 0);
    if (range == 0) {
        setWindow(channel, center < low ? 0 : center > low ? last : last / 2, 0, falling);
        return;
    }
    setWindow(channel, (center - low) / range * last, std::abs(last * width / range), falling);
}

void gnLookUpCore::setRGBWindow(float center, float width, short invert)
{
    setWindow(0, center, width, invert);
    copyChannel(0, 0, 1, 1, 0);
}

void gnLookUpCore::setRGBWindow(float rangeStart, float rangeEnd, float center, float width, short invert)
{
    setWindow(0, rangeStart, rangeEnd, center, width, invert);
    copyChannel(0, 0, 1, 1, 0);
}

void gnLookUpCore::setAlphaWindow(float center, float width, short invert)
{
    setWindow(3, center, width, invert);
}

void gnLookUpCore::setAlphaWindow(float rangeStart, float rangeEnd, float center, float width, short invert)
{
    setWindow(3, rangeStart, rangeEnd, center, width, invert);
}

void gnLookUpCore::setPiecewiseLinear(short channel, unsigned count, float* points, short keepTrace)
{
    char message[96];
    std::snprintf(
        message, sizeof message, "Error in gnLookUpTable%u::setPiecewiseLinear: Could not allocate memory.", _bitWidth);
    std::vector<CurvePoint> curve;
    gnAllocateOrExit(message, [&] {
        curve = clampAndSortCurve(count, points);
        if (curve.empty() || curve.front().x != 0) {
            curve.insert(curve.begin(), {0, 0});
        }
        if (curve.back().x != 1) {
            curve.push_back({1, 1});
        }
    });
    for (CurvePoint& point : curve) {
        point.x = float(point.x * (getNumElems() - 0.00001));
    }

    std::fputs("Lut entries are \n", stderr);
    const int last = int(getNumElems()) - (keepTrace ? 1 + int(traceColorCount) : 1);
    std::size_t next = 1;
    for (int k = 0; k <= last; ++k) {
        while (float(k) >= curve[next].x) {
            ++next;
        }
        const CurvePoint from = curve[next - 1];
        const CurvePoint to = curve[next];
        const float value = to.x > from.x ? from.y + (to.y - from.y) * (float(k) - from.x) / (to.x - from.x) : to.y;
        entry(k)[channel] = value;
        std::fprintf(stderr, "%u:%f\n", unsigned(k), value);
    }
    makeRGBACopy();
}

// Trace colours

void gnLookUpCore::setTraceColor(unsigned index, float r, float g, float b, float a)
{
    if (index < traceColorCount) {
        _traceColors[index] = {r, g, b, a};
    } else {
        std::fputs("gnLookUpCore::setTraceColor: Invalid index to trace color. No color set.\n", stderr);
    }
    updateChangeID();
}

void gnLookUpCore::getTraceColor(unsigned index, float* r, float* g, float* b, float* a) const
{
    if (index >= traceColorCount) {
        std::fputs("gnLookUpCore::getTraceColor: Invalid index to trace color. No color returned.\n", stderr);
        return;
    }
    gnStoreEach({r, g, b, a}, _traceColors[index]);
}

void gnLookUpCore::setTraceColorRange(unsigned index, float r, float g, float b, float a)
{
    if (index >= traceColorCount || _bitWidth < 8) {
        return;
    }
    const unsigned length = getNumElems() / 256;
    const unsigned first = (256 - traceColorCount + index) * length;
    for (unsigned i = first; i < first + length; ++i) {
        setElement(i, r, g, b, a);
    }
    updateChangeID();
}

void gnLookUpCore::setTraceColors()
{
    for (unsigned i = 0; i < traceColorCount; ++i) {
        const gnColor4f color = defaultTraceColor(i);
        setTraceColorRange(i, color.r(), color.g(), color.b(), color.a());
    }
}

void gnLookUpCore::makeTraceColorsTransparent()
{
    for (unsigned i = 0; i < traceColorCount; ++i) {
        setTraceColorRange(i, 0, 0, 0, 0);
    }
}

// Saved copies

void gnLookUpCore::push()
{
    if (_pushLevel + 1 >= maxPushs) {
        std::fputs("Error in gnLookUpBase::push(): Too many lut pushs\n", stderr);
        return;
    }
    getLut(getLutDataPtr(++_pushLevel));
}

void gnLookUpCore::pop()
{
    if (_pushLevel == 0) {
        std::fputs("Error in gnLookUpBase::pop(): Too many lut pops.\n", stderr);
        makeRGBACopy();
        return;
    }
    setLut(getLutDataPtr(_pushLevel--));
}

void gnLookUpCore::print() const
{
    std::fprintf(stderr, "Float-Lut, %u elems:", getNumElems());
    for (unsigned i = 0; i < getNumElems(); ++i) {
        const float* rgba = entry(i);
        std::fputs(i % 4 ? "" : "\n", stderr);
        std::fprintf(stderr, "%3u:(%2.2f, %2.2f, %2.2f, %2.2f), ", i, rgba[0], rgba[1], rgba[2], rgba[3]);
    }
    std::fprintf(stderr, "\ngnUInt32-Lut, %u elems:", getNumElems());
    for (unsigned i = 0; i < getNumElems(); ++i) {
        std::fputs(i % 8 ? "" : "\n", stderr);
        std::fprintf(stderr, "%3u:%08X,  ", i, _packed[i]);
    }
    std::fputs("\n", stderr);
}
