#include "LasReader.h"
#include "Measure.h"
#include "files/AtomicFile.h"
#include "merge/MadeUpFlight.h"
#include "merge/PointCloudMergeProcessor.h"

using namespace JqBenchmark;
using JqTest::MadeUpFlight;

namespace {

void Copy(const std::vector<JqDomain::PointCloudMergeSource>& sources, const std::string& target)
{
    Las::Writer writer(target, Las::ReadHeader(sources.front().pointCloudPath));
    for (const auto& source : sources) {
        Las::Reader reader(source.pointCloudPath);
        for (Las::PointBlock block; reader.Read(block);)
            writer.Write(block);
    }
    writer.Close();
    JqIO::FlushToDisk(QString::fromStdString(target));
}

/// Two flights of 25 million coloured points, of which a fifth overlap, against a plain copy.
void MergeTwoFlights(benchmark::State& state, const std::string& suffix)
{
    const Scratch folder;
    JqDomain::PointCloudMergeRequest request{.outputReviewFilePath = folder / "merged.las"};
    for (const double north : {0.0, 400.0}) {
        const std::string name = folder / std::to_string(int(north));
        const MadeUpFlight flight{.corners = MadeUpFlight::Lawnmower({0, north}, 500, 4),
                                  .startTime = 1000 + north,
                                  .rotation = 0.5};
        flight.WriteSbet(name + "_sbet.out");
        flight.WriteCloud(name + suffix, {0, north - 100}, {500, north + 400}, 0.1, {3});
        JqIO::FlushToDisk(QString::fromStdString(name + suffix));
        request.sources.push_back({name, name + suffix, {name + "_sbet.out"}});
    }
    request.boundaryPolygons =
        DeVozIO::PointCloudMergeProcessor::ComputeBoundaryModel(request.sources).boundaryPolygons;
    for (auto _ : state) {
        const Cost copy = Measure([&] { Copy(request.sources, folder / "copy.las"); });
        Report(state, Measure([&] {
                   if (const auto result =
                           DeVozIO::PointCloudMergeProcessor::Merge(request, {}, {});
                       !result.success)
                       state.SkipWithError(result.message.c_str());
               }),
               copy);
    }
}
BENCHMARK_CAPTURE(MergeTwoFlights, las, ".las")->Iterations(1);
BENCHMARK_CAPTURE(MergeTwoFlights, laz, ".laz")->Iterations(1);

} // namespace
