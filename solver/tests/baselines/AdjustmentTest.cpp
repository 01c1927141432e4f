#include "simulator/SimulatedSky.h"
#include "stages/FixedNormals.h"
#include "stages/NavigationLoader.h"
#include "stages/ObservationLoader.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

using kerv::dMatrix;
namespace sim = GnssSimulator;

/// Half an hour of GPS and Galileo, solved in L1 and still holding its epochs.
class SolvedSession : public testing::Test {
protected:
    void SetUp() override
    {
        const sim::Sky sky({.duration = sim::Hour / 2, .systems = sim::Gps | sim::Galileo});
        const sim::Receiver base{.mark = sim::Site::At(30.5, 114.3, 40), .seed = 1};
        const sim::Receiver rover{.mark = base.mark.Neighbour({300, 400, 5}), .seed = 2};
        solve.config.useSystem = {1, 0, 0, 1, 0};
        solve.basePosition = XYZPosition(base.Station().position);
        solve.roverPosition = XYZPosition(rover.Station().position);
        LoadNavigation(sky.Broadcast().View(), false);
        LoadObservations(sky.Observe(base).epochs, sky.Observe(rover).epochs, solve);
        ASSERT_EQ(solve.SolvePipeline(), STATIC_L1_FIXED_SUCCEEDED);
        first = solve.results.GetFixedResult(ModeL1);
    }

    /// Adds to the phase of a satellite behind the back of the slip search.
    void Spoil(int sat, int firstEpoch, int lastEpoch, double cycles)
    {
        for (int e = firstEpoch; e <= lastEpoch; ++e)
            solve.epochs[e][sat].phase[0] += cycles;
    }

    StaticSolve solve;
    SolveResultFixed first;
};

TEST_F(SolvedSession, FixedWeightsAreTheInverseOfTheFullCovariance)
{
    // So narrow a scale leaves some rows whole, weakens some and rejects some.
    constexpr double Scale = 0.002, Sigma = 0.004;
    const CommonParameters common(solve, ModeL1);
    const ZenithDelayModel zenith(solve, ModeL1, false);
    const FixedNormals normals = AccumulateFixedNormals(
        solve, {.common = common, .zenith = zenith, .aprioriSigma = Sigma, .robustScale = Scale},
        first);
    ASSERT_GT(first.degreesOfFreedom + 3, normals.used);

    dMatrix expected(4, 4); // X, Y, Z and the reduced observation
    DoubleDifferencer differencer(solve, ModeL1, TroposphereSource::Gpt, common, first.ambiguities);
    for (int e = 0; e < solve.epochs.count(); ++e) {
        const auto rows = differencer.Form(solve.periods[0], e, 0);
        const std::size_t n = rows.size();
        dMatrix design(n, 4), covariance(n, n);
        for (std::size_t i = 0; i < n; ++i) {
            const DoubleDifference& row = rows[i];
            const auto variance = [&](const SingleDifference& single) {
                return FixedObservationVariance(row.slot, single.model.sinRoverElevation,
                                                first.length, single.combination);
            };
            const double reduced = row.reduced - row.cycle * first.ambiguities[row.record].value[0];
            const XYZPosition h = row.PositionPartials();
            design.SetSubMatrix(i, 0,
                                dMatrix(1, 4, {h.X, h.Y, h.Z, reduced}) *
                                    std::sqrt(RobustWeight(reduced / Scale, 2, 3.5)));
            for (std::size_t j = 0; j < n; ++j)
                covariance(i, j) = rows[j].slot == row.slot ? variance(*row.reference) : 0;
            covariance(i, i) += variance(row.own);
        }
        expected += design.Transposed() * Inverse(covariance) * design * Square(Sigma);
    }
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(normals.rhs(i, 0), expected(i, 3), 1e-12);
        for (int j = 0; j < 3; ++j)
            EXPECT_NEAR(normals.normal(i, j), expected(i, j), 1e-9);
    }
    EXPECT_NEAR(normals.weightedSquares, expected(3, 3), 1e-12);
}

TEST_F(SolvedSession, OutliersAndBrokenArcsDoNotMoveTheBaseline)
{
    const auto wholeSession = [this](const AmbRstInfo& arc) {
        return arc.firstEpoch == 0 && arc.lastEpoch == solve.epochs.count() - 1;
    };
    const auto found = std::ranges::find_if(first.ambiguities, wholeSession);
    const int withOutliers = found->satellite;
    const int broken = std::find_if(found + 1, first.ambiguities.end(), wholeSession)->satellite;
    Spoil(withOutliers, 20, 22, 0.7);
    Spoil(broken, 30, 60, 6);

    ASSERT_EQ(solve.SolveModeCascade(), STATIC_L1_FIXED_SUCCEEDED);
    const SolveResultFixed& second = solve.results.GetFixedResult(ModeL1);
    EXPECT_LT((second.baseline - first.baseline).Length(), 0.001);
    EXPECT_GE(second.ambiguities.FindBy(&AmbRstInfo::satellite, withOutliers).rejected[0], 3);
    EXPECT_EQ(second.ambiguities.FindBy(&AmbRstInfo::satellite, broken).satellite, -1);
    EXPECT_EQ(second.ambiguities.count(), first.ambiguities.count() - 1);
    EXPECT_LT(second.usageRatio, first.usageRatio - 0.03);
}

TEST_F(SolvedSession, AStopStoresNothing)
{
    const XYZPosition rover = solve.roverPosition;
    const int stored = solve.results.floatResults.count();
    solve.stopFlag = 1;
    EXPECT_EQ(solve.SolveModeCascade(), STATIC_NOT_SOLVED);
    EXPECT_FALSE(solve.SolveFixed(ModeL1, first, false));
    EXPECT_EQ(solve.results.floatResults.count(), stored);
    EXPECT_EQ(solve.results.fixedResults.count(), 1);
    EXPECT_EQ(solve.roverPosition, rover);
}

} // namespace
} // namespace mostrane
