#pragma once

#include "kxTSubImg.h"

namespace kx {

/// Calls calculate(T()) with the C++ type T of a voxel type, which is the current one meanwhile. `source` and `label`
/// name the caller in the report of an unknown type.
template <class Calculation>
void dispatchType(int dataType, const char* source, const char* label, Calculation calculate)
{
    struct CurrentType
    {
        explicit CurrentType(int type) : index(KXTypeInfosPushAndSetOutput(type, &saved)) {}
        ~CurrentType() { KXTypeInfoPop(saved, index); }
        int saved = -1;
        int index;
    } current(dataType);

    switch (current.index) {
    case 0:
        return calculate(static_cast<signed char>(0));
    case 1:
        return calculate(static_cast<unsigned char>(0));
    case 2:
        return calculate(short());
    case 3:
        return calculate(static_cast<unsigned short>(0));
    case 4:
        return calculate(int());
    case 5:
        return calculate(0u);
    case 6:
        return calculate(float());
    case 7:
        return calculate(double());
    case 8:
        return calculate(KXldouble());
    case 9:
        return calculate(KXint64());
    case 10:
        return calculate(KXTCarrierType<4, 10>());
    case 11:
        return calculate(KXTCarrierType<8, 11>());
    case 12:
        return calculate(KXTCarrierType<12, 12>());
    case 13:
        return calculate(KXTCarrierType<16, 13>());
    case 14:
        return calculate(KXTCarrierType<24, 14>());
    case 15:
        return calculate(KXTCarrierType<32, 15>());
    case 16:
        return calculate(KXTCarrierType<64, 16>());
    case 17:
        return calculate(KXTCarrierType<128, 17>());
    case 18:
        return calculate(KXTCarrierType<256, 18>());
    case 19:
        return calculate(KXTCarrierType<512, 19>());
    }
    KXErrorOutput.printAndNotify(
        KX_FATAL, "KX", "Function=", label, KX_BAD_DATA_TYPE, "Type case not executed.", source, __LINE__);
}

/// Calls row(position of the first voxel, length) for every row of a box, in the order in which they lie in memory.
template <class Row> void forEachRow(const SubImgBox& box, Row row)
{
    if (box.isEmpty()) {
        return;
    }
    ImageVector at = box.first;
    for (at.u = box.first.u; at.u <= box.last.u; ++at.u) {
        for (at.t = box.first.t; at.t <= box.last.t; ++at.t) {
            for (at.c = box.first.c; at.c <= box.last.c; ++at.c) {
                for (at.z = box.first.z; at.z <= box.last.z; ++at.z) {
                    for (at.y = box.first.y; at.y <= box.last.y; ++at.y) {
                        row(at, box.last.x - box.first.x + 1);
                    }
                }
            }
        }
    }
}

/// For calcOutSubImage of a module that needs no input: calls calculate(page) with the page as a TSubImg.
template <class Calculation> void dispatchPage(const char* source, SubImg* out, Calculation calculate)
{
    dispatchType(out->getDataType(), source, "CALC_OUTSUBIMAGE0_CPP", [&](auto voxel) {
        TSubImg<decltype(voxel)> page(*out);
        calculate(page);
    });
}

/// The same with one input, which comes in the type of the page: calls calculate(page, input).
template <class Calculation> void dispatchPage(const char* source, SubImg* out, SubImg* in, Calculation calculate)
{
    dispatchType(out->getDataType(), source, "CALC_OUTSUBIMAGE1_CPP", [&](auto voxel) {
        TSubImg<decltype(voxel)> page(*out);
        TSubImg<decltype(voxel)> input(*in);
        calculate(page, input);
    });
}

} // namespace kx
