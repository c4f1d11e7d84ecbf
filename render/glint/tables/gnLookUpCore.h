#pragma once

#include "GlintExport.h"

#include <array>
#include <cstdint>
#include <vector>

/// The default trace colours as packed words, and their names.
extern GLINT_EXPORT const std::uint32_t trace_rgba_index_table[16];
extern GLINT_EXPORT const char* const trace_color_name_table[16];

/// A transfer function: colour and opacity for each of 2^bits data values.
///
/// Every entry exists twice: as four floats (red, green, blue, alpha; not clamped) that editing works on, and as a
/// packed word (red lowest) that renderers read. Edits keep both in step and take a new change stamp, unless their
/// comment says otherwise. Channels are numbered 0 to 3. Indices and channels are not checked.
class GLINT_EXPORT gnLookUpCore
{
public:
    /// Starts as the ramp. Widths of 2 to 17 bits are in use.
    gnLookUpCore(unsigned id, unsigned bitWidth);
    /// A copy has a change stamp of its own.
    gnLookUpCore(const gnLookUpCore& other);
    gnLookUpCore& operator=(const gnLookUpCore& other);
    virtual ~gnLookUpCore();

    unsigned getNumElems() const { return unsigned(_packed.size()); }
    unsigned getMaxPushs() const { return maxPushs; }
    unsigned getBitWidth() const { return _bitWidth; }
    unsigned getID() const { return _id; }
    void setID(unsigned id) { _id = id; }

    /// Unique among all tables: who built something from a table rebuilds it when this differs.
    unsigned getChangeID() const { return _changeId; }
    void updateChangeID();

    /// Copy 0 is the working table, 1 to 3 are those that push() saved.
    float* getLutDataPtr(unsigned copy = 0) { return _floats.data() + copy * 4 * _packed.size(); }
    const float* getLutDataPtr(unsigned copy = 0) const { return _floats.data() + copy * 4 * _packed.size(); }
    std::uint32_t* getPackedLutDataPtr() { return _packed.data(); }
    const std::uint32_t* getPackedLutDataPtr() const { return _packed.data(); }

    void getLut(float* entries) const;
    void getLut(std::uint32_t* entries) const;
    void setLut(const float* entries);
    void setLut(const std::uint32_t* entries);
    /// The first 512 entries as 4 x 512 values of nine bits.
    void getLut9Channels(std::uint16_t* channels) const;

    /// These three take no change stamp.
    void setElement(unsigned index, float r, float g, float b, float a);
    void setElement(unsigned index, const float rgba[4]);
    void setElement(unsigned index, std::uint32_t packed);
    std::uint32_t getElement(unsigned index) const { return _packed[index]; }
    void getElement(unsigned index, float* r, float* g, float* b, float* a) const;
    void getElement(unsigned index, float rgba[4]) const;

    /// Packs the floats anew.
    void makeRGBACopy();
    /// Unpacks the words: a byte becomes byte / 256.
    void makeFloatCopy();

    // Whole-table edits

    void makeRamp();
    /// The entries below `transparent` become transparent black, all others the colour.
    void setColor(float r, float g, float b, float a, unsigned transparent);
    void setColor(std::uint32_t packed, unsigned transparent);
    void setChannels(short red, short green, short blue, short alpha, float value);
    void setChannels(const float* red, const float* green, const float* blue, const float* alpha);
    /// Aborts on a channel outside 0 to 3.
    void setChannel(short channel, float value);
    void setChannel(short channel, const float* values);
    void copyChannel(short source, short red, short green, short blue, short alpha);
    void multChannel(float red, float green, float blue, float alpha);
    /// Clamps the whole table first.
    void invertChannel(short red, short green, short blue, short alpha);
    void clampLut();
    void swapRGB();
    void swapRGBA();
    /// The first 2^(k - 1) entries repeat through the table.
    void repeat(unsigned k);
    /// Leaves the packed words stale: call makeRGBACopy() after the last summand.
    void addLut(const gnLookUpCore& other, float red, float green, float blue, float alpha);
    /// Opacity correction: v becomes 1 - (1 - v)^e, with the exponent of the axis that the drawing direction slices.
    void adjustAlphas(short direction, float exponentX, float exponentY, float exponentZ, short channel);

    // Ramps from 0 to 1. Centre and width count entries, or values of the range where one is given; there a negative
    // width inverts, and an empty range gives a step.

    void setWindow(short channel, float center, float width, short invert);
    void setWindow(short channel, float rangeStart, float rangeEnd, float center, float width, short invert);
    void setRGBWindow(float center, float width, short invert);
    void setRGBWindow(float rangeStart, float rangeEnd, float center, float width, short invert);
    void setAlphaWindow(float center, float width, short invert);
    void setAlphaWindow(float rangeStart, float rangeEnd, float center, float width, short invert);

    /// A curve through `count` pairs (x, y) in [0, 1], which are clamped and sorted in place. It starts at (0, 0) and
    /// ends at (1, 1) unless a point lies on that end. With `keepTrace` the top 16 entries stay.
    void setPiecewiseLinear(short channel, unsigned count, float* points, short keepTrace);

    // Sixteen trace colours share the top sixteenth of a table of 8 bits or more.

    /// Only stores the colour; the entries stay.
    void setTraceColor(unsigned index, float r, float g, float b, float a);
    void getTraceColor(unsigned index, float* r, float* g, float* b, float* a) const;
    void setTraceColorRange(unsigned index, float r, float g, float b, float a);
    /// Writes the default colours, not the stored ones.
    void setTraceColors();
    void makeTraceColorsTransparent();

    /// Saves and restores the working table, three deep.
    void push();
    void pop();

    /// To standard error.
    void print() const;

private:
    static constexpr unsigned maxPushs = 4;
    static unsigned _changeCounter;

    float* entry(unsigned index) { return &_floats[4 * std::size_t(index)]; }
    const float* entry(unsigned index) const { return &_floats[4 * std::size_t(index)]; }
    /// Calls edit(float rgba[4], index) for every entry, then repacks.
    template <class Edit> void editEntries(Edit edit);

    std::vector<std::uint32_t> _packed;
    std::vector<float> _floats;
    std::array<std::array<float, 4>, 16> _traceColors{};
    unsigned _pushLevel = 0;
    unsigned _bitWidth = 0;
    unsigned _changeId = 0;
    unsigned _id = 0;
};
