#include "levelling/TriangleHeightService.h"

#include "Errors.h"
#include "files/FilePaths.h"
#include "levelling/Dl502Sections.h"
#include "levelling/StationBookReduction.h"
#include "levelling/TriangleHeightAlgorithm.h"
#include "levelling/TriangleHeightFileRepository.h"

#include <algorithm>

namespace JqService {

using namespace JqDomain;
using Algorithm = JqAlgorithm::TriangleHeightAlgorithm;
using Files = JqIO::TriangleHeightFileRepository;

namespace {

constexpr char ForOneWayBook[] = "单程或先往后返的数据请用 DL502 往测手簿";

/// The input of a tool that writes two text files.
std::string ReadInput(const TriangleHeightFileRequest& request)
{
    for (const std::string& output : {request.firstOutputPath, request.secondOutputPath})
        JqIO::RequireOtherFile(request.inputPath, output);
    auto file = Files::ReadTextFile(request.inputPath);
    Require(file.success, file.message);
    return std::move(file.content);
}

/// Stops at the first file that fails. The result then says so, but keeps what was computed.
template <class Result>
void SaveTexts(std::initializer_list<TextFileSaveRequest> texts, Result& result)
{
    for (const TextFileSaveRequest& text : texts) {
        if (const auto saved = Files::SaveTextFile(text); !saved.success) {
            result.success = false;
            result.message = saved.message;
            return;
        }
    }
}

std::string TableText(const std::vector<HandbookRow>& rows)
{
    std::string text;
    for (const HandbookRow& row : rows) {
        for (const std::string& cell : row)
            text += cell + ',';
        text.back() = '\n';
    }
    return text;
}

struct BookReadings {
    LevellingBook book; // as far as the file itself gives it
    std::vector<Dl502Station> stations;
    std::vector<std::string> warnings; // those that the user must see
};

BookReadings ReadBookReadings(const InputOutputPaths& paths)
{
    JqIO::RequireOtherFile(paths.inputPath, paths.outputPath);
    auto file = Files::ReadDl502File(paths);
    Require(file.success, file.message);
    Require(!file.stations.empty(), "DL502 数据文件中未找到有效观测记录");
    if (file.isSimulated)
        file.warnings.push_back(SimulatedDataMark);
    return {{.isSimulated = file.isSimulated}, std::move(file.stations), std::move(file.warnings)};
}

std::string WithWarnings(const QString& summary, const std::vector<std::string>& warnings)
{
    std::string message = summary.toStdString();
    for (const std::string& warning : warnings)
        message += warning + "。";
    return message;
}

/// As `Guarded`, and the log lines reach the user either way: they often explain a failure.
template <class Work>
TriangleHeightBookResult GuardedWithLog(Work&& work)
{
    std::vector<std::string> log;
    auto result = Guarded<TriangleHeightBookResult>([&] { return work(log); });
    result.logLines = std::move(log);
    return result;
}

TriangleHeightBookResult WriteTriangleHeightBook(const std::string& path,
                                                 const std::vector<StationBookRow>& rows,
                                                 std::vector<std::string>& log)
{
    auto [sections, warnings] = JqAlgorithm::SumBookSections(rows);
    std::ranges::move(warnings, std::back_inserter(log));
    const int dataRows = Files::WriteTriangleHeightBook(path, rows, sections);
    const auto stations = std::ranges::count(rows, false, &StationBookRow::isSidePoint);
    return {.success = true,
            .outputPath = path,
            .stations = int(stations),
            .dataRows = dataRows,
            .message = QString("三角高程手簿已生成，共 %1 个测站，%2 行数据。")
                           .arg(stations)
                           .arg(dataRows)
                           .toStdString()};
}

} // namespace

TriangleHeightSingleResult
TriangleHeightService::ComputeSingle(const TriangleHeightSingleRequest& request)
{
    return Algorithm::ComputeSingle(request);
}

HvsConversionResult TriangleHeightService::ConvertGt3ToHvs(const InputOutputPaths& paths)
{
    return Files::ConvertGt3ToHvs(paths);
}

CalculationDataResult
TriangleHeightService::ConvertHvsToCalculationData(const TriangleHeightFileRequest& request)
{
    return Guarded<CalculationDataResult>([&] {
        auto result = Algorithm::BuildCalculationData(ReadInput(request), request);
        if (result.success)
            SaveTexts({{request.firstOutputPath, result.dataText},
                       {request.secondOutputPath, TableText(result.rows)}},
                      result);
        return result;
    });
}

SegmentCalculationResult
TriangleHeightService::CalculateTriangleHeights(const TriangleHeightFileRequest& request)
{
    return Guarded<SegmentCalculationResult>([&] {
        auto result = Algorithm::CalculateTriangleHeights(ReadInput(request), request);
        if (!result.detailText.empty())
            SaveTexts({{request.firstOutputPath, result.detailText},
                       {request.secondOutputPath, result.summaryText}},
                      result);
        return result;
    });
}

ServiceRunResult TriangleHeightService::WriteObservationBook(const InputOutputPaths& paths)
{
    return Files::WriteObservationBook(paths);
}

Dl502ReadResult TriangleHeightService::ReadDl502File(const InputOutputPaths& paths)
{
    return Files::ReadDl502File(paths);
}

RoundTripBookResult TriangleHeightService::CreateRoundTripBook(const InputOutputPaths& paths)
{
    return Guarded<RoundTripBookResult>([&] {
        auto [book, stations, warnings] = ReadBookReadings(paths);
        const std::size_t paired = JqAlgorithm::CountPairedStations(stations);
        Require(stations.size() % 2 == 0, "第 " + std::to_string(paired + 1) +
                                              " 测站没有返测，请检查原始数据；" + ForOneWayBook);
        std::ranges::partition_copy(stations, std::back_inserter(book.forward),
                                    std::back_inserter(book.backward),
                                    JqAlgorithm::IsForwardStation);
        auto sums = JqAlgorithm::SumRoundTripSections(stations, book.isSimulated);
        if (paired < stations.size()) { // whatever else is odd comes from that
            const std::string unpaired =
                "第 " + std::to_string(paired + 1) + "、" + std::to_string(paired + 2) +
                " 测站的后视点或前视点不同，往返测未逐站交替，请核实高差统计；" + ForOneWayBook;
            sums.warnings = {unpaired};
            for (LevellingSection& section : sums.sections)
                section.remark = unpaired;
        }
        std::ranges::move(sums.warnings, std::back_inserter(warnings));
        book.sections = std::move(sums.sections);
        book.pairs = JqAlgorithm::PairRoundTripStations(stations, book.isSimulated);
        Files::WriteLevellingBook(paths.outputPath, book);

        const auto summary = QString("DL502 往返手簿已生成，往测 %1 站，返测 %2 站，共 %3 个测段。")
                                 .arg(book.forward.size())
                                 .arg(book.backward.size())
                                 .arg(book.sections.size());
        return RoundTripBookResult{.success = true,
                                   .outputPath = paths.outputPath,
                                   .forwardStations = int(book.forward.size()),
                                   .backwardStations = int(book.backward.size()),
                                   .sections = int(book.sections.size()),
                                   .warnings = warnings,
                                   .message = WithWarnings(summary, warnings)};
    });
}

ServiceRunResult TriangleHeightService::CreateOneWayBook(const InputOutputPaths& paths)
{
    return Guarded<ServiceRunResult>([&] {
        auto [book, stations, warnings] = ReadBookReadings(paths);
        book.forward = stations;
        auto sums = JqAlgorithm::SumOneWaySections(stations, book.isSimulated);
        std::ranges::move(sums.warnings, std::back_inserter(warnings));
        if (JqAlgorithm::CountPairedStations(stations) == stations.size())
            warnings.push_back("往返测逐站交替的数据请用 DL502 往返手簿");
        book.sections = std::move(sums.sections);
        Files::WriteLevellingBook(paths.outputPath, book);

        const auto summary = QString("DL502 往测手簿已生成，往测 %1 站，共 %2 个测段。")
                                 .arg(stations.size())
                                 .arg(book.sections.size());
        return ServiceRunResult{.success = true,
                                .outputPath = paths.outputPath,
                                .stations = int(stations.size()),
                                .sections = int(book.sections.size()),
                                .warnings = warnings,
                                .message = WithWarnings(summary, warnings)};
    });
}

TriangleHeightBookResult
TriangleHeightService::CreateBookFromGt3(const TriangleHeightBookRequest& request)
{
    return GuardedWithLog([&](std::vector<std::string>& log) {
        Require(!request.inputPath.empty() && !request.outputPath.empty(),
                "F3 直出 Excel 输入或输出路径为空");
        JqIO::RequireOtherFile(request.inputPath, request.outputPath);
        const auto observations = Files::ReadGt3Observations(request.inputPath, log);
        Require(!observations.empty(), "GT3 文件解析失败或无有效观测数据");
        const auto rows = Algorithm::ReduceBookStations(observations, request.correction, log);
        Require(!rows.empty(), "未能从 GT3 数据中构建出测站观测块");
        return WriteTriangleHeightBook(request.outputPath, rows, log);
    });
}

TriangleHeightBookResult
TriangleHeightService::CreateBookFromHvs(const TriangleHeightBookRequest& request)
{
    return GuardedWithLog([&](std::vector<std::string>& log) {
        Require(!request.inputPath.empty() && !request.outputPath.empty(),
                "HVS 直出 Excel 输入或输出路径为空");
        JqIO::RequireOtherFile(request.inputPath, request.outputPath);
        const auto observations = Files::ReadHvsObservations(request.inputPath, log);
        Require(!observations.empty(), "HVS 文件解析失败或无有效观测数据");
        const auto rows = Algorithm::ReduceBookStations(observations, request.correction, log);
        Require(!rows.empty(), "未能从 HVS 数据中构建出测站观测块");
        return WriteTriangleHeightBook(request.outputPath, rows, log);
    });
}

} // namespace JqService
