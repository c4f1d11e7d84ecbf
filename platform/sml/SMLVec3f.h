#pragma once

#include <cmath>

/// Exact, not an estimate.
inline float InverseSqrt(float value)
{
    return 1.0f / std::sqrt(value);
}

/// A point or direction in space.
struct SMLVec3f
{
    static const SMLVec3f ZERO;
    static const SMLVec3f ONE;

    constexpr SMLVec3f() = default;
    constexpr SMLVec3f(float newX, float newY, float newZ) : x(newX), y(newY), z(newZ) {}
    constexpr explicit SMLVec3f(const float* three) : x(three[0]), y(three[1]), z(three[2]) {}

    float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    bool operator==(const SMLVec3f& other) const { return x == other.x && y == other.y && z == other.z; }
    bool operator!=(const SMLVec3f& other) const { return !(*this == other); }

    SMLVec3f operator-() const { return {-x, -y, -z}; }
    SMLVec3f operator+(const SMLVec3f& other) const { return {x + other.x, y + other.y, z + other.z}; }
    SMLVec3f operator-(const SMLVec3f& other) const { return {x - other.x, y - other.y, z - other.z}; }
    SMLVec3f operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
    SMLVec3f operator/(float divisor) const { return {x / divisor, y / divisor, z / divisor}; }
    SMLVec3f& operator+=(const SMLVec3f& other) { return *this = *this + other; }
    SMLVec3f& operator-=(const SMLVec3f& other) { return *this = *this - other; }
    SMLVec3f& operator*=(float factor) { return *this = *this * factor; }

    float Dot(const SMLVec3f& other) const { return x * other.x + y * other.y + z * other.z; }
    SMLVec3f Cross(const SMLVec3f& other) const
    {
        return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
    }
    float Length() const { return float(std::sqrt(double(x) * x + double(y) * y + double(z) * z)); }

    /// The zero vector stays as it is.
    SMLVec3f Normalized() const
    {
        const float length = Length();
        return length > 0 ? *this / length : *this;
    }
    void Normalize() { *this = Normalized(); }

    float x = 0;
    float y = 0;
    float z = 0;
};

inline const SMLVec3f SMLVec3f::ZERO{0, 0, 0};
inline const SMLVec3f SMLVec3f::ONE{1, 1, 1};
