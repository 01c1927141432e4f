#pragma once

#include "coordinates/GaussKrugerProjector.h"

#include <functional>
#include <optional>

namespace JqAlgorithm {

/// Changes points from one `CoordinateKind` to another within one datum. Immutable.
class CoordinateKindConverter {
public:
    /// `plane` is asked only when one of the kinds is the plane and the other is not; what it or
    /// the projection throws passes on.
    CoordinateKindConverter(JqDomain::CoordinateKind from, JqDomain::CoordinateKind to,
                            const JqDomain::EllipsoidParameters& ellipsoid,
                            const std::function<JqDomain::GaussProjectionSettings()>& plane);

    /// Throws as `GaussKrugerProjector` does.
    JqDomain::UCoordinatePoint Apply(JqDomain::UCoordinatePoint point) const;

    /// Failed points get values that are not finite.
    void Apply(PointColumns points) const;

private:
    JqDomain::CoordinateKind m_from;
    JqDomain::CoordinateKind m_to;
    JqDomain::EllipsoidParameters m_ellipsoid;
    std::optional<GaussKrugerProjector> m_projector;
};

} // namespace JqAlgorithm
