#include "Errors.h"
#include "Measure.h"
#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/JlasReader.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/TestCloud.h"

#include <cstdio>

// A survey of 50 million points on one square kilometre. Needs 7 GB in the temporary folder.
namespace {

using namespace JqBenchmark;
using namespace JqDomain;
using Packages = DeVozWorkflow::PointCloudPackageWorkflow;

void Print(const char* step, const Cost& cost)
{
    std::printf("  %-24s %7.3f s, %7.3f s CPU, %5.0f MB\n", step, cost.seconds, cost.cpuSeconds,
                cost.peakMb);
}

/// The reference lasts as long as the argument.
const auto& Succeeded(const auto& result)
{
    Require(result.success, result.message);
    return result;
}

/// A block that claims four million points, and a source that has lost its second half.
void MeasureRefusals(const std::string& source, const std::string& package)
{
    auto [header, info, index] = DeVozIO::ReadJlasPackage(package);
    index[0].rawSize = 52 * (index[0].pointCount = 4'000'000);
    std::fstream(package)
        .seekp(header.indexOffset)
        .write(reinterpret_cast<char*>(&index[0]), sizeof index[0]);
    std::filesystem::resize_file(source, std::filesystem::file_size(source) / 2);
    Print("at rest", Measure([] {}));
    Print("refusing damaged files", Measure([&] {
              const PointCloudBounds box = index[0].bounds;
              Require(
                  !Packages::Query({package, box.minX, box.maxX, box.minY, box.maxY, 0}).success &&
                      !Packages::EnsurePackage({{source}, package}).success,
                  "a damaged file passed");
          }));
}

void Survey(benchmark::State& state, const char* name, bool shuffled)
{
    const Scratch scratch;
    const std::string source = scratch / name, package = scratch / "survey.jlas";
    const JqTest::TestCloud cloud{
        .count = 50'000'000, .width = 1000, .height = 1000, .shuffled = shuffled};
    JqTest::WriteCloudPoints(source, cloud.count, [&](std::uint64_t i) { return cloud.Point(i); });
    const PointCloudProfileRequest diagonal{cloud.east,         cloud.north, cloud.east + 1000,
                                            cloud.north + 1000, 0.2,         package};

    for (auto _ : state) {
        const Cost packing = Measure([&] {
            const auto built = Succeeded(Packages::EnsurePackage({{source}, package}));
            Require(built.info.pointCount == cloud.count, "points were lost");
        });
        Report(state, packing);
        state.counters["bytes/point"] = double(std::filesystem::file_size(package)) / cloud.count;
        Print("packing", packing);
        Print("opening and overview", Measure([&] {
                  const auto info = Packages::InspectPackage(package);
                  Succeeded(Packages::Query(
                      {package, info.minX, info.maxX, info.minY, info.maxY, -1, 100'000}));
              }));
        std::uint64_t kept = 0;
        Print("diagonal profile",
              Measure([&] { kept = Succeeded(Packages::ExtractProfile(diagonal)).keptPoints; }));

        DeVozIO::DirectLasLodStore store({source});
        Print("loading into memory",
              Measure([&] { Require(store.Build({}, {}, nullptr), "not loaded"); }));
        Print("overview from memory", Measure([&] { Succeeded(store.QueryOverview(1'000'000)); }));
        Print("profile from memory", Measure([&] {
                  Require(store.ExtractProfile(diagonal, {}, {}).keptPoints == kept,
                          "the profiles differ");
              }));
    }
}

void Damaged(benchmark::State& state)
{
    const Scratch scratch;
    const std::string source = scratch / "survey.laz", package = scratch / "survey.jlas";
    JqTest::WriteCloud(source, {.count = 1'000'000});
    Succeeded(Packages::EnsurePackage({{source}, package}));
    for (auto _ : state)
        MeasureRefusals(source, package);
}

// First, while the process has nothing in its caches.
BENCHMARK(Damaged)->Iterations(1);
BENCHMARK_CAPTURE(Survey, flight, "survey.las", false)->Iterations(1);
BENCHMARK_CAPTURE(Survey, shuffled, "survey.las", true)->Iterations(1);
BENCHMARK_CAPTURE(Survey, laz, "survey.laz", false)->Iterations(1);

} // namespace
