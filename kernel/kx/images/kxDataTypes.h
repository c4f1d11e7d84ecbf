#pragma once

#include "KXExport.h"

/// What the kernel knows about one voxel type. A value is passed as the address of its `byteSize` bytes.
///
/// Ids: 0 int8, 1 unsigned int8, 2 int16, 3 unsigned int16, 4 int32, 5 unsigned int32, 6 float, 7 double,
/// 8 long double (8 bytes), 9 int64, 10 to 19 carriers of 4, 8, 12, 16, 24, 32, 64, 128, 256 and 512 bytes.
/// A carrier holds floats: a number sets all of them, and its first one stands for it as a number.
struct KXTypeInfo
{
    int byteSize;
    const void* defaultValue;
    int dataType;
    const char* name;
    double minValue, maxValue;
    int (*toInt)(const void* value);
    double (*toDouble)(const void* value);
    void (*fromInt)(int number, void* value);
    void (*fromDouble)(double number, void* value);
    short (*lessThan)(const void* value, double number);
    short (*greaterThan)(const void* value, double number);
    void (*add)(double number, const void* value, void* sum);
};

extern "C" {

enum { KXTypeOnlyStandardTypes = 1 }; ///< Stands for the types 0 to 9 where a module says what it supports.

KX_EXPORT extern KXTypeInfo KXTypeInfosTable[20];
KX_EXPORT extern const char* KXDataTypeNames[20];
KX_EXPORT extern const int KXNumDataTypes;

KX_EXPORT int KXSizeOf(int type);                   ///< Bytes per voxel, 0 for an unknown type.
KX_EXPORT const char* KXNameFromDataType(int type); ///< "invalid" for an unknown type.
KX_EXPORT int KXIsFloatType(int type);
KX_EXPORT double KXDataTypeMin(int type); ///< The lowest value, also for floating types.
KX_EXPORT double KXDataTypeMax(int type); ///< The highest value that survives a way through `double`.

/// Make a voxel type the calling thread's current one until the matching pop. The first form returns the type
/// to dispatch on, -1 for an unknown one; the second returns what its pop takes.
KX_EXPORT int KXTypeInfosPushAndSetOutput(int type, int* saved);
KX_EXPORT void KXTypeInfoPop(int saved, int index);
KX_EXPORT int KXTypeInfosPushAndSetBoth(int type);
KX_EXPORT void KXTypeInfosPop(int saved);
}

/// Voxel type 8: a `long double` that has 8 bytes on every platform.
struct KXldouble
{
    double value = 0;

    KXldouble() = default;
    KXldouble(double number) : value(number) {}
    operator double() const { return value; }
};
