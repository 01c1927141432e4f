#include "SplitMix64.h"
#include "flightlayers/OverlapDiagnosis.h"
#include "flightlayers/StripRigidNetwork.h"

#include <gmock/gmock.h>

#include <random>

using namespace JqAlgorithm;

namespace {

constexpr double Spacing = 50, Length = 200, GridSize = 5, Noise = 0.03;

using Surface = std::function<double(double x, double y)>;

double Hills(double x, double y)
{
    return 8 * std::sin(x / 90) + 6 * std::cos(y / 70) + 0.05 * x;
}

/// Strips side by side over one ground, each too high by its offset, and turned about its middle by
/// `tilt` to the one side and the other in turn.
struct MadeUpStrips {
    MadeUpStrips(const Surface& ground, double overlap, const std::vector<double>& offsets,
                 double tilt = 0, double gridSize = GridSize)
        : m_offsets(offsets), m_tilt(tilt), m_gridSize(gridSize)
    {
        std::mt19937 random(1);
        std::uniform_real_distribution<double> share(0, 1);
        std::normal_distribution<double> noise(0, Noise);
        for (int strip = 0; strip < std::ssize(offsets); ++strip) {
            const double width = Spacing + overlap, west = strip * Spacing - width / 2;
            strips.push_back({.index = strip, .extent = {west, west + width, 0, Length}});
            for (int i = 0; i < 4 * Length * width; ++i) {
                const double x = west + width * share(random), y = Length * share(random);
                samples.push_back({StripCell::At(x, y, strip, gridSize),
                                   {x, y},
                                   ground(x, y) + ErrorOf(strip, x) + noise(random),
                                   int(SplitMix64(samples.size()) % 3)});
            }
        }
    }

    JqDomain::FlightLayerRigidNetwork Network() const
    {
        return SolveStripRigidNetwork(BuildFoldConstraints(samples, m_gridSize, {}), strips);
    }

    /// What the corrections leave at the corners of all strips is one common height.
    void ExpectCorrected(double tolerance) const
    {
        const auto network = Network();
        ASSERT_TRUE(network.accepted) << network.state;
        std::vector<double> heights;
        for (const auto& strip : strips)
            for (const double x : {strip.extent.minX, strip.extent.maxX})
                for (const double y : {strip.extent.minY, strip.extent.maxY})
                    heights.push_back(ErrorOf(strip.index, x) +
                                      StripCorrectionForPoint(network, strip.index, x, y).value());
        const auto [lowest, highest] = std::ranges::minmax(heights);
        EXPECT_LT(highest - lowest, 2 * tolerance);
    }

    std::vector<FlightLayerSample> samples;
    std::vector<JqDomain::FlightLayerStrip> strips;

private:
    double ErrorOf(int strip, double x) const
    {
        return m_offsets[strip] + (strip % 2 ? 1 : -1) * m_tilt * (x - strip * Spacing);
    }

    std::vector<double> m_offsets;
    double m_tilt;
    double m_gridSize;
};

const struct {
    const char* name;
    Surface height;
    double overlap;
} Grounds[] = {
    {"even slope", [](double x, double) { return 0.1 * x; }, 17},
    {"steep slope", [](double x, double y) { return 0.4 * x + 0.3 * y; }, 17},
    {"slope of 45 degrees", [](double x, double y) { return 0.8 * x + 0.6 * y; }, 17},
    {"hills, little overlap", Hills, 17},
    {"hills, much overlap", Hills, 37},
    {"houses",
     [](double x, double y) {
         return std::fmod(x + 100, 25) < 10 && std::fmod(y + 100, 25) < 12 ? 6 : 0;
     },
     40},
};

} // namespace

TEST(SlopingGround, PerfectStripsShowNoLayering)
{
    for (const auto& [name, height, overlap] : Grounds) {
        SCOPED_TRACE(name);
        const MadeUpStrips made(height, overlap, {0, 0, 0, 0});
        const auto pairs =
            BuildOverlapStatistics(CompareLocalPlanes(made.samples, GridSize, {}), GridSize);
        for (const auto& pair : pairs) {
            EXPECT_NEAR(pair.medianNormalDifference, 0, 0.01);
            EXPECT_EQ(pair.distanceOutliers, 0u);
        }
        const auto diagnosis = SummarizeOverlapPairs(pairs);
        EXPECT_EQ(diagnosis.usablePairs, 3u);
        EXPECT_FALSE(diagnosis.layeringFlagged || IsLayeringSignificant(diagnosis));
        EXPECT_FALSE(made.Network().accepted);
    }
}

TEST(SlopingGround, DenseReedsShowNeitherLayeringNorJumps)
{
    MadeUpStrips made([](double, double) { return 0; }, 40, {0, 0, 0, 0});
    for (FlightLayerSample& sample : made.samples) { // far from its line a strip sees only the tops
        const int strip = sample.cell.stripIndex;
        if (std::abs(sample.at.east - strip * Spacing) > (strip % 2 ? 30 : 20))
            sample.z += 3;
    }
    for (const auto& pair :
         BuildOverlapStatistics(CompareLocalPlanes(made.samples, GridSize, {}), GridSize)) {
        EXPECT_GE(pair.distanceOutliers, 100u);
        EXPECT_NEAR(pair.medianNormalDifference, 0, 0.1);
        EXPECT_FALSE(pair.jumps);
    }
}

TEST(SlopingGround, PlantedOffsetsAreTakenOutWithinACentimetre)
{
    for (const auto& [name, height, overlap] : Grounds) {
        SCOPED_TRACE(name);
        MadeUpStrips(height, overlap, {-0.15, 0.2, -0.2, 0.15}).ExpectCorrected(0.01);
    }
}

TEST(SlopingGround, TiltsAreFoundOnEveryGround)
{
    for (const auto& [name, height, overlap] : Grounds) {
        SCOPED_TRACE(name);
        MadeUpStrips(height, overlap, {-0.15, 0.2, -0.2, 0.15}, 0.002).ExpectCorrected(0.02);
    }
}

TEST(SlopingGround, NarrowTerracesAreCorrectedOnASmallerGrid)
{
    const Surface terraces = [](double x, double y) {
        return 1.5 * std::floor((0.8 * x + 0.5 * y + 6 * std::sin(y / 45)) / 7);
    };
    const std::vector<double> offsets{-0.15, 0.2, -0.2, 0.15};
    EXPECT_THAT(MadeUpStrips(terraces, 17, offsets).Network().state,
                testing::HasSubstr("把“重叠统计网格”调小"));
    MadeUpStrips(terraces, 17, offsets, 0, 2).ExpectCorrected(0.01);
}
