#pragma once

#include "coordinates/CoordinateRecords.h"

namespace JqDomain {

/// How many of a to f a `HeightFittingType` uses; 0 for an unknown one.
constexpr int HeightCoefficientCount(std::int32_t type)
{
    switch (type) {
    case HeightFittingType::Constant:
        return 1;
    case HeightFittingType::Plane:
        return 3;
    case HeightFittingType::Quadratic:
        return 6;
    case HeightFittingType::Tgo:
        return 5;
    default:
        return 0;
    }
}

} // namespace JqDomain
