/*
 * Arithmetic on six-dimensional voxel positions and extents. Operators, products and strides go
 * through the private add, sub and mul, which define what happens on overflow. A position in a
 * dense block becomes a linear offset by taking strides() of the block's extent and then dot() of
 * position and strides. Access by number goes through component(), which the loops in divCeil()
 * and print() rely on.
 */
#pragma once

#include "kxTraceBuffer.h"
#include "kxTypeDefs.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <string>
#include <type_traits>

namespace kx {

/// A position, extent or distance along the six dimensions x, y, z, c (channel), t (time) and u (user).
///
/// Sums and products wrap around on overflow.
template <class intT> class TVector
{
public:
    intT x = 0, y = 0, z = 0, c = 0, t = 0, u = 0;

    TVector() = default;
    // Sets all six components to the value; explicit, so that a plain number does not silently
    // turn into a vector.
    explicit TVector(intT value) : x(value), y(value), z(value), c(value), t(value), u(value) {}
    TVector(intT px, intT py, intT pz, intT pc, intT pt, intT pu) : x(px), y(py), z(pz), c(pc), t(pt), u(pu) {}

    void set(const TVector& other) { *this = other; }

    /// Components by number, 0 to 5 for x to u.
    intT& operator[](int i) { return this->*component(i); }
    intT operator[](int i) const { return this->*component(i); }

    bool operator==(const TVector& o) const
    {
        return x == o.x && y == o.y && z == o.z && c == o.c && t == o.t && u == o.u;
    }
    bool operator!=(const TVector& other) const { return !(*this == other); }

    TVector operator+(const TVector& o) const
    {
        return {add(x, o.x), add(y, o.y), add(z, o.z), add(c, o.c), add(t, o.t), add(u, o.u)};
    }
    TVector operator-(const TVector& o) const
    {
        return {sub(x, o.x), sub(y, o.y), sub(z, o.z), sub(c, o.c), sub(t, o.t), sub(u, o.u)};
    }
    TVector operator+(intT value) const { return *this + TVector(value); }

    // For an extent this is its number of voxels, and 0 as soon as one component is 0.
    intT componentProduct() const { return mul(mul(mul(x, y), mul(z, c)), mul(t, u)); }

    static intT dot(const TVector& a, const TVector& b)
    {
        return add(
            add(add(mul(a.x, b.x), mul(a.y, b.y)), add(mul(a.z, b.z), mul(a.c, b.c))),
            add(mul(a.t, b.t), mul(a.u, b.u)));
    }

    static TVector componentMin(const TVector& a, const TVector& b)
    {
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z),
                std::min(a.c, b.c), std::min(a.t, b.t), std::min(a.u, b.u)};
    }
    static TVector componentMax(const TVector& a, const TVector& b)
    {
        return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z),
                std::max(a.c, b.c), std::max(a.t, b.t), std::max(a.u, b.u)};
    }

    /// The voxel distances of a dense block with this extent, x fastest.
    TVector strides(intT xStride = 1) const
    {
        // Each stride is the previous one times the extent of the previous dimension; the extent
        // in u is not needed. For 512 x 512 x 100 the strides begin 1, 512, 262144, 26214400, so
        // voxel (3, 2, 1) lies at 3 + 1024 + 262144 = 263171.
        TVector result;
        result.x = xStride;
        result.y = mul(result.x, x);
        result.z = mul(result.y, y);
        result.c = mul(result.z, z);
        result.t = mul(result.c, c);
        result.u = mul(result.t, t);
        return result;
    }

    /// How many blocks of extent `divisor` cover this one. A zero component is a fatal error and throws.
    TVector divCeil(const TVector& divisor) const
    {
        try {
            TVector result;
            // Every divisor is checked before the first division, since an integer division by
            // zero is undefined.
            for (int i = 5; i >= 0; --i) {
                if (divisor[i] == 0) {
                    KXPrintAndNotifyFatal("kxVector", __LINE__, 41);
                    throw 41;
                }
            }
            for (int i = 0; i < 6; ++i) {
                const intT quotient = (*this)[i] / divisor[i];
                // Division cuts towards zero, which already rounds up when the signs differ. Only
                // a remainder with equal signs needs one more: 10 by 4 gives 2 and becomes 3,
                // while -10 by 4 stays -2.
                const bool rest = (*this)[i] % divisor[i] != 0 && ((*this)[i] < 0) == (divisor[i] < 0);
                result[i] = quotient + (rest ? 1 : 0);
            }
            return result;
        } catch (...) {
            KXPrintAndNotifyFatal("kxVector", __LINE__, 1);
            throw;
        }
    }

    /// The components as text, each right-aligned in `width` characters unless that is negative.
    std::string print(
        const std::string& prefix, const std::string& separator, const std::string& terminator, short width = -1) const
    {
        KX_TRACE("TVector<intT>::copy");
        try {
            std::string text = prefix;
            for (int i = 0; i < 6; ++i) {
                // Enough for any 64-bit number, which takes at most 20 characters with its sign,
                // plus the zero.
                char number[32];
                std::snprintf(number, sizeof number, "%lld", static_cast<long long>((*this)[i]));
                const std::string digits(number);
                // With width 5, "42" gets three blanks in front. Longer numbers are never cut, so
                // columns can shift.
                if (width > static_cast<int>(digits.size())) {
                    text.append(static_cast<size_t>(width) - digits.size(), ' ');
                }
                text += digits;
                text += i < 5 ? separator : terminator;
            }
            return text;
        } catch (...) {
            KXPrintAndNotifyFatal("kxVector", 804, 1);
            throw;
        }
    }

private:
    using Wrapping = std::make_unsigned_t<intT>;

    // Signed overflow is undefined in C++, so the three helpers calculate in the unsigned type,
    // where it wraps, and convert back.
    static intT add(intT a, intT b) { return static_cast<intT>(static_cast<Wrapping>(a) + static_cast<Wrapping>(b)); }
    static intT sub(intT a, intT b) { return static_cast<intT>(static_cast<Wrapping>(a) - static_cast<Wrapping>(b)); }
    static intT mul(intT a, intT b) { return static_cast<intT>(static_cast<Wrapping>(a) * static_cast<Wrapping>(b)); }

    static intT TVector::* component(int i)
    {
        // Pointers to members give numbered access without assuming how the components lie in
        // memory. The index is not checked; it must be 0 to 5.
        static constexpr intT TVector::* all[6] = {&TVector::x, &TVector::y, &TVector::z,
                                                   &TVector::c, &TVector::t, &TVector::u};
        return all[i];
    }
};

template <class intT> intT componentProduct(const TVector<intT>& vector)
{
    return vector.componentProduct();
}

using ImageVector = TVector<KXint64>;

} // namespace kx
