#include "LasWriter.h"
#include "Measure.h"
#include "files/AtomicFile.h"
#include "pointcloud/LasCloudTransformer.h"
#include "pointcloud/LasConversionService.h"

#include <proj.h>

using namespace JqBenchmark;

namespace {

constexpr const char* Pipeline =
    "+proj=pipeline +ellps=GRS80 +step +inv +proj=tmerc +lon_0=114 +x_0=500000 +step +proj=cart "
    "+step +proj=helmert +x=10 +y=-20 +z=30 +s=1 +step +inv +proj=cart +step +proj=tmerc +lon_0=117 +x_0=500000";

void WriteCloud(const std::string& path)
{
    const Las::Header header{.layout{.format{3}, .offset{600000, 3400000, 0}},
                             .compressed = path.ends_with(".laz")};
    Las::Writer writer(path, header);
    Las::PointBlock line(header.layout, 10000);
    for (int row = 0; row < 5000; ++row) {
        for (int i = 0; i < 10000; ++i)
            line.SetPosition(i, {630000 + i * 0.2, 3450000 + row * 0.2, 40 + (i + row) % 97 * 0.1});
        writer.Write(line);
    }
    writer.Close();
    Require(JqIO::FlushToDisk(QString::fromStdString(path)), "no room");
}

/// The same reading, writing and threads, with PROJ in the middle. It is spared the first pass.
void ConvertWithProj(const std::string& input, const std::string& output)
{
    const auto move = [](std::span<double> x, std::span<double> y, std::span<double> z) {
        PJ_CONTEXT* context = proj_context_create();
        PJ* steps = proj_create(context, Pipeline);
        proj_trans_generic(steps, PJ_FWD, x.data(), 8, x.size(), y.data(), 8, y.size(), z.data(), 8,
                           z.size(), nullptr, 0, 0);
        proj_destroy(steps);
        proj_context_destroy(context);
    };
    DeVozIO::LasCloudTransformer cloud(input, move, {});
    Las::Writer writer(output, cloud.header());
    cloud.WritePoints(writer, cloud.header().layout.offset, [](std::uint64_t) {});
    writer.Close();
    Require(JqIO::FlushToDisk(QString::fromStdString(output)), "no room");
}

/// 50 million points through a change of meridian and seven parameters.
void ConvertCloud(benchmark::State& state, const char* name)
{
    const Scratch folder;
    JqDomain::LasConversionRequest request{folder / name, folder / "out.las", {}, 114};
    auto& set = request.parameters;
    set.modelIdentifier = "t47-seven-parameter";
    set.model = 7;
    set.coefficients.resize(7);
    set.centralMeridianText = "117:00:00.00000E";
    set.sevenParameterSpace = 1;
    set.parameters7 = {.CX = 10, .CY = -20, .CZ = 30, .Km = 1e-6};
    WriteCloud(request.inputPath);
    for (auto _ : state) {
        const Cost ours = Measure([&] {
            const auto result = DeVozService::LasConversionService::Convert(request, {}, {});
            Require(result.success, result.message);
        });
        Report(state, ours,
               Measure([&] { ConvertWithProj(request.inputPath, folder / "peer.las"); }));
    }
}

BENCHMARK_CAPTURE(ConvertCloud, las, "in.las")->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(ConvertCloud, laz, "in.laz")->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
