#include "coordinates/SingleConversionModel.h"

namespace JqDomain {
namespace {

/// To about 0.1 mm on the ground, which makes CGCS2000 and WGS84 alike.
bool HaveOneShape(const EllipsoidParameters& a, const EllipsoidParameters& b)
{
    return a.semiMajorAxis == b.semiMajorAxis &&
           std::abs(a.inverseFlattening - b.inverseFlattening) < 2e-6;
}

} // namespace

PlaneFitParameters EffectiveFit(const GaussProjectionSettings& settings)
{
    const auto fit = NormalizeConversionModel(settings).forward;
    if (!settings.hasHeightAnomaly)
        return fit;
    return {.CX = fit.CX, .CY = fit.CY, .Ra = fit.Ra, .Km = fit.Km, .a = -settings.heightAnomaly};
}

GaussProjectionSettings ReduceToSingleModel(GaussProjectionSettings settings,
                                            const EllipsoidParameters& source)
{
    settings = NormalizeConversionModel(settings);
    const PlaneFitParameters fit = EffectiveFit(settings);
    const bool changesDatum =
        settings.sevenForward != T47SevenParameters{} || !HaveOneShape(source, settings.ellipsoid);
    const bool fits = fit != PlaneFitParameters{.Type = fit.Type};
    if (changesDatum && fits)
        return settings;

    if (settings.hasHeightAnomaly) {
        settings.hasHeightAnomaly = false;
        settings.heightFittingConfigured = true;
        settings.forward = fit;
        settings.inverse = InvertFourParameters(fit);
    }
    if (changesDatum)
        settings.modelCode = ConversionModel::SevenParameter;
    else
        settings.modelCode = fits ? ConversionModel::FourParameter : ConversionModel::Cgcs2000;
    return settings;
}

} // namespace JqDomain
