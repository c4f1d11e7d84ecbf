/*
 * Three numbers that are added, scaled, compared and shifted together. The operators that take a
 * single number spread it into a tuple and hand it to the tuple operator, so both forms round and
 * overflow by the same rules of T.
 */
#pragma once

#include <algorithm>

/// A position or extent in voxels. All arithmetic is by component.
template <class T> struct TTuple3
{
    constexpr TTuple3() = default;
    constexpr TTuple3(T newX, T newY, T newZ) : x(newX), y(newY), z(newZ) {}
    constexpr explicit TTuple3(T all) : x(all), y(all), z(all) {}
    // Converts each component as a cast does: from float to int the fraction is cut, so -1.5
    // becomes -1. Being explicit, it lets such a loss show at the call.
    template <class Other>
    constexpr explicit TTuple3(const TTuple3<Other>& other) : x(T(other.x)), y(T(other.y)), z(T(other.z))
    {
    }

    void set(T newX, T newY, T newZ) { *this = {newX, newY, newZ}; }
    // An axis other than 0 and 1 means z; nothing checks the range.
    T& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    T operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    bool operator==(const TTuple3& other) const { return x == other.x && y == other.y && z == other.z; }
    bool operator!=(const TTuple3& other) const { return !(*this == other); }

    TTuple3 operator+(const TTuple3& other) const { return {x + other.x, y + other.y, z + other.z}; }
    TTuple3 operator-(const TTuple3& other) const { return {x - other.x, y - other.y, z - other.z}; }
    TTuple3 operator*(const TTuple3& other) const { return {x * other.x, y * other.y, z * other.z}; }
    // For integers this rounds toward 0, unlike >>: -3 / 2 is -1, but -3 >> 1 is -2. No component
    // of other may be 0 then.
    TTuple3 operator/(const TTuple3& other) const { return {x / other.x, y / other.y, z / other.z}; }
    TTuple3 operator+(T value) const { return *this + TTuple3(value); }
    TTuple3 operator-(T value) const { return *this - TTuple3(value); }
    TTuple3 operator*(T value) const { return *this * TTuple3(value); }
    TTuple3 operator/(T value) const { return *this / TTuple3(value); }
    friend TTuple3 operator/(T value, const TTuple3& tuple) { return TTuple3(value) / tuple; }
    TTuple3& operator+=(const TTuple3& other) { return *this = *this + other; }
    /// Rounds down, below 0 too.
    TTuple3 operator>>(int bits) const { return {x >> bits, y >> bits, z >> bits}; }

    T smallest() const { return std::min({x, y, z}); }
    T largest() const { return std::max({x, y, z}); }

    // For integers the result is rounded toward a, so the order matters: 0 and 3 give 1, but 3 and
    // 0 give 2.
    static TTuple3 midpoint(const TTuple3& a, const TTuple3& b) { return a + (b - a) / 2; }
    static TTuple3 minimum(const TTuple3& a, const TTuple3& b)
    {
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
    }
    static TTuple3 maximum(const TTuple3& a, const TTuple3& b)
    {
        return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
    }

    T x = 0;
    T y = 0;
    T z = 0;
};

using bxInt3 = TTuple3<int>;
using bxFloat3 = TTuple3<float>;
