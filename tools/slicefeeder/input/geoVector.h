#pragma once

#include <cmath>
#include <ostream>

/// A point or a direction in the patient's coordinate system, in mm.
struct geoVector
{
    geoVector operator+(const geoVector& other) const { return {x + other.x, y + other.y, z + other.z}; }
    geoVector operator-(const geoVector& other) const { return {x - other.x, y - other.y, z - other.z}; }
    geoVector operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
    double dot(const geoVector& other) const { return x * other.x + y * other.y + z * other.z; }
    geoVector cross(const geoVector& other) const
    {
        return {y * other.z - other.y * z, z * other.x - other.z * x, x * other.y - other.x * y};
    }
    double length() const { return std::sqrt(dot(*this)); }
    /// A vector without length stays as it is.
    geoVector normalized() const
    {
        const double size = length();
        return size > 0 ? geoVector{x / size, y / size, z / size} : *this;
    }
    bool isZero() const { return x == 0 && y == 0 && z == 0; }

    double x = 0;
    double y = 0;
    double z = 0;
};

inline std::ostream& operator<<(std::ostream& stream, const geoVector& vector)
{
    return stream << vector.x << ' ' << vector.y << ' ' << vector.z;
}
