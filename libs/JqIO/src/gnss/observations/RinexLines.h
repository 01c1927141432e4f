#pragma once

#include <optional>
#include <string_view>

/// The single lines that every reader of RINEX 2 and 3 meets. Lines are given as FileCursor reads
/// them, with their line ends; returned views point into them.
namespace JqIO::Gnss {

std::string_view RinexHeaderLabel(std::string_view line);

/// Columns 1 to 60, trimmed.
std::string_view RinexHeaderContent(std::string_view line);

/// What the first line of a file says.
struct RinexFileKind {
    double version = 0;
    bool navigation = false;             // otherwise observations
    std::string_view timeSystem = "GPS"; // unless "TIME OF FIRST OBS" names another

    bool IsVersion2() const { return version < 3; }
};

/// Throws the user's message for compressed files, other versions and other kinds of data.
RinexFileKind ParseRinexFirstLine(std::string_view line);

struct RinexEpochLine {
    enum Flag { Ok, PowerFailure, StartMoving, NewOccupation, HeaderLines, ExternalEvent };

    int flag = Ok;
    int recordCount = 0; // satellites, or the lines that belong to an event
    std::string_view timeText;

    bool HasObservations() const { return flag <= PowerFailure && recordCount > 0; }
    bool IsEvent() const { return flag >= StartMoving && flag <= ExternalEvent; }
};

/// Nothing for any other line. Cheap enough to be tried on every line of a file.
std::optional<RinexEpochLine> ParseRinexEpochLine(std::string_view line, bool version2);

/// A time as written, on the file's own scale. The sum of both parts is good to 0.2 µs only.
struct RinexEpochTime {
    double startOfMinute = 0; // whole seconds since 1970
    double seconds = 0;       // from 0 to below 61
};

/// Reads "2024 05 01 08 00 30.0000000", with a two-digit year in version 2, or throws.
RinexEpochTime SplitRinexEpochTime(std::string_view text, bool version2);

/// The same in seconds since 1970.
double ParseRinexEpochTime(std::string_view text, bool version2);

} // namespace JqIO::Gnss
