#pragma once

#include "coordinates/T47Records.h"
#include "tables/TableRecords.h"

namespace JqDomain {

/// How three cells are read as a point.
struct PointNotation {
    CoordinateKind kind = CoordinateKind::Geodetic;
    bool strictAngles = false;   ///< minutes and seconds below 60; S and W negate
    bool heightOptional = false; ///< a height that doesn't read is 0
};

/// How latitudes and longitudes are written.
enum class AngleStyle {
    Decimal = 0,        ///< 31.2583669000
    Colons = 1,         ///< 031:15:30.12084
    Symbols = 2,        ///< 031°15′30.12084″
    ColonsWithAxis = 3, ///< 031:15:30.12084N
};

struct PointTableRequest {
    T47ParameterSet parameters{};
    PointNotation source{};
    CoordinateKind targetKind = CoordinateKind::Plane;
    AngleStyle angleStyle = AngleStyle::Decimal;
    bool inverse = false;
};

struct RowFault {
    std::size_t row = 0;
    bool unreadable = false; ///< else the point was read and could not be converted
    std::string message{};
};

/// `success` says that every row was tried; those that failed are in `faults`, in their order.
struct [[nodiscard]] PointTableResult {
    bool success = false;
    TextRows rows{}; ///< the name and three converted values; empty values for a fault
    std::vector<RowFault> faults{};
    std::string message{};
};

/// The rows of a file that could be taken over.
struct SelectedRows {
    TextRows rows{};
    std::size_t skipped = 0; ///< not counting a header
};

} // namespace JqDomain
