#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <QByteArray>

namespace JqIO {

/// Reads the raw records of a total station (docs/formats/levelling.md). Nothing stops it: a
/// distance or height that can't be read is 0, and a record of unknown kind is skipped. A station
/// that was not oriented, a shot without readable angles, which is skipped, too, and a last record
/// that is cut off each add a warning. Of another kind of file nothing is read.
std::vector<JqDomain::TriangleHeightObservation> ParseGt3Text(const QByteArray& bytes,
                                                              std::vector<std::string>& warnings);

} // namespace JqIO
