#pragma once

#include "coordinates/CoordinateRecords.h"
#include "tables/TableRecords.h"

#include <optional>
#include <string_view>

// What the texts in a table's cells say about their coordinates. Cells needn't be trimmed.
namespace JqAlgorithm {

/// The captions of a kind's three values, such as "北坐标X", "东坐标Y", "高程Z".
std::array<std::string, 3> CoordinateColumnHeaders(JqDomain::CoordinateKind kind);

/// A finite number.
std::optional<double> ReadNumberCell(std::string_view cell);

/// Degrees in any notation; `strict` takes `ParseDmsAngle` in place of `ParseAngleText`.
std::optional<double> ReadAngleCell(std::string_view cell, bool strict = false);

/// Whether a first cell is empty or the caption "name", so that its row is no point.
bool IsNamelessCell(std::string_view cell);

/// Whether a point pair's eighth cell, if it has one, leaves it in use: all but "0" and "false".
bool IsPairEnabled(const JqDomain::TextRow& row);

/// Two values alone can't tell plane from geocentric coordinates: both are `Plane`.
enum class CoordinatePairKind { Undecided = 0, Geodetic = 1, Plane = 2 };

CoordinatePairKind DetectCoordinatePairKind(std::string_view first, std::string_view second);

/// The kind of two values for a user who has chosen one: large numbers stay geocentric if that is
/// the choice. Nothing when the values don't decide.
std::optional<JqDomain::CoordinateKind> KindOfPair(std::string_view first, std::string_view second,
                                                   JqDomain::CoordinateKind chosen);

/// The same for the first row whose cells 1 and 2 decide, with the index of that row.
struct DetectedKind {
    JqDomain::CoordinateKind kind = JqDomain::CoordinateKind::Geodetic;
    std::size_t row = 0;
};
std::optional<DetectedKind> KindOfFirstPoint(const JqDomain::TextRows& rows,
                                             JqDomain::CoordinateKind chosen);

/// The kind of three adjacent columns, by their captions and all their values. Nothing when they
/// are unclear or mixed.
std::optional<JqDomain::CoordinateKind> DetectTableCoordinateKind(const JqDomain::TextRows& rows,
                                                                  std::size_t firstColumn);

struct PointPairCounts {
    int accepted = 0;
    int emptyTarget = 0;
    int unparsable = 0;
    int tooShort = 0;
};

struct PointPairRows {
    JqDomain::TextRows rows{}; ///< name, source triple, target triple, then "1" or "0" for in use
    PointPairCounts counts{};
};

/// The rows of a file that are point pairs. A side that is `Undecided` may be of either kind, row
/// by row. Header rows are not counted.
PointPairRows ParsePointPairRows(const JqDomain::TextRows& cells, CoordinatePairKind sourceKind,
                                 CoordinatePairKind targetKind);

std::string PointPairSummaryText(const PointPairCounts& counts);

} // namespace JqAlgorithm
