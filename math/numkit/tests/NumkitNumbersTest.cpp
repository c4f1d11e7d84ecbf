#include "Distributions.h"
#include "ScalarSearches.h"
#include "SymmetricMatrices.h"
#include "TensorShapes.h"

#include <boost/math/distributions/fisher_f.hpp>
#include <boost/math/distributions/students_t.hpp>
#include <gtest/gtest.h>

#include <climits>
#include <dlfcn.h>
#include <functional>
#include <random>

namespace {

using Numbers = std::vector<double>;
using Shape = std::unique_ptr<Numkit::QuantificationFunction, decltype(&DeleteTensorShape)>;

Shape shape(int type)
{
    return {NewTensorShape(type), DeleteTensorShape};
}

double element(const Numbers& packed, int i, int j)
{
    return packed[std::min(i, j) + std::max(i, j) * (std::max(i, j) + 1) / 2];
}

struct Function : Numkit::ScalarFunction
{
    explicit Function(std::function<double(double)> function) : f(std::move(function)) {}
    double value(const double* x) override
    {
        ++calls;
        return f(*x);
    }
    double derivative(const double* x) override { return (f(*x + 1e-6) - f(*x - 1e-6)) / 2e-6; }

    std::function<double(double)> f;
    int calls = 0;
};

const int freedoms[] = {1, 2, 3, 4, 5, 10, 31, 71, 99, 100, 101, 199, 200, 201, 343, 2100, 10'000, 99'999, 100'000};
const double levels[] = {0.999, 0.5, 0.1, 0.05, 0.001, 1e-5, 1e-10};

/// One step of the grid, or what a double can tell where the value is huge.
double oneStep(double step, double value)
{
    return step * 1.001 + value * 1e-13;
}
} // namespace

TEST(Numkit, FunctionsHavePlainNames)
{
    for (const char* name :
         {"invertSymmMatrix", "eigenAnalysis", "rootNewton", "findGlobalMin", "goldenSectionMinSearch", "tpdf",
          "tinvpdf", "tcdf", "pValue_tTest", "critical_tValue", "fcdf", "pValue_fTest", "critical_fValue",
          "NewTensorShape", "DeleteTensorShape"}) {
        EXPECT_TRUE(dlsym(RTLD_DEFAULT, name)) << name;
    }
}

TEST(Matrices, InverseAndEigenvectors)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(-1, 1);
    for (int n = 1; n <= 200; ++n) {
        Numbers a;
        for (int j = 0; j < n; ++j) {
            std::generate_n(std::back_inserter(a), j + 1, [&] { return any(random); });
            a.back() += 2 + 2 * std::sqrt(n);
        }
        Numbers inverse = a, destroyed = a, values(n), vectors(n * n), work(4 * n);
        ASSERT_EQ(invertSymmMatrix(inverse.data(), n), 0);
        ASSERT_EQ(eigenAnalysis(values.data(), vectors.data(), destroyed.data(), n, n % 2 ? work.data() : nullptr), 0);
        EXPECT_TRUE(std::is_sorted(values.begin(), values.end()));
        EXPECT_NEAR(std::inner_product(vectors.begin(), vectors.begin() + n, vectors.begin(), 0.0), 1, 1e-10);
        for (int at = 0; at < n * n; ++at) {
            const int i = at % n, j = at / n;
            double identity = 0, image = 0;
            for (int k = 0; k < n; ++k) {
                identity += element(a, i, k) * element(inverse, k, j);
                image += element(a, i, k) * vectors[k + j * n];
            }
            ASSERT_NEAR(identity, i == j, 1e-10) << n;
            ASSERT_NEAR(image, vectors[at] * values[j], 1e-10) << n;
        }
    }
}

TEST(Matrices, BadInputGivesAnErrorCode)
{
    double values[2], vectors[4];
    for (Numbers matrix : {Numbers{1, 2, 1}, {0, 0, 0}, {1, NAN, 1}}) {
        EXPECT_EQ(invertSymmMatrix(matrix.data(), 2), -200);
    }
    EXPECT_EQ(eigenAnalysis(values, vectors, Numbers{1, NAN, 1}.data(), 2, nullptr), -201);
    EXPECT_EQ(invertSymmMatrix(values, -1), -200);
    EXPECT_EQ(eigenAnalysis(values, vectors, values, -1, nullptr), -201);
    EXPECT_EQ(invertSymmMatrix(nullptr, 0), 0);
    EXPECT_EQ(eigenAnalysis(nullptr, nullptr, nullptr, 0, nullptr), 0);
}

