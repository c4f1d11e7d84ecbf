/*
 * Draws simple patients as CT volumes for the tests. A section is a stretch of body with the same
 * ellipses in each slice; draw stacks sections upwards, adds a table and noise, and sets a matrix
 * to match. Because the shapes are exact, tests can compare measured areas with Ellipse::area.
 */
#pragma once

#include "CTVolume.h"

#include <random>

/// Bodies made of ellipses, on a table. Lengths are in millimetres from the middle of a slice 450 mm wide.
namespace phantom {

// The noise in draw adds up to 40 either way, so neighbours can overlap: water reaches 40 and
// muscle goes down to 5.
constexpr short air = -1000, lung = -780, fat = -100, water = 0, muscle = 45, table = 200, bone = 700;
// y grows towards the back. The bodies below reach at most y = 115, which leaves 15 mm of air
// above the table.
constexpr double tableTop = 130;

struct Ellipse
{
    double x, y, xRadius, yRadius;
    short value;

    // The radii are in mm, hence the 100: the spine has 3.14 * 16 * 16 / 100, about 8 cm².
    double area() const { return M_PI * xRadius * yRadius / 100; } ///< in cm²
};

/// Later ellipses cover earlier ones.
struct Section
{
    double length;
    std::vector<Ellipse> ellipses;
};

inline const Ellipse trunk{0, 0, 170, 115, fat}, muscles{0, 0, 155, 100, muscle}, spine{0, 65, 16, 16, bone};
inline const Ellipse leftLung{70, -10, 55, 65, lung}, rightLung{-70, -10, 55, 65, lung};

inline const Section crown{24, {{0, 0, 35, 45, fat}, {0, 0, 30, 40, bone}}};
// The bone is a shell 7 mm thick, as the muscle ellipse covers its inside.
inline const Section head{130, {{0, 0, 78, 98, fat}, {0, 0, 72, 92, bone}, {0, 0, 65, 85, muscle}}};
inline const Section neck{70, {{0, 20, 60, 60, fat}, {0, 20, 54, 54, muscle}, {0, 35, 14, 14, bone}}};
inline const Section chest{150, {trunk, muscles, leftLung, rightLung, spine}};
inline const Section belly{120, {trunk, muscles, spine}};
inline const Section pelvis{90, {trunk, muscles, spine, {90, 10, 22, 35, bone}, {-90, 10, 22, 35, bone}}};
inline const Section thighs{
    120,
    {{90, 30, 80, 85, fat},
     {90, 30, 68, 72, muscle},
     {90, 30, 15, 15, bone},
     {-90, 30, 80, 85, fat},
     {-90, 30, 68, 72, muscle},
     {-90, 30, 15, 15, bone}}};
/// Like a head in area and in their share of bone.
inline const Section calves{
    120,
    {{70, 60, 52, 55, fat},
     {70, 60, 46, 49, muscle},
     {60, 40, 15, 15, bone},
     {95, 65, 8, 8, bone},
     {-70, 60, 52, 55, fat},
     {-70, 60, 46, 49, muscle},
     {-60, 40, 15, 15, bone},
     {-95, 65, 8, 8, bone}}};

/// The sections from the lowest to the highest, with noise.
inline CTVolume draw(const std::vector<Section>& sections, double sliceDistance = 3, int size = 300)
{
    const double spacing = 450.0 / size;
    CTVolume volume{size, size, {}, {}};
    volume.toWorld[0][0] = volume.toWorld[1][1] = spacing;
    volume.toWorld[2][2] = sliceDistance;
    volume.toWorld[2][3] = -500;

    // Keeps its default seed, so that each call draws the same noise and the tests can be
    // repeated.
    std::minstd_rand random;
    for (const Section& section : sections) {
        std::vector<short> clean;
        for (int i = 0; i < size * size; ++i) {
            // % and / work on whole numbers before the scaling. With 300 voxels of 1.5 mm, i = 301
            // is column 1, row 1, so x = y = -223.5.
            const double x = i % size * spacing - 225, y = i / size * spacing - 225;
            clean.push_back(y >= tableTop && y < tableTop + 6 && std::abs(x) < 200 ? table : air);
            for (const Ellipse& e : section.ellipses) {
                const double u = (x - e.x) / e.xRadius, v = (y - e.y) / e.yRadius;
                clean.back() = u * u + v * v <= 1 ? e.value : clean.back();
            }
        }
        // A started step counts as a slice: 130 mm give 44 slices at a distance of 3 and 26 at 5.
        for (double z = 0; z < section.length; z += sliceDistance) {
            for (short& value : volume.slices.emplace_back(clean)) {
                // The cast comes before the subtraction, which would otherwise be unsigned and
                // wrap below 40.
                value = short(value + int(random() % 81) - 40);
            }
        }
    }
    return volume;
}

} // namespace phantom
