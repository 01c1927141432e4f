#pragma once

#include "gnss/GnssProcessingService.h"

namespace JqService::Gnss {

inline constexpr char PreparingFilesText[] = "正在准备观测文件（最多5线程）";
inline constexpr char CachingFilesText[] = "正在导入观测文件";

/// Adds to what an import's parts tell of single files how far the whole has come: a percentage
/// that only rises and ends at 99. It has no lock: threads reach it through an ImportReporter.
class ImportProgressRelay {
public:
    ImportProgressRelay(ImportProgressCallback progress, const std::vector<std::string>& paths);

    /// The next step of the whole. While it is CachingFilesText, the input files move it on.
    void Begin(const char* step, int percent);
    /// What a part tells of the whole is left out: it only knows its own.
    void operator()(const ImportProgress& progress);

private:
    void Send();

    ImportProgressCallback m_progress;
    std::map<std::string, int> m_inputs; // how far each has come, of 100, by absolute path
    int m_sum = 0;                       // of these
    std::string m_step;
    int m_percent = 0;
};

} // namespace JqService::Gnss
