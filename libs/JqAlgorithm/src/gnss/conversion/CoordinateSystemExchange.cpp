#include "gnss/conversion/CoordinateSystemExchange.h"

#include "ErrorText.h"
#include "gnss/AdjustmentProgress.h"
#include "text/AngleText.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using JqDomain::Gnss::Project;

namespace {

std::string SettingsFault(const EllipsoidParameters& source, const GaussProjectionSettings& target)
{
    const std::string fault = ValidateEllipsoid(source);
    return fault.empty() ? ValidateProjectionSettings(target, false) : fault;
}

bool HasSevenParameters(std::int32_t model)
{
    return model == ConversionModel::Combined || model == ConversionModel::SevenParameter;
}

/// What the project's settings and a set's coordinate system hold under the same names.
void CopyPlaneOptions(auto& to, const auto& from)
{
    to.zoneWidth = from.zoneWidth;
    to.falseNorthing = from.falseNorthing;
    to.falseEasting = from.falseEasting;
    to.averageLatitude = from.averageLatitude;
    to.scaleFactor = from.scaleFactor;
    to.includeZone = from.includeZone;
    to.northPositive = from.northPositive;
    to.eastPositive = from.eastPositive;
    to.hasHeightAnomaly = from.hasHeightAnomaly;
    to.heightAnomaly = from.heightAnomaly;
    to.heightFittingConfigured = from.heightFittingConfigured;
}

/// To about 0.1 mm on the ground, which makes CGCS2000 and WGS84 alike.
bool HaveOneShape(const EllipsoidParameters& a, const EllipsoidParameters& b)
{
    return a.semiMajorAxis == b.semiMajorAxis &&
           std::abs(a.inverseFlattening - b.inverseFlattening) < 2e-6;
}

/// The same conversion of latitudes and longitudes on `source` as one of the models that every
/// program applies; a height anomaly becomes a constant height fit. The result is in the combined
/// form when it takes both a change of datum or ellipsoid and a fit.
GaussProjectionSettings ReduceToSingleModel(GaussProjectionSettings settings,
                                            const EllipsoidParameters& source)
{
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

const char* IdentifierOf(std::int32_t model)
{
    if (model == ConversionModel::SevenParameter)
        return "地心七参数";
    return model == ConversionModel::FourParameter ? "四参数" : "CGCS2000";
}

} // namespace

std::string ValidateCoordinateSettings(const Project& project)
{
    return SettingsFault(project.sourceEllipsoid, project.projection);
}

void ApplyT47Settings(const T47ParameterSet& set, Project& project)
{
    Require(
        !HasSevenParameters(set.model) ||
            set.sevenParameterSpace == SevenParameterSpace::Geocentric,
        "此文件标识为旧版投影七参数，不能当作地心七参数使用；请通过原坐标工具使用或用地心同名点重新求参");
    Require(
        set.meridianSide != MeridianSide::Target,
        "这个 T47 文件的参数从地方坐标转到国家坐标，控制网需要相反的方向；请在 Pelorin 里以国家坐标为源坐标、地方坐标为目标坐标重新计算参数");
    GaussProjectionSettings settings = project.projection;
    Require(JqShared::ReadCentralMeridian(set.centralMeridianText, settings.centralMeridian),
            "T47 没有有效的中央子午线 L0，请先补全原文件");
    settings.configured = true;
    settings.projectionHeight = set.projectionHeight;
    settings.modelCode = set.model;
    settings.forward = set.forward;
    settings.inverse = set.inverse;
    settings.sevenForward = set.parameters7;
    settings.sevenInverse = set.parameters7f;

    EllipsoidParameters source = project.sourceEllipsoid;
    if (const auto& system = set.coordinateSystem) {
        source = system->sourceEllipsoid;
        settings.ellipsoid = system->targetEllipsoid;
        CopyPlaneOptions(settings, *system);
        if (settings.zoneWidth == 0)
            settings.zoneWidth = 3;
    } else {
        settings.zoneWidth = 3;
        settings.includeZone = false;
    }
    settings = NormalizeConversionModel(settings);
    if (set.coordinateSystem) // it knows better than the model whether heights were fitted
        settings.heightFittingConfigured = set.coordinateSystem->heightFittingConfigured;
    if (!HasHeightFitting(settings)) // the next fit's model stays
        settings.forward.Type = project.projection.forward.Type;
    RequireNoError(SettingsFault(source, settings));
    project.sourceEllipsoid = std::move(source);
    project.projection = std::move(settings);
}

T47ParameterSet MakeT47Settings(const Project& project)
{
    RequireNoError(ValidateCoordinateSettings(project));
    Require(project.projection.configured, "导出 T47 前请先设置投影");
    const auto settings = ReduceToSingleModel(project.projection, project.sourceEllipsoid);

    T47CoordinateSystemSettings system{.sourceEllipsoid = project.sourceEllipsoid,
                                       .targetEllipsoid = settings.ellipsoid};
    CopyPlaneOptions(system, settings);

    const double meridian = settings.centralMeridian;
    T47ParameterSet set{.modelIdentifier = IdentifierOf(settings.modelCode),
                        .model = settings.modelCode,
                        .centralMeridianText =
                            JqShared::FormatDmsAngle(std::abs(meridian), meridian < 0 ? 'W' : 'E'),
                        .projectionHeight = settings.projectionHeight,
                        .meridianSide = MeridianSide::Source,
                        .forward = settings.forward,
                        .inverse = settings.inverse,
                        .parameters7 = settings.sevenForward,
                        .parameters7f = settings.sevenInverse,
                        .coordinateSystem = system};
    if (HasSevenParameters(set.model))
        set.sevenParameterSpace = SevenParameterSpace::Geocentric;
    set.coefficients = T47Coefficients(set);
    if (set.model == ConversionModel::FourParameter)
        set.coefficients.resize(4);
    return set;
}

} // namespace JqAlgorithm::Gnss
