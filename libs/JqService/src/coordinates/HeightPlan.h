#pragma once

#include "coordinates/T47Records.h"

namespace JqService {

/// The log line of every converter that says what becomes of the heights.
inline std::string HeightPlanLine(const JqDomain::T47ParameterSet& parameters)
{
    if (!JqDomain::ChangesHeights(parameters))
        return "不作高程拟合，高程保持不变";
    return parameters.model == JqDomain::ConversionModel::SevenParameter
               ? "高程随七参数一起转换"
               : "高程按参数中的高程拟合转换";
}

} // namespace JqService
