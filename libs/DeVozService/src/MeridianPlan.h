#pragma once

#include "coordinates/HeightPlan.h"
#include "coordinates/T47PointChain.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

#include <vector>

namespace DeVozService {

/// The log lines of every converter that say how its data get onto the T47 set's plane.
inline std::vector<std::string> MeridianPlanLines(const JqDomain::T47ParameterSet& parameters,
                                                  const JqDomain::SourceCoordinates& source)
{
    const std::string sourceText =
        "原始坐标中央子午线 " + JqShared::FormatFixedNumber(source.centralMeridian, 8) + "°，";
    const auto own = JqAlgorithm::T47CentralMeridian(parameters);
    if (!own)
        return {sourceText + "T47参数没有中央子午线", "按原始坐标中央子午线执行T47转换"};
    const char* way = JqShared::CentralMeridiansDiffer(source.centralMeridian, *own)
                          ? "中央子午线不同，先按投影面高0反算经纬度再执行T47转换"
                      : JqAlgorithm::T47PointChain(parameters, source).ChangesPlane()
                          ? "中央子午线相同，原始坐标在标准高斯投影上，先反算经纬度再执行T47转换"
                          : "中央子午线相同，直接执行T47转换";
    return {sourceText + "T47中央子午线 " + parameters.centralMeridianText, way};
}

using JqService::HeightPlanLine;

} // namespace DeVozService
