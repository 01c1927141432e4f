#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"

#include <QString>

#include <span>

namespace JqIO {

inline constexpr int PhotoCsvFieldCount = 10;

/// A field as the CSV file and the result table give it: path, latitude and longitude (or east
/// and north), height, yaw, pitch, roll, vs, vh, code.
QString PhotoResultField(const JqDomain::DjiPhotoResultRow& row, int field, bool geodetic);

QString FormatPhotoCsvLine(const JqDomain::DjiPhotoResultRow& row, bool geodetic);

/// UTF-8 without byte-order mark or title line. After a failure an older file is still whole.
[[nodiscard]] bool WritePhotoCsv(const QString& path,
                                 std::span<const JqDomain::DjiPhotoResultRow> rows, bool geodetic);

} // namespace JqIO
