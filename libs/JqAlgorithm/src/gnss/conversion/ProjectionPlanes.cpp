#include "gnss/conversion/ProjectionPlanes.h"

#include "FindRecord.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/ProjectionDeformation.h"
#include "coordinates/ProjectionSegmentation.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/LocalFrame.h"
#include "text/AngleText.h"
#include "text/NaturalOrder.h"
#include "text/NumberText.h"

#include <algorithm>
#include <numbers>
#include <unordered_map>

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

constexpr char CanceledText[] = "投影计算已取消";

using OrderedPoints = std::vector<const AdjustedPoint*>;

void RequireSpatialSource(const AdjustmentResult& source)
{
    Require(source.valid && !source.canceled && source.positioned &&
                source.mode != AdjustmentMode::TwoDimensional,
            "请先成功计算具有绝对坐标的三维平差成果");
}

/// The heights that deformation is judged by: the target system's when the origin is external.
std::vector<double> GroundHeights(const Project& project, const OrderedPoints& points,
                                  bool externalOrigin)
{
    std::optional<TargetPlaneTransform> toTarget;
    if (externalOrigin)
        toTarget.emplace(project.projection);
    std::vector<double> heights;
    for (const AdjustedPoint* point : points)
        heights.push_back(toTarget ? (*toTarget)(ToPoint(point->xyz)).z : point->geodetic[2]);
    return heights;
}

/// The points along the line, found by name.
class Route {
public:
    explicit Route(OrderedPoints ordered) : points(std::move(ordered))
    {
        for (const AdjustedPoint* point : points)
            m_indexes.emplace(point->name, m_indexes.size());
    }

    std::size_t IndexOf(const std::string& name) const
    {
        const auto found = m_indexes.find(name);
        Require(found != m_indexes.end(), "源成果缺少点：" + name);
        return found->second;
    }

    const OrderedPoints points;

private:
    std::unordered_map<std::string_view, std::size_t> m_indexes;
};

void RequireChainedPlanes(const Route& route, const ProjectionPlaneSettings& settings)
{
    const auto& planes = settings.planes;
    Require(!planes.empty() && planes.size() <= route.points.size() &&
                (settings.multiple || planes.size() == 1),
            "请先生成与投影面模式一致的分段");
    std::size_t reached = 0;
    for (std::size_t k = 0; k < planes.size(); ++k) {
        const ProjectionPlaneSegment& plane = planes[k];
        const std::size_t first = route.IndexOf(plane.firstPoint);
        const std::size_t last = route.IndexOf(plane.lastPoint);
        Require(k > 0 || plane.referencePlane == 0, "第一段不能引用其它投影面");
        Require(first < last && first == reached &&
                    (k + 1 < planes.size() || last + 1 == route.points.size()),
                "分段须按当前点序连续覆盖全网，相邻两段仅共用边界起算点");
        Require(k == 0 || (plane.basePoint == plane.firstPoint && plane.referencePlane == k),
                "后续段必须以公共边界点起算并引用上一段");
        reached = last;
    }
}

/// Turns about the base point and puts that exactly on its known place. The default is neutral.
struct Tie {
    double rotationRad = 0;
    UCoordinatePoint projectedBase{};
    UCoordinatePoint knownBase{};

    Triple Apply(const UCoordinatePoint& projected, double height) const
    {
        const double north = projected.x - projectedBase.x;
        const double east = projected.y - projectedBase.y;
        const double cosine = std::cos(rotationRad);
        const double sine = std::sin(rotationRad);
        return {cosine * north - sine * east + knownBase.x,
                sine * north + cosine * east + knownBase.y, height};
    }
};

/// Adds checked planes to a result, one after the other.
class PlaneChain {
public:
    PlaneChain(const Project& project, const Route& route, ProjectionPlaneResult& result)
        : m_project(project), m_route(route), m_result(result),
          m_external(result.settings.externalOrigin),
          m_heights(GroundHeights(project, route.points, m_external))
    {
    }

    /// What the known direction point says about the tie, which only turns towards it.
    const std::string& LengthCheck() const { return m_lengthCheck; }

    void Add(const ProjectionPlaneSegment& plane, const CancelCallback& cancel)
    {
        const GaussProjectionSettings settings = SettingsOf(plane);
        const GaussKrugerProjector projector(settings);
        const bool tied = m_result.onePointOneDirection && (!IsFirst() || m_external);
        const Tie tie = tied ? SolveTie(plane, projector) : Tie{};
        const std::size_t first = m_route.IndexOf(plane.firstPoint);
        const std::size_t last = m_route.IndexOf(plane.lastPoint);

        double largest = 0;
        m_previous.clear();
        for (std::size_t index = first; index <= last; ++index) {
            StopIfCanceled(cancel);
            const AdjustedPoint& point = *m_route.points[index];
            const UCoordinatePoint projected = projector.Forward(GeodeticOf(index));
            const ProjectionPointRow row{.id = point.name,
                                         .geodetic = point.geodetic,
                                         .projected = ToTriple(projected),
                                         .plane = tie.Apply(projected, m_heights[index]),
                                         .deformation =
                                             DeformationAt(projected.y, m_heights[index], settings),
                                         .planeNumber = int(m_result.rotation.size()) + 1,
                                         .boundary = !IsFirst() && index == first};
            Require(std::isfinite(row.deformation.total) && ToPoint(row.plane).IsFinite(),
                    "投影成果含非有限数值");
            largest = std::max(largest, std::abs(row.deformation.total));
            m_previous.emplace(point.name, row.plane);
            m_result.rows.push_back(row);
        }
        m_result.maxDeformation.push_back(largest);
        m_result.rotation.push_back(tie.rotationRad);
    }

private:
    bool IsFirst() const { return m_result.rotation.empty(); }

