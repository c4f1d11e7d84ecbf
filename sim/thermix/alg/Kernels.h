#pragma once

/// The loops in which a solve spends its time, each compiled for processors with and without AVX2. Both give the same
/// bits. An array that is written overlaps no other.
namespace alg::kernels {

/// Summed in double.
double dot(const float* a, const float* b, int count);

/// x += step p and r += step q; returns r . r
double advance(float* x, float* r, const float* p, const float* q, float step, int count);

/// p = factor p - z
void scaleAndSubtract(float* p, float factor, const float* z, int count);

/// result = a / b, and 0 where b is 0
void divideOrZero(float* result, const float* a, const float* b, int count);

constexpr int BandsAtOnce = 9;

/// result[i] += the sum over b of bands[b][i] factors[b][i]
void addBandProducts(float* result, const float* const* bands, const float* const* factors, int count);
} // namespace alg::kernels
