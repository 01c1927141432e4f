#pragma once

#include "gnss/AdjustmentRecords.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QStringList>

// The texts of tables and editors.
namespace DuVazuVa {

/// "—" when not finite; what rounds to zero has no sign.
QString FormatNumberText(double value, int decimals = 3);
/// Nine decimals, or 1.23456789012e-09 where these would show no more than a digit or two.
QString FormatCoefficient(double value);
/// 030°30′00.00000″; the width is 2 for latitudes and 3 for longitudes.
QString FormatDms(double degrees, int degreeWidth);
/// 01:02:05; empty when negative or not finite.
QString FormatDuration(double seconds);
/// ISO 8601, also with a blank for the T. A time without a zone is UTC. Invalid when unreadable.
QDateTime ParseUtcDateTime(const QString& text);
/// "yyyy-MM-dd HH:mm:ss" in UTC; an unreadable text stays as it is.
QString FormatUtcDateTime(const QString& text);
QString FormatUtcDateTime(const QDateTime& time);

QString AdjustmentModeName(JqDomain::Gnss::AdjustmentMode mode);
/// "静态" or "动态" for the stored modes that mean these; any other stays.
QString ObservationModeText(const QString& storedMode);
QString SolutionStatusText(const JqDomain::Gnss::Baseline& baseline);

QStringList ToQStringList(const std::vector<std::string>& texts);
std::vector<std::string> ToUtf8List(const QStringList& texts);

} // namespace DuVazuVa
