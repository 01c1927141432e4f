#include "NetworkFixtures.h"
#include "gnss/adjustment/Distributions.h"

TEST(Distributions, ChiSquareQuantilesMatchPublishedTables)
{
    const struct {
        double probability;
        int freedom;
        double value;
    } cases[] = {{0.95, 1, 3.841},   {0.025, 5, 0.831},    {0.975, 10, 20.483},  {0.01, 30, 14.953},
                 {0.99, 60, 88.379}, {0.025, 100, 74.222}, {0.999, 100, 149.449}};
    for (const auto& c : cases)
        EXPECT_NEAR(ChiSquareQuantile(c.probability, c.freedom), c.value, 6e-4) << c.freedom;
    // Wilson and Hilferty's cube is as good as exact for the largest networks.
    const double f = 600000;
    EXPECT_NEAR(ChiSquareQuantile(0.975, int(f)),
                f * std::pow(1 - 2 / (9 * f) + 1.959964 * std::sqrt(2 / (9 * f)), 3), 0.01);
    EXPECT_THROW(ChiSquareQuantile(NAN, 3), std::invalid_argument);
    EXPECT_THROW(ChiSquareQuantile(0.5, 0), std::invalid_argument);
}

TEST(Distributions, StudentValuesMatchPublishedTables)
{
    const struct {
        int freedom;
        double alpha;
        double value;
    } cases[] = {{1, 0.05, 12.706}, {3, 0.05, 3.182}, {10, 0.01, 3.169}, {600000, 0.05, 1.960}};
    for (const auto& c : cases)
        EXPECT_NEAR(StudentCriticalValue(c.freedom, c.alpha), c.value, 6e-4) << c.freedom;
    EXPECT_THROW(StudentCriticalValue(0, 0.05), std::invalid_argument);
}

TEST(Distributions, TauFollowsFromStudentsTable)
{
    const struct {
        int freedom;
        int components;
        double alpha;
        double student; // two-sided at alpha / components, for freedom - 1
    } cases[] = {{2, 1, 0.01, 63.657}, {10, 1, 0.01, 3.250},  {10, 10, 0.01, 4.781},
                 {31, 5, 0.05, 2.750}, {121, 1, 0.05, 1.980}, {600000, 10, 0.01, 3.291}};
    for (const auto& [f, components, alpha, t] : cases)
        EXPECT_NEAR(TauCriticalValue(f, components, alpha), t * std::sqrt(f / (f - 1 + t * t)),
                    6e-4);
    EXPECT_THROW(TauCriticalValue(1, 3, 0.01), std::invalid_argument);
}

TEST(SimulatedAdjustments, ErrorsMatchTheirSigmasAndTestsKeepTheirLevels)
{
    constexpr int draws = 3000;
    Triple errorSquares{};
    Triple variances{};
    double lengthErrorSquares = 0;
    double lengthVariances = 0;
    int rejected = 0;
    int withOutlier = 0;
    for (unsigned seed = 0; seed < draws; ++seed) {
        SimulatedNetwork network({.noiseFactor = 2, .seed = seed});
        network.project.configuredNetworkReferenceFactor = 2;
        for (const char* name : {"P1", "P3", "P8"})
            network.AddControl(name, Use::Weighted, network.Draw(0.02, 0.04));
        const auto result = RunUncheckedAdjustment(network.project, Mode::Weighted, {});
        const AdjustedPoint& point = Named(result.points, "P9");
        const Triple error = LocalDifference(point.xyz, network.truth["P9"], {});
        const Triple sigmas{point.sigmaEast, point.sigmaNorth, point.sigmaUp};
        for (int c = 0; c < 3; ++c) {
            errorSquares[c] += error[c] * error[c];
            variances[c] += sigmas[c] * sigmas[c];
        }
        const double length = Length(network.truth["P2"] - network.truth["P1"]);
        lengthErrorSquares += std::pow(result.baselines[0].adjustedLength - length, 2);
        lengthVariances += std::pow(result.baselines[0].sigmaLength, 2);
        rejected += !result.chiSquare.passed;
        withOutlier += result.tau.flaggedBaselines > 0;
    }
    // The margins are about 3.5 standard deviations of each estimate.
    for (int c = 0; c < 3; ++c)
        EXPECT_NEAR(errorSquares[c] / variances[c], 1, 0.09) << c;
    EXPECT_NEAR(lengthErrorSquares / lengthVariances, 1, 0.09);
    EXPECT_NEAR(double(rejected) / draws, 0.046, 0.013);
    EXPECT_NEAR(double(withOutlier) / draws, 0.01, 0.0065);
}

TEST(SimulatedAdjustments, PlantedBlunderHasTheLargestStandardizedResidual)
{
    for (unsigned seed = 0; seed < 30; ++seed) {
        SimulatedNetwork network({.rows = 4, .columns = 4, .seed = seed});
        // A corner with only two baselines could not tell which of them is wrong.
        network.AddBaseline("P4", "P13");
        const std::size_t planted = seed;
        network.project.importedBaselines[planted].delta[seed % 3] += 0.06;
        const auto result = RunNetworkAdjustment(network.project, Mode::Free);
        const auto worst = std::ranges::max_element(result.baselines, {},
                                                    &BaselineResidual::maxStandardizedResidual);
        EXPECT_EQ(worst->id, network.project.importedBaselines[planted].id);
        EXPECT_TRUE(worst->tauExceeded[seed % 3]) << seed;
    }
}
