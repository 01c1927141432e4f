#pragma once

#include "coordinates/CoordinateRecords.h"

#include <QString>

namespace DuVazuVa {

struct HeightModel {
    const char* name;
    const char* formula;
};

/// By `HeightFittingType`.
inline constexpr std::array<HeightModel, 4> HeightModels{{
    {"固定差", "H = h + a"},
    {"平面", "H = h + aX + bY + c"},
    {"二次曲面", "H = h + aX² + bY² + cXY + dX + eY + f"},
    {"TGO", "H = h + a + b(X−X₀)/1000 + c(Y−Y₀)/1000"},
}};

inline constexpr std::array HeightCoefficients{
    &JqDomain::PlaneFitParameters::a, &JqDomain::PlaneFitParameters::b,
    &JqDomain::PlaneFitParameters::c, &JqDomain::PlaneFitParameters::d,
    &JqDomain::PlaneFitParameters::e, &JqDomain::PlaneFitParameters::f};

/// The coefficient's letter after `prefix`, unless it is one of the TGO model's centre.
inline QString HeightCoefficientLabel(int model, int index, const QString& prefix = {})
{
    if (model == JqDomain::HeightFittingType::Tgo && (index == 3 || index == 4))
        return index == 3 ? "中心北坐标 (m)" : "中心东坐标 (m)";
    return prefix + QChar('a' + index);
}

} // namespace DuVazuVa
