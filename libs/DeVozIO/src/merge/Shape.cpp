#include "merge/Shape.h"

#include "Errors.h"

#define GEOS_USE_ONLY_R_API
#include <geos_c.h>

namespace DeVozIO {
namespace {

GEOSContextHandle_t Context()
{
    thread_local const std::unique_ptr<GEOSContextHandle_HS, void (*)(GEOSContextHandle_t)> context(
        GEOS_init_r(), GEOS_finish_r);
    return context.get();
}

GEOSCoordSequence* SequenceOf(const EastNorthLine& points)
{
    static_assert(sizeof(EastNorth) == 2 * sizeof(double));
    return GEOSCoordSeq_copyFromBuffer_r(Context(), &points.front().east, points.size(), false,
                                         false);
}

/// Of a point, a line or a ring.
EastNorthLine PointsOf(const GEOSGeometry* geometry)
{
    EastNorthLine points(GEOSGetNumCoordinates_r(Context(), geometry));
    GEOSCoordSeq_copyToBuffer_r(Context(), GEOSGeom_getCoordSeq_r(Context(), geometry),
                                &points.front().east, false, false);
    return points;
}

/// 0 when it fails or one of the geometries is missing.
double Measure(auto function, const auto&... geometries)
{
    double value = 0;
    return (geometries && ...) && function(Context(), geometries.get()..., &value) ? value : 0;
}

} // namespace

Shape::Shape(GEOSGeometry* owned)
    : m_geometry(owned, [](GEOSGeometry* geometry) { GEOSGeom_destroy_r(Context(), geometry); })
{
    if (owned && GEOSisEmpty_r(Context(), owned))
        m_geometry.reset();
}

template <class Function, class... Arguments>
Shape Shape::Derive(Function function, Arguments... arguments) const
{
    return *this ? Shape(function(Context(), m_geometry.get(), arguments...)) : Shape();
}

Shape Shape::Point(EastNorth point)
{
    return Shape(GEOSGeom_createPointFromXY_r(Context(), point.east, point.north));
}

Shape Shape::Line(const EastNorthLine& points)
{
    return points.size() < 2 ? Shape()
                             : Shape(GEOSGeom_createLineString_r(Context(), SequenceOf(points)));
}

Shape Shape::Polygon(EastNorthLine ring)
{
    if (ring.size() < 3)
        return {};
    ring.push_back(ring.front());
    GEOSGeometry* shell = GEOSGeom_createLinearRing_r(Context(), SequenceOf(ring));
    return shell ? Shape(GEOSGeom_createPolygon_r(Context(), shell, nullptr, 0)) : Shape();
}

Shape Shape::UnionOf(const std::vector<Shape>& shapes)
{
    std::vector<GEOSGeometry*> copies;
    for (const Shape& shape : shapes)
        if (shape)
            copies.push_back(GEOSGeom_clone_r(Context(), shape.m_geometry.get()));
    return Shape(GEOSGeom_createCollection_r(Context(), GEOS_GEOMETRYCOLLECTION, copies.data(),
                                             copies.size()))
        .Derive(GEOSUnaryUnion_r);
}

double Shape::Area() const
{
    return Measure(GEOSArea_r, m_geometry);
}

double Shape::Length() const
{
    return Measure(GEOSLength_r, m_geometry);
}

EastNorth Shape::Centroid() const
{
    const Shape centre = Derive(GEOSGetCentroid_r);
    return centre ? centre.Vertices().front() : EastNorth();
}

double Shape::Extent() const
{
    return std::max(
        Measure(GEOSGeom_getXMax_r, m_geometry) - Measure(GEOSGeom_getXMin_r, m_geometry),
        Measure(GEOSGeom_getYMax_r, m_geometry) - Measure(GEOSGeom_getYMin_r, m_geometry));
}

double Shape::DistanceTo(const Shape& other) const
{
    return Measure(GEOSDistance_r, m_geometry, other.m_geometry);
}

double Shape::EdgeDistanceTo(const Shape& other) const
{
    return Measure(GEOSDistanceIndexed_r, m_geometry, other.m_geometry);
}

bool Shape::Intersects(const Shape& other) const
{
    return *this && other &&
           GEOSIntersects_r(Context(), m_geometry.get(), other.m_geometry.get()) == 1;
}

std::optional<EastNorth> Shape::NearestTo(EastNorth point) const
{
    GEOSCoordSequence* pair =
        *this ? GEOSNearestPoints_r(Context(), Point(point).m_geometry.get(), m_geometry.get())
              : nullptr;
    if (!pair)
        return {};
    GEOSCoordSeq_getXY_r(Context(), pair, 1, &point.east, &point.north);
    GEOSCoordSeq_destroy_r(Context(), pair);
    return point;
}

Shape Shape::Boundary() const
{
    return Derive(GEOSBoundary_r);
}

Shape Shape::Intersection(const Shape& other) const
{
    return other ? Derive(GEOSIntersection_r, other.m_geometry.get()) : Shape();
}

Shape Shape::Difference(const Shape& other) const
{
    return other ? Derive(GEOSDifference_r, other.m_geometry.get()) : *this;
}

Shape Shape::MitredBuffer(double distance) const
{
    return Derive(GEOSBufferWithStyle_r, distance, 8, GEOSBUF_CAP_SQUARE, GEOSBUF_JOIN_MITRE, 5.0);
}

Shape Shape::RoundBuffer(double distance, int segmentsPerQuadrant) const
{
    return Derive(GEOSBuffer_r, distance, segmentsPerQuadrant);
}

Shape Shape::Simplified(double tolerance) const
{
    const Shape simple = Derive(GEOSTopologyPreserveSimplify_r, tolerance);
    return simple ? simple : *this;
}

Shape Shape::SnappedTo(double grid) const
{
    // The second call keeps the grid from being forced on all that is derived from the result.
    return Derive(GEOSGeom_setPrecision_r, grid, GEOS_PREC_KEEP_COLLAPSED)
        .Derive(GEOSGeom_setPrecision_r, 0.0, GEOS_PREC_NO_TOPO);
}

Shape Shape::Uncrossed() const
{
    if (!*this || GEOSisValid_r(Context(), m_geometry.get()) == 1)
        return *this;
    std::vector<Shape> areas = Derive(GEOSMakeValid_r).Parts();
    std::erase_if(areas, [](const Shape& part) { return part.Area() == 0; });
    return UnionOf(areas);
}

Shape Shape::MergedLines() const
{
    return Derive(GEOSLineMerge_r);
}

Shape Shape::Polygonized() const
{
    return Derive([](GEOSContextHandle_t context, const GEOSGeometry* lines) {
        return GEOSPolygonize_r(context, &lines, 1);
    });
}

std::vector<Shape> Shape::Parts() const
{
    if (!*this)
        return {};
    if (GEOSGeomTypeId_r(Context(), m_geometry.get()) < GEOS_MULTIPOINT)
        return {*this};
    std::vector<Shape> parts;
    for (int i = 0; i < GEOSGetNumGeometries_r(Context(), m_geometry.get()); ++i)
        for (const Shape& part :
             Shape(GEOSGeom_clone_r(Context(), GEOSGetGeometryN_r(Context(), m_geometry.get(), i)))
                 .Parts())
            parts.push_back(part);
    return parts;
}

std::vector<Shape> Shape::LineParts() const
{
    std::vector<Shape> parts = Parts();
    std::erase_if(parts, [](const Shape& part) {
        return GEOSGeom_getDimensions_r(Context(), part.m_geometry.get()) != 1;
    });
    return parts;
}

Shape Shape::LargestPolygonPart() const
{
    Shape largest;
    for (const Shape& part : Parts())
        if (part.Area() > largest.Area())
            largest = part;
    return largest;
}

EastNorthLine Shape::Vertices() const
{
    EastNorthLine vertices;
    for (const Shape& part : Parts()) {
        const bool isPolygon = GEOSGeomTypeId_r(Context(), part.m_geometry.get()) == GEOS_POLYGON;
        std::ranges::copy(isPolygon ? part.Boundary().Vertices() : PointsOf(part.m_geometry.get()),
                          std::back_inserter(vertices));
    }
    return vertices;
}

EastNorthLine Shape::OuterRing() const
{
    const Shape polygon = LargestPolygonPart();
    if (!polygon)
        return {};
    EastNorthLine ring = PointsOf(GEOSGetExteriorRing_r(Context(), polygon.m_geometry.get()));
    ring.pop_back();
    return ring;
}

PreparedShape::PreparedShape(Shape shape)
    : m_shape(std::move(shape)),
      m_prepared(m_shape ? GEOSPrepare_r(Context(), m_shape.m_geometry.get()) : nullptr,
                 [](const GEOSPreparedGeometry* prepared) {
                     GEOSPreparedGeom_destroy_r(Context(), prepared);
                 })
{
    Require(m_prepared, "无法建立航迹外围多边形空间索引。");
}

bool PreparedShape::Encloses(const Shape& other) const
{
    return other &&
           GEOSPreparedContainsProperly_r(Context(), m_prepared.get(), other.m_geometry.get()) == 1;
}

bool PreparedShape::Intersects(const Shape& other) const
{
    return other &&
           GEOSPreparedIntersects_r(Context(), m_prepared.get(), other.m_geometry.get()) == 1;
}

} // namespace DeVozIO