TEST(Searches, Newton)
{
    Function parabola([](double x) { return x * x - 2; }), constant([](double) { return 1; });
    double x = 0;
    int count = 0;
    rootNewton(&x, &count, 1, 50, &parabola);
    EXPECT_NEAR(x, std::sqrt(2), 1e-12);
    EXPECT_EQ(count, 5);
    rootNewton(&x, &count, 1, 1, &parabola);
    EXPECT_NEAR(x, 1.5, 1e-9);
    rootNewton(&x, &count, 3, 0, &parabola);
    EXPECT_EQ(std::pair(x, count), std::pair(3.0, 0));
    rootNewton(&x, &count, 3, 50, &constant);
    EXPECT_EQ(std::pair(x, count), std::pair(3.0, 52));
}

TEST(Searches, Minima)
{
    Function f([](double x) { return (x - 2) * (x - 2) + 1; });
    double x = 0, value = 0;
    findGlobalMin(&x, &value, 0, 1, 0.1, &f);
    EXPECT_NEAR(x, 0.9, 1e-12);
    EXPECT_EQ(f.calls, 10);
    findGlobalMin(&x, &value, 5, 0, -0.5, &f);
    EXPECT_EQ(std::pair(x, value), std::pair(2.0, 1.0));
    for (double step : Numbers{0, -1, NAN, 1e-300}) {
        findGlobalMin(&x, &value, 0, 5, step, &f);
        EXPECT_EQ(std::pair(x, value), std::pair(0.0, 5.0));
    }
    goldenSectionMinSearch(&x, &value, 0, 5, &f);
    EXPECT_NEAR(x, 2, 1e-6);
    EXPECT_NEAR(value, 1, 1e-12);
    for (double end : Numbers{3, 0, NAN}) {
        goldenSectionMinSearch(&x, &value, 3, end, &f);
        EXPECT_EQ(std::pair(x, value), std::pair(3.0, 2.0));
    }
}

TEST(Distributions, StudentAgreesWithBoost)
{
    for (int n : freedoms) {
        const boost::math::students_t peer(n);
        for (double t : {0.0, 1e-9, -0.3, 1.0, 1.73, -2.5, 5.0, 7.999, -8.0, 30.0, -1e4, 1e100}) {
            SCOPED_TRACE(testing::Message() << "t " << t << ", n " << n);
            EXPECT_NEAR(tpdf(t, n), pdf(peer, t), 1e-9 * pdf(peer, t));
            EXPECT_NEAR(tcdf(t, n), cdf(peer, t), 1e-9);
            EXPECT_TRUE(tcdf(t, n) >= 0 && tcdf(t, n) <= 1);
            const double p = 2 * cdf(peer, -std::abs(t));
            EXPECT_NEAR(pValue_tTest(t, n), p, std::min(1e-9, 1e-7 * p));
        }
        for (double p : levels) {
            const double t = quantile(complement(peer, p / 2));
            EXPECT_NEAR(critical_tValue(p, n), t, oneStep(1e-6, t)) << p << ", n " << n;
        }
        EXPECT_DOUBLE_EQ(tinvpdf(pdf(peer, 2.345678), n), 2.34567);
    }
    EXPECT_DOUBLE_EQ(critical_tValue(0.05, 10), 2.228138);
}

TEST(Distributions, FisherAgreesWithBoost)
{
    for (int d1 : freedoms) {
        for (int d2 : freedoms) {
            SCOPED_TRACE(testing::Message() << d1 << " and " << d2);
            const boost::math::fisher_f peer(d1, d2);
            for (double f : {1e-12, 0.01, 0.5, 0.99, 1.0, 1.003, 1.2, 3.0, 40.0, 1e9}) {
                const double lower = fcdf(f, d1, d2), upper = pValue_fTest(f, d1, d2);
                EXPECT_NEAR(lower, cdf(peer, f), 1e-9) << f;
                EXPECT_NEAR(upper, cdf(complement(peer, f)), 1e-9) << f;
                EXPECT_TRUE(lower >= 0 && lower <= 1 && upper >= 0 && upper <= 1) << f;
            }
            for (double p : levels) {
                // Boost's own quantile of F is off by more than a step for small p, so its tail is the judge.
                const double f = critical_fValue(p, d1, d2);
                EXPECT_GE(cdf(complement(peer, f * (1 - 1e-13))), p) << f;
                EXPECT_LE(cdf(complement(peer, f + oneStep(1e-4, f))), p) << f;
            }
        }
    }
}

