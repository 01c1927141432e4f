#include "coordinates/ParameterSummary.h"

#include "text/NumberText.h"

#include <map>
#include <string_view>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double ArcSecondsPerRadian = 206264.80624709636;

std::string ParameterLine(std::string_view name, double value)
{
    return std::string(name) + '=' + JqShared::FormatFixedNumber(value, 12);
}

std::vector<std::string_view> HeightCoefficientNames(std::size_t listLength)
{
    switch (listLength) {
    case 5:
        return {"H0"};
    case 7:
        return {"A", "B", "C"};
    case 9:
        return {"C", "N", "E", "X0", "Y0"};
    case 10:
        return {"A", "B", "C", "D", "E", "F"};
    default:
        return {};
    }
}

struct PointNeed {
    std::size_t minimum = 0;
    const char* sentence = ""; ///< the count follows
};

PointNeed NeedOf(T47CalculationMethod method, std::int32_t heightFittingType)
{
    if (method == T47CalculationMethod::Standard2000)
        return {};
    if (method == T47CalculationMethod::SevenParameter)
        return {3, "七参数计算至少需要 3 个控制点，当前只有 "};
    switch (heightFittingType) {
    case HeightFittingType::Constant:
        return {2, "四参数固定差计算至少需要 2 个控制点，当前只有 "};
    case HeightFittingType::Quadratic:
        return {6, "四参数二次曲面拟合至少需要 6 个控制点，当前只有 "};
    case HeightFittingType::Tgo:
        return {3, "四参数 TGO 拟合至少需要 3 个控制点，当前只有 "};
    default:
        return {3, "四参数平面拟合至少需要 3 个控制点，当前只有 "};
    }
}

/// A set without ellipsoids of its own stays on CGCS2000.
std::string EllipsoidNames(const T47ParameterSet& set)
{
    const auto system = set.coordinateSystem.value_or(T47CoordinateSystemSettings());
    const auto& from = system.sourceEllipsoid;
    const auto& to = system.targetEllipsoid;
    return (from == to ? "" : from.name + " → ") + to.name;
}

} // namespace

std::string DescribeSevenParameterModel(const T47ParameterSet& set)
{
    const bool geocentric = set.sevenParameterSpace == SevenParameterSpace::Geocentric;
    std::string text =
        geocentric ? "地心布尔莎七参数（坐标框架旋转）\n" + EllipsoidNames(set) + " 椭球；大地高"
                   : "旧版投影七参数（非地心，需控制点重算才能升级）";
    const auto add = [&text](const char* name, double value, const char* unit) {
        text += '\n' + ParameterLine(name, value) + ' ' + unit;
    };
    const auto addRotation = [&](const char* name, double rad) {
        geocentric ? add(name, rad * ArcSecondsPerRadian, "角秒") : add(name, rad, "rad");
    };
    const auto& seven = set.parameters7;
    add("X", seven.CX, "m");
    add("Y", seven.CY, "m");
    add("Z", seven.CZ, "m");
    addRotation("RX", seven.RX);
    addRotation("RY", seven.RY);
    addRotation("RZ", seven.RZ);
    geocentric ? add("K", seven.Km * 1e6, "ppm") : add("K", seven.Km, "比例差");
    return text;
}

std::string FormatParameterSummary(const T47ParameterSet& set)
{
    if (!set.IsUsable())
        return "尚未计算或读取 T47 参数。";
    if (set.modelIdentifier == T47ModelIdentifier::SevenParameter)
        return DescribeSevenParameterModel(set);
    std::vector<std::string_view> names{"X", "Y", "R", "K"};
    const std::size_t planeCount = names.size();
    if (set.modelIdentifier != T47ModelIdentifier::Cgcs2000) {
        const auto heights = HeightCoefficientNames(set.coefficients.size());
        names.insert(names.end(), heights.begin(), heights.end());
    }
    const bool quadratic = HeightFittingIndexOf(set) == HeightFittingType::Quadratic;
    std::string text;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const double value = i < set.coefficients.size() ? set.coefficients[i] : 0;
        text += i == 0 ? "" : "\n";
        // Multiplied by a squared northing, the thirteenth decimal is metres.
        text += quadratic && i >= planeCount
                    ? std::string(names[i]) + '=' + JqShared::FormatCoefficient(value)
                    : ParameterLine(names[i], value);
    }
    return text;
}

int ModelIndexOf(const T47ParameterSet& set)
{
    if (set.modelIdentifier == T47ModelIdentifier::SevenParameter)
        return 1;
    return set.modelIdentifier == T47ModelIdentifier::Cgcs2000 ? 2 : 0;
}

int HeightFittingIndexOf(const T47ParameterSet& set)
{
    if (ModelIndexOf(set) != 0)
        return HeightFittingType::Constant;
    switch (set.coefficients.size()) {
    case 5:
        return HeightFittingType::Constant;
    case 9:
        return HeightFittingType::Tgo;
    case 10:
        return HeightFittingType::Quadratic;
    default:
        return HeightFittingType::Plane;
    }
}

std::string ControlPointShortageMessage(T47CalculationMethod method, std::int32_t heightFittingType,
                                        std::size_t count)
{
    const auto [minimum, sentence] = NeedOf(method, heightFittingType);
    if (count >= minimum)
        return {};
    return sentence + std::to_string(count) + " 个。";
}

std::string ExplainT47Failure(const std::string& message)
{
    static const std::map<std::string, std::string> causes{
        {"calculation failed", "控制点重合、共线，或其分布不足以确定所选模型"},
        {"invalid control point", "控制点坐标与所选坐标类型不符"},
        {"invalid central meridian", "中央子午线无效"},
        {"invalid input point", "坐标与所选坐标类型不符"},
        {"invalid parameters", "请先计算或导入 T47 参数"},
    };
    const auto cause = causes.find(message);
    return cause == causes.end() ? message : message + "（" + cause->second + "）";
}

} // namespace JqAlgorithm
