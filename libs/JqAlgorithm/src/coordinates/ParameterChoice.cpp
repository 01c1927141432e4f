#include "coordinates/ParameterChoice.h"

#include "coordinates/ParameterSummary.h"
#include "coordinates/T47Transformer.h"
#include "text/NumberText.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

ParameterAnswer Refusal(std::string reason)
{
    return {.refusal = std::move(reason)};
}

ParameterAnswer NoParameters(const std::string& hint = {})
{
    return Refusal(ExplainT47Failure("invalid parameters") + hint);
}

std::string PlaneHint(const ShownPlane& plane)
{
    return "。现有参数的中央子午线是 " + plane.centralMeridianText + "，投影面高是 " +
           JqShared::FormatFixedNumber(plane.projectionHeight.value_or(0), 4) + " m";
}

} // namespace

ParameterAnswer ParametersFor(const ShownConversion& shown, const KnownParameters& known)
{
    auto [set, plane] = known;
    if (shown.method == T47CalculationMethod::Standard2000 &&
        set.model != ConversionModel::Cgcs2000) {
        set = MakeCgcs2000Set(); // needs no calculation
        plane = {};
    }
    if (!set.IsUsable())
        return NoParameters();
    if (set.model == ConversionModel::Combined)
        return Refusal("这套组合模型的参数只有 Bastolin 能应用，请计算或导入其他 T47 参数");
    if (ModelIndexOf(set) != int(shown.method) ||
        (shown.method == T47CalculationMethod::FourParameter &&
         HeightFittingIndexOf(set) != shown.heightFitting))
        return NoParameters();
    if (!shown.plane.projectionHeight)
        return Refusal("请输入有效的投影面高");

    const bool hasMeridian = HasCentralMeridian(set);
    if (shown.plane != plane) {
        if (hasMeridian && set.model != ConversionModel::Cgcs2000)
            return NoParameters(PlaneHint(plane));
        set.projectionHeight = *shown.plane.projectionHeight;
        set.centralMeridianText = shown.plane.centralMeridianText;
    } else if (!hasMeridian) {
        set.centralMeridianText = shown.plane.centralMeridianText;
    }
    if (NeedsProjection(set, shown.source, shown.target) && !HasCentralMeridian(set))
        return Refusal(MissingMeridianMessage);
    return {.set = std::move(set)};
}

} // namespace JqAlgorithm
