#include "alg/Kernels.h"

#include <algorithm>
#include <numeric>

// The choice is made while the library loads, too early for the thread sanitizer.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__)
#define ALSO_FOR_AVX2 __attribute__((target_clones("avx2", "default")))
#else
#define ALSO_FOR_AVX2
#endif

namespace alg::kernels {

// The compiler may not reorder one sum, but it can keep independent ones in vector registers.
ALSO_FOR_AVX2 double dot(const float* a, const float* b, int count)
{
    constexpr int lanes = 32;
    double sums[lanes] = {};
    int i = 0;
    for (; i + lanes <= count; i += lanes) {
        for (int lane = 0; lane < lanes; ++lane) {
            sums[lane] += double(a[i + lane]) * b[i + lane];
        }
    }
    for (; i < count; ++i) {
        sums[0] += double(a[i]) * b[i];
    }
    return std::accumulate(sums, sums + lanes, 0.0);
}

ALSO_FOR_AVX2 double
advance(float* __restrict x, float* __restrict r, const float* p, const float* q, float step, int count)
{
    constexpr int cached = 2048;
    double square = 0;
    for (int begin = 0; begin < count; begin += cached) {
        const int end = std::min(count, begin + cached);
        for (int i = begin; i < end; ++i) {
            x[i] += step * p[i];
            r[i] += step * q[i];
        }
        square += dot(r + begin, r + begin, end - begin);
    }
    return square;
}

ALSO_FOR_AVX2 void scaleAndSubtract(float* __restrict p, float factor, const float* z, int count)
{
    for (int i = 0; i < count; ++i) {
        p[i] = factor * p[i] - z[i];
    }
}

ALSO_FOR_AVX2 void divideOrZero(float* __restrict result, const float* a, const float* b, int count)
{
    for (int i = 0; i < count; ++i) {
        // Without a branch, which would keep the loop from being vectorised.
        const float isZero = b[i] == 0;
        result[i] = a[i] * (1 - isZero) / (b[i] + isZero);
    }
}

ALSO_FOR_AVX2 void
addBandProducts(float* __restrict result, const float* const* bands, const float* const* factors, int count)
{
    for (int i = 0; i < count; ++i) {
        float sum = 0;
        for (int b = 0; b < BandsAtOnce; ++b) {
            sum += bands[b][i] * factors[b][i];
        }
        result[i] += sum;
    }
}
} // namespace alg::kernels
