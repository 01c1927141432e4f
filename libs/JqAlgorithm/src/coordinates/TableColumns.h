#pragma once

#include "tables/TableRecords.h"

#include <optional>
#include <string_view>

// What the columns of a table say about themselves: by their captions, and by their first rows.
namespace JqAlgorithm {

/// A number or an angle.
struct CellValue {
    double number = 0;
    int decimals = 0;
    bool isAngle = false;
};

enum class ColumnRole {
    Unknown,
    Unclear, ///< a caption without a known word
    Group,   ///< of points: a road, a pier
    Number,  ///< of a line or a point
    AnyName, ///< of a point or of something else: a pipe, an owner
    Name,
    Other, ///< no part of a point
    Latitude,
    Longitude,
    North,
    East,
    Coordinate, ///< of any kind, maybe above several columns
    Height,
    EllipsoidalHeight,
};

struct TableColumn {
    std::size_t cell = 0;      ///< its place in the rows
    std::size_t cellCount = 1; ///< 3 where degrees, minutes and seconds have one each
    std::string caption{};
    ColumnRole role = ColumnRole::Unknown; ///< by the caption, unless the texts prove it wrong
    std::vector<std::string_view> texts{}; ///< of the first rows that may be points
    std::vector<std::optional<CellValue>> values{};

    bool HasNames() const { return role == ColumnRole::Name || role == ColumnRole::AnyName; }
    bool HasValues() const;
    /// Has more values than words.
    bool IsNumeric() const;
    bool HasDecimals() const;
};

using TableColumns = std::vector<TableColumn>;

struct TableSample {
    TableColumns columns{};
    std::size_t firstRow = 0; ///< the captions or the first point, below titles and notes
};

/// Whether two values stand side by side, but for empty cells. Land offices put lines such as
/// "带号=39" above their points, and before each parcel one that ends in "@".
bool MayBePoint(const JqDomain::TextRow& row);

/// Whether a cell says that a value lacks.
bool IsGap(std::string_view cell);

/// Without empty columns that have no caption: the right halves of merged cells.
TableSample ReadColumns(const JqDomain::TextRows& rows);

/// Of lines that were split at blanks, joins the words of captions and of names such as "GPS 1",
/// and drops units behind numbers, so that all stand in their columns.
void JoinWords(JqDomain::TextRows& rows);

} // namespace JqAlgorithm
