#include "terrain/TerrainConversionRun.h"

#include "terrain/ConversionReport.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <iomanip>

namespace DeVozIO {

using namespace JqDomain;

std::string FormatDurationMs(std::int64_t ms)
{
    if (ms < 1000)
        return JoinText(ms, " ms");
    return JoinText(ms, " ms (", ms / 1000, '.', std::setfill('0'), std::setw(3), ms % 1000, " s)");
}

TerrainConversionRun::TerrainConversionRun(const TifToJqtConversionRequest& conversion,
                                           TerrainProgressCallback progress,
                                           JqShared::CancelCallback cancel)
    : request(conversion), canceled(std::move(cancel)), m_progress(std::move(progress))
{
    result.sourcePath = request.sourceTifPath;
    result.targetPath = request.targetPath;
    result.compression = request.compression;
}

void TerrainConversionRun::Report(int percent, Stage stage, const std::string& message, int done,
                                  int total)
{
    const Progress now{std::clamp(percent, 0, 100), stage, done, total};
    const bool countsTiles = (stage == Stage::FinestLevelTiles || stage == Stage::ParentLevels) &&
                             done >= 0 && done < total && percent < 100;
    const bool tooSoon =
        countsTiles && m_last.done >= 0 && done - m_last.done <= 255 && m_sinceLast.Ms() < 80;
    if (message.empty() && (tooSoon || now == m_last))
        return;
    m_last = now;
    m_sinceLast = {};
    if (m_progress)
        m_progress(now.percent, stage, message, done, total);
}

void TerrainConversionRun::BeginStage(Stage stage, const std::string& message, bool ready)
{
    result.stageResults.push_back({stage, ready, false, message});
}

void TerrainConversionRun::CompleteStage(const std::string& message, bool completed)
{
    result.stageResults.back().completed = completed;
    result.stageResults.back().message = message;
}

void TerrainConversionRun::ThrowIfCanceled(const char* message) const
{
    JqShared::ThrowIfCanceled(canceled, message);
}

std::string TerrainConversionRun::Succeed()
{
    result.success = true;
    result.skeletonOnly = false;
    result.targetFileSizeBytes = QFileInfo(ToQString(request.targetPath)).size();
    if (const auto sourceSize = result.sourceInspection.sizeBytes; sourceSize > 0)
        result.targetToSourceSizeRatio = double(result.targetFileSizeBytes) / sourceSize;
    return JoinText(", targetSizeBytes=", result.targetFileSizeBytes,
                    ", targetToSourceSizeRatio=", result.targetToSourceSizeRatio);
}

bool TerrainConversionRun::WriteReport()
{
    BeginStage(Stage::Report);
    return result.stageResults.back().completed = WriteConversionReport(request, result);
}

void TerrainConversionRun::Stop(const std::string& message)
{
    result.message = message;
    Stage stage = Stage::SourceInspection;
    if (!result.stageResults.empty()) {
        result.stageResults.back().message = message;
        stage = result.stageResults.back().stage;
    }
    const Progress counts = m_last.stage == stage ? m_last : Progress();
    Report(100, stage, message, counts.done, counts.total);
}

void TerrainConversionRun::FailWithReport(const std::string& message)
{
    result.message = result.stageResults.back().message = message;
    WriteReport();
    Report(100, Stage::Report, message);
}

} // namespace DeVozIO
