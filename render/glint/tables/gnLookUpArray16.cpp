#include "gnLookUpArray16.h"

#include "gnAllocate.h"
#include "gnColor4f.h"

#include <algorithm>

namespace {

/// Both the number of rows and the number of entries in each.
constexpr unsigned wordValues = 65536;

} // namespace

gnLookUpArray16::gnLookUpArray16() : _default(wordValues), _rows(wordValues, _default.data())
{
    resetDefaultLut();
}

gnLookUpArray16::gnLookUpArray16(const gnLookUpCore* table) : _default(wordValues), _rows(wordValues, _default.data())
{
    for (unsigned value = 0; value < wordValues; ++value) {
        _default[value] = table->getElement(value % table->getNumElems());
    }
}

gnLookUpArray16::gnLookUpArray16(const gnLookUpArray16& other)
{
    *this = other;
}

gnLookUpArray16& gnLookUpArray16::operator=(const gnLookUpArray16& other)
{
    if (this == &other) {
        return *this;
    }
    _default = other._default;
    _owned = other._owned;
    _rows = other._rows;
    for (std::uint32_t*& row : _rows) {
        row = row == other._default.data() ? _default.data() : row;
    }
    for (auto& [row, table] : _owned) {
        _rows[row] = table.data();
    }
    return *this;
}

gnLookUpArray16::~gnLookUpArray16() = default;

void gnLookUpArray16::createEntry(std::uint16_t row, short own)
{
    if (row != 0 && own) {
        gnAllocateOrExit("Fatal error in gnLookUpTable16::setLut: Memory allocation failed.", [&] {
            _rows[row] = _owned.try_emplace(row, wordValues).first->second.data();
        });
    } else if (_owned.count(row)) {
        resetEntry(row);
    }
}

void gnLookUpArray16::setLut(std::uint16_t row, gnLookUpTable16* table, short copy)
{
    createEntry(row, copy);
    if (copy) {
        table->getLut(_rows[row]);
    } else {
        _rows[row] = table->getPackedLutDataPtr();
    }
}

void gnLookUpArray16::createLutMix(
    std::uint16_t row, const gnLookUpTable16* first, const gnLookUpTable16* second, float f, float fAlpha, short copy)
{
    createEntry(row, copy);
    const float weights[4] = {f, f, f, fAlpha};
    const float* a = first->getLutDataPtr();
    const float* b = second->getLutDataPtr();
    for (unsigned value = 0; value < wordValues; ++value, a += 4, b += 4) {
        float rgba[4];
        for (int channel = 0; channel < 4; ++channel) {
            rgba[channel] = (1 - weights[channel]) * b[channel] + weights[channel] * a[channel];
        }
        _rows[row][value] = gnColor4f(rgba).getPacked();
    }
}

void gnLookUpArray16::createLutMix(
    std::uint16_t row, std::uint16_t firstRow, std::uint16_t secondRow, float f, float fAlpha, short copy)
{
    // Mixed aside: the row may be one of its own sources, and is about to be bound anew.
    Table mixed(wordValues);
    const float weights[4] = {f, f, f, fAlpha};
    for (unsigned value = 0; value < wordValues; ++value) {
        for (int channel = 0; channel < 4; ++channel) {
            const float a = float(_rows[firstRow][value] >> 8 * channel & 0xff);
            const float b = float(_rows[secondRow][value] >> 8 * channel & 0xff);
            const float byte = (1 - weights[channel]) * b + weights[channel] * a;
            mixed[value] |= std::uint32_t(byte > 0 ? std::min(byte, 255.0f) : 0) << 8 * channel;
        }
    }
    createEntry(row, copy);
    std::copy(mixed.begin(), mixed.end(), _rows[row]);
}

void gnLookUpArray16::resetEntry(std::uint16_t row)
{
    _owned.erase(row);
    _rows[row] = _default.data();
}

void gnLookUpArray16::resetPointers()
{
    _owned.clear();
    std::fill(_rows.begin(), _rows.end(), _default.data());
}

void gnLookUpArray16::resetDefaultLut()
{
    const float greyPerValue = float(255.99 / 65535);
    for (unsigned value = 0; value < wordValues; ++value) {
        _default[value] = std::uint32_t(float(value) * greyPerValue) * 0x01010101;
    }
}

void gnLookUpArray16::reset()
{
    resetPointers();
    resetDefaultLut();
}
