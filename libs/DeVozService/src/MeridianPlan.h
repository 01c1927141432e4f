#pragma once

#include "coordinates/SourcePlaneWarning.h"
#include "text/NumberText.h"

#include <vector>

namespace DeVozService {

/// The log lines of every converter that say how its data get onto the T47 set's meridian.
inline std::vector<std::string> MeridianPlanLines(double sourceMeridian,
                                                  const JqDomain::T47ParameterSet& parameters,
                                                  bool changesMeridian)
{
    std::vector<std::string> lines{
        "原始坐标中央子午线 " + JqShared::FormatFixedNumber(sourceMeridian, 8) +
            "°，T47中央子午线 " + parameters.centralMeridianText,
        changesMeridian ? "中央子午线不同，先按投影面高0反算经纬度再执行T47转换"
                        : "中央子午线相同，直接执行T47转换"};
    if (auto warning = JqAlgorithm::SourcePlaneWarning(parameters, sourceMeridian);
        !warning.empty())
        lines.push_back(std::move(warning));
    return lines;
}

} // namespace DeVozService
