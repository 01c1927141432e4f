#pragma once

#include "gnss/NetworkRecords.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

enum class ComparisonSource {
    Free = 0,
    Weighted = 1,
    Rigid = 2,
    SevenParameter = 3,
    GeodeticControl = 4,
    TwoDimensional = 5,
    TwoDimensionalControl = 6,
};

struct ComparisonDefinition {
    std::string name;
    ComparisonSource left = ComparisonSource::Free;
    ComparisonSource right = ComparisonSource::Free;
};

/// Coordinates are geocentric, or north, east and height in a two-dimensional comparison.
struct ComparisonRow {
    std::string name;
    Triple left{};
    Triple right{};
    Triple difference{}; // left minus right
    Triple local{};      // the difference as east, north, up at the right point
    bool heightComparable = true;
    bool hasRightHeight = true;
    bool localValid = false;
    bool rightIsControl = false;
    bool controlHorizontal = false;
    bool controlVertical = false;
};

struct [[nodiscard]] ResultComparison {
    bool valid = false;
    bool twoDimensional = false;
    std::string name;
    std::string message;
    std::vector<ComparisonRow> rows;
    std::uint64_t horizontalCount = 0;
    double horizontalMean = 0;
    double horizontalMax = 0;
    std::string horizontalMaxPoint;
    std::uint64_t verticalCount = 0;
    double verticalMean = 0;
    double verticalMax = 0;
    std::string verticalMaxPoint;
};

struct BaselineGeometryRow {
    std::string id;
    bool valid = false;
    double horizontalDistance = 0;
    double heightDifference = 0;
};

/// The best coordinates known for one point, and where they come from. What isn't known, or can't
/// be used, has no value.
struct CoordinateRow {
    std::string name{};
    bool adjusted = false;
    std::optional<Triple> xyz{};                     // geocentric, or only relative to each other
    std::optional<std::array<double, 2>> position{}; // latitude and longitude
    std::optional<double> height{};                  // above the ellipsoid
    std::optional<std::array<double, 2>> plane{};    // north and east on the project's plane
    std::optional<double> targetHeight{};
    double sigmaHorizontal = 0; // 0 when the adjustment doesn't tell
    double sigmaVertical = 0;
    std::string source{};
    std::string message{}; // why something is missing
};

} // namespace JqDomain::Gnss
