/*
 * Interleaves or separates planes with AVX2, 32 bytes of each plane per step. find() builds the
 * mask tables once and returns a pointer into them that stays valid, or null where the caller has
 * to copy by itself. As find() is what checks the processor, copy() may only be called on what it
 * returned. Without x86-64, find() gives null and copy() does nothing.
 */
#include "BasaltplaneShuffle.h"

#include <array>
#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>

namespace {

/// A step takes 32 bytes of each plane. The instruction shuffles both halves of a register apart, so on the side of
/// the pixels a register holds 16 bytes of the step's first half and 16 of its second.
template <int Planes, bool IsMerging>
__attribute__((target("avx2"))) void
shuffle(const int8_t (*table)[4][16], const char* from, char* to, int64_t distance, int64_t steps)
{
    using Half = __m128i;
    // Both halves of a register get the same mask, since the shuffle can only pick bytes from
    // within each half.
    __m256i masks[Planes][Planes];
    for (int out = 0; out < Planes; ++out) {
        for (int in = 0; in < Planes; ++in) {
            masks[out][in] =
                _mm256_broadcastsi128_si256(_mm_loadu_si128(reinterpret_cast<const Half*>(table[out][in])));
        }
    }

    for (; steps > 0; --steps, from += IsMerging ? 32 : 32 * Planes, to += IsMerging ? 32 * Planes : 32) {
        const Half* const source = reinterpret_cast<const Half*>(from);
        Half* const target = reinterpret_cast<Half*>(to);
        __m256i read[Planes];
#pragma GCC unroll 4
        for (int in = 0; in < Planes; ++in) {
            // For splitting, the two halves come from places 16 * Planes bytes apart: the same
            // part of the step's first and second half.
            read[in] = IsMerging ? _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from + in * distance))
                                 : _mm256_loadu2_m128i(source + Planes + in, source + in);
        }
#pragma GCC unroll 4
        for (int out = 0; out < Planes; ++out) {
            __m256i bytes = _mm256_setzero_si256();
#pragma GCC unroll 4
            for (int in = 0; in < Planes; ++in) {
                // A negative mask byte yields zero, so OR can join bytes from several registers
                // without disturbing any.
                bytes = _mm256_or_si256(bytes, _mm256_shuffle_epi8(read[in], masks[out][in]));
            }
            if (IsMerging) {
                _mm256_storeu2_m128i(target + Planes + out, target + out, bytes);
            } else {
                _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + out * distance), bytes);
            }
        }
    }
}
} // namespace

const BasaltplaneShuffle* BasaltplaneShuffle::find(Direction direction, int64_t planes, int sampleSize)
{
    static const auto all = [] {
        std::array<std::array<std::array<BasaltplaneShuffle, 4>, maxPlanes - 1>, 2> made;
        for (const Direction way : {Merge, Split}) {
            for (int count = 2; count <= maxPlanes; ++count) {
                for (int power = 0; power < 4; ++power) {
                    made[way][count - 2][power].set(way, count, 1 << power);
                }
            }
        }
        return made;
    }();
    if (planes < 2 || planes > maxPlanes || !__builtin_cpu_supports("avx2")) {
        return nullptr;
    }
    // The sample size must be 1, 2, 4 or 8, whose trailing zero bits give the index 0 to 3.
    return &all[direction][planes - 2][__builtin_ctz(unsigned(sampleSize))];
}

void BasaltplaneShuffle::set(Direction direction, int planes, int sampleSize)
{
    _direction = direction;
    _planes = planes;
    _sampleSize = sampleSize;
    std::memset(_masks, -1, sizeof _masks);
    for (int plane = 0; plane < planes; ++plane) {
        for (int byte = 0; byte < 16; ++byte) {
            // Where this byte of the plane lies among the interleaved pixels. With three planes of
            // one-byte samples, byte 6 of plane 1 is at 6 * 3 + 1 = 19, which is byte 3 of
            // register 1: merging puts byte 6 there, and splitting fetches byte 6 from there.
            const int inPixels = (byte / sampleSize * planes + plane) * sampleSize + byte % sampleSize;
            if (direction == Merge) {
                _masks[inPixels / 16][plane][inPixels % 16] = int8_t(byte);
            } else {
                _masks[plane][inPixels / 16][byte] = int8_t(inPixels % 16);
            }
        }
    }
}

int64_t BasaltplaneShuffle::copy(const char* from, char* to, int64_t distance, int64_t pixels) const
{
    static const decltype(&shuffle<2, true>) functions[2][maxPlanes - 1] = {
        {shuffle<2, true>, shuffle<3, true>, shuffle<4, true>},
        {shuffle<2, false>, shuffle<3, false>, shuffle<4, false>},
    };
    // 100 pixels of 2 bytes make 200 / 32 = 6 steps, which are 96 pixels; the last 4 are left to
    // the caller.
    const int64_t steps = pixels * _sampleSize / 32;
    functions[_direction][_planes - 2](_masks, from, to, distance, steps);
    return steps * 32 / _sampleSize;
}

#else

const BasaltplaneShuffle* BasaltplaneShuffle::find(Direction, int64_t, int)
{
    return nullptr;
}

int64_t BasaltplaneShuffle::copy(const char*, char*, int64_t, int64_t) const
{
    return 0;
}

#endif
