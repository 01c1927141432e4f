#pragma once

#include "coordinates/CoordinateRecords.h"
#include "tables/TableRecords.h"

#include <optional>
#include <string_view>

// The rows of a deformation table and of its file (docs/formats/deformation-table.md).
namespace JqAlgorithm {

/// The first cell of a file whose points stand in the order of the route.
inline constexpr char PointOrderMark[] = "#PelorinPointOrder=current";

/// The first cell of a segment's row; `number` counts from 1.
std::string SegmentLabel(std::size_t number);
std::string SegmentLabel(const std::string& number);
bool IsSegmentLabel(std::string_view cell);

/// The names of a file's remarks: rows with a "#", the name and a value.
namespace DeformationRemark {
inline constexpr char CentralMeridian[] = "中央子午线 L₀:";
inline constexpr char ProjectionHeight[] = "投影面高 H₀:";
inline constexpr char SourceMeridian[] = "测点平面的中央子午线:";
inline constexpr char SourceHeight[] = "测点平面的投影面高:";
} // namespace DeformationRemark

struct DeformationSheet {
    JqDomain::CoordinateKind kind = JqDomain::CoordinateKind::Geodetic;
    /// The plane that the points are judged on. Without the remark it is the zone of the first
    /// point, unless that lies on a plane.
    std::optional<double> centralMeridian{};
    std::optional<double> projectionHeight{};
    /// The plane that plane points lie on.
    std::optional<double> sourceMeridian{};
    std::optional<double> sourceHeight{};
    /// The name and three values; then Δ₁, Δ₂, Δ and the segment number, but only
    /// where the file has segments and stores them.
    JqDomain::TextRows points{};
    JqDomain::TextRows segments{}; ///< eight cells each
    bool keepsOrder = false;
    std::size_t ignored = 0;
};

/// Sorts out the trimmed cells of a file. `chosen` is the kind where the values don't decide.
DeformationSheet ReadDeformationSheet(JqDomain::TextRows cells, JqDomain::CoordinateKind chosen);

/// The rows' indexes sorted by name (column 0) or by one of the three values. Rows without a name,
/// or without a readable value, come last in both directions.
std::vector<int> SortedPointOrder(const JqDomain::TextRows& rows, int column, bool descending,
                                  JqDomain::CoordinateKind kind);

} // namespace JqAlgorithm
