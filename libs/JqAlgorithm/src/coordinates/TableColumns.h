#pragma once

#include "tables/TableRecords.h"

#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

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

/// To tell what the columns hold.
constexpr std::size_t EnoughPoints = 300;

/// The first line of known words with one that the caption holds tells.
ColumnRole RoleOf(std::string_view caption);

/// Whether a caption names a coordinate or a height.
bool NamesValue(const std::string& caption);

/// Whether a cell holds a number or an angle.
bool IsValue(const std::string& text);

/// A title or a note has fewer words, or names no coordinate.
bool HoldsCaptions(const JqDomain::TextRow& row);

/// The rows above the first point hold captions in one line, or in more below those that go across
/// several columns. Tells also the first of these rows.
std::pair<JqDomain::TextRow, std::size_t> ReadCaptions(std::span<const JqDomain::TextRow> above);

/// Whether two values stand side by side, but for empty cells. Land offices put lines such as
/// "带号=39" above their points, and before each parcel one that ends in "@".
bool MayBePoint(const JqDomain::TextRow& row);

/// Whether a cell says that a value lacks.
bool IsGap(std::string_view cell);

/// Without empty columns that have no caption: the right halves of merged cells.
TableSample ReadColumns(const JqDomain::TextRows& rows);

} // namespace JqAlgorithm
