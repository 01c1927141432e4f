#pragma once

#include <QFile>

#include <string>

namespace Gorvath {

/// A date and time of day on whatever scale the seconds since 1970 count.
struct CalendarTime {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};
CalendarTime ToCalendar(std::int64_t seconds);

/// A text file of any length, written in large pieces. Every failure throws the user's message.
class TextOutput {
public:
    explicit TextOutput(const QString& path);

    [[gnu::format(printf, 2, 3)]] void Add(const char* format, ...);
    /// A line of a RINEX header.
    void AddHeader(const std::string& content, const char* label);
    void Close();

private:
    void Write();

    QFile m_file;
    std::string m_text;
};

} // namespace Gorvath
