#pragma once

#include "coordinates/CoordinateRecords.h"
#include "rinex/RinexRecords.h"

#include <QByteArrayList>
#include <QFile>

// The few header lines of RINEX 2 and 3 that the position editor shows or changes. Labels are found
// wherever they stand in a line, since hand-edited files shift them; comments never count.
namespace JqIO {

/// With their line ends, up to "END OF HEADER" or the first mebibyte.
QByteArrayList ReadHeaderLines(QFile& file);

/// Fills what the header holds; false when it has no position.
bool ParseHeaderLines(const QByteArrayList& lines, JqDomain::RinexObservationInfo& info);

/// The last RINEX 3 epoch after the file's present position, within its last mebibyte; or empty.
std::string ReadLastEpochTime(QFile& file);

/// Replaces every position line, keeping its line end; false when there is none.
bool RewriteApproximatePosition(QByteArrayList& lines,
                                const JqDomain::UCoordinatePoint& geocentric);

/// Whether two files are equal but for their position lines.
bool HoldSameObservations(const QString& first, const QString& second);

} // namespace JqIO
