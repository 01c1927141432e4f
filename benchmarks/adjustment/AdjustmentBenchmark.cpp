#include "Measure.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/adjustment/NetworkModel.h"
#include "gnss/screening/ConstrainedAdjustment.h"

#include <Eigen/SparseCholesky>

#include <chrono>

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

JqTest::SimulatedNetwork Grid(int rows, int columns, int controls)
{
    JqTest::SimulatedNetwork network({.rows = rows, .columns = columns, .spacing = 500});
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (int i = 0; i < controls; ++i) {
        auto& control = network.AddTarget(network.Name(i * (rows * columns - 1) / (controls - 1)));
        control.coordinate = control.coordinate + network.Draw(0.01, 0.01);
        control.automaticWeight = true;
    }
    return network;
}

/// The wall clock: reading the processor time at each question would double the run's.
double Milliseconds()
{
    using namespace std::chrono;
    return duration<double, std::milli>(steady_clock::now().time_since_epoch()).count();
}

/// Also reports the longest that a cancel has to wait, which means something on an idle machine.
JqBenchmark::Cost Adjust(benchmark::State& state, const Project& project, AdjustmentMode mode)
{
    double asked = Milliseconds();
    double longest = 0;
    const auto cancel = [&] {
        const double now = Milliseconds();
        longest = std::max(longest, now - asked);
        asked = now;
        return false;
    };
    const auto cost = JqBenchmark::Measure([&] {
        const auto result = RunConstrainedAdjustment(project, mode, {cancel, {}});
        cancel();
        if (!result.valid)
            state.SkipWithError(result.message.c_str());
    });
    state.counters["cancel_ms"] = longest;
    return cost;
}

/// The usual way with a public library: sparse normal equations, and one solve for the cofactors
/// of each point. It tests nothing and checks no loops.
void AdjustByNormalEquations(const Project& project)
{
    std::vector<std::string> notes;
    const NetworkModel model(project, AdjustmentMode::Free, notes);
    const auto equations = model.Equations();
    std::vector<Eigen::Triplet<double>> entries;
    Eigen::VectorXd right(3 * equations.size());
    for (int k = 0; k < int(equations.size()); ++k) {
        for (int e = 0; e < 18; ++e) {
            const int point = equations[k].points[e / 9];
            if (point > 0)
                entries.emplace_back(3 * k + e % 9 / 3, 3 * (point - 1) + e % 3,
                                     equations[k].blocks[e / 9][e % 9 / 3][e % 3]);
        }
        right.segment<3>(3 * k) = Eigen::Vector3d(equations[k].right.data());
    }
    Eigen::SparseMatrix<double> a(right.size(), model.unknownCount);
    a.setFromTriplets(entries.begin(), entries.end());
    const Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>> factor(a.transpose() * a);
    Eigen::MatrixXd solved = factor.solve(a.transpose() * right);
    for (int first = 0; first < a.cols(); first += 3) {
        Eigen::MatrixXd unit = Eigen::MatrixXd::Zero(a.cols(), 3);
        unit.middleRows<3>(first).setIdentity();
        solved = factor.solve(unit);
        benchmark::DoNotOptimize(solved.data());
    }
}

void FreeNetwork(benchmark::State& state)
{
    const auto network = Grid(int(state.range(0)), int(state.range(1)), 0);
    for (auto _ : state) {
        const auto ours = Adjust(state, network.project, AdjustmentMode::Free);
        if (network.truth.size() > 1000)
            JqBenchmark::Report(state, ours);
        else
            JqBenchmark::Report(state, ours, JqBenchmark::Measure([&] {
                                    AdjustByNormalEquations(network.project);
                                }));
    }
}

/// The largest project that is accepted.
void MostBaselines(benchmark::State& state)
{
    auto network = Grid(100, 100, 12);
    std::mt19937 random(1);
    while (network.project.importedBaselines.size() < 200000) {
        const int from = int(random() % 10000);
        const int north = int(random() % 4);
        const int east = int(random() % 7) - 3;
        const int to = from + 100 * north + east;
        if (to > from && to < 10000 && to / 100 == from / 100 + north)
            network.AddBaseline(network.Name(from), network.Name(to));
    }
    for (auto _ : state)
        JqBenchmark::Report(state, Adjust(state, network.project, AdjustmentMode(state.range(0))));
}

void Constrained(benchmark::State& state)
{
    const auto network = Grid(int(state.range(0)), int(state.range(1)), int(state.range(2)));
    for (auto _ : state)
        JqBenchmark::Report(state, Adjust(state, network.project, AdjustmentMode(state.range(3))));
}

} // namespace

BENCHMARK(FreeNetwork)
    ->Args({25, 40})
    ->Args({100, 100})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(MostBaselines)
    ->ArgName("mode")
    ->DenseRange(0, 3)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Constrained)
    ->ArgNames({"rows", "columns", "controls", "mode"})
    ->Args({25, 40, 512, 1})
    ->Args({100, 100, 12, 2})
    ->Args({100, 100, 12, 3})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
