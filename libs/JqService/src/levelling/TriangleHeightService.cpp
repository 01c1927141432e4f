#include "levelling/TriangleHeightService.h"

#include "Errors.h"
#include "levelling/TriangleHeightAlgorithm.h"
#include "levelling/TriangleHeightFileRepository.h"

namespace JqService {

using namespace JqDomain;

namespace {

std::string ReadText(const JqIO::ITriangleHeightFileRepository& files, const std::string& path)
{
    auto file = files.ReadTextFile(path);
    Require(file.success, file.message);
    return std::move(file.content);
}

/// Stops at the first file that fails. The result then says so, but keeps what was computed.
template <class Result>
void SaveTexts(const JqIO::ITriangleHeightFileRepository& files,
               std::initializer_list<TextFileSaveRequest> texts, Result& result)
{
    for (const TextFileSaveRequest& text : texts) {
        if (const auto saved = files.SaveTextFile(text); !saved.success) {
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

/// As `Guarded`, and the log lines reach the user either way: they often explain a failure.
template <class Work>
TriangleHeightBookResult GuardedWithLog(Work&& work)
{
    std::vector<std::string> log;
    auto result = Guarded<TriangleHeightBookResult>([&] { return work(log); });
    result.logLines = std::move(log);
    return result;
}

} // namespace

TriangleHeightService::TriangleHeightService()
    : m_algorithm(std::make_unique<JqAlgorithm::TriangleHeightAlgorithm>()),
      m_files(std::make_unique<JqIO::TriangleHeightFileRepository>())
{
}

TriangleHeightService::~TriangleHeightService() = default;

TriangleHeightSingleResult
TriangleHeightService::ComputeSingle(const TriangleHeightSingleRequest& request) const
{
    return m_algorithm->ComputeSingle(request);
}

HvsConversionResult TriangleHeightService::ConvertGt3ToHvs(const InputOutputPaths& paths) const
{
    return m_files->ConvertGt3ToHvs(paths);
}

CalculationDataResult
TriangleHeightService::ConvertHvsToCalculationData(const TriangleHeightFileRequest& request) const
{
    return Guarded<CalculationDataResult>([&] {
        auto result =
            m_algorithm->BuildCalculationData(ReadText(*m_files, request.inputPath), request);
        if (result.success)
            SaveTexts(*m_files,
                      {{request.firstOutputPath, result.dataText},
                       {request.secondOutputPath, TableText(result.rows)}},
                      result);
        return result;
    });
}

SegmentCalculationResult
TriangleHeightService::CalculateTriangleHeights(const TriangleHeightFileRequest& request) const
{
    return Guarded<SegmentCalculationResult>([&] {
        auto result =
            m_algorithm->CalculateTriangleHeights(ReadText(*m_files, request.inputPath), request);
        if (!result.detailText.empty())
            SaveTexts(*m_files,
                      {{request.firstOutputPath, result.detailText},
                       {request.secondOutputPath, result.summaryText}},
                      result);
        return result;
    });
}

ServiceRunResult TriangleHeightService::WriteObservationBook(const InputOutputPaths& paths) const
{
    return m_files->WriteObservationBook(paths);
}

Dl502ReadResult TriangleHeightService::ReadDl502File(const InputOutputPaths& paths) const
{
    return m_files->ReadDl502File(paths);
}

RoundTripBookResult TriangleHeightService::CreateRoundTripBook(const InputOutputPaths& paths) const
{
    return m_files->WriteRoundTripBook(paths);
}

ServiceRunResult TriangleHeightService::CreateOneWayBook(const InputOutputPaths& paths) const
{
    return m_files->WriteOneWayBook(paths);
}

TriangleHeightBookResult
TriangleHeightService::CreateBookFromGt3(const TriangleHeightBookRequest& request) const
{
    return GuardedWithLog([&](std::vector<std::string>& log) {
        Require(!request.inputPath.empty() && !request.outputPath.empty(),
                "F3 直出 Excel 输入或输出路径为空");
        const auto observations = m_files->ReadGt3Observations(request.inputPath, log);
        Require(!observations.empty(), "GT3 文件解析失败或无有效观测数据");
        const auto rows = m_algorithm->ReduceBookStations(observations, request.correction, log);
        Require(!rows.empty(), "未能从 GT3 数据中构建出测站观测块");
        return m_files->WriteTriangleHeightBook(request.outputPath, rows, log);
    });
}

TriangleHeightBookResult
TriangleHeightService::CreateBookFromHvs(const TriangleHeightBookRequest& request) const
{
    return GuardedWithLog([&](std::vector<std::string>& log) {
        Require(!request.inputPath.empty() && !request.outputPath.empty(),
                "HVS 直出 Excel 输入或输出路径为空");
        const auto observations = m_files->ReadHvsObservations(request.inputPath, log);
        Require(!observations.empty(), "HVS 文件解析失败或无有效观测数据");
        const auto rows = m_algorithm->ReduceBookStations(observations, request.correction, log);
        Require(!rows.empty(), "未能从 HVS 数据中构建出测站观测块");
        return m_files->WriteTriangleHeightBook(request.outputPath, rows, log);
    });
}

} // namespace JqService
