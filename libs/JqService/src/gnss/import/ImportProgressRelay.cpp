#include "gnss/import/ImportProgressRelay.h"

#include "files/FilePaths.h"
#include "gnss/import/ImportSteps.h"

#include <algorithm>

namespace JqService::Gnss {
namespace {

namespace Stages = JqDomain::Gnss::ImportStages;

constexpr int MergedPercent = 10;
constexpr int CachedPercent = 95;

/// How far a file has come, of 100; -1 for a stage that says nothing about it.
int StageValue(std::string_view stage, int percent)
{
    static constexpr struct {
        std::string_view name;
        int start;
        int length;
    } Known[] = {
        {Stages::CheckingSource, 0, 5},
        {Stages::DecodingNavigation, 10, 0},
        {Stages::DecodingObservations, 10, 60},
        {Stages::CheckingCache, 95, 0},
    };
    // The worker checks the source once more after decoding, and then gives no percentage.
    if (stage == Stages::CheckingSource && percent < 0)
        return 86;
    for (const auto& known : Known)
        if (stage == known.name)
            return known.start + std::clamp(percent, 0, 100) * known.length / 100;
    return -1;
}

} // namespace

ImportProgressRelay::ImportProgressRelay(ImportProgressCallback progress,
                                         const std::vector<std::string>& paths)
    : m_progress(std::move(progress)), m_count(int(paths.size()))
{
    for (const std::string& path : paths)
        m_inputs.try_emplace(JqIO::AbsolutePath(path));
}

void ImportProgressRelay::operator()(const std::string& path, const std::string& message,
                                     int percent)
{
    if (!m_progress)
        return;
    if (message.starts_with(FileProgressPrefix)) {
        RelayFileLine(path, message, percent);
    } else if (!m_caching) {
        SendOverallLine({}, PreparingFilesText);
    } else if (message == FileFinishedText) {
        FinishFile(path);
    } else if (message == PairingFilesText || message == ImportFinishedText) {
        m_overall = std::max(m_overall, message == PairingFilesText ? 96 : 99);
        SendOverallLine({}, message);
    } else {
        SendOverallLine({}, CachingFilesText);
    }
}

void ImportProgressRelay::BeginMerging()
{
    m_overall = MergedPercent;
    (*this)({}, PreparingFilesText, -1);
}

void ImportProgressRelay::BeginCaching()
{
    m_caching = true;
    (*this)({}, CachingFilesText, -1);
}

ImportProgressRelay::Input* ImportProgressRelay::FindUnfinishedInput(const std::string& path)
{
    const auto input = m_inputs.find(JqIO::AbsolutePath(path));
    return input == m_inputs.end() || input->second.finished ? nullptr : &input->second;
}

void ImportProgressRelay::RelayFileLine(const std::string& path, const std::string& message,
                                        int percent)
{
    m_progress(m_finished, m_count, path, message, percent);
    Input* input = m_caching ? FindUnfinishedInput(path) : nullptr;
    const int value =
        StageValue(std::string_view(message).substr(FileProgressPrefix.size()), percent);
    if (!input || value <= input->stageValue)
        return;
    m_stageSum += value - std::exchange(input->stageValue, value);
    if (const int overall = CachingPercent(m_finished * 100 + m_stageSum); overall > m_overall) {
        m_overall = overall;
        SendOverallLine({}, CachingFilesText);
    }
}

void ImportProgressRelay::FinishFile(const std::string& path)
{
    Input* input = FindUnfinishedInput(path);
    if (!input)
        return;
    input->finished = true;
    m_stageSum -= input->stageValue;
    m_overall = std::max(m_overall, CachingPercent(++m_finished * 100));
    SendOverallLine(path, FileFinishedText);
}

void ImportProgressRelay::SendOverallLine(const std::string& path, const std::string& message)
{
    const Line line{path, message, m_overall, m_finished};
    if (std::exchange(m_lastLine, line) != line)
        m_progress(m_finished, m_count, path, message, m_overall);
}

int ImportProgressRelay::CachingPercent(int hundredthsOfFiles) const
{
    return MergedPercent + hundredthsOfFiles * (CachedPercent - MergedPercent) / (m_count * 100);
}

} // namespace JqService::Gnss
