#include "coordinates/T47PointChain.h"

#include "ErrorText.h"
#include "Errors.h"
#include "coordinates/MeridianSide.h"
#include "text/AngleText.h"

#include <tuple>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// Geocentric seven parameters need a meridian even from plane to plane.
T47ParameterSet WithMeridian(T47ParameterSet set, double sourceMeridian)
{
    if (!T47CentralMeridian(set))
        set.centralMeridianText =
            JqShared::FormatAngle(sourceMeridian, JqShared::AngleFormat::Decimal, '\0');
    return set;
}

auto WhatMovesPoints(const GaussProjectionSettings& plane)
{
    return std::tuple(plane.projectionHeight, plane.falseEasting, plane.falseNorthing,
                      plane.scaleFactor, plane.includeZone, plane.northPositive, plane.eastPositive,
                      plane.ellipsoid.semiMajorAxis);
}

bool StartsFromOrdinaryPlane(const T47ParameterSet& set)
{
    return WhatMovesPoints(OwnSourcePlane(set, {})) == WhatMovesPoints({});
}

bool HasOtherMeridian(const T47ParameterSet& set, double sourceMeridian)
{
    const auto own = T47CentralMeridian(set);
    return own && JqShared::CentralMeridiansDiffer(sourceMeridian, *own);
}

bool LiesOnOtherPlane(const T47ParameterSet& set, const SourceCoordinates& source)
{
    return HasOtherMeridian(set, source.centralMeridian) ||
           (source.plane == SourcePlane::Ordinary && !StartsFromOrdinaryPlane(set));
}

std::optional<GaussKrugerProjector> SeparateSourcePlane(const T47ParameterSet& set,
                                                        const SourceCoordinates& source)
{
    RequireNoError(MissingSourceDetail(set, source));
    if (!LiesOnOtherPlane(set, source))
        return {};
    return GaussKrugerProjector(MakeGaussProjectionSettings(source.centralMeridian, 0));
}

T47TransformResult InMapOrder(const UCoordinatePoint& point)
{
    return {.success = true, .x = point.y, .y = point.x, .z = point.z};
}

T47TransformResult Failure(const std::string& message)
{
    return JqShared::Failed<T47TransformResult>(message);
}

} // namespace

std::optional<double> T47CentralMeridian(const T47ParameterSet& set)
{
    const auto text = JqShared::TrimAsciiWhitespace(set.centralMeridianText);
    if (text.empty() || text == UnsetCentralMeridianText)
        return {};
    return T47ProjectionSettings(set).centralMeridian;
}

GaussProjectionSettings TargetPlane(const T47ParameterSet& set, const SourceCoordinates& source)
{
    auto plane = T47ProjectionSettings(WithMeridian(set, source.centralMeridian));
    if (set.model != ConversionModel::FourParameter)
        return plane;
    // A fit can take the zone number away, or add that of its control points.
    const double own = CentralEasting(plane);
    const int from = ZoneNumber(own);
    const int to = ZoneNumber(PlaneFitStep(set.forward, false).Apply({0, own, 0}).y);
    if (to != from) {
        plane.includeZone = false;
        plane.falseEasting = own + CentralEastingOf(to) - CentralEastingOf(from);
    }
    return plane;
}

GaussProjectionSettings OwnSourcePlane(const T47ParameterSet& set, const SourceCoordinates& source)
{
    auto plane = T47ProjectionSettings(WithMeridian(set, source.centralMeridian));
    if (set.coordinateSystem && IsGeocentricModel(set))
        plane.ellipsoid = set.coordinateSystem->sourceEllipsoid;
    return plane;
}

std::string MissingSourceDetail(const T47ParameterSet& set, const SourceCoordinates& source)
{
    // A fit between two planes works without a meridian.
    const bool projects =
        T47CentralMeridian(set) || IsGeocentricModel(set) || LiesOnOtherPlane(set, source);
    if (projects && source.centralMeridian == 0)
        return "请填写原始坐标中央子午线";
    if (!source.plane && LeavesSourcePlaneOpen(set, source.centralMeridian))
        return "请选择原始坐标所在平面";
    return {};
}

bool LeavesSourcePlaneOpen(const T47ParameterSet& set, double sourceCentralMeridian)
{
    return !HasOtherMeridian(set, sourceCentralMeridian) && !StartsFromOrdinaryPlane(set);
}

T47PointChain::T47PointChain(const T47ParameterSet& set, const SourceCoordinates& source)
    : m_sourcePlane(SeparateSourcePlane(set, source)),
      m_forward(WithMeridian(set, source.centralMeridian), SourceKind(), CoordinateKind::Plane,
                ChangesPlane() && LeadsBack(set, SourceKind(), CoordinateKind::Plane)),
      m_inverse(WithMeridian(set, source.centralMeridian), CoordinateKind::Plane, SourceKind(),
                !ChangesPlane() || LeadsBack(set, CoordinateKind::Plane, SourceKind()))
{
}

CoordinateKind T47PointChain::SourceKind() const
{
    return ChangesPlane() ? CoordinateKind::Geodetic : CoordinateKind::Plane;
}

T47TransformResult T47PointChain::TransformPointForward(double east, double north,
                                                        double height) const
{
    UCoordinatePoint point{north, east, height};
    if (m_sourcePlane && ZoneNumber(east) != 0)
        return Failure(OtherZoneMessage);
    try {
        if (m_sourcePlane)
            point = m_sourcePlane->Inverse(point);
    } catch (const std::runtime_error&) {
        return Failure("原坐标反算经纬度失败");
    }
    return Guarded<T47TransformResult>([&] {
        const char* fault = m_forward.Transform(point, point);
        return fault ? Failure(fault) : InMapOrder(point);
    });
}

T47TransformResult T47PointChain::TransformPointInverse(double east, double north,
                                                        double height) const
{
    try {
        UCoordinatePoint point{north, east, height};
        if (const char* fault = m_inverse.Transform(point, point))
            return Failure(fault);
        return InMapOrder(m_sourcePlane ? m_sourcePlane->Forward(point) : point);
    } catch (const std::runtime_error&) {
        return Failure("目标坐标逆变换失败");
    }
}

std::size_t T47PointChain::TransformColumnsForward(std::span<double> east, std::span<double> north,
                                                   std::span<double> height) const
{
    return TransformInPieces({north, east, height}, [this](PointColumns piece) {
        if (m_sourcePlane)
            m_sourcePlane->InverseColumns(piece);
        m_forward.TransformColumns(piece);
    });
}

std::size_t T47PointChain::TransformColumnsInverse(std::span<double> east, std::span<double> north,
                                                   std::span<double> height) const
{
    return TransformInPieces({north, east, height}, [this](PointColumns piece) {
        m_inverse.TransformColumns(piece);
        if (m_sourcePlane)
            m_sourcePlane->ForwardColumns(piece);
    });
}

} // namespace JqAlgorithm
