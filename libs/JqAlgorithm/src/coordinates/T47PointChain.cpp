#include "coordinates/T47PointChain.h"

#include "Errors.h"
#include "text/AngleText.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

std::optional<double> MeridianOf(const T47ParameterSet& set)
{
    const auto text = JqShared::TrimAsciiWhitespace(set.centralMeridianText);
    if (text.empty() || text == UnsetCentralMeridianText)
        return {};
    return T47ProjectionSettings(set).centralMeridian;
}

std::optional<GaussKrugerProjector> SeparateSourcePlane(double source, std::optional<double> target)
{
    if (!target || !JqShared::CentralMeridiansDiffer(source, *target))
        return {};
    return GaussKrugerProjector(MakeGaussProjectionSettings(source, 0));
}

/// Geocentric seven parameters need a meridian even from plane to plane.
T47ParameterSet WithMeridian(T47ParameterSet set, double sourceMeridian)
{
    if (!MeridianOf(set))
        set.centralMeridianText =
            JqShared::FormatAngle(sourceMeridian, JqShared::AngleFormat::Decimal, '\0');
    return set;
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

T47PointChain::T47PointChain(const T47ParameterSet& set, double sourceCentralMeridian)
    : m_targetMeridian(MeridianOf(set)),
      m_sourcePlane(SeparateSourcePlane(sourceCentralMeridian, m_targetMeridian)),
      m_forward(WithMeridian(set, sourceCentralMeridian), SourceKind(), CoordinateKind::Plane,
                false),
      m_inverse(WithMeridian(set, sourceCentralMeridian), CoordinateKind::Plane, SourceKind(), true)
{
}

CoordinateKind T47PointChain::SourceKind() const
{
    return ChangesMeridian() ? CoordinateKind::Geodetic : CoordinateKind::Plane;
}

T47TransformResult T47PointChain::TransformPointForward(double east, double north,
                                                        double height) const
{
    UCoordinatePoint point{north, east, height};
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
