#pragma once

#include "coordinates/T47Records.h"

// May a window's T47 set convert what the window shows?
namespace JqAlgorithm {

/// A projection plane as two fields show it.
struct ShownPlane {
    std::string centralMeridianText{};
    std::optional<double> projectionHeight{}; ///< absent while the field holds no number

    bool operator==(const ShownPlane&) const = default;
};

struct ShownConversion {
    JqDomain::T47CalculationMethod method = JqDomain::T47CalculationMethod::FourParameter;
    int heightFitting = 0; ///< counts for four parameters
    ShownPlane plane{};
    JqDomain::CoordinateKind source = JqDomain::CoordinateKind::Geodetic;
    JqDomain::CoordinateKind target = JqDomain::CoordinateKind::Plane;

    bool operator==(const ShownConversion&) const = default;
};

/// A calculated or loaded set, with its plane as the window showed it then.
struct KnownParameters {
    JqDomain::T47ParameterSet set{};
    ShownPlane plane{};
};

struct ParameterAnswer {
    JqDomain::T47ParameterSet set{}; ///< for this conversion only; unusable after a refusal
    std::string refusal{};           ///< the reason, for the user

    explicit operator bool() const { return refusal.empty(); }
    bool operator==(const ParameterAnswer&) const = default;
};

/// A fit holds for its own meridian and height only. The set that merely projects, and one without
/// a meridian, take those that are shown.
ParameterAnswer ParametersFor(const ShownConversion& shown, const KnownParameters& known);

} // namespace JqAlgorithm
