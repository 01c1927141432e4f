#pragma once

#include "jobs/Progress.h"
#include "terrain/TerrainPackageRecords.h"

#include <chrono>
#include <sstream>

namespace DeVozIO {

inline constexpr char WorkingText[] = "处理中";
inline constexpr char UserCanceledText[] = "用户已取消";

/// The parts in a row, numbers with six digits.
template <class... Parts>
std::string JoinText(const Parts&... parts)
{
    std::ostringstream text;
    (text << ... << parts);
    return text.str();
}

/// "999 ms", "1005 ms (1.005 s)".
std::string FormatDurationMs(std::int64_t ms);

class Stopwatch {
public:
    std::int64_t Ms() const
    {
        return (std::chrono::steady_clock::now() - m_start) / std::chrono::milliseconds(1);
    }
    std::string Text() const { return FormatDurationMs(Ms()); }
    /// What ends a stage's message.
    std::string Suffix() const { return ", 耗时=" + Text(); }

private:
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

/// What the steps of one terrain conversion share. A step ends the run by throwing the sentence
/// for the user, or `Canceled`. Other threads may only read the request and ask `canceled`.
class TerrainConversionRun {
public:
    using Stage = JqDomain::TerrainConversionStage;

    TerrainConversionRun(const JqDomain::TifToJqtConversionRequest& conversion,
                         JqDomain::TerrainProgressCallback progress,
                         JqShared::CancelCallback cancel);

    /// A report with a message always arrives. Others don't when they repeat the last one, and
    /// tile counts are thinned to one in 80 ms or 256 tiles.
    void Report(int percent, Stage stage, const std::string& message = {}, int done = -1,
                int total = -1);

    void BeginStage(Stage stage, const std::string& message = WorkingText, bool ready = true);
    /// The stage that was begun last.
    void CompleteStage(const std::string& message, bool completed = true);
    void ThrowIfCanceled(const char* message = UserCanceledText) const;

    /// Marks the result as a success and measures the target. Returns the end of its message.
    std::string Succeed();
    /// Begins the last stage and writes the report file.
    bool WriteReport();
    /// Ends the run in the current stage, without a report file.
    void Stop(const std::string& message);
    void FailWithReport(const std::string& message);

    const JqDomain::TifToJqtConversionRequest& request;
    const JqShared::CancelCallback canceled;
    JqDomain::TifToJqtConversionResult result;

private:
    struct Progress {
        int percent = -1;
        Stage stage{};
        int done = -1;
        int total = -1;

        bool operator==(const Progress&) const = default;
    };

    JqDomain::TerrainProgressCallback m_progress;
    Progress m_last;
    Stopwatch m_sinceLast;
};

} // namespace DeVozIO
