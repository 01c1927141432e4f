#include "coordinates/LeftOverPlane.h"

#include "coordinates/ControlPointPlane.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

namespace {

/// The height of the plane on which points lie, as they tell themselves. A field that differs from
/// it by less than `same` is right, by more than `other` wrong; between these nobody can say.
struct HeightOfPoints {
    double height;
    double same;
    double other;
};

std::optional<HeightOfPoints> TellHeight(const ParameterPanel& panel,
                                         const std::vector<T47ControlPoint>& points,
                                         const T47CalculationResult& fit)
{
    if (const auto known = HeightOfTargetPlane(panel.centralMeridianText(),
                                               panel.kind(ParameterPanel::Source), points))
        // Points move by half as much. A phone's or a free network's position may be off.
        return HeightOfPoints{*known, 10, 60};
    if (panel.method() != T47CalculationMethod::FourParameter)
        return {};
    // Other lengths than these two can also be those on the ground, far from the meridian.
    const double height = panel.projectionHeight();
    const auto [difference, error] = CompareLengths(fit, points);
    for (const double known : {height, 0.0})
        if (error < std::abs(height) / 2 && std::abs(height + difference - known) < error)
            return HeightOfPoints{known, error, error};
    return {};
}

/// Whether the points settle if a height is right; a wrong one is named.
bool IsSettled(const HeightOfPoints& told, double height, LogPane& log)
{
    const double difference = std::abs(told.height - height);
    if (difference > told.other)
        log.appendError(QString("投影面高是 %1 m，而控制点的目标坐标约在 %2 m 的投影面上，请核对")
                            .arg(std::round(height))
                            .arg(std::round(told.height) + 0.0));
    return difference < told.same || difference > told.other;
}

} // namespace

void NameLeftOverPlane(const CoordinateContext& context, const KnownParameters& before,
                       const std::vector<T47ControlPoint>& points, const T47CalculationResult& fit)
{
    auto& [panel, log] = context;
    const auto source = panel.kind(ParameterPanel::Source);
    const auto target = panel.kind(ParameterPanel::Target);
    const double height = panel.projectionHeight();
    const bool hasPlaneSource = source == CoordinateKind::Plane;
    if (!hasPlaneSource && target == CoordinateKind::Plane)
        if (const auto told = TellHeight(panel, points, fit); told && IsSettled(*told, height, log))
            return;
    if (LeadsToTarget(before.set, source, target, points))
        return;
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
