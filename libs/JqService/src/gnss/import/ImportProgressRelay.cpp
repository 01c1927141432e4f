#include "gnss/import/ImportProgressRelay.h"

#include "files/FilePaths.h"
#include "gnss/import/ImportSteps.h"

#include <algorithm>

namespace JqService::Gnss {
namespace {

namespace Stages = JqDomain::Gnss::ImportStages;

constexpr int MergedPercent = 10, CachedPercent = 95; // the caches are made between these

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
    : m_progress(std::move(progress))
{
    for (const std::string& path : paths)
        m_inputs.try_emplace(JqIO::AbsolutePath(path));
}

void ImportProgressRelay::Begin(const char* step, int percent)
{
    m_step = step;
    m_percent = percent;
    Send();
}

void ImportProgressRelay::operator()(const ImportProgress& progress)
{
    if (!m_progress || progress.path.empty())
        return;
    m_progress(progress);
    const auto input = m_inputs.find(JqIO::AbsolutePath(progress.path));
    const int value = progress.isFinished ? 100 : StageValue(progress.text, progress.percent);
    if (m_step != CachingFilesText || input == m_inputs.end() || value <= input->second)
        return;
    m_sum += value - std::exchange(input->second, value);
    m_percent =
        MergedPercent + m_sum * (CachedPercent - MergedPercent) / (int(m_inputs.size()) * 100);
    Send();
}

void ImportProgressRelay::Send()
{
    const auto finished =
        std::ranges::count(m_inputs, 100, &decltype(m_inputs)::value_type::second);
    if (m_progress)
        m_progress({.text = m_step, .percent = m_percent, .finishedFiles = int(finished)});
}

} // namespace JqService::Gnss
