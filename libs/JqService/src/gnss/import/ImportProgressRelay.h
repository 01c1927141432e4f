#pragma once

#include "gnss/GnssProcessingService.h"

#include <optional>
#include <tuple>

namespace JqService::Gnss {

inline constexpr char PreparingFilesText[] = "正在准备观测文件（最多5线程）";
inline constexpr char PairingFilesText[] = "正在检查同步时段并配对";
inline constexpr char ImportFinishedText[] = "导入完成";

/// Turns all that an import reports into one stream. The lines of single files pass unchanged; the
/// others fold into an overall line, whose percentage only rises and ends at 99. It has no lock:
/// threads reach it through an ImportReporter.
class ImportProgressRelay {
public:
    ImportProgressRelay(ImportProgressCallback progress, const std::vector<std::string>& paths);

    void operator()(const std::string& path, const std::string& message, int percent);

    void BeginMerging();
    /// From now on the stages of the input files move the overall percentage.
    void BeginCaching();

private:
    struct Input {
        int stageValue = 0; // the highest so far, of 100
        bool finished = false;
    };
    using Line = std::tuple<std::string, std::string, int, int>; // path, text, percent, finished

    Input* FindUnfinishedInput(const std::string& path);
    void RelayFileLine(const std::string& path, const std::string& message, int percent);
    void FinishFile(const std::string& path);
    void SendOverallLine(const std::string& path, const std::string& message);
    int CachingPercent(int hundredthsOfFiles) const;

    ImportProgressCallback m_progress;
    int m_count;
    std::map<std::string, Input> m_inputs; // by absolute path
    bool m_caching = false;
    int m_finished = 0;
    int m_stageSum = 0; // over the unfinished inputs
    int m_overall = 0;
    std::optional<Line> m_lastLine;
};

} // namespace JqService::Gnss
