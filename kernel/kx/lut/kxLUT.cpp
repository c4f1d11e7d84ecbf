/*
 * Fills lookup tables from functions. LUTDataBase::init() gives a table its shape; render() or
 * renderRescaled() then walks its layers and rows through renderRows(), which hands the function's
 * own row method a new LUTIterator for each row. LUTFRampPair is such a function, with one ramp
 * for colour and one for alpha. A finished table carries the function's id, and changed() gives
 * the function a new id, so comparing the two shows whether the table still matches.
 */
#include "kxErrorCodes.h"
#include "kxLUTFunction.h"

#include <algorithm>
#include <atomic>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(LUTFunction)
KX_CLASS_SOURCE(LUTFRampPair)

LUTDataBase::~LUTDataBase() = default;

int LUTDataBase::init(int visualType, int minIndex, int maxIndex, int minRow, int maxRow, int minLayer, int maxLayer)
{
    if (visualType < LUMINANCE || visualType > RGBA || maxIndex < minIndex || maxRow < minRow || maxLayer < minLayer) {
        return KX_BAD_PARAMETER;
    }
    // Negative bounds wrap as size_t, yet the difference comes out right: -1024 to 3071 gives
    // 4096. The visual type plus one is the number of channels.
    const auto extent = [](int first, int last) { return size_t(last) - size_t(first) + 1; };
    resize(extent(minIndex, maxIndex) * extent(minRow, maxRow) * extent(minLayer, maxLayer) * size_t(visualType + 1));
    _visualType = visualType;
    _minIndex = minIndex;
    _maxIndex = maxIndex;
    _minRow = minRow;
    _maxRow = maxRow;
    _minLayer = minLayer;
    _maxLayer = maxLayer;
    // The ids from changed() start at 1, so 0 marks a table that no function has filled yet.
    _functionId = 0;
    return KX_OK;
}

void LUTDataBase::clear()
{
    resize(0);
    _minIndex = _minRow = _minLayer = 0;
    // A last number below the first means an extent of 0, and the loops of renderRows() then do
    // nothing.
    _maxIndex = _maxRow = _maxLayer = -1;
    _functionId = 0;
}

void* LUTDataBase::getRow(int row, int layer)
{
    // Layers are outermost, then rows, then entries with their channels side by side. With four
    // rows numbered from 0, row 2 of layer 1 is row number 1 * 4 + 2 = 6. Neither argument is
    // checked.
    const size_t rowNumber = size_t(layer - _minLayer) * size_t(_maxRow - _minRow + 1) + size_t(row - _minRow);
    return static_cast<char*>(getStart()) +
           rowNumber * size_t(_maxIndex - _minIndex + 1) * size_t(getNumChannels() * KXSizeOf(_dataType));
}

LUTIterator::LUTIterator(LUTDataBase& data, int rowNumber, int layerNumber)
    : pos(data.getMinIndex()), end(data.getMaxIndex() + 1), row(rowNumber), layer(layerNumber)
{
    // Where red, green, blue and alpha lie in an entry of each visual type; -1 for missing ones.
    static const int places[4][4] = {{0, -1, -1, -1}, {0, -1, -1, 1}, {0, 1, 2, -1}, {0, 1, 2, 3}};
    const int size = KXSizeOf(data.getDataType());
    for (int i = 0; i < 4; ++i) {
        const int place = places[data.getVisualType()][i];
        // A missing component points to scratch memory with a step of 0, so row methods can write
        // all four without asking for the visual type.
        out[i] = place < 0 ? _missing : static_cast<char*>(data.getRow(row, layer)) + place * size;
        _steps[i] = place < 0 ? 0 : size * data.getNumChannels();
    }
}

void LUTFunction::setRelative(bool isRelative)
{
    if (isRelative == _isRelative) {
        return;
    }
    _isRelative = isRelative;
    changed();
}

void LUTFunction::changed()
{
    // One counter serves all functions, so two different functions do not get the same id; it is
    // atomic because threads may share it.
    static std::atomic<unsigned> lastId{0};
    _id = ++lastId;
}

template <class Row> bool LUTFunction::renderRows(LUTDataBase& data, Row row)
{
    for (int layer = data.getMinLayer(); layer <= data.getMaxLayer(); ++layer) {
        for (int line = data.getMinRow(); line <= data.getMaxRow(); ++line) {
            LUTIterator iterator(data, line, layer);
            if (!row(iterator)) {
                return false;
            }
        }
    }
    // Reached only when every row succeeded; after a failure the table keeps its former id
    // although some rows may be new.
    data.setFunctionId(_id);
    return true;
}

bool LUTFunction::render(LUTDataBase& data)
{
    return renderRows(data, [&](LUTIterator& iterator) { return renderLUTNative(data, iterator); });
}

bool LUTFunction::renderRescaled(LUTDataBase& data, double lowest, double highest)
{
    return renderRows(data, [&](LUTIterator& iterator) { return renderLUTRescaled(data, iterator, lowest, highest); });
}

LUTFRampPair::LUTFRampPair()
{
    _rgb.end = Tvec3(1, 1, 1);
    _alpha.end = 1;
}

bool LUTFRampPair::renderLUTNative(LUTDataBase& data, LUTIterator& iterator)
{
    return renderLUTRescaled(data, iterator, getNativeMinValue(), getNativeMaxValue());
}

bool LUTFRampPair::renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest)
{
    const auto writeVoxel = KXTypeInfosTable[data.getDataType()].fromDouble;
    const double full = data.getMaxValueAsDouble();
    // A relative function spreads its ramps over 0 to 1 and ignores the given range.
    const double first = isRelative() ? 0 : lowest;
    const double last = isRelative() ? 1 : highest;
    // With 256 entries the step is 1/255 of the range, so the last entry falls on its end. The
    // lower bound of 1 avoids dividing by zero for a single entry.
    const double step = (last - first) / std::max(data.getMaxIndex() - data.getMinIndex(), 1);
    // The share of the way from start to end, 0.5 at the centre: centre 50 and width 100 give 0.25
    // at position 25. Without a positive width the ramp is a hard step at the centre.
    const auto progress = [](const auto& ramp, double p) {
        if (ramp.width > 0) {
            return std::clamp((p - ramp.center) / ramp.width + 0.5, 0.0, 1.0);
        }
        return p < ramp.center ? 0.0 : 1.0;
    };
    for (; iterator.pos < iterator.end; ++iterator.pos, iterator.advance()) {
        const double p = first + (iterator.pos - data.getMinIndex()) * step;
        const double colour = progress(_rgb, p);
        for (size_t i = 0; i < 3; ++i) {
            // Ramp values are fractions of the table's largest value. In a table without separate
            // colours only the first of the three is kept, so red serves as the grey value.
            writeVoxel((_rgb.start[i] + (_rgb.end[i] - _rgb.start[i]) * colour) * full, iterator.out[i]);
        }
        writeVoxel((_alpha.start + (_alpha.end - _alpha.start) * progress(_alpha, p)) * full, iterator.out[3]);
    }
    return true;
}

} // namespace kx
