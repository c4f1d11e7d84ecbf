#include "MainAxisPCA.h"
#include "MinimalDistancePointClouds.h"
#include "SymmetricMatrices.h"

#include <gtest/gtest.h>

#include <random>

using namespace Numkit;
using kx::Tvec3;
using Points = std::vector<Tvec3>;

namespace {

double dot(const Tvec3& a, const Tvec3& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

double distance(const Tvec3& a, const Tvec3& b)
{
    return Tvec3(a[0] - b[0], a[1] - b[1], a[2] - b[2]).length();
}

std::array<Tvec3, 3> axesOf(const MainAxisPCA& pca)
{
    std::array<Tvec3, 3> axes;
    pca.getMainAxis(axes[0], axes[1], axes[2]);
    return axes;
}

/// The axis that is parallel to a direction, or 3.
size_t axisAlong(const MainAxisPCA& pca, const Tvec3& direction)
{
    const auto axes = axesOf(pca);
    const auto isParallel = [&](const Tvec3& axis) { return std::abs(std::abs(dot(axis, direction)) - 1) < 1e-5; };
    return std::find_if(axes.begin(), axes.end(), isParallel) - axes.begin();
}

enum Shape { Cloud, OnePoint, Line, Plane, Voxels, ManyEqual, Clusters, ShapeCount };

/// Coordinates are floats already, so that brute force sees what the search sees.
Points randomSet(std::mt19937& random, int shape, size_t count, float shift)
{
    std::uniform_real_distribution<float> any(0, 10);
    Points points(shape == OnePoint ? 1 : count);
    for (Tvec3& point : points) {
        const float x = any(random), y = any(random), z = any(random);
        FloatPoint p{x, y, z};
        if (shape == Line) {
            p = {x, 2 * x, 3};
        } else if (shape == Plane) {
            p = {x, 5, z};
        } else if (shape == Voxels) {
            p = {std::floor(x), std::floor(y), std::floor(z)};
        } else if (shape == ManyEqual && x > 1) {
            p = {y < 5 ? 1.f : 7.f, 2, 3};
        } else if (shape == Clusters) {
            p = {std::floor(x / 4) + y * 1e-5f, z * 1e-5f, x * 1e-5f};
        }
        point = {p[0] + shift, p[1], p[2]};
    }
    return points;
}

double bruteForce(const Points& first, const Points& second)
{
    double best = HUGE_VAL;
    for (const Tvec3& a : first) {
        for (const Tvec3& b : second) {
            best = std::min(best, distance(a, b));
        }
    }
    return best;
}

double found(MinimalDistancePointClouds& search, const Points& first, const Points& second)
{
    Tvec3 a(-1, -1, -1), b = a;
    search.computeDistance(a, b);
    EXPECT_NE(std::find(first.begin(), first.end(), a), first.end());
    EXPECT_NE(std::find(second.begin(), second.end(), b), second.end());
    return distance(a, b);
}
} // namespace

TEST(MainAxisPCA, FindsATurnedAndMovedBox)
{
    const Tvec3 axes[3] = {{2 / 3., 2 / 3., 1 / 3.}, {-2 / 3., 1 / 3., 2 / 3.}, {1 / 3., -2 / 3., 2 / 3.}};
    const double sides[3] = {4, 18, 10};
    const Tvec3 centre(30, -20, 7);
    Points points;
    const auto add = [&](std::array<double, 3> share) {
        Tvec3& point = points.emplace_back(centre);
        for (int k = 0; k < 9; ++k) {
            point[k % 3] += share[k / 3] * sides[k / 3] * axes[k / 3][k % 3];
        }
    };
    for (int corner = 0; corner < 8; ++corner) {
        add({(corner & 1) - 0.5, (corner >> 1 & 1) - 0.5, (corner >> 2) - 0.5});
    }
    add({0, 0.5, 0}); // moves the barycentre, not the box

    MainAxisPCA original;
    original.computeMainAxis(points);
    const MainAxisPCA pca = original;
    original.computeMainAxis({});

    float extension[4] = {};
    pca.getExtension(extension[0], extension[1], extension[2]);
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(extension[axisAlong(pca, axes[i])], sides[i], 1e-4);
        EXPECT_NEAR(pca.getBaryCenter()[i], centre[i] + axes[1][i], 1e-4);
    }
    EXPECT_LT(distance(pca.getMidPoint(), centre), 1e-4);
    EXPECT_NEAR(pca.getLargestExtension(), 18, 1e-4);
    const std::unique_ptr<float[]> largest(pca.getLargestMainAxis());
    EXPECT_NEAR(std::abs(dot(toVector(largest.get()), axes[1])), 1, 1e-5);
}

