#include "gnss/adjustment/PlaneCoordinates.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/LocalFrame.h"
#include "gnss/quality/CoordinateListings.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

/// Nothing for a point that the settings can't project, or when they can't be used at all.
class OptionalTransform {
public:
    explicit OptionalTransform(const GaussProjectionSettings& settings)
    {
        if (ValidateProjectionSettings(settings, true).empty())
            m_transform.emplace(settings);
    }

    std::optional<Triple> operator()(const Triple& xyz) const
    {
        try {
            return m_transform ? std::optional(ToTriple((*m_transform)(ToPoint(xyz))))
                               : std::nullopt;
        } catch (const std::runtime_error&) {
            return std::nullopt;
        }
    }

private:
    std::optional<TargetPlaneTransform> m_transform;
};

GaussProjectionSettings OnStandardZone(const NetworkInput& input, const CancelCallback& cancel)
{
    GaussProjectionSettings settings = input.projection;
    const auto meridian = SuggestCentralMeridian(input, cancel);
    settings.configured = meridian.has_value();
    settings.centralMeridian = meridian.value_or(0);
    settings.projectionHeight = 0;
    settings.zoneWidth = 3;
    return settings;
}

/// One meridian has another number as a six-degree zone, and that number is part of the easting.
bool IsSamePlane(const GaussProjectionSettings& shown, const GaussProjectionSettings& own)
{
    return shown.centralMeridian == own.centralMeridian &&
           shown.projectionHeight == own.projectionHeight &&
           (!own.includeZone || shown.zoneWidth == own.zoneWidth);
}

GaussProjectionSettings WithoutFits(GaussProjectionSettings settings)
{
    settings.forward = settings.inverse = {};
    settings.hasHeightAnomaly = false;
    return settings;
}

} // namespace

void AttachPlaneCoordinates(const NetworkInput& input, AdjustmentResult& result,
                            const CancelCallback& cancel)
{
    const GaussProjectionSettings& own = input.projection;
    GaussProjectionSettings& shown = result.coordinateSystem;
    shown = result.mode == AdjustmentMode::TwoDimensional ? own : OnStandardZone(input, cancel);
    const bool samePlane = IsSamePlane(shown, own);
    if (!samePlane)
        shown.forward = WithoutFourParameters(shown.forward);

    const OptionalTransform toShownPlane(samePlane ? shown : WithoutFits(shown));
    const OptionalTransform toOwnPlane(own);
    const bool convertsHeights = HasTargetConversion(own) && result.heightConstrained;
    for (AdjustedPoint& point : result.points) {
        const auto plane = result.positioned ? toShownPlane(point.xyz) : std::nullopt;
        point.hasPlane = plane.has_value();
        point.plane = plane.value_or(Triple{});
        point.hasHeight = false;
        if (!plane || !convertsHeights)
            continue;
        if (const auto withHeight = samePlane ? plane : toOwnPlane(point.xyz)) {
            point.plane[2] = (*withHeight)[2];
            point.hasHeight = true;
        }
    }
}

} // namespace JqAlgorithm::Gnss
