#include "gnss/conversion/ParameterConversion.h"

#include "ErrorText.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/screening/ConstrainedAdjustment.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

constexpr char TooFewPointsText[] = "有效共同点不足 2 个";

/// The controls that the free network reaches, at their adjusted positions.
std::vector<ControlPoint> AdjustedCommonPoints(const Project& project,
                                               const AdjustmentResult& freeResult)
{
    const NameIndex adjusted(freeResult.points, &AdjustedPoint::name);
    std::vector<ControlPoint> common;
    for (ControlPoint control : project.controls) {
        const AdjustedPoint* point = adjusted.Find(control.id);
        if (!point || !(control.FitsPlane() || control.FitsHeight()))
            continue;
        control.geodeticInput = point->geodetic;
        control.hasGeodeticInput = true;
        common.push_back(std::move(control));
    }
    return common;
}

void ShowFit(const T47CalculationResult& fit, CommonPointFitKind kind,
             ParameterConversionResult& result)
{
    const bool isHeight = kind == CommonPointFitKind::Height;
    TakeFit(fit.parameters.forward, kind, result.settings.forward);
    (isHeight ? result.heightFitted : result.planeFitted) = true;
    result.settings.heightFittingConfigured |= isHeight;
    result.valid = true;

    const NameIndex fitted(fit.residuals, &T47Residual::name);
    for (CommonPointResidual& row : result.residuals) {
        const T47Residual* residual = fitted.Find(row.id);
        if (residual && isHeight) {
            row.hasHeight = true;
            row.dh = residual->dh;
        } else if (residual) {
            row.hasPlane = true;
            row.dx = residual->dx;
            row.dy = residual->dy;
        }
    }
}

/// Fits the project's controls that take part in this kind of fit. Returns how that went.
std::string FitCommonPointGroup(const Project& project, CommonPointFitKind kind,
                                const CancelCallback& cancel, ParameterConversionResult& result)
{
    const bool isHeight = kind == CommonPointFitKind::Height;
    const auto count = std::ranges::count_if(project.controls, isHeight ? &ControlPoint::FitsHeight
                                                                        : &ControlPoint::FitsPlane);
    if (count < 2)
        return count == 0 ? "无有效共同点" : TooFewPointsText;
    StopIfCanceled(cancel);
    const auto fit = ConvertParametersFromTable(project, kind);
    StopIfCanceled(cancel);
    if (!fit.success)
        return fit.message;
    ShowFit(fit, kind, result);
    return "有效";
}

void FitBothGroups(const Project& project, const AdjustmentResult& freeResult,
                   const CancelCallback& cancel, ParameterConversionResult& result)
{
    StopIfCanceled(cancel);
    Require(freeResult.valid, freeResult.message);
    Project common;
    common.projection = project.projection;
    common.sourceEllipsoid = project.sourceEllipsoid;
    common.controls = AdjustedCommonPoints(project, freeResult);
    common.coordinateParameterRows = CommonPointsFromControlPoints(common).rows;
    for (const ControlPoint& control : common.controls)
        result.residuals.push_back({.id = control.id});

    result.planeText = FitCommonPointGroup(common, CommonPointFitKind::Plane, cancel, result);
    result.heightText = FitCommonPointGroup(common, CommonPointFitKind::Height, cancel, result);
    if (result.planeFitted && result.heightFitted)
        result.settings.inverse = InvertFourParameters(result.settings.forward);
    result.message = "平差前控制点检查；平面：" + result.planeText + "；高程：" +
                     result.heightText + "。残差为拟合值减已知值。";
}

AdjustmentResult AdjustFreely(const Project& project, const CancelCallback& cancel,
                              SharedQuality quality)
{
    return RunConstrainedAdjustment(project, AdjustmentMode::Free, {.cancel = cancel}, quality);
}

std::string WhyNotFitted(const Project& project, std::ptrdiff_t known, bool ControlPoint::*ticked)
{
    if (known == 1)
        return TooFewPointsText;
    const bool hasTicked = std::ranges::any_of(project.controls, [&](const ControlPoint& control) {
        return control.hasTarget && control.*ticked;
    });
    return hasTicked ? "目标坐标由程序算出，请填写已知坐标" : "未启用";
}

std::vector<ConvertedPointRow> ConvertPoints(const std::vector<AdjustedPoint>& points,
                                             const ParameterConversionResult& check,
                                             const CancelCallback& cancel)
{
    const auto transform = MakeTargetPlaneTransform(check.settings);
    std::vector<ConvertedPointRow> rows;
    for (const AdjustedPoint& point : points) {
        StopIfCanceled(cancel);
        Triple target = ToTriple(transform(ToPoint(point.xyz)));
        if (!check.heightFitted)
            target[2] = point.geodetic[2];
        rows.push_back({.id = point.name,
                        .xyz = point.xyz,
                        .geodetic = point.geodetic,
                        .valid = true,
                        .target = target,
                        .heightFitted = check.heightFitted});
    }
    return rows;
}

} // namespace

ParameterConversionResult CheckControlPointsBeforeAdjustment(const Project& project,
                                                             const CancelCallback& cancel,
                                                             const SharedQuality& quality,
                                                             const AdjustmentResult* freeResult)
{
    ParameterConversionResult result;
    try {
        StopIfCanceled(cancel);
        RequireNoError(ValidateProjectionSettings(project.projection, true));
        result.settings = project.projection;
        result.settings.hasHeightAnomaly = false;

        const auto planeCount = std::ranges::count_if(project.controls, &ControlPoint::FitsPlane);
        const auto heightCount = std::ranges::count_if(project.controls, &ControlPoint::FitsHeight);
        if (planeCount <= 1 && heightCount <= 1) {
            result.planeText = WhyNotFitted(project, planeCount, &ControlPoint::targetHorizontal);
            result.heightText = WhyNotFitted(project, heightCount, &ControlPoint::targetVertical);
            result.message = "二维平面至少启用 2 个有效共同点；高程按所选模型检查点数";
        } else if (freeResult) {
            FitBothGroups(project, *freeResult, cancel, result);
        } else {
            FitBothGroups(project, AdjustFreely(project, cancel, quality), cancel, result);
        }
    } catch (...) {
        result = {};
        MarkFailed(result, cancel, "已取消");
    }
    return result;
}

FreeNetworkConversionResult ConvertFreeNetworkParameters(const Project& project,
                                                         const AdjustmentResult& freeResult,
                                                         const CancelCallback& cancel)
{
    FreeNetworkConversionResult result;
    result.revision = freeResult.revision;
    try {
        Require(freeResult.valid && freeResult.positioned &&
                    freeResult.mode == AdjustmentMode::Free,
                "请先计算具有绝对坐标的自由网成果");
        result.check =
            CheckControlPointsBeforeAdjustment(project, cancel, freeResult.rawQuality, &freeResult);
        const ParameterConversionResult& check = result.check;
        if (check.canceled) {
            result.canceled = true;
            result.message = check.message;
            return result;
        }
        Require(check.planeFitted,
                "四参数拟合不可用：" + (check.planeText.empty() ? check.message : check.planeText));
        result.rows = ConvertPoints(freeResult.points, check, cancel);
        result.message = "自由网参数转换；平面：" + check.planeText + "；高程：" +
                         check.heightText + "。转换精度未评定，不继承自由网条件精度。";
        result.valid = true;
    } catch (...) {
        MarkFailed(result, cancel, "已取消参数转换");
    }
    return result;
}

} // namespace JqAlgorithm::Gnss
