// Jobs as crews observe them: several receivers at a time, and all vectors between them solved.
#include "NetworkFixtures.h"
#include "gnss/quality/ObservationSessions.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/screening/ControlResiduals.h"

#include <cstdio>

namespace {

/// Adds the vectors between all receivers. Each has an error of its own, of 3 mm to the east and
/// north and 6 mm in height, which all of its vectors share; the covariances say so. The first
/// stands `offCentre` (east, north, up) besides its point. Where each vector is solved for itself,
/// it has a further error, so that they don't close.
void AddSession(SimulatedNetwork& network, const std::vector<int>& occupied, int session,
                Triple offCentre = {}, double errorOfVector = 0)
{
    constexpr double horizontal = 0.003;
    constexpr double vertical = 0.006;
    char hour[32];
    std::snprintf(hour, sizeof hour, "2024-05-%02dT%02d:", 1 + session / 8, 8 + session % 8);
    std::vector<Triple> observed;
    for (const int point : occupied) {
        const Triple& truth = network.truth.at(network.Name(point));
        observed.push_back(truth +
                           LocalFrameAxes(truth, true, {}) *
                               (network.Draw(horizontal, vertical) + std::exchange(offCentre, {})));
    }
    for (std::size_t i = 0; i < occupied.size(); ++i) {
        for (std::size_t j = i + 1; j < occupied.size(); ++j) {
            Baseline& line = network.project.importedBaselines.emplace_back();
            line.from = network.Name(occupied[i]);
            line.to = network.Name(occupied[j]);
            line.id = line.from + "-" + line.to + "#" + std::to_string(session);
            line.delta = observed[j] - observed[i];
            if (errorOfVector > 0)
                line.delta = line.delta + network.Draw(errorOfVector, 2 * errorOfVector);
            const Matrix3 axes = LocalFrameAxes(observed[i], true, {});
            const double level = 2 * horizontal * horizontal;
            line.covariance = UpperTriangle(
                axes * Matrix3{{{level, 0, 0}, {0, level, 0}, {0, 0, 2 * vertical * vertical}}} *
                Transposed(axes));
            line.observationStart = hour + std::string("00:00");
            line.observationEnd = hour + std::string("50:00");
        }
    }
}

struct Job {
    int receivers, sessions, points;
};

/// Each later session begins at two points that are known.
SimulatedNetwork Observe(const Job& job, unsigned seed, double errorOfVector = 0)
{
    SimulatedNetwork network({.rows = (job.points + 6) / 7, .columns = 7, .seed = seed});
    network.project.importedBaselines.clear();
    std::mt19937 random(seed);
    std::vector<int> known;
    int next = 0;
    for (int session = 0; session < job.sessions; ++session) {
        std::ranges::shuffle(known, random);
        std::vector<int> occupied(known.begin(), known.begin() + (session > 0 ? 2 : 0));
        while (int(occupied.size()) < job.receivers)
            occupied.push_back(next < job.points ? next++ : known[occupied.size()]);
        AddSession(network, occupied, session, {}, errorOfVector);
        for (const int point : occupied) {
            if (!std::ranges::count(known, point))
                known.push_back(point);
        }
    }
    return network;
}

/// How many of the free network's coordinates are within 1.96 sigma of the truth.
int CountInside(const SimulatedNetwork& network, int& components)
{
    const auto result = RunNetworkAdjustment(network.project, Mode::Free);
    EXPECT_TRUE(result.valid) << result.message;
    Triple mean{};
    for (const AdjustedPoint& point : result.points)
        mean =
            mean + 1.0 / double(result.points.size()) * (point.xyz - network.truth.at(point.name));
    int inside = 0;
    for (const AdjustedPoint& point : result.points) {
        const Triple error = LocalDifference(point.xyz - mean, network.truth.at(point.name), {});
        const Triple sigmas{point.sigmaEast, point.sigmaNorth, point.sigmaUp};
        for (int c = 0; c < 3; ++c)
            inside += std::abs(error[c]) <= 1.96 * sigmas[c];
    }
    components += 3 * int(result.points.size());
    return inside;
}

} // namespace

TEST(Sessions, StatedPrecisionsCoverTheTrueErrors)
{
    const struct {
        int missing; // vectors of each session that are switched off
        double errorOfVector;
    } cases[] = {{0, 0}, {1, 0}, {1, 0.01}};
    for (const Job& job : {Job{3, 8, 8}, Job{4, 6, 12}, Job{5, 5, 12}, Job{6, 6, 16}}) {
        for (const auto& [missing, errorOfVector] : cases) {
            double inside = 0;
            int components = 0;
            for (unsigned seed = 0; seed < 80; ++seed) {
                SimulatedNetwork network = Observe(job, seed, errorOfVector);
                auto& baselines = network.project.importedBaselines;
                const std::size_t inSession = baselines.size() / job.sessions;
                for (std::size_t k = seed % inSession; missing > 0 && k < baselines.size();
                     k += inSession)
                    baselines[k].enabled = false;
                inside += CountInside(network, components);
            }
            EXPECT_GT(inside / components, 0.92) << job.receivers << missing << errorOfVector;
            EXPECT_LT(inside / components, 0.98) << job.receivers << missing << errorOfVector;
        }
    }
}

