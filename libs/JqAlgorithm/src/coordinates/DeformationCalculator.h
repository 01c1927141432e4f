#pragma once

#include "coordinates/DeformationRecords.h"
#include "coordinates/T47Transformer.h"
#include "tables/TableRecords.h"

namespace JqAlgorithm {

/// Judges the rows of a deformation table: a name and three trimmed values. Prepared once for a
/// whole table; never throws. Where a function gives nothing because a value or a plane is unfit,
/// `refusal`, when given, receives the sentence for the user.
class DeformationCalculator {
public:
    /// In cm/km; a term that the row doesn't determine is absent.
    struct Terms {
        std::optional<double> ellipsoid{};
        std::optional<double> height{};

        /// Without a height, the ellipsoid term alone.
        std::optional<double> Total() const;
        /// Only a total with both terms can be.
        bool IsOverLimit() const;
    };

    explicit DeformationCalculator(const JqDomain::DeformationSettings& settings);

    /// A row may lack its height. One on the plane may also lack its northing, unless its meridian
    /// changes or it is taken back from a site's system.
    Terms Deformation(const JqDomain::TextRow& row, std::string* refusal = nullptr) const;

    /// North, east and height on the plane that the rows are judged on; an empty height is 0.
    std::optional<JqDomain::UCoordinatePoint> ProjectedPoint(const JqDomain::TextRow& row,
                                                             std::string* refusal = nullptr) const;

    /// Latitude, longitude and height of a row as it stands, not taken back from a site's system.
    std::optional<JqDomain::UCoordinatePoint> GeodeticPoint(const JqDomain::TextRow& row,
                                                            std::string* refusal = nullptr) const;

private:
    /// A projector, or the reason why there is none.
    class Plane {
    public:
        Plane(std::optional<double> centralMeridian, double projectionHeight);
        /// Throws that reason.
        const GaussKrugerProjector* operator->() const;

    private:
        std::optional<GaussKrugerProjector> m_projector;
        std::string m_error;
    };

    struct Values {
        JqDomain::UCoordinatePoint point{};
        std::array<bool, 3> given{};

        bool HasPosition() const { return given[0] && given[1]; }
    };
    std::optional<Values> Read(const JqDomain::TextRow& row, bool anyHeight = false) const;
    bool IsPlane() const { return m_settings.sourceKind == JqDomain::CoordinateKind::Plane; }
    /// These throw what a set or a projection refuses. A plane row is first taken back from the
    /// site's system, any other made geodetic; then both are projected.
    JqDomain::UCoordinatePoint Prepared(const Values& values) const;
    JqDomain::UCoordinatePoint Projected(const JqDomain::UCoordinatePoint& prepared) const;

    JqDomain::DeformationSettings m_settings;
    Plane m_source;
    Plane m_target;
    bool m_meridianChanges;
    bool m_samePlane;
    std::optional<T47Transformer> m_site;
};

} // namespace JqAlgorithm
