#include "kxDataTypes.h"
#include "kxValueCast.h"

#include <algorithm>
#include <cfloat>
#include <cstdint>
#include <limits>

namespace {

const int typeCount = 20;
thread_local int currentType = -1;

/// How a voxel of type T, or a block of Count of them, follows the record's entries.
template <class T, int Count> struct VoxelBlock
{
    static T first(const void* value) { return *static_cast<const T*>(value); }
    static int toInt(const void* value) { return kx::valueCast<int>(static_cast<double>(first(value))); }
    static double toDouble(const void* value) { return static_cast<double>(first(value)); }
    static void fromInt(int number, void* value)
    {
        std::fill_n(static_cast<T*>(value), Count, kx::valueCast<T>(double(number)));
    }
    static void fromDouble(double number, void* value)
    {
        std::fill_n(static_cast<T*>(value), Count, kx::valueCast<T>(number));
    }
    static short lessThan(const void* value, double number) { return toDouble(value) < number; }
    static short greaterThan(const void* value, double number) { return toDouble(value) > number; }
    static void add(double number, const void* value, void* sum) { fromDouble(number + toDouble(value), sum); }
};

const double zeros[64] = {};
const long double highestInt64 = 9223372036854774784.0L; // the next double is 2^63, which does not fit

template <class T, int Count = 1> constexpr KXTypeInfo record(int id, const char* name)
{
    using Block = VoxelBlock<T, Count>;
    const bool wide = std::numeric_limits<T>::is_integer && sizeof(T) == 8;
    return {
        int(sizeof(T)) * Count,
        zeros,
        id,
        name,
        double(std::numeric_limits<T>::lowest()),
        wide ? double(highestInt64) : double(std::numeric_limits<T>::max()),
        Block::toInt,
        Block::toDouble,
        Block::fromInt,
        Block::fromDouble,
        Block::lessThan,
        Block::greaterThan,
        Block::add};
}

bool isType(int type)
{
    return type >= 0 && type < typeCount;
}

} // namespace

KXTypeInfo KXTypeInfosTable[20] = {
    record<signed char>(0, "int8"),
    record<unsigned char>(1, "unsigned int8"),
    record<short>(2, "int16"),
    record<unsigned short>(3, "unsigned int16"),
    record<int>(4, "int32"),
    record<unsigned int>(5, "unsigned int32"),
    record<float>(6, "float"),
    record<double>(7, "double"),
    record<double>(8, "long double"),
    record<long long>(9, "int64"),
    record<float, 1>(10, "carrier4"),
    record<float, 2>(11, "carrier8"),
    record<float, 3>(12, "carrier12"),
    record<float, 4>(13, "carrier16"),
    record<float, 6>(14, "carrier24"),
    record<float, 8>(15, "carrier32"),
    record<float, 16>(16, "carrier64"),
    record<float, 32>(17, "carrier128"),
    record<float, 64>(18, "carrier256"),
    record<float, 128>(19, "carrier512"),
};

const char* KXDataTypeNames[20] = {"int8",           "unsigned int8", "int16",      "unsigned int16", "int32",
                                   "unsigned int32", "float",         "double",     "long double",    "int64",
                                   "carrier4",       "carrier8",      "carrier12",  "carrier16",      "carrier24",
                                   "carrier32",      "carrier64",     "carrier128", "carrier256",     "carrier512"};

const int KXNumDataTypes = typeCount;

int KXSizeOf(int type)
{
    return isType(type) ? KXTypeInfosTable[type].byteSize : 0;
}

const char* KXNameFromDataType(int type)
{
    return isType(type) ? KXTypeInfosTable[type].name : "invalid";
}

int KXIsFloatType(int type)
{
    return type >= 6 && type <= 8;
}

double KXDataTypeMin(int type)
{
    return isType(type) ? KXTypeInfosTable[type].minValue : 0;
}

double KXDataTypeMax(int type)
{
    return isType(type) ? KXTypeInfosTable[type].maxValue : 0;
}

int KXTypeInfosPushAndSetOutput(int type, int* saved)
{
    if (saved) {
        *saved = currentType;
    }
    if (!isType(type)) {
        return -1;
    }
    currentType = type;
    return type;
}

void KXTypeInfoPop(int saved, int /*index*/)
{
    currentType = saved;
}

int KXTypeInfosPushAndSetBoth(int type)
{
    int saved = -1;
    KXTypeInfosPushAndSetOutput(type, &saved);
    return saved;
}

void KXTypeInfosPop(int saved)
{
    currentType = saved;
}
