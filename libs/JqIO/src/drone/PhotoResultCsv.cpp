#include "drone/PhotoResultCsv.h"

#include "files/CsvFields.h"
#include "tables/TableFileWriter.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

namespace JqIO {

using JqDomain::DjiPhotoResultRow;

QString PhotoResultField(const DjiPhotoResultRow& row, int field, bool geodetic)
{
    if (field == 0)
        return ToQString(row.photoPath);
    const int positionDecimals = geodetic ? 10 : 4;
    const std::pair<double, int> numbers[PhotoCsvFieldCount - 1] = {
        {geodetic ? row.x : row.y, positionDecimals},
        {geodetic ? row.y : row.x, positionDecimals},
        {row.z, 4},
        {row.yaw, 10},
        {row.pitch, 10},
        {row.roll, 10},
        {row.solution.vs, 2},
        {row.solution.vh, 2},
        {row.solution.code, 0},
    };
    const auto [value, decimals] = numbers[field - 1];
    return FixedText(value, decimals);
}

QString FormatPhotoCsvLine(const DjiPhotoResultRow& row, bool geodetic)
{
    QStringList fields;
    for (int field = 0; field < PhotoCsvFieldCount; ++field)
        fields << PhotoResultField(row, field, geodetic);
    return JoinCsvLine(fields);
}

bool WritePhotoCsv(const QString& path, std::span<const DjiPhotoResultRow> rows, bool geodetic)
{
    QByteArray text;
    for (const auto& row : rows)
        text += FormatPhotoCsvLine(row, geodetic).toUtf8() + "\r\n";
    return SaveCsvText(path, text) == SaveOutcome::Saved;
}

} // namespace JqIO
