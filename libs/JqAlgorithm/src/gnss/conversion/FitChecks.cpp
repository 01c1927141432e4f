#include "gnss/conversion/FitChecks.h"

#include "ErrorText.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/HeightCoefficientCount.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/conversion/CommonPointFit.h"
#include "text/NumberText.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

/// How the errors of known points grow beyond them.
class FitReach {
public:
    /// Without a height type, the fit is that of the plane.
    FitReach(const FittedPlaces& points, std::optional<int> heightType) : m_heightType(heightType)
    {
        for (const auto& [name, place] : points) {
            m_north += place[0] / double(points.size());
            m_east += place[1] / double(points.size());
        }
        for (const auto& [name, place] : points) {
            const double north = place[0] - m_north, east = place[1] - m_east;
            m_north2 += north * north;
            m_east2 += east * east;
            m_northEast += north * east;
        }
    }

    double SigmaAt(const std::array<double, 2>& place) const
    {
        constexpr double KnownSigma = 0.02, GeoidSlope = 1.5e-5; // metres; metres a metre
        const double north = place[0] - m_north, east = place[1] - m_east;
        if (!m_heightType)
            return KnownSigma * std::hypot(north, east) / std::sqrt(m_north2 + m_east2);
        if (*m_heightType == HeightFittingType::Constant)
            return GeoidSlope * std::hypot(north, east);
        return KnownSigma * std::sqrt((m_east2 * north * north - 2 * m_northEast * north * east +
                                       m_north2 * east * east) /
                                      (m_north2 * m_east2 - m_northEast * m_northEast));
    }

private:
    std::optional<int> m_heightType;
    double m_north = 0, m_east = 0;
    double m_north2 = 0, m_east2 = 0, m_northEast = 0; // sums of squares and products
};

} // namespace

std::string FindOutdatedFit(const Project& project)
{
    constexpr double LargestChange = 0.01; // metres
    Project now;
    now.projection = project.projection;
    now.sourceEllipsoid = project.sourceEllipsoid;
    now.coordinateParameterRows = PresentCommonPoints(project);
    for (const auto kind : {CommonPointFitKind::Plane, CommonPointFitKind::Height}) {
        if (!UsesFit(project, kind))
            continue;
        if (const auto fit = ConvertParametersFromTable(now, kind); fit.success)
            TakeFit(fit.parameters.forward, kind, now.projection.forward);
    }
    if (now.projection == project.projection)
        return {};
    const TargetPlaneTransform before(project.projection), after(now.projection);
    double largest = LargestChange;
    std::string worst;
    for (const ControlPoint& control : project.controls) {
        (void)JqShared::Attempt(nullptr, [&] { // it may lie beyond the plane
            const auto xyz = ToPoint(control.coordinate);
            const auto [dx, dy, dH] = ToTriple(after(xyz)) - ToTriple(before(xyz));
            if (const double change = std::max(std::hypot(dx, dy), std::abs(dH));
                change > largest) {
                largest = change;
                worst = control.id;
            }
        });
    }
    return worst.empty() ? worst
                         : "求转换参数之后，控制点或网有改动，" + worst + " 的坐标因此相差 " +
                               JqShared::FormatFixedNumber(largest, 3) +
                               " m。请到“坐标系统”的“参数计算”页重新计算并应用";
}

FittedPlaces FindFittedPlaces(const Project& project, CommonPointFitKind kind)
{
    FittedPlaces places;
    if (!UsesFit(project, kind))
        return places;
    const bool isPlane = kind == CommonPointFitKind::Plane;
    for (const CommonPointRow& row : PresentCommonPoints(project)) {
        const auto north = ReadNumberCell(row[4]), east = ReadNumberCell(row[5]);
        if (row[isPlane ? 7 : 8] == "1" && north && east)
            places[row[0]] = {*north, *east};
    }
    // Heights that were left out of a later fit stay those of these points.
    return places.empty() && !isPlane ? FindFittedPlaces(project, CommonPointFitKind::Plane)
                                      : places;
}

double ResidualShare(const Project& project, CommonPointFitKind kind)
{
    const auto points = double(FindFittedPlaces(project, kind).size());
    const int terms = kind == CommonPointFitKind::Plane
                          ? 2 // of the two values of each point
                          : HeightCoefficientCount(project.projection.forward.Type);
    return points > terms ? std::sqrt(1 - terms / points) : 1;
}

std::string FindWeakFit(const Project& project, CommonPointFitKind kind,
                        std::span<const CoordinateRow> rows)
{
    const auto fitted = FindFittedPlaces(project, kind);
    const bool isPlane = kind == CommonPointFitKind::Plane;
    const bool needsTwo = isPlane || project.projection.forward.Type == HeightFittingType::Constant;
    if (fitted.size() < (needsTwo ? 2 : 3)) // others have been listed since
        return {};
    if (isPlane && StretchesLengths(project.projection.forward))
        return "转换参数的尺度与 1 相差过大，请核对共同点的点名和目标坐标";
    const FitReach reach(fitted,
                         isPlane ? std::nullopt : std::optional(project.projection.forward.Type));
    double largest = 0.12; // metres
    std::string worst;
    for (const CoordinateRow& row : rows) {
        const double sigma = row.adjusted && row.plane ? reach.SigmaAt(*row.plane) : 0;
        if (sigma > largest && std::isfinite(sigma)) {
            largest = sigma;
            worst = row.name;
        }
    }
    if (worst.empty())
        return {};
    return std::string(isPlane ? "参加平面" : "参加高程") + "拟合的共同点离 " + worst +
           " 较远或分布不足，那一带的" + (isPlane ? " X、Y " : "高程 H ") + "可能偏差 " +
           JqShared::FormatFixedNumber(2 * largest, 1) + " m：请在那里增加已知点";
}

} // namespace JqAlgorithm::Gnss