TEST(MainAxisPCA, AgreesWithTheEigenvectorsOfTheCovariance)
{
    std::mt19937 random(1);
    std::normal_distribution<double> normal;
    for (int trial = 0; trial < 100; ++trial) {
        const double a = normal(random), b = normal(random), c = normal(random);
        Points points(200);
        Tvec3 mean;
        for (Tvec3& p : points) {
            const double x = 5 * normal(random), y = 2 * normal(random), z = normal(random);
            p = {x + a * y + 9, y + b * z, z + c * x};
            mean = {mean[0] + p[0] / 200, mean[1] + p[1] / 200, mean[2] + p[2] / 200};
        }
        double packed[6] = {}, values[3], vectors[9];
        for (const Tvec3& p : points) {
            for (int j = 0, at = 0; j < 3; ++j) {
                for (int i = 0; i <= j; ++i) {
                    packed[at++] += (p[i] - mean[i]) * (p[j] - mean[j]);
                }
            }
        }
        ASSERT_EQ(eigenAnalysis(values, vectors, packed, 3, nullptr), 0);
        MainAxisPCA pca;
        pca.computeMainAxis(points);
        for (int k = 0; k < 9; k += 3) {
            EXPECT_LT(axisAlong(pca, {vectors[k], vectors[k + 1], vectors[k + 2]}), 3u) << trial;
        }
    }
}

TEST(MainAxisPCA, TenMillionPointsKeepTheirBarycentre)
{
    Points points(10'000'000);
    for (size_t i = 0; i < points.size(); ++i) {
        points[i] = {495.5 + i % 10, 450.5 + i % 100, 499.75 + i % 2 * 0.5};
    }
    MainAxisPCA pca;
    pca.computeMainAxis(points);
    EXPECT_LT(distance(pca.getBaryCenter(), {500, 500, 500}), 0.001);
}