    GaussProjectionSettings SettingsOf(const ProjectionPlaneSegment& plane) const
    {
        GaussProjectionSettings settings = m_project.projection;
        settings.configured = true;
        settings.centralMeridian = plane.centralMeridian;
        settings.projectionHeight = plane.projectionHeight;
        settings.includeZone = false;
        if (!m_external)
            settings.ellipsoid = m_project.sourceEllipsoid;
        return settings;
    }

    UCoordinatePoint GeodeticOf(std::size_t index) const
    {
        const AdjustedPoint& point = *m_route.points[index];
        if (!m_external)
            return ToPoint(point.geodetic);
        return CartesianToGeodetic(
            ApplyGeocentricSevenParameters(ToPoint(point.xyz), m_project.projection),
            m_project.projection.ellipsoid);
    }

    static ProjectionDeformation DeformationAt(double east, double height,
                                               const GaussProjectionSettings& settings)
    {
        auto deformation = ComputeProjectionDeformation(
            (east - settings.falseEasting) / settings.scaleFactor, height,
            settings.projectionHeight, settings.ellipsoid.semiMajorAxis);
        deformation.ellipsoidTerm += (settings.scaleFactor - 1) * 1e5;
        deformation.total = deformation.ellipsoidTerm + deformation.heightTerm;
        return deformation;
    }

    UCoordinatePoint KnownPlace(const std::string& name) const
    {
        if (!IsFirst()) {
            const auto found = m_previous.find(name);
            Require(found != m_previous.end(), "上一段最终成果缺少衔接参考点：" + name);
            return ToPoint(found->second);
        }
        const auto* control = JqShared::FindRecord(m_project.controls, &ControlPoint::id, name);
        Require(control && control->HasKnownPlace(), "外部起算或定向点缺少已知平面坐标：" + name);
        return {control->target[0], control->target[1]};
    }

    Tie SolveTie(const ProjectionPlaneSegment& plane, const GaussKrugerProjector& projector)
    {
        Require(!plane.basePoint.empty() && !plane.directionPoint.empty(),
                "请先在投影面表中填写起算点和定向点");
        const std::size_t base = m_route.IndexOf(plane.basePoint);
        const std::size_t direction = m_route.IndexOf(plane.directionPoint);
        Require(base != direction, "起算点和定向点不能相同");
        Require(base >= m_route.IndexOf(plane.firstPoint) &&
                    base <= m_route.IndexOf(plane.lastPoint),
                "起算点必须位于当前段内");
        const BaseAndDirection projected{projector.Forward(GeodeticOf(base)),
                                         projector.Forward(GeodeticOf(direction))};
        const BaseAndDirection known{KnownPlace(plane.basePoint), KnownPlace(plane.directionPoint)};
        const auto solved = SolveOnePointOneDirection(projected, known);
        Require(solved && known.base.IsFinite() && known.direction.IsFinite(),
                "起算与定向点重合或方向无效");
        if (IsFirst())
            m_lengthCheck =
                "；" + plane.basePoint + " 至 " + plane.directionPoint +
                " 的已知边长减计算边长为 " +
                JqShared::FormatFixedNumber(LineLength(known) - LineLength(projected), 3) + " m";
        return {std::remainder(solved->Ra, 2 * std::numbers::pi), projected.base, known.base};
    }

    const Project& m_project;
    const Route& m_route;
    ProjectionPlaneResult& m_result;
    bool m_external;
    std::vector<double> m_heights;
    std::string m_lengthCheck;
    std::unordered_map<std::string_view, Triple> m_previous; // the last plane's final coordinates
};

