#include "gnss/observations/RinexLines.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "text/TextColumns.h"

namespace JqIO::Gnss {
namespace {

using JqShared::Columns;
using JqShared::FieldAs;
using JqShared::FirstWords;

int IntegerOrZero(std::string_view line, std::size_t first, std::size_t last)
{
    return FieldAs<int>(Columns(line, first, last)).value_or(0);
}

std::optional<RinexEpochLine> ParseVersion3EpochLine(std::string_view line)
{
    if (line.size() <= 34 || line.front() != '>')
        return std::nullopt;
    return RinexEpochLine{IntegerOrZero(line, 32, 32), IntegerOrZero(line, 33, 35),
                          Columns(line, 2, 29)};
}

/// Version 2 has no mark on its epoch lines: they are told from observations by their blanks.
std::optional<RinexEpochLine> ParseVersion2EpochLine(std::string_view line)
{
    if (line.size() < 32)
        return std::nullopt;
    for (std::size_t index = 0; index <= 15; index += 3) {
        if (line[index] != ' ')
            return std::nullopt;
    }
    const auto flag = FieldAs<int>(Columns(line, 29, 29));
    if (!flag)
        return std::nullopt;
    const RinexEpochLine epoch{*flag, IntegerOrZero(line, 30, 32), Columns(line, 1, 26)};
    // Up to column 28, or a lone second observation written as ".123" would pass for an event.
    const bool undatedEvent = epoch.IsEvent() && Columns(line, 1, 28).empty();
    if (!undatedEvent && !FieldAs<int>(Columns(line, 2, 3)))
        return std::nullopt;
    return epoch;
}

} // namespace

std::string_view RinexHeaderLabel(std::string_view line)
{
    return Columns(line, 61, line.npos);
}

std::string_view RinexHeaderContent(std::string_view line)
{
    return Columns(line, 1, 60);
}

RinexFileKind ParseRinexFirstLine(std::string_view line)
{
    Require(!line.empty(), "文件是空的，请重新复制或下载");
    Require(line.find("RINEX VERSION / TYPE") != line.npos, "当前支持未压缩 RINEX 观测与导航文件");
    RinexFileKind kind;
    kind.version = FieldAs<double>(Columns(line, 1, 9)).value_or(0);
    Require(kind.version >= 2 && kind.version < 4, "当前支持 RINEX 2.x、3.x，建议使用 3.04");

    const std::string_view type = Columns(line, 21, 21);
    kind.navigation = type.find_first_of("NGHJL") != type.npos;
    Require(kind.navigation || type == "O", "文件不是 RINEX 观测或导航文件");

    const std::string_view system = Columns(line, 41, 41);
    if (system == "R")
        kind.timeSystem = "GLO";
    else if (system == "C")
        kind.timeSystem = "BDT";
    return kind;
}

std::optional<RinexEpochLine> ParseRinexEpochLine(std::string_view line, bool version2)
{
    return version2 ? ParseVersion2EpochLine(line) : ParseVersion3EpochLine(line);
}

RinexEpochTime SplitRinexEpochTime(std::string_view text, bool version2)
{
    const auto words = FirstWords<6>(text);
    Require(words.has_value(), "RINEX 历元字段不完整");
    const auto whole = [&words](int index) { return FieldAs<int>((*words)[index]).value_or(-1); };

    int year = whole(0);
    if (version2 && year >= 0 && year < 100)
        year += year < 80 ? 2000 : 1900;
    const auto minute =
        JqDomain::Gnss::CalendarToSeconds(year, whole(1), whole(2), whole(3), whole(4));
    const double seconds = FieldAs<double>((*words)[5]).value_or(-1);
    Require(minute && seconds >= 0 && seconds < 61, "RINEX 历元时间无效");
    return {*minute, seconds};
}

double ParseRinexEpochTime(std::string_view text, bool version2)
{
    const RinexEpochTime time = SplitRinexEpochTime(text, version2);
    return time.startOfMinute + time.seconds;
}

} // namespace JqIO::Gnss
