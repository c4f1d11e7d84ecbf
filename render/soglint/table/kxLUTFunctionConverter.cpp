#include "kxLUTFunctionConverter.h"

#include "SoGlintLookUpTable.h"

#include <optional>

namespace kx {

template <class T>
bool LUTFunctionConverter::renderLUT(LUTDataBase& data, LUTIterator& iterator, const Section& section)
{
    const int64_t range = int64_t(data.getMaxIndex()) - data.getMinIndex();
    if (range <= 0) {
        std::fputs(
            "Error in LUTFunctionConverter::renderLUT in SoGlintLookUpTable: Invalid min/maxIndex spec.", stderr);
        return false;
    }
    const double span = section.last - section.first;
    unsigned char bits = 8;
    while (bits < 16 && double(range) >= std::min(std::abs(span), 1.0) * (1 << bits)) {
        ++bits;
    }
    std::optional<gnLookUpCore> ramps;
    if (section.lowest < section.highest) {
        _node->fillWithRamps(ramps.emplace(0, bits), float(section.lowest), float(section.highest));
    }
    const gnLookUpCore* table = ramps ? &*ramps : _node->getAutoLut(bits);
    if (!table) {
        return false;
    }
    const double last = table->getNumElems() - 1;
    const double rounding = 1e-6;
    const double full = std::trunc(data.getMaxValueAsDouble());
    for (int64_t i = 0; iterator.pos < iterator.end; ++i, ++iterator.pos, iterator.advance()) {
        const double place = section.first * last + double(i) * span * last / double(range) + rounding;
        const uint32_t entry = table->getElement(unsigned(std::clamp(place, 0.0, last)));
        for (int channel = 0; channel < 4; ++channel) {
            *static_cast<T*>(iterator.out[channel]) = valueCast<T>((entry >> 8 * channel & 0xff) * full / 255);
        }
    }
    return true;
}

bool LUTFunctionConverter::renderLUTNative(LUTDataBase& data, LUTIterator& iterator)
{
    return renderSection(data, iterator, {});
}

bool LUTFunctionConverter::renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest)
{
    if (_node->isRelative()) {
        return renderSection(data, iterator, {});
    }
    const double start = _node->rangeMin.getValue(), end = _node->rangeMax.getValue(), span = end - start;
    if (lowest < highest && (lowest < start || highest > end) && _node->hasWideRamps()) {
        return renderSection(data, iterator, {0, 1, lowest, highest});
    }
    return renderSection(data, iterator, {(lowest - start) / span, (highest - start) / span});
}

bool LUTFunctionConverter::renderSection(LUTDataBase& data, LUTIterator& iterator, const Section& section)
{
    SOGLINT_TRACE(LUTFunctionConverter::renderSection);
    using Self = LUTFunctionConverter;
    static constexpr std::array byType{
        &Self::renderLUT<int8_t>,  &Self::renderLUT<uint8_t>,  &Self::renderLUT<int16_t>, &Self::renderLUT<uint16_t>,
        &Self::renderLUT<int32_t>, &Self::renderLUT<uint32_t>, &Self::renderLUT<float>,   &Self::renderLUT<double>,
        &Self::renderLUT<double>,  &Self::renderLUT<int64_t>};
    const size_t type = data.getDataType();
    return type < byType.size() && (this->*byType[type])(data, iterator, section);
}

} // namespace kx