std::vector<ProjectionPlaneSegment>
SegmentByHeight(const Project& project, const OrderedPoints& points, const CancelCallback& cancel)
{
    constexpr int fewestPointsOfAPlane = 2;
    const ProjectionPlaneSettings& settings = project.projectionPlanes;
    const auto heights = GroundHeights(project, points, settings.externalOrigin);
    std::vector<SegmentationPoint> input;
    for (const AdjustedPoint* point : points)
        input.push_back(
            {point->name, point->geodetic[0], point->geodetic[1], heights[input.size()]});

    std::vector<ProjectionPlaneSegment> planes;
    for (const ProjectionPlane& found :
         SegmentProjectionPlanes(input, settings.heightDifference, int(settings.consecutivePoints),
                                 int(settings.requestedPlanes), fewestPointsOfAPlane, cancel)) {
        double meridian = 0;
        Require(JqShared::ReadCentralMeridian(found.centralMeridianText, meridian),
                "自动分段中央子午线无效");
        planes.push_back({.firstPoint = points[found.firstIndex]->name,
                          .lastPoint = points[found.lastIndex]->name,
                          .basePoint = found.basePoint,
                          .directionPoint = found.directionPoint,
                          .centralMeridian = meridian,
                          .projectionHeight = found.projectionHeight,
                          .referencePlane = std::uint32_t(planes.size())});
    }
    return planes;
}

std::vector<ProjectionPlaneSegment>
GeneratePlanes(const Project& project, const AdjustmentResult& source, const CancelCallback& cancel)
{
    constexpr std::uint32_t countLimit = 10000;
    const ProjectionPlaneSettings& settings = project.projectionPlanes;
    RequireSpatialSource(source);
    Require(std::isfinite(settings.heightDifference) && settings.heightDifference > 0 &&
                settings.consecutivePoints >= 1 && settings.consecutivePoints <= countLimit &&
                settings.requestedPlanes <= countLimit,
            "自动分段参数无效");
    const OrderedPoints points = OrderProjectionPoints(project, source);
    Require(points.size() >= 2, "投影分段至少需要两个点");

    std::vector<ProjectionPlaneSegment> planes(1);
    if (settings.multiple) {
        planes = SegmentByHeight(project, points, cancel);
    } else {
        planes[0].firstPoint = points.front()->name;
        planes[0].lastPoint = points.back()->name;
        planes[0].centralMeridian = project.projection.centralMeridian;
        planes[0].projectionHeight = project.projection.projectionHeight;
    }
    // The first plane's origin is the user's choice, which no segmentation can know.
    if (!planes.empty() && !settings.planes.empty()) {
        planes[0].basePoint = settings.planes[0].basePoint;
        planes[0].directionPoint = settings.planes[0].directionPoint;
    }
    return planes;
}

} // namespace

OrderedPoints OrderProjectionPoints(const Project& project, const AdjustmentResult& source)
{
    std::unordered_map<std::string_view, const AdjustedPoint*> waiting;
    for (const AdjustedPoint& point : source.points) {
        Require(!point.name.empty() && waiting.emplace(point.name, &point).second,
                "源成果含空点号或重复点号");
    }
    OrderedPoints ordered;
    for (const std::string& name : project.projectionPlanes.pointOrder) {
        if (const auto taken = waiting.extract(name))
            ordered.push_back(taken.mapped());
    }
    const auto listed = std::ssize(ordered);
    for (const auto& [name, point] : waiting)
        ordered.push_back(point);
    std::ranges::sort(ordered.begin() + listed, ordered.end(), JqShared::NaturalNameLess,
                      &AdjustedPoint::name);
    return ordered;
}

ProjectionPlaneResult ComputeProjectionPlanes(const Project& project,
                                              const AdjustmentResult& source,
                                              const ProjectionPlaneSettings& settings,
                                              bool onePointOneDirection,
                                              const CancelCallback& cancel)
{
    ProjectionPlaneResult result;
    result.settings = settings;
    result.mode = source.mode;
    result.onePointOneDirection = onePointOneDirection;
    try {
        StopIfCanceled(cancel);
        RequireSpatialSource(source);
        const Route route(OrderProjectionPoints(project, source));
        Require(route.points.size() >= 2, "投影计算至少需要两个点");
        RequireChainedPlanes(route, settings);
        PlaneChain chain(project, route, result);
        for (const ProjectionPlaneSegment& plane : settings.planes)
            chain.Add(plane, cancel);
        result.message =
            onePointOneDirection ? "一点一方向计算完成" + chain.LengthCheck() : "投影变形已更新";
        result.valid = true;
    } catch (...) {
        result.rows.clear();
        result.maxDeformation.clear();
        result.rotation.clear();
        MarkFailed(result, cancel, CanceledText);
    }
    return result;
}

ProjectionPlaneResult CalculateProjectionPlanes(const Project& project,
                                                const AdjustmentResult& source, bool segment,
                                                bool onePointOneDirection,
                                                const CancelCallback& cancel)
{
    try {
        StopIfCanceled(cancel);
        ProjectionPlaneSettings settings = project.projectionPlanes;
        if (segment)
            settings.planes = GeneratePlanes(project, source, cancel);
        return ComputeProjectionPlanes(project, source, settings, onePointOneDirection, cancel);
    } catch (...) {
        ProjectionPlaneResult result;
        MarkFailed(result, cancel, CanceledText);
        return result;
    }
}

bool HaveTargetHeights(const Project& project, const ProjectionPlaneSettings& settings)
{
    return settings.externalOrigin && HasTargetConversion(project.projection);
}

} // namespace JqAlgorithm::Gnss