TEST(MainAxisPCA, TiesAndNoPoints)
{
    const std::array<Tvec3, 3> xyz{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    MainAxisPCA pca;
    EXPECT_EQ(axesOf(pca), xyz);
    pca.computeMainAxis({{-1.5, 1, 1}, {3.5, 1, 1}, {1, -1.5, 1}, {1, 3.5, 1}, {1, 1, 0.5}, {1, 1, 1.5}, {NAN, 0, 0}});
    EXPECT_EQ(axesOf(pca), xyz);
    EXPECT_EQ(pca.getLargestExtension(), 5);
    EXPECT_EQ(std::unique_ptr<float[]>(pca.getLargestMainAxis())[0], 1);

    pca.computeMainAxis({});
    EXPECT_EQ(pca.getLargestExtension(), 0);
    EXPECT_EQ(pca.getBaryCenter(), Tvec3());
    EXPECT_EQ(pca.getMidPoint(), Tvec3());
}

TEST(ClosestPair, EqualsBruteForce)
{
    const std::pair<int, int> parameters[] = {{-1, -1}, {10, -1}, {2, -1}, {8, 3}, {0, 0}, {-1, 4}, {2, 1000}, {50, 2}};
    std::mt19937 random(2);
    int approximated = 0;
    for (int trial = 0; trial < 800; ++trial) {
        SCOPED_TRACE(trial);
        const float shift = std::array{0.f, 0.37f, 6.f, 25.f}[random() % 4];
        Points first = randomSet(random, trial % ShapeCount, 1 + random() % 600, shift);
        const Points second = randomSet(random, trial / ShapeCount % ShapeCount, 1 + random() % 600, 0);
        MinimalDistancePointClouds search;
        const auto [entries, partition] = parameters[trial % 8];
        partition == -1 ? search.setNumEntries(entries) : search.setParams(entries, partition);
        search.setPointSets(first, second);
        const double truth = bruteForce(first, second);
        EXPECT_NEAR(found(search, first, second), truth, truth < 2e-7 ? 2e-7 : 1e-14);

        const float error = trial % 2 ? 0.1f : 2.5f;
        search.setError(error);
        const double rough = found(search, first, second);
        EXPECT_LE(rough, (1 + std::min(error, 1.f)) * truth + 2e-7);
        approximated += rough > truth + 2e-7;

        search.setError(-1);
        first = randomSet(random, int(random() % ShapeCount), 300, shift);
        first.size() == 1 ? search.setFirstSinglePoint(first[0]) : search.setFirstPointSet(first);
        EXPECT_NEAR(found(search, first, second), bruteForce(first, second), 2e-7);
    }
    EXPECT_GT(approximated, 0) << "an error set after the trees were built had no effect";
}

// Comparing all pairs, or all cells of the roots, would run into the time limit of the tests.
TEST(ClosestPair, LargeSetsEnd)
{
    std::mt19937 random(3);
    for (const auto& [shape, entries] : {std::pair{Cloud, -1}, {Cloud, 2}, {ManyEqual, -1}, {Plane, 10}}) {
        Points first = randomSet(random, shape, 300'000, 0.25);
        Points second = randomSet(random, shape, 300'000, 0);
        first[777] = {0.5f, 0.001f, 0.5f};
        second[99'999] = {0.5f, 0.0010002f, 0.5f};
        MinimalDistancePointClouds search;
        search.setNumEntries(entries);
        search.setPointSets(first, second);
        EXPECT_LT(found(search, first, second), 3e-7);
    }
}

TEST(ClosestPair, ASpeckInAShellAndAFarOutlierEnd)
{
    std::mt19937 random(4);
    std::normal_distribution<float> normal;
    const auto rounded = [](double x) { return std::round(x * 0x1p17) / 0x1p17; }; // fits a float
    Points shell(300'000), speck(300'000);
    for (size_t i = 0; i < shell.size(); ++i) {
        const Tvec3 d{normal(random), normal(random), normal(random)};
        const double scale = 50 / d.length();
        shell[i] = {rounded(d[0] * scale), rounded(d[1] * scale), rounded(d[2] * scale)};
        speck[i] = {rounded(d[0] / 1000), rounded(d[1] / 1000), rounded(d[2] / 1000)};
    }
    speck[1] = {0x1p-7, 0, 0};
    MinimalDistancePointClouds search;
    search.setPointSets(shell, speck);
    EXPECT_NEAR(found(search, shell, speck), 50 - 0x1p-7, 2e-5);

    speck[0] = {0x1p60, 0x1p60, 0x1p60};
    shell[0] = {0x1p61, 0x1p61, 0x1p61};
    search.setPointSets(speck, shell);
    EXPECT_NEAR(found(search, speck, shell), 50 - 0x1p-7, 2e-5);
}

TEST(ClosestPair, EmptySetsOddPointsAndCopies)
{
    auto search = std::make_unique<MinimalDistancePointClouds>();
    search->verbose(true);
    float unused = 0;
    float *a = &unused, *b = &unused;
    search->computeDistance(a, b);
    EXPECT_FALSE(a || b);

    search->setPointSets({{NAN, 0, 0}, {0, 1e300, 0}}, {{3e38, 0, 0}, {0, HUGE_VAL, 0}, {2e38, 0, 0}, {3e38, 1, 1}});
    Tvec3 p(1, 2, 3), q;
    testing::internal::CaptureStdout();
    search->computeDistance(p, q);
    EXPECT_EQ(
        testing::internal::GetCapturedStdout(),
        "MinimalDistancePointClouds::computeDistance: resulting points were NULL\n");
    EXPECT_EQ(p, Tvec3(1, 2, 3));

    search->setFirstSinglePoint({-3e38, 0, 0});
    MinimalDistancePointClouds copy = *search;
    search.reset();
    copy.computeDistance(a, b);
    ASSERT_TRUE(a && b);
    EXPECT_EQ(b[0], 2e38f);
    EXPECT_EQ(copy.getHashTable(), nullptr);
}

TEST(TileSphere, WorksOnItsOwn)
{
    MinimalDistancePointClouds owner;
    std::vector<FloatPoint> lattice;
    for (int i = 0; i < 27; ++i) {
        lattice.push_back({float(i % 3), float(i / 3 % 3), float(i / 9)});
    }
    TileSphere tree(&owner, 2, 9, 0);
    tree.setBB(0, 2, 0, 2, 0, 2);
    for (FloatPoint& point : lattice) {
        tree.addPoint(point.data());
    }
    tree.getDeFactoSize();
    // Points on shared faces lie in one cell each: else every cell would hold 8, or split.
    int depth = 0, used = 0, leaves = 0, most = 0;
    tree.getStatistics(depth, used, leaves, most);
    EXPECT_EQ((std::array{depth, used, leaves, most}), (std::array{2, 9, 8, 8}));

    float outside[3] = {2, 5, 6};
    TileSphere single;
    single.setParameter(&owner, 2, 4, 0);
    float *own = nullptr, *other = nullptr;
    EXPECT_EQ(tree.computeDistance(&single, own, other), -1);
    single.addPoint(outside);
    single.getDeFactoSize();
    EXPECT_EQ(tree.computeDistance(&single, own, other), 5);
    EXPECT_EQ(own, lattice.back().data());
    EXPECT_EQ(tree.computeDistance(nullptr, own, other), 5);
}

TEST(TileSphereHashTable, TellsPairsApartBeyondSixteenBits)
{
    MinimalDistancePointClouds owner;
    std::vector<TileSphere> spheres;
    for (int i = 0; i < 70'000; ++i) {
        spheres.emplace_back(&owner, 2, 2, 0);
    }
    owner.setPointSets({{0, 0, 0}}, {{1, 1, 1}});
    Tvec3 a, b;
    owner.computeDistance(a, b);
    EXPECT_GT(owner.getUniqueIndex(), spheres.back().getSphereIndex());

    TileSphereHashTable table;
    for (int i = 65'536; i < 70'000; ++i) {
        table.addPair(&spheres[7], &spheres[i]);
    }
    for (int i = 0; i < 70'000; ++i) {
        ASSERT_EQ(table.existPair(&spheres[i], &spheres[7]), i >= 65'536);
    }
    unsigned added = 0, hits = 0, misses = 0;
    table.getStatistics(added, hits, misses);
    EXPECT_EQ((std::array{added, hits, misses}), (std::array{4464u, 4464u, 65'536u}));
}
