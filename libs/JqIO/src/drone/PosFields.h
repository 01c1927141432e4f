#pragma once

#include <QStringView>

#include <optional>

// The times and angles of a POS file, as trimmed fields. They are scanned by hand, because a day's
// files hold a million lines.
namespace JqIO {

/// The length of the "2024-05-01 10:00:00.25" that the text starts with, else 0.
qsizetype PosTimeLength(QStringView text);

/// Seconds since 2000-01-01 00:00:00 on the text's own time scale.
std::optional<double> PosTimeToSeconds(QStringView text);

/// Degrees from "30:15:36.5N" or "30°15′36.5″N"; south and west are negative.
std::optional<double> ParseHemisphereDms(QStringView text, bool isLatitude);

} // namespace JqIO
