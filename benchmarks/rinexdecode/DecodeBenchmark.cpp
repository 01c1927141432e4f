#include "Measure.h"
#include "cache/CacheConversion.h"
#include "gnss/SimulatedRinex.h"
#include "rinex/ObservationDecoder.h"

#include <QCoreApplication>
#include <QJsonArray>

namespace {

const JqBenchmark::Scratch Folder;

/// Three hours at 1 s of five systems. It holds ranges and phases only, so no field can be skipped.
const std::string& RinexPath()
{
    static const std::string path = [] {
        using namespace GnssSimulator;
        const Receiver receiver{.mark = Site::At(30.5, 114.3, 40), .interval = 1};
        std::ofstream(Folder / "a.24o")
            << JqTest::SimulatedObservationFile(Sky({.duration = 3 * Hour}), receiver, "A");
        return Folder / "a.24o";
    }();
    return path;
}

void Decode(const std::string& path)
{
    JqIO::Gnss::FileCursor file(path, "unreadable");
    Gorvath::DecodeRinexObservations(file, [](const Gorvath::ObservationEpoch& epoch) {
        benchmark::DoNotOptimize(epoch.measurements.data());
    });
}

/// With the blocks hashed, stored and flushed to disk.
void ConvertToCache(const std::string& path)
{
    Gorvath::Exchange exchange(QString::fromStdString(Folder / "."));
    const QJsonObject job{{"id", "a-rinex1"},
                          {"path", QString::fromStdString(path)},
                          {"requiredKind", "observations"}};
    Gorvath::ConvertToCaches({{"files", QJsonArray{job}}}, exchange);
}

void ReadWithStreams(const std::string& path)
{
    std::ifstream file(path);
    std::string line;
    while (std::getline(file, line) && line.find("END OF HEADER") == line.npos) {
    }
    while (std::getline(file, line))
        for (std::size_t at = 3; line[0] != '>' && at < line.size(); at += 16)
            benchmark::DoNotOptimize(std::atof(line.substr(at, 14).c_str()));
}

void Throughput(benchmark::State& state, void (*work)(const std::string& path))
{
    const std::string& path = RinexPath();
    for ([[maybe_unused]] auto round : state)
        work(path);
    const double megabytes = double(std::filesystem::file_size(path)) / 1e6;
    state.counters["file_MB"] = megabytes;
    state.counters["MB"] = {megabytes, benchmark::Counter::kIsIterationInvariantRate};
}

BENCHMARK_CAPTURE(Throughput, Decode, Decode)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Throughput, Cache, ConvertToCache)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Throughput, Streams, ReadWithStreams)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv); // loads the SQLite driver
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
