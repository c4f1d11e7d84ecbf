#pragma once

#include <cstdint>

/// Values of tags from one element type to another. Results: 805 when a value was cut, 806 when precision may be lost,
/// 803 for a type that doesn't exist. `count` receives the number of source elements, for text that of its characters
/// with the zero byte, and for numbers from text how many there are.
namespace BasaltTagConversion {

int toInt(const void* source, int count, int type, int bits, int capacity, int* done, int32_t* target);
int toFloat(const void* source, int count, int type, int bits, int capacity, int* done, float* target);
int toString(const void* source, int count, int type, int bits, int capacity, int* done, char* target);
int fromInt(const int32_t* source, int count, int type, int bits, int capacity, int* done, void* target);
int fromFloat(const float* source, int count, int type, int bits, int capacity, int* done, void* target);
int fromString(const char* source, int count, int type, int bits, int capacity, int* done, void* target);

} // namespace BasaltTagConversion
