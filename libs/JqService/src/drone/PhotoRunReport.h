#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"
#include "jobs/Progress.h"
#include "text/Utf8.h"

#include <concepts>

namespace JqService {

/// Speaks to the listener of a photo-coordinate run. Texts are patterns with %1, %2, …, filled
/// with numbers, `QString` or UTF-8 in one step, so that a % in a path stays as it is.
class PhotoRunReport {
public:
    explicit PhotoRunReport(const JqDomain::DjiPhotoRunListener& listener) : m_listener(listener) {}

    static std::string Text(const char* pattern, const auto&... values)
    {
        if constexpr (sizeof...(values) == 0)
            return pattern;
        else
            return QString(pattern).arg(AsText(values)...).toStdString();
    }

    void Info(const char* pattern, const auto&... values) const { Log(false, pattern, values...); }
    void Error(const char* pattern, const auto&... values) const { Log(true, pattern, values...); }
    void Log(bool isError, const char* pattern, const auto&... values) const
    {
        m_listener.postLog(Text(pattern, values...), isError);
    }
    void Status(const char* pattern, const auto&... values) const
    {
        m_listener.postStatus(Text(pattern, values...));
    }
    void Progress(std::size_t current, std::size_t total) const
    {
        m_listener.postProgress(int(current), int(total));
    }
    void Rows(std::vector<JqDomain::DjiPhotoResultRow> rows) const
    {
        m_listener.appendResultRows(std::move(rows));
    }

    /// Logs the error and ends the run with the status.
    [[noreturn]] void Stop(const std::string& error, const char* status) const
    {
        m_listener.postLog(error, true);
        throw std::runtime_error(status);
    }
    void StopIfCanceled(const JqShared::CancelCallback& canceled) const
    {
        if (!JqShared::IsCanceled(canceled))
            return;
        Error("计算已中止");
        throw JqShared::Canceled("计算已中止");
    }

private:
    static QString AsText(const QString& text) { return text; }
    static QString AsText(const std::string& text) { return ToQString(text); }
    static QString AsText(std::integral auto number) { return QString::number(number); }

    const JqDomain::DjiPhotoRunListener& m_listener;
};

} // namespace JqService
