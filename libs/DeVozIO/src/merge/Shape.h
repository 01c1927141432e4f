#pragma once

#include "trajectory/EastNorth.h"

#include <memory>
#include <optional>

struct GEOSGeom_t;
struct GEOSPrepGeom_t;

namespace DeVozIO {

using JqAlgorithm::EastNorth;
using JqAlgorithm::EastNorthLine;

/// Points, lines or areas in the plane, computed by GEOS. An immutable value for one thread. An
/// operation that fails gives the empty shape, and every operation takes one.
class Shape {
public:
    Shape() = default;
    static Shape Point(EastNorth point);
    static Shape Line(const EastNorthLine& points);
    /// The ring needn't be closed.
    static Shape Polygon(EastNorthLine ring);
    /// Lines are split where they cross.
    static Shape UnionOf(const std::vector<Shape>& shapes);

    explicit operator bool() const { return m_geometry != nullptr; }

    double Area() const;
    double Length() const;
    EastNorth Centroid() const;
    /// The longer side of the envelope.
    double Extent() const;
    double DistanceTo(const Shape& other) const;
    /// Between edges only, but fast for long lines.
    double EdgeDistanceTo(const Shape& other) const;
    bool Intersects(const Shape& other) const;
    std::optional<EastNorth> NearestTo(EastNorth point) const;

    Shape Boundary() const;
    Shape Intersection(const Shape& other) const;
    Shape Difference(const Shape& other) const;
    /// With square ends and sharp corners; a negative distance shrinks.
    Shape MitredBuffer(double distance) const;
    Shape RoundBuffer(double distance, int segmentsPerQuadrant) const;
    /// Keeps the topology; itself when nothing would be left.
    Shape Simplified(double tolerance) const;
    Shape SnappedTo(double grid) const;
    /// Of a polygon whose edges cross, the areas that they enclose; any other is itself.
    Shape Uncrossed() const;
    Shape MergedLines() const;
    /// The faces that a network of lines encloses.
    Shape Polygonized() const;

    /// The single points, lines and polygons that it consists of.
    std::vector<Shape> Parts() const;
    std::vector<Shape> LineParts() const;
    Shape LargestPolygonPart() const;
    /// Of a polygon, those of all its rings.
    EastNorthLine Vertices() const;
    /// Of the largest polygon, without the closing point.
    EastNorthLine OuterRing() const;

private:
    friend class PreparedShape;
    explicit Shape(GEOSGeom_t* owned);
    template <class Function, class... Arguments>
    Shape Derive(Function function, Arguments... arguments) const;

    std::shared_ptr<GEOSGeom_t> m_geometry;
};

/// A shape that isn't empty, made ready for many tests.
class PreparedShape {
public:
    explicit PreparedShape(Shape shape);

    /// Without touching the boundary.
    bool Encloses(const Shape& other) const;
    bool Intersects(const Shape& other) const;
    double DistanceTo(const Shape& other) const { return m_shape.DistanceTo(other); }

private:
    Shape m_shape;
    std::shared_ptr<const GEOSPrepGeom_t> m_prepared;
};

} // namespace DeVozIO
