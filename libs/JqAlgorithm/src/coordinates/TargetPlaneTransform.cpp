#include "coordinates/TargetPlaneTransform.h"

#include "ErrorText.h"
#include "Errors.h"
#include "coordinates/GeodeticConversions.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

const GaussProjectionSettings& Checked(const GaussProjectionSettings& settings)
{
    RequireNoError(ValidateProjectionSettings(settings, true));
    return settings;
}

UCoordinatePoint Fitted(const PlaneFitStep& fit, const UCoordinatePoint& point)
{
    Require(point.IsFinite(), "四参数或高程拟合转换失败");
    const auto result = fit.Apply(point);
    Require(result.IsFinite(), "坐标转换结果超出有限数值范围");
    return result;
}

UCoordinatePoint TargetGeodetic(const UCoordinatePoint& geocentric,
                                const GaussProjectionSettings& settings)
{
    return CartesianToGeodetic(ApplyGeocentricSevenParameters(geocentric, settings),
                               settings.ellipsoid);
}

} // namespace

TargetPlaneTransform::TargetPlaneTransform(const GaussProjectionSettings& settings)
    : m_settings(Checked(settings)), m_projector(settings), m_fit(EffectiveFit(settings), false),
      m_reverseFit(InvertFourParameters(EffectiveFit(settings)), true)
{
}

UCoordinatePoint TargetPlaneTransform::operator()(const UCoordinatePoint& geocentric) const
{
    return Fitted(m_fit, m_projector.Forward(TargetGeodetic(geocentric, m_settings)));
}

UCoordinatePoint TargetPlaneTransform::Inverse(const UCoordinatePoint& target) const
{
    const auto geodetic = m_projector.Inverse(Fitted(m_reverseFit, target));
    return ApplyGeocentricSevenParameters(GeodeticToCartesian(geodetic, m_settings.ellipsoid),
                                          m_settings, true);
}

TargetPlaneTransform MakeTargetPlaneTransform(const GaussProjectionSettings& settings)
{
    return TargetPlaneTransform(settings);
}

UCoordinatePoint TransformToTargetPlane(const UCoordinatePoint& point,
                                        const GaussProjectionSettings& settings, bool inverse)
{
    const TargetPlaneTransform transform(settings);
    return inverse ? transform.Inverse(point) : transform(point);
}

UCoordinatePoint ApplyGeocentricSevenParameters(const UCoordinatePoint& geocentric,
                                                const GaussProjectionSettings& settings,
                                                bool inverse)
{
    const auto result = SevenParameterStep(settings.sevenForward, inverse).Apply(geocentric);
    Require(1 + settings.sevenForward.Km > SmallestScaleFactor && result.IsFinite(),
            "地心七参数转换失败");
    return result;
}

UCoordinatePoint GeocentricToSourcePlane(const UCoordinatePoint& geocentric,
                                         const GaussProjectionSettings& settings)
{
    return GaussKrugerForward(TargetGeodetic(geocentric, settings), settings);
}

} // namespace JqAlgorithm
