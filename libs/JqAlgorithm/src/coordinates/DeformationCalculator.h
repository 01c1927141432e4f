#pragma once

#include "coordinates/DeformationRecords.h"
#include "coordinates/T47Transformer.h"
#include "tables/TableRecords.h"

namespace JqAlgorithm {

/// Brings the rows of a deformation table (name and three trimmed values) onto the plane that they
/// are judged on. Prepared once for a whole table; never throws.
class DeformationCalculator {
public:
    explicit DeformationCalculator(const JqDomain::DeformationSettings& settings);

    /// North, east and height; an empty height is 0. Nothing for a row that doesn't read, or that a
    /// projection refuses: `refusal`, when given, then receives its sentence.
    std::optional<JqDomain::UCoordinatePoint> ProjectedPoint(const JqDomain::TextRow& row,
                                                             std::string* refusal = nullptr) const;

    /// Latitude, longitude and height of a row as it stands, without the reverse parameters.
    std::optional<JqDomain::UCoordinatePoint> GeodeticPoint(const JqDomain::TextRow& row) const;

private:
    /// A projector, or the reason why there is none.
    class Plane {
    public:
        Plane(double centralMeridian, double projectionHeight);
        /// Throws that reason.
        const GaussKrugerProjector* operator->() const;

    private:
        std::optional<GaussKrugerProjector> m_projector;
        std::string m_error;
    };

    std::optional<JqDomain::UCoordinatePoint> Read(const JqDomain::TextRow& row) const;
    JqDomain::UCoordinatePoint ToGeodetic(const JqDomain::UCoordinatePoint& point) const;
    JqDomain::UCoordinatePoint Reversed(const JqDomain::UCoordinatePoint& point) const;

    JqDomain::DeformationSettings m_settings;
    Plane m_source;
    Plane m_target;
    bool m_samePlane;
    std::optional<T47Transformer> m_reverse;
};

} // namespace JqAlgorithm
