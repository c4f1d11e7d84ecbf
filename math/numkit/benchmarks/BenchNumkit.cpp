#include "BestTime.h"
#include "Distributions.h"
#include "MinimalDistancePointClouds.h"

#include <boost/math/distributions/students_t.hpp>
#include <nanoflann.hpp>

#include <malloc.h>
#include <random>

namespace {

using Points = std::vector<kx::Tvec3>;
using Student = boost::math::students_t_distribution<
    double, boost::math::policies::policy<boost::math::policies::promote_double<false>>>;

std::mt19937 randomBits(1);
volatile double sink;

Points sphereSurface(size_t count, double radius, double centreX)
{
    std::normal_distribution<double> normal;
    Points points(count);
    for (kx::Tvec3& point : points) {
        const kx::Tvec3 direction{normal(randomBits), normal(randomBits), normal(randomBits)};
        const double scale = radius / direction.length();
        point = {centreX + direction[0] * scale, direction[1] * scale, direction[2] * scale};
    }
    return points;
}

Points cube(size_t count)
{
    std::uniform_real_distribution<double> any(0, 100);
    Points points(count);
    for (kx::Tvec3& point : points) {
        point = {any(randomBits), any(randomBits), any(randomBits)};
    }
    return points;
}

double ourDistance(const Points& first, const Points& second, int entries)
{
    Numkit::MinimalDistancePointClouds search;
    search.setNumEntries(entries);
    search.setPointSets(first, second);
    kx::Tvec3 a, b;
    search.computeDistance(a, b);
    return kx::Tvec3(a[0] - b[0], a[1] - b[1], a[2] - b[2]).length();
}

struct PeerCloud
{
    size_t kdtree_get_point_count() const { return points.size(); }
    float kdtree_get_pt(size_t i, size_t axis) const { return points[i][axis]; }
    template <class Box> bool kdtree_get_bbox(Box&) const { return false; }
    std::vector<Numkit::FloatPoint> points;
};

double peerDistance(const Points& first, const Points& second)
{
    const PeerCloud cloud{Numkit::toFloatPoints(second)};
    const nanoflann::KDTreeSingleIndexAdaptor<nanoflann::L2_Simple_Adaptor<float, PeerCloud>, PeerCloud, 3> tree(
        3, cloud);
    float best = HUGE_VALF;
    for (const Numkit::FloatPoint& point : Numkit::toFloatPoints(first)) {
        uint32_t index = 0;
        float square = 0;
        tree.knnSearch(point.data(), 1, &index, &square);
        best = std::min(best, square);
    }
    return std::sqrt(best);
}

size_t bytesInUse()
{
    return mallinfo2().uordblks + mallinfo2().hblkhd;
}

void closestPair(const char* what, const Points& first, const Points& second, int entries, int rounds)
{
    double ours = 0, theirs = 0;
    compareTimes(
        what, "nanoflann", [&] { ours = ourDistance(first, second, entries); },
        [&] { theirs = peerDistance(first, second); }, rounds);
    const size_t before = bytesInUse();
    Numkit::MinimalDistancePointClouds search;
    search.setNumEntries(entries);
    search.setPointSets(first, second);
    std::printf(
        "    distances %.6f and %.6f, %zu bytes a point\n", ours, theirs,
        (bytesInUse() - before) / (first.size() + second.size()));
}

/// 10,000 calls: n from 1 to 100, each with 100 values.
template <class Function> auto sweep(double from, double to, Function function)
{
    return [=] {
        for (int n = 1; n <= 100; ++n) {
            for (int i = 0; i < 100; ++i) {
                sink = function(from + (to - from) * i / 99, n);
            }
        }
    };
}
} // namespace

int main()
{
    closestPair(
        "two spheres, 100,000 points each", sphereSurface(100'000, 50, 0), sphereSurface(100'000, 50, 110), -1, 5);
    closestPair(
        "a sphere in a sphere, 100,000 each", sphereSurface(100'000, 40, 0), sphereSurface(100'000, 50, 0), -1, 1);
    closestPair("one cube, a million each", cube(1'000'000), cube(1'000'000), -1, 1);
    closestPair("one cube, a million each, 10 entries", cube(1'000'000), cube(1'000'000), 10, 1);
    compareTimes("tcdf, 10,000 calls", "Boost.Math", sweep(-5, 5, tcdf), sweep(-5, 5, [](double t, int n) {
                     return cdf(Student(n), t);
                 }));
    compareTimes(
        "critical_tValue, 10,000 calls", "Boost.Math", sweep(0.0005, 0.1, critical_tValue),
        sweep(0.0005, 0.1, [](double p, int n) { return quantile(complement(Student(n), p / 2)); }));
}
