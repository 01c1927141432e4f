#pragma once

#include "coordinates/CoordinateRecords.h"
#include "rinex/RinexRecords.h"

#include <QByteArrayList>
#include <QFile>

// The few lines of RINEX 2 and 3 that the position editor shows or changes. Labels are found
// wherever they stand in a line, since hand-edited files shift them; comments never count.
namespace JqIO {

/// With their line ends, up to "END OF HEADER" or the first mebibyte.
QByteArrayList ReadHeaderLines(QFile& file);

/// Fills what the header holds; false when it has no position.
bool ParseHeaderLines(const QByteArrayList& lines, JqDomain::RinexObservationInfo& info);

/// The last RINEX 3 epoch after the file's present position, within its last mebibyte; or empty.
std::string ReadLastEpochTime(QFile& file);

/// Copies the file with another position; false when its header has none, or a write fails.
bool CopyWithApproximatePosition(QFile& source, QIODevice& target,
                                 const JqDomain::UCoordinatePoint& geocentric);

/// Whether two files are equal but for their position lines.
bool HoldSameObservations(const QString& first, const QString& second);

/// Where Quillet puts its copies with the known position, unless the user chooses.
inline constexpr char CorrectedCopiesFolder[] = "modifyRinex";
bool IsCorrectedCopy(const QString& path);

} // namespace JqIO
