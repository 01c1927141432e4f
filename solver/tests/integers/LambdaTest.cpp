#include "stages/Lambda.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace mostrane {
namespace {

using kerv::dMatrix;
using Values = std::vector<double>;

Values ValuesOf(const dMatrix& column)
{
    return {column.Row(0), column.Row(column.Rows())};
}

dMatrix Identity(int n, double scale = 1)
{
    dMatrix identity(n, n);
    identity.SetIdentity();
    return identity * scale;
}

double Distance(const dMatrix& a, const dMatrix& integers, const dMatrix& weight)
{
    return ((a - integers).Transposed() * weight * (a - integers))(0, 0);
}

// De Jonge and Tiberius (1996), The LAMBDA method for integer ambiguity estimation.
const dMatrix PublishedQ(3, 3, {6.290, 5.978, 0.544, 5.978, 6.292, 2.340, 0.544, 2.340, 6.288});
const dMatrix PublishedFloats(3, 1, {5.45, 3.10, 2.97});

TEST(Lambda, SolvesThePublishedExampleAtAnyOffset)
{
    for (const double offset : {0.0, -120000000.0}) {
        const auto found = LambdaSolve(PublishedFloats + dMatrix(3, 1, {offset, 0, 0}), PublishedQ);
        ASSERT_TRUE(found);
        EXPECT_EQ(ValuesOf(found->best), (Values{5 + offset, 3, 4}));
        EXPECT_EQ(ValuesOf(found->second), (Values{6 + offset, 4, 4}));
        EXPECT_NEAR(found->bestDistance, 0.218, 0.0005);
        EXPECT_NEAR(found->secondDistance, 0.307, 0.0005);
    }
}

TEST(Lambda, FindsWhatTryingEveryIntegerFinds)
{
    constexpr int N = 4, Reach = 4, Width = 2 * Reach + 1;
    std::mt19937 random(7);
    const auto uniform = [&] { return random() / 2147483648.0 - 1; };
    for (int trial = 0; trial < 20; ++trial) {
        dMatrix a(N, 1), shared(N, 2);
        for (int i = 0; i < N; ++i) {
            a(i, 0) = uniform() / 2;
            shared(i, 0) = uniform();
            shared(i, 1) = uniform();
        }
        const dMatrix Q = shared * shared.Transposed() + Identity(N, 0.01), weight = Inverse(Q);
        Values distances;
        for (int code = 0; code < Width * Width * Width * Width; ++code) {
            dMatrix integers(N, 1);
            for (int i = 0, rest = code; i < N; ++i, rest /= Width)
                integers(i, 0) = rest % Width - Reach;
            distances.push_back(Distance(a, integers, weight));
        }
        std::ranges::sort(distances);

        const auto found = LambdaSolve(a, Q);
        ASSERT_TRUE(found);
        EXPECT_NEAR(Distance(a, found->best, weight), distances[0], 1e-9);
        EXPECT_NEAR(Distance(a, found->second, weight), distances[1], 1e-9);
        EXPECT_NEAR(found->Ratio(), distances[1] / distances[0], 1e-6);
    }
}

TEST(Lambda, GivesNothingForHopelessProblems)
{
    EXPECT_FALSE(LambdaSolve({}, {}));
    EXPECT_FALSE(LambdaSolve(dMatrix(2, 1), dMatrix(2, 2, {1, 2, 2, 1})));
    EXPECT_FALSE(LambdaSolve(dMatrix(2, 1, {NAN, 0}), Identity(2)));
    EXPECT_FALSE(LambdaSolve(dMatrix(2, 1), Identity(2, NAN)));

    dMatrix halves(40, 1); // 2^40 candidates are almost equally near
    for (int i = 0; i < 40; ++i)
        halves(i, 0) = 0.499;
    EXPECT_FALSE(LambdaSolve(halves, Identity(40)));
}

TEST(Lambda, FixesHalvesOnlyFarFromAnInteger)
{
    const auto found = LambdaSolveHalfCycle(dMatrix(3, 1, {3.45, 3.29, -7.58}), Identity(3));
    ASSERT_TRUE(found);
    EXPECT_EQ(ValuesOf(found->best), (Values{3.5, 3, -7.5}));
}

TEST(Lambda, ConditionsWhatItDoesNotSearch)
{
    const int selected[] = {1};
    const auto found = LambdaSolveSubset(PublishedFloats, PublishedQ, selected);
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->best(0, 0), 5.45 - 5.978 / 6.292 * 0.1, 1e-12);
    EXPECT_EQ(std::pair(found->best(1, 0), found->second(1, 0)), std::pair(3.0, 4.0));
    EXPECT_NEAR(found->Ratio(), 81, 1e-6);
    EXPECT_FALSE(LambdaSolveSubset(PublishedFloats, PublishedQ, {}));
}

} // namespace
} // namespace mostrane