TEST(Distributions, OddInputEnds)
{
    const std::function<double(double, int)> functions[] = {
        tpdf,
        tcdf,
        pValue_tTest,
        [](double f, int n) { return fcdf(f, n, 3); },
        [](double f, int n) { return pValue_fTest(f, n, n); },
        tinvpdf,
        critical_tValue,
        [](double p, int n) { return critical_fValue(p, 3, n); }};
    const double atInfinity[] = {0, 1, 0, 1, 0, 0, 0, 0};
    const double atMinusInfinity[] = {0, 0, 0, 0, 1, HUGE_VAL, HUGE_VAL, HUGE_VAL};
    for (int i = 0; i < 8; ++i) {
        SCOPED_TRACE(i);
        const auto& function = functions[i];
        EXPECT_TRUE(std::isnan(function(0.5, 0)) && std::isnan(function(0.5, INT_MIN)));
        for (int n : {1, 2, 7, 500, INT_MAX}) {
            EXPECT_TRUE(std::isnan(function(NAN, n))) << n;
            EXPECT_EQ(function(HUGE_VAL, n), atInfinity[i]) << n;
            EXPECT_EQ(function(-HUGE_VAL, n), atMinusInfinity[i]) << n;
            EXPECT_GE(function(1e-320, n), 0) << n;
            if (i >= 5) {
                EXPECT_EQ(function(0, n), HUGE_VAL);
                EXPECT_EQ(function(1, n), 0);
            }
        }
    }
    EXPECT_NEAR(critical_tValue(0.05, INT_MAX), 1.959964, 2e-6);
}

TEST(TensorShapes, ValuesByName)
{
    const double eigenvalues[] = {3, 2, 1};
    const std::pair<std::string, double> expected[] = {
        {"Strength", 6},
        {"FractionalAnisotropy", std::sqrt(3 / 14.)},
        {"RelativeAnisotropy", std::sqrt(1 / 12.)},
        {"VolumeFraction", 0.25},
        {"Linear", 1 / 6.},
        {"Planar", 1 / 3.},
        {"Spherical", 0.5},
        {"LinearPlanar", 1 / 3.},
        {"Elongation", 0.5},
        {"DirectionJitter", 0}};
    for (int type = 0; type < 10; ++type) {
        EXPECT_EQ(TensorShape::tensorShapeNames[type], expected[type].first);
        EXPECT_NEAR(shape(type)->value(eigenvalues, 3), expected[type].second, 1e-15) << type;
        shape(type)->value(nullptr, 0);
        EXPECT_EQ(shape(type)->uncertainty(nullptr, nullptr, 0), 0);
    }
    EXPECT_FALSE(TensorShape::tensorShapeNames[10] || shape(10) || shape(-1));
    DeleteTensorShape(nullptr);
    EXPECT_EQ(Numkit::FractionalAnisotropy().value(Numbers{2, 2, 2}.data(), 3), 0);
    EXPECT_DOUBLE_EQ(Numkit::FractionalAnisotropy().value(Numbers{2, 0, 0}.data(), 3), 1);
}

TEST(TensorShapes, DerivativesEqualCentralDifferences)
{
    std::mt19937 random(2);
    std::uniform_real_distribution<double> any(0.05, 1);
    for (int trial = 0; trial < 3000; ++trial) {
        const int type = trial % 10, n = std::array{2, 3, 6}[trial % 3];
        const Shape measure = shape(type);
        measure->setParameter(0.6 * any(random));
        Numbers values(n);
        std::generate(values.rbegin(), values.rend(), [&, sum = 0.0]() mutable { return sum += any(random); });
        for (int k = 0; k < n; ++k) {
            Numbers above = values, below = values;
            above[k] += 1e-6;
            below[k] -= 1e-6;
            const double difference = (measure->value(above.data(), n) - measure->value(below.data(), n)) / 2e-6;
            ASSERT_NEAR(measure->derivative(values.data(), k, n), difference, 1e-6) << type << ", " << k << " of " << n;
        }
    }
}

TEST(TensorShapes, JitterRunsFromALineToARoundTensor)
{
    Numkit::DirectionJitter jitter;
    jitter.setParameter(0.1);
    EXPECT_NEAR(jitter.value(Numbers{1, 0, 0}.data(), 3), std::acos(1.5 * std::sqrt(13 / 15.) - 0.5) / M_PI_2, 1e-14);
    for (double elongation = 0; elongation < 0.05; elongation += 0.0005) {
        const double values[] = {1, 1 - elongation, 1 - elongation};
        EXPECT_NEAR(jitter.value(values, 3), 1, 1e-12) << elongation;
        EXPECT_NEAR(jitter.derivative(values, 0, 3), 0, 1e-9) << elongation;
    }
    jitter.setParameter(1);
    EXPECT_DOUBLE_EQ(jitter.value(Numbers{3, 2, 1}.data(), 3), 1);
}

TEST(TensorShapes, UncertaintyIsTheRootOfHalfTheVariance)
{
    // The gradient of the elongation at (2, 1, 1) is (1, -1, -1) / 4.
    const double covariance[] = {4, 1, 5, 0.5, 2, 6};
    const double variance = (4 + 5 + 6 + 2 * (-1 - 0.5 + 2)) / 16;
    EXPECT_DOUBLE_EQ(Numkit::Elongation().uncertainty(Numbers{2, 1, 1}.data(), covariance, 3), std::sqrt(variance / 2));
    EXPECT_DOUBLE_EQ(Numkit::Trace().uncertainty(covariance, covariance, 1), std::sqrt(2));
}
