#include "exchange/PointTableParsers.h"

#include "gnss/imports/NetworkImport.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <optional>

namespace JqIO {
namespace {

using namespace JqDomain;
using namespace JqShared;

bool IsNameHeading(const std::string& cell)
{
    return ToQString(cell).compare("name", Qt::CaseInsensitive) == 0;
}

/// A last N or E makes a minus void.
bool FitsAxis(const QString& text, bool isLatitude, double& degrees)
{
    if (QStringView(u"NE").contains(text.back()))
        degrees = std::abs(degrees);
    return std::abs(degrees) <= (isLatitude ? 90 : 180);
}

bool ParseCoordinateCell(const std::string& cell, bool isLatitude, double& degrees)
{
    static const QRegularExpression symbols("[°º′″'\"]");
    const QString text = ToQString(cell).trimmed().replace(u'：', u':');
    const int format = text.contains(symbols) ? AngleFormat::Symbols
                       : text.contains(':')   ? AngleFormat::Colons
                                              : AngleFormat::Decimal;
    return ParseAngle(text.toStdString(), format, degrees) && FitsAxis(text, isLatitude, degrees);
}

bool ParseLenientCell(const std::string& cell, bool isLatitude, double& degrees)
{
    return ParseAngleText(cell, degrees) &&
           FitsAxis(ToQString(cell).trimmed(), isLatitude, degrees);
}

bool HasCell(const TextRow& row, std::size_t index)
{
    return index < row.size() && !row[index].empty();
}

bool ParseOptionalNumberCell(const TextRow& row, std::size_t index, double& value)
{
    return !HasCell(row, index) || TryParseWholeNumber(row[index], value);
}

bool HasFourCells(const TextRow& row)
{
    return row.size() >= 4 && !row[0].empty();
}

std::optional<ControlPointPair> ParseControlPointPairRow(const TextRow& row)
{
    if (!HasFourCells(row))
        return {};
    ControlPointPair pair{.name = row[0],
                          .hasPlane = HasCell(row, 4) && HasCell(row, 5),
                          .hasLocalHeight = HasCell(row, 6)};
    const bool reads = ParseLatLonText(row[1], true, pair.latitude) &&
                       ParseLatLonText(row[2], false, pair.longitude) &&
                       TryParseWholeNumber(row[3], pair.height) &&
                       ParseOptionalNumberCell(row, 4, pair.north) &&
                       ParseOptionalNumberCell(row, 5, pair.east) &&
                       ParseOptionalNumberCell(row, 6, pair.localHeight);
    return reads ? std::optional(pair) : std::nullopt;
}

} // namespace

BatchAngleTable ParseBatchAngleRows(const TextRows& rows)
{
    BatchAngleTable table;
    for (const TextRow& cells : rows) {
        if (!HasFourCells(cells))
            continue;
        BatchAngleRow row{cells[0], cells[1], cells[2], cells[3]};
        double height = 0;
        if (ParseCoordinateCell(cells[1], true, row.latitude) &&
            ParseCoordinateCell(cells[2], false, row.longitude) &&
            TryParseWholeNumber(cells[3], height))
            table.rows.push_back(std::move(row));
    }
    table.ignoredRows = rows.size() - table.rows.size();
    return table;
}

PointTable<KmlControlPoint> ParseKmlControlPoints(const TextRows& rows)
{
    PointTable<KmlControlPoint> table;
    for (const TextRow& cells : rows) {
        if (cells.empty() || cells[0].empty() || IsNameHeading(cells[0]))
            continue;
        KmlControlPoint point{.name = cells[0]};
        if (HasFourCells(cells) && ParseLenientCell(cells[1], true, point.latitude) &&
            ParseLenientCell(cells[2], false, point.longitude) &&
            TryParseWholeNumber(cells[3], point.height))
            table.points.push_back(std::move(point));
        else
            ++table.ignoredRows;
    }
    return table;
}

PointTable<ControlPointPair> ParseControlPointPairs(const TextRows& rows)
{
    PointTable<ControlPointPair> table;
    const bool hasKnownHeights = !Gnss::RepeatsEllipsoidalHeights(rows);
    for (const TextRow& cells : rows) {
        auto pair = ParseControlPointPairRow(cells);
        if (!pair)
            continue;
        if (!hasKnownHeights) {
            pair->localHeight = 0;
            pair->hasLocalHeight = false;
        }
        table.points.push_back(std::move(*pair));
    }
    // People fill in 0 where no height is known.
    if (std::ranges::all_of(table.points, [](const auto& pair) { return pair.localHeight == 0; }))
        for (ControlPointPair& pair : table.points)
            pair.hasLocalHeight = false;
    table.ignoredRows = rows.size() - table.points.size();
    return table;
}

} // namespace JqIO
