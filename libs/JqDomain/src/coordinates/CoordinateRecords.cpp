#include "coordinates/CoordinateRecords.h"

#include <algorithm>
#include <initializer_list>

namespace JqDomain {
namespace {

bool AllFinite(std::initializer_list<double> values)
{
    return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

/// False for NaN.
bool Within(double value, double lowest, double highest)
{
    return value >= lowest && value <= highest;
}

std::string ValidateConversion(const GaussProjectionSettings& settings)
{
    if (settings.modelCode != ConversionModel::Combined)
        return "T47 转换模型无效";
    if (!settings.sevenForward.IsFinite())
        return "地心七参数含非有限值";
    if (1 + settings.sevenForward.Km <= SmallestScaleFactor)
        return "地心七参数尺度 1+m 必须为正数";
    if (!settings.forward.IsFinite())
        return "四参数或高程拟合参数含非有限值";
    if (settings.forward.Km <= SmallestScaleFactor)
        return "四参数尺度必须为正数";
    if (!Within(settings.forward.Type, HeightFittingType::Constant, HeightFittingType::Tgo))
        return "高程拟合类型无效";
    return {};
}

std::string ValidatePlane(const GaussProjectionSettings& settings)
{
    if (!Within(settings.centralMeridian, -180, 180))
        return "中央子午线必须在 -180～180 度范围内";
    if (!Within(settings.projectionHeight, -100000, 100000))
        return "投影面高必须为有效米制数值（绝对值不超过 100000）";
    if (!AllFinite({settings.falseEasting, settings.falseNorthing}))
        return "假东、假北坐标必须为有限米制数值";
    if (!std::isfinite(settings.heightAnomaly))
        return "高程异常 h-H 必须为有限米制数值";
    if (settings.zoneWidth != 0 && settings.zoneWidth != 3 && settings.zoneWidth != 6)
        return "投影分带必须为三度带、六度带或自定义";
    if (!Within(settings.averageLatitude, -85, 85))
        return "平均纬度须在 -85～85 度范围内";
    if (!std::isfinite(settings.scaleFactor) || settings.scaleFactor <= 0)
        return "比例尺因子必须为有限正数";
    const double sixDegreeZone = (settings.centralMeridian + 3) / 6;
    if (settings.configured && settings.zoneWidth == 6 &&
        std::abs(sixDegreeZone - std::round(sixDegreeZone)) > 1e-10)
        return "中央子午线与旧工程的六度带不一致";
    if (settings.includeZone && (settings.zoneWidth == 0 || settings.centralMeridian <= 0))
        return "加带号需要正中央子午线的三度带或六度带";
    return {};
}

} // namespace

const std::array<EllipsoidParameters, 4>& EllipsoidPresets()
{
    static const std::array<EllipsoidParameters, 4> presets{{
        {},
        {"WGS84", 6378137, 298.257223563},
        {"西安1980", 6378140, 298.257},
        {"北京1954", 6378245, 298.3},
    }};
    return presets;
}

bool PlaneFitParameters::IsFinite() const
{
    return AllFinite({CX, CY, Ra, Km, a, b, c, d, e, f});
}

bool T47SevenParameters::IsFinite() const
{
    return AllFinite({CX, CY, CZ, RX, RY, RZ, Km});
}

GaussProjectionSettings MakeGaussProjectionSettings(double centralMeridian, double projectionHeight)
{
    return {.configured = true,
            .centralMeridian = centralMeridian,
            .projectionHeight = projectionHeight};
}

GaussProjectionSettings NormalizeConversionModel(GaussProjectionSettings settings)
{
    const auto model = settings.modelCode;
    if (model != ConversionModel::FourParameter && model != ConversionModel::SevenParameter &&
        model != ConversionModel::Cgcs2000)
        return settings;
    if (model != ConversionModel::SevenParameter)
        settings.sevenForward = settings.sevenInverse = {};
    if (model == ConversionModel::FourParameter)
        settings.hasHeightAnomaly = false;
    else
        settings.forward = settings.inverse = {};
    settings.heightFittingConfigured = model == ConversionModel::FourParameter;
    settings.modelCode = ConversionModel::Combined;
    return settings;
}

PlaneFitParameters EffectiveFit(const GaussProjectionSettings& settings)
{
    const auto& fit = settings.forward;
    if (!settings.hasHeightAnomaly)
        return fit;
    return {.CX = fit.CX, .CY = fit.CY, .Ra = fit.Ra, .Km = fit.Km, .a = -settings.heightAnomaly};
}

PlaneFitParameters WithoutFourParameters(PlaneFitParameters fit)
{
    fit.CX = fit.CY = fit.Ra = 0;
    fit.Km = 1;
    return fit;
}

bool HasFourParameters(const GaussProjectionSettings& settings)
{
    return settings.forward != WithoutFourParameters(settings.forward);
}

bool HasHeightFitting(const GaussProjectionSettings& settings)
{
    const auto& fit = settings.forward;
    return settings.heightFittingConfigured || fit.a != 0 || fit.b != 0 || fit.c != 0 ||
           fit.d != 0 || fit.e != 0 || fit.f != 0;
}

bool HasTargetConversion(const GaussProjectionSettings& settings)
{
    return settings.hasHeightAnomaly || HasHeightFitting(settings);
}

std::string ValidateEllipsoid(const EllipsoidParameters& ellipsoid)
{
    if (ellipsoid.name.empty() || !Within(ellipsoid.semiMajorAxis, 6000000, 7000000))
        return "椭球长半轴必须在 6000000～7000000 米范围内";
    if (!Within(ellipsoid.inverseFlattening, 250, 350))
        return "椭球扁率倒数必须在 250～350 范围内";
    return {};
}

std::string ValidateProjectionSettings(const GaussProjectionSettings& settings,
                                       bool requireConfigured)
{
    if (requireConfigured && !settings.configured)
        return "请先在工程设置中填写目标投影参数";
    auto fault = ValidateEllipsoid(settings.ellipsoid);
    if (fault.empty())
        fault = ValidateConversion(settings);
    if (fault.empty())
        fault = ValidatePlane(settings);
    return fault;
}

PlaneFitParameters InvertFourParameters(const PlaneFitParameters& forward)
{
    const double cosine = std::cos(forward.Ra);
    const double sine = std::sin(forward.Ra);
    const bool hasCentre = forward.Type == HeightFittingType::Tgo;
    return {.CX = -(cosine * forward.CX + sine * forward.CY) / forward.Km,
            .CY = (sine * forward.CX - cosine * forward.CY) / forward.Km,
            .Ra = -forward.Ra,
            .Km = 1 / forward.Km,
            .Type = forward.Type,
            .a = -forward.a,
            .b = -forward.b,
            .c = -forward.c,
            .d = hasCentre ? forward.d : -forward.d,
            .e = hasCentre ? forward.e : -forward.e,
            .f = -forward.f};
}

double NearestThreeDegreeCentralMeridian(double longitude)
{
    if (!std::isfinite(longitude))
        return 0;
    const double zone = std::trunc(longitude / 3);
    return 3 * (zone + (longitude - 3 * zone > 1.5 ? 1 : 0));
}

} // namespace JqDomain
