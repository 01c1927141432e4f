#include "coordinates/LeftOverPlane.h"

#include "coordinates/ControlPointPlane.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

namespace {

/// Whether the points themselves tell on which height they lie; another one in the field is named.
bool TellHeight(const CoordinateContext& context, const std::vector<T47ControlPoint>& points,
                const T47CalculationResult& fit)
{
    // Metres, which move points by half as much. A phone's or a free network's position may be off.
    constexpr double SamePlane = 10, OtherPlane = 60;
    auto& [panel, log] = context;
    const double height = panel.projectionHeight();
    const auto compare = [&](double known, double same, double other) {
        const double difference = std::abs(known - height);
        if (difference > other)
            log.appendError(
                QString("投影面高是 %1 m，而控制点的目标坐标约在 %2 m 的投影面上，请核对")
                    .arg(std::round(height))
                    .arg(std::round(known) + 0.0));
        return difference < same || difference > other;
    };
    if (const auto known = HeightOfTargetPlane(panel.centralMeridianText(),
                                               panel.kind(ParameterPanel::Source), points))
        return compare(*known, SamePlane, OtherPlane);
    if (panel.method() != T47CalculationMethod::FourParameter)
        return false;
    // Other lengths than these two can also be those on the ground, far from the meridian.
    const auto [difference, error] = CompareLengths(fit, points);
    for (const double known : {height, 0.0})
        if (error < std::abs(height) / 2 && std::abs(height + difference - known) < error)
            return compare(known, error, error);
    return false;
}

} // namespace

void NameLeftOverPlane(const CoordinateContext& context, const KnownParameters& before,
                       const std::vector<T47ControlPoint>& points, const T47CalculationResult& fit)
{
    auto& [panel, log] = context;
    const auto source = panel.kind(ParameterPanel::Source);
    const auto target = panel.kind(ParameterPanel::Target);
    const bool hasPlaneSource = source == CoordinateKind::Plane;
    if (!hasPlaneSource && target == CoordinateKind::Plane && TellHeight(context, points, fit))
        return;
    if (LeadsToTarget(before.set, source, target, points))
        return;
    const double height = panel.projectionHeight();
    if (height != 0 && height == before.plane.projectionHeight)
        log.appendError(QString("投影面高 %1 m 沿用此前的参数，请核对它是否属于这些控制点")
                            .arg(std::round(height)));
    const std::string meridian = panel.centralMeridianText();
    if (!hasPlaneSource || !JqShared::IsValidCentralMeridianText(meridian))
        return;
    const QString line = "源坐标是投影坐标，请核对它的中央子午线：" + ToQString(meridian);
    if (meridian == before.plane.centralMeridianText)
        log.appendError(line);
    else
        log.appendLog(line);
}

} // namespace RoVuzizUi
