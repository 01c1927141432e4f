#include "Errors.h"
#include "Measure.h"
#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/PointTables.h"
#include "tables/TableFileWriter.h"
#include "tables/Workbook.h"

#include <cstdio>
#include <random>

using namespace JqBenchmark;
using namespace JqDomain;

namespace {

constexpr std::size_t PointCount = 1'000'000;

// The same projection and plane step; the rotation is 0.001 rad.
constexpr char PeerCommand[] =
    "cct -d 4 +proj=pipeline +step +proj=tmerc +lon_0=117 +x_0=500000 +a=6378137 "
    "+rf=298.257222101 +step +proj=affine +xoff=-56.7 +yoff=123.4 +zoff=0.25 "
    "+s11=0.99999950000004167 +s12=0.00099999983333334 +s21=-0.00099999983333334 "
    "+s22=0.99999950000004167 ";

void WriteInputs(const std::string& ours, const std::string& peers)
{
    std::ofstream table(ours);
    std::ofstream plain(peers);
    std::mt19937 random(1);
    std::uniform_real_distribution<double> share;
    char line[96];
    for (std::size_t i = 0; i < PointCount; ++i) {
        const double latitude = 31 + share(random);
        const double longitude = 116 + 2 * share(random);
        const double height = 500 * share(random);
        table.write(line,
                    std::sprintf(line, "P%zu,%.9f,%.9f,%.4f\n", i, latitude, longitude, height));
        plain.write(line, std::sprintf(line, "%.9f %.9f %.4f 0\n", longitude, latitude, height));
    }
}

/// The calls that the window makes for import, conversion and saving.
void ConvertFile(const std::string& input, const std::string& output)
{
    using Workflow = JqWorkflow::CoordinateTransformWorkflow;
    PointTableRequest request{
        MakeFourParameterSet({.CX = 123.4, .CY = -56.7, .Ra = 0.001, .a = 0.25})};
    request.parameters.centralMeridianText = "117:00:00.00000E";
    auto points =
        JqAlgorithm::SelectCalculationPoints(Workflow::ReadTable(input).cells, request.source);
    const auto result = Workflow::ConvertTable(request, std::move(points.rows));
    Require(result.rows.size() == PointCount && result.faults.empty(), "points were lost");
    Require(Workflow::SaveTable(output, result.rows).success, "not saved");
}

void RequireSameResults(const std::string& ours, const std::string& peers)
{
    using Workflow = JqWorkflow::CoordinateTransformWorkflow;
    const auto table = Workflow::ReadTable(ours).cells;
    const auto plain = Workflow::ReadTable(peers).cells;
    for (std::size_t i = 0; i < PointCount; ++i) {
        const auto off = [&](int our, int peer) {
            return std::stod(table.at(i)[our]) - std::stod(plain.at(i)[peer]);
        };
        Require(std::hypot(off(1, 1), off(2, 0), off(3, 2)) < 2e-4, "results differ");
    }
}

void MillionPoints(benchmark::State& state)
{
    const Scratch folder;
    WriteInputs(folder / "in.csv", folder / "in.txt");
    for (auto _ : state) {
        const Cost ours = Measure([&] { ConvertFile(folder / "in.csv", folder / "out.csv"); });
        Report(state, ours,
               MeasureCommand(PeerCommand + folder / "in.txt" + " > " + folder / "out.txt"));
    }
    RequireSameResults(folder / "out.csv", folder / "out.txt");
}

/// Beside the writer that also knows numbers and formats.
void SavedWorkbook(benchmark::State& state)
{
    constexpr int rowCount = 300'000;
    const Scratch folder;
    const TextRows rows(rowCount, {"P1", "3457826.3202", "633383.7453", "88.6122"});
    for (auto _ : state) {
        const Cost ours = Measure([&] {
            Require(JqIO::WriteTableFile(folder / "ours.xlsx", rows).success, "not saved");
        });
        Report(state, ours, Measure([&] {
                   JqIO::Workbook book;
                   auto& sheet = book.AddSheet();
                   for (int row = 0; row < rowCount; ++row) {
                       for (int column = 0; column < 4; ++column)
                           sheet.WriteText(row + 1, column + 1,
                                           QString::fromStdString(rows[row][column]));
                   }
                   Require(book.Save(QString::fromStdString(folder / "peers.xlsx")), "not saved");
               }));
    }
}

BENCHMARK(MillionPoints)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);
BENCHMARK(SavedWorkbook)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);

} // namespace