TEST(Sessions, ALongRingThatAloneShowsCentringErrorsIsReported)
{
    // Triangles around a field, each sharing a point with the next: the only asynchronous loop has
    // a side of each.
    const auto summaryOf = [](int triangles, const Triple& offCentre) {
        SimulatedNetwork network({.rows = 1, .columns = 2 * triangles, .spacing = 300});
        network.project.importedBaselines.clear();
        network.project.qualityStandard = "GBT18314_2024";
        network.project.qualityGrade = "D"; // at most eight sides
        for (int k = 0; k < triangles; ++k)
            AddSession(network, {2 * k, 2 * k + 1, (2 * k + 2) % (2 * triangles)}, k,
                       k == 1 ? offCentre : Triple{});
        return CheckRawObservations(network.project)->checks.summary;
    };
    EXPECT_EQ(summaryOf(8, {}), "D级网：已检核项目未见超限。");
    const auto closureIn = [](const std::string& summary) {
        EXPECT_THAT(summary, testing::StartsWith("D级网：已检核项目未见超限；未检核 1 项；其中 1 "
                                                 "个异步环边数超过规范"));
        return std::stod(summary.substr(summary.find(" mm，限差") - 5));
    };
    EXPECT_LT(closureIn(summaryOf(12, {})), 60);
    EXPECT_GT(closureIn(summaryOf(12, {0.12, 0, 0})), 80);
    EXPECT_THAT(summaryOf(12, {0.5, 0, 0}), testing::StartsWith("D级网：已检核项目存在超限"));
}

TEST(Sessions, OnlyIndependentVectorsCount)
{
    const auto timed = [](const char* from, const char* to, int start, int end) {
        Baseline line = MakeBaseline(from, to, {1, 1, 1}, 0);
        line.observationStart = "2024-05-01T" + std::to_string(start) + ":00:00";
        line.observationEnd = "2024-05-01T" + std::to_string(end) + ":00:00";
        return line;
    };
    const struct {
        const char* name;
        std::vector<Baseline> baselines;
        int count;
        std::vector<double> factors;
    } cases[] = {
        {"one triangle",
         {timed("A", "B", 10, 11), timed("B", "C", 10, 11), timed("C", "A", 10, 11)},
         2,
         {1.5, 1.5, 1.5}},
        {"one by one",
         {timed("A", "B", 10, 11), timed("B", "C", 11, 12), timed("C", "A", 12, 13)},
         3,
         {1, 1, 1}},
        {"two crews", {timed("A", "B", 10, 11), timed("C", "D", 10, 11)}, 2, {1, 1}},
        {"a rover twice beside two bases",
         {timed("X", "Y", 10, 18), timed("X", "R", 11, 12), timed("Y", "R", 11, 12),
          timed("X", "R", 15, 16), timed("Y", "R", 15, 16)},
         3,
         std::vector<double>(5, 5.0 / 3)},
        {"without times", {MakeBaseline("A", "B", {}), MakeBaseline("A", "B", {})}, 2, {1, 1}},
    };
    for (const auto& c : cases) {
        const auto independent = CountIndependentVectors(
            ObservedNetwork(NetworkBaselines({.importedBaselines = c.baselines})));
        EXPECT_EQ(independent.count, c.count) << c.name;
        EXPECT_EQ(independent.covarianceFactors, c.factors) << c.name;
    }
}

TEST(Sessions, OneAloneHasNoSigmaButWeighsItsControls)
{
    SimulatedNetwork network = Observe({6, 1, 6}, 3);
    for (int i = 0; i < 6; ++i)
        network.AddControl(network.Name(i), Use::Weighted, network.Draw(0.01, 0.02))
            .automaticWeight = true;
    const auto weighted = RunConstrainedAdjustment(network.project, Mode::Weighted);
    ASSERT_TRUE(weighted.valid) << weighted.message;
    EXPECT_EQ(weighted.varianceFactor, 1);
    EXPECT_GT(weighted.degreesOfFreedom, 0);
    const AdjustmentResult& free = *weighted.freeResult;
    EXPECT_EQ(free.degreesOfFreedom, 0);
    EXPECT_FALSE(free.points[0].precisionValid);
    EXPECT_THAT(free.notes, Contains("网络没有冗余观测，不能利用残差检验粗差或估计单位权中误差"));
    EXPECT_THAT(free.notes, Not(Contains(testing::HasSubstr("相关性未建模"))));
    EXPECT_TRUE(ComputeControlResiduals(network.project).automaticWeightingAvailable);
}

TEST(Sessions, ALargeJobGetsAFinishedCheck)
{
    const SimulatedNetwork network = Observe({6, 20, 50}, 1);
    for (const char* grade : {"C", "D"}) {
        Project project = network.project;
        project.qualityStandard = "GBT18314_2024";
        project.qualityGrade = grade;
        const auto result = RunNetworkAdjustment(project, Mode::Free);
        EXPECT_TRUE(result.qualityChecks.complete);
        EXPECT_EQ(result.qualityChecks.summaryRows.at(0).exceeded, 0)
            << result.qualityChecks.summary;
    }
}
