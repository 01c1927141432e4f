#include "gnss/conversion/PlanePoints.h"

#include "gnss/conversion/ProjectionPlanes.h"
#include "text/NaturalOrder.h"

#include <algorithm>
#include <unordered_map>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

std::vector<std::string> NamesOf(const std::vector<PlanePoint>& points)
{
    std::vector<std::string> names;
    for (const PlanePoint& point : points)
        names.push_back(point.first->id);
    return names;
}

} // namespace

PlanePoints BuildPlanePoints(const Project& project, const AdjustmentResult& result)
{
    std::vector<const AdjustedPoint*> route;
    if (!JqShared::Attempt(nullptr, [&] { route = OrderProjectionPoints(project, result); }))
        return {};
    const auto positionOf = [&](const std::string& name) {
        return std::size_t(std::ranges::find(route, name, &AdjustedPoint::name) - route.begin());
    };
    std::vector<std::pair<std::size_t, std::size_t>> ranges;
    for (const ProjectionPlaneSegment& plane : project.projectionPlanes.planes)
        ranges.emplace_back(positionOf(plane.firstPoint), positionOf(plane.lastPoint));

    PlanePoints rows;
    for (std::size_t position = 0; position < route.size(); ++position) {
        ProjectionPointRow row{.id = route[position]->name, .geodetic = route[position]->geodetic};
        for (std::size_t plane = 0; plane < ranges.size(); ++plane) {
            const auto [first, last] = ranges[plane];
            if (first <= position && position <= last && last < route.size()) {
                row.planeNumber = int(plane) + 1;
                row.boundary = plane > 0 && position == first;
                rows.push_back(row);
            }
        }
        if (row.planeNumber == 0)
            rows.push_back(row);
    }
    return rows;
}

std::vector<PlanePoint> GroupPlanePoints(const PlanePoints& rows, int planeNumber)
{
    std::vector<PlanePoint> points;
    std::unordered_map<std::string_view, std::size_t> positions;
    for (const ProjectionPointRow& row : rows) {
        const auto [entry, isNew] = positions.emplace(row.id, points.size());
        if (isNew)
            points.push_back({&row});
        if (PlanePoint& point = points[entry->second];
            row.planeNumber == planeNumber && !point.onPlane)
            point.onPlane = &row;
    }
    return points;
}

std::vector<std::string> PlanePointNames(const PlanePoints& rows)
{
    return NamesOf(GroupPlanePoints(rows, 0));
}

std::vector<std::string> SortedPlanePointNames(const PlanePoints& rows, PlanePointKey key,
                                               bool descending)
{
    const auto valueOf = [key](const PlanePoint& point) {
        return key == PlanePointKey::Name
                   ? 0
                   : point.first->geodetic[int(key) - int(PlanePointKey::Latitude)];
    };
    auto points = GroupPlanePoints(rows, 0);
    std::ranges::sort(points, [&](const PlanePoint& one, const PlanePoint& other) {
        return valueOf(one) != valueOf(other)
                   ? valueOf(one) < valueOf(other)
                   : JqShared::NaturalNameLess(one.first->id, other.first->id);
    });
    if (descending)
        std::ranges::reverse(points);
    return NamesOf(points);
}

} // namespace JqAlgorithm::Gnss
