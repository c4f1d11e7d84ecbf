#include "kxLUTFunctionConverter.h"

#include "SoGlintLookUpTable.h"

namespace kx {

template <class T>
bool LUTFunctionConverter::renderLUT(LUTDataBase& data, LUTIterator& iterator, int minIndex, int maxIndex)
{
    const int64_t range = int64_t(maxIndex) - minIndex;
    if (range <= 0) {
        std::fputs(
            "Error in LUTFunctionConverter::renderLUT in SoGlintLookUpTable: Invalid min/maxIndex spec.", stderr);
        return false;
    }
    unsigned char bits = 8;
    while (bits < 16 && range >> bits) {
        ++bits;
    }
    const gnLookUpCore* table = _node->getAutoLut(bits);
    if (!table) {
        return false;
    }
    const int64_t last = table->getNumElems() - 1;
    const double full = std::trunc(data.getMaxValueAsDouble());
    for (int64_t i = 0; iterator.pos < iterator.end; ++i, ++iterator.pos, iterator.advance()) {
        const uint32_t entry = table->getElement(unsigned(std::min(i * last / range, last)));
        for (int channel = 0; channel < 4; ++channel) {
            *static_cast<T*>(iterator.out[channel]) = valueCast<T>((entry >> 8 * channel & 0xff) * full / 255);
        }
    }
    return true;
}

bool LUTFunctionConverter::renderLUTNative(LUTDataBase& data, LUTIterator& iterator)
{
    SOGLINT_TRACE(LUTFunctionConverter::renderLUTNative);
    using Self = LUTFunctionConverter;
    static constexpr std::array byType{
        &Self::renderLUT<int8_t>,  &Self::renderLUT<uint8_t>,  &Self::renderLUT<int16_t>, &Self::renderLUT<uint16_t>,
        &Self::renderLUT<int32_t>, &Self::renderLUT<uint32_t>, &Self::renderLUT<float>,   &Self::renderLUT<double>,
        &Self::renderLUT<double>,  &Self::renderLUT<int64_t>};
    const size_t type = data.getDataType();
    return type < byType.size() && (this->*byType[type])(data, iterator, data.getMinIndex(), data.getMaxIndex());
}

} // namespace kx
