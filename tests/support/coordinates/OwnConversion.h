#pragma once

#include "coordinates/ProjReference.h"
#include "coordinates/T47Records.h"
#include "text/NumberText.h"

#include <array>
#include <cmath>
#include <map>

namespace JqTest {

/// Converts points by what a window shows alone: a T47 set's numbers, kinds, meridian and height.
/// PROJ projects; the rest follows the formulas of docs/formats/t47.md.
class OwnConversion {
public:
    using Kind = JqDomain::CoordinateKind;
    struct Plane {
        double meridian = 0;
        double height = 0;
        double falseEasting = 500000;
    };

    /// Between kinds on the same ellipsoid.
    UCoordinatePoint changed(Kind from, Kind to, const Plane& plane, UCoordinatePoint point)
    {
        const std::string projection =
            "+proj=tmerc +lon_0=" + number(plane.meridian) + " +x_0=" + number(plane.falseEasting) +
            " +a=" + number(6378137 + plane.height) + " +rf=298.257222101 ";
        const std::string cartesian = "+proj=cart" + Reference::Cgcs2000;
        const std::string toDegrees =
            "+step +proj=unitconvert +xy_in=rad +xy_out=deg " + Reference::Swap;
        if (from == to)
            return point;
        if (from == Kind::Plane)
            point = run(Reference::Swap + "+step +inv " + projection + toDegrees, point);
        if (from == Kind::Geocentric)
            point = run("+step +inv " + cartesian + toDegrees, point);
        if (to == Kind::Plane)
            point = run(Reference::FromDegrees + "+step " + projection + Reference::Swap, point);
        if (to == Kind::Geocentric)
            point = run(Reference::FromDegrees + "+step " + cartesian, point);
        return point;
    }

    static Kind workingKind(const JqDomain::T47ParameterSet& set)
    {
        return set.model == JqDomain::ConversionModel::SevenParameter ? Kind::Geocentric
                                                                      : Kind::Plane;
    }

    UCoordinatePoint operator()(const JqDomain::T47ParameterSet& set, const Plane& plane, Kind from,
                                Kind to, const UCoordinatePoint& point, bool inverse)
    {
        const Kind working = workingKind(set);
        const auto given = changed(from, working, plane, point);
        return changed(working, to, plane, inverse ? undone(set, given) : applied(set, given));
    }

    /// Δ₁, Δ₂ and Δ in cm/km of a point that lies on `source`, judged on `plane`.
    std::array<double, 3> deformation(Kind kind, const Plane& source, const Plane& plane,
                                      const UCoordinatePoint& point)
    {
        constexpr double radius = 6378137;
        const auto geodetic = changed(kind, Kind::Geodetic, source, point);
        const double east = changed(Kind::Geodetic, Kind::Plane, plane, geodetic).y - 500000;
        const double ellipsoid = east * east / (2 * radius * radius) * 1e5;
        const double height = -(geodetic.z - plane.height) / radius * 1e5;
        return {ellipsoid, height, ellipsoid + height};
    }

private:
    static std::string number(double value) { return JqShared::FormatFullNumber(value); }

    UCoordinatePoint run(const std::string& steps, const UCoordinatePoint& point)
    {
        return m_pipelines.try_emplace(steps, steps).first->second(point);
    }

    static double heightCorrection(const JqDomain::PlaneFitParameters& p, double x, double y)
    {
        const double corrections[] = {p.a, p.a * x + p.b * y + p.c,
                                      p.a * x * x + p.b * y * y + p.c * x * y + p.d * x + p.e * y +
                                          p.f,
                                      p.a + p.b * (x - p.d) / 1000 + p.c * (y - p.e) / 1000};
        return corrections[p.Type];
    }

    static UCoordinatePoint applied(const JqDomain::T47ParameterSet& set, const UCoordinatePoint& p)
    {
        if (set.model == JqDomain::ConversionModel::Cgcs2000)
            return p;
        if (const auto& s = set.parameters7; workingKind(set) == Kind::Geocentric)
            return {s.CX + (1 + s.Km) * p.x + s.RZ * p.y - s.RY * p.z,
                    s.CY - s.RZ * p.x + (1 + s.Km) * p.y + s.RX * p.z,
                    s.CZ + s.RY * p.x - s.RX * p.y + (1 + s.Km) * p.z};
        const auto& f = set.forward;
        return {f.CX + f.Km * (p.x * std::cos(f.Ra) - p.y * std::sin(f.Ra)),
                f.CY + f.Km * (p.x * std::sin(f.Ra) + p.y * std::cos(f.Ra)),
                p.z + heightCorrection(f, p.x, p.y)};
    }

    /// Solved from the forward values; the set's reverse group isn't looked at.
    static UCoordinatePoint undone(const JqDomain::T47ParameterSet& set, const UCoordinatePoint& p)
    {
        if (const auto& f = set.forward; set.model == JqDomain::ConversionModel::FourParameter) {
            const double x = (p.x - f.CX) / f.Km, y = (p.y - f.CY) / f.Km;
            const double north = x * std::cos(f.Ra) + y * std::sin(f.Ra);
            const double east = y * std::cos(f.Ra) - x * std::sin(f.Ra);
            return {north, east, p.z - heightCorrection(f, north, east)};
        }
        // A point moves by the same matrix everywhere; its columns are what the axes become.
        const auto origin = applied(set, {});
        const auto column = [&](const UCoordinatePoint& axis) {
            return minus(applied(set, axis), origin);
        };
        const auto a = column({1, 0, 0}), b = column({0, 1, 0}), c = column({0, 0, 1});
        const auto moved = minus(p, origin);
        const double volume = spanned(a, b, c);
        return {spanned(moved, b, c) / volume, spanned(a, moved, c) / volume,
                spanned(a, b, moved) / volume};
    }

    static UCoordinatePoint minus(const UCoordinatePoint& p, const UCoordinatePoint& q)
    {
        return {p.x - q.x, p.y - q.y, p.z - q.z};
    }

    static double spanned(const UCoordinatePoint& a, const UCoordinatePoint& b,
                          const UCoordinatePoint& c)
    {
        return a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) +
               a.z * (b.x * c.y - b.y * c.x);
    }

    std::map<std::string, Reference> m_pipelines;
};

} // namespace JqTest
