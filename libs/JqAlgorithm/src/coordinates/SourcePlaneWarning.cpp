#include "coordinates/SourcePlaneWarning.h"

#include "coordinates/T47PointChain.h"

#include <stdexcept>
#include <tuple>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

auto WhatMovesPoints(const GaussProjectionSettings& plane)
{
    return std::tuple(plane.projectionHeight, plane.falseEasting, plane.falseNorthing,
                      plane.scaleFactor, plane.includeZone, plane.northPositive, plane.eastPositive,
                      plane.ellipsoid.semiMajorAxis);
}

bool StartsFromOrdinaryPlane(const T47ParameterSet& set)
{
    auto plane = T47ProjectionSettings(set);
    if (set.coordinateSystem && set.model == ConversionModel::SevenParameter)
        plane.ellipsoid = set.coordinateSystem->sourceEllipsoid;
    return WhatMovesPoints(plane) == WhatMovesPoints({});
}

} // namespace

std::string SourcePlaneWarning(const T47ParameterSet& set, double sourceCentralMeridian)
{
    try {
        const T47PointChain chain(set, sourceCentralMeridian);
        if (chain.ChangesMeridian() || !chain.TargetCentralMeridian() ||
            StartsFromOrdinaryPlane(set))
            return {};
    } catch (const std::runtime_error&) {
        return {}; // the conversion itself will say what is wrong with the set
    }
    // Two lines, since the logs don't wrap.
    return "注意：T47含投影面高或其他非标准投影设置，原始数据须已在该投影面上。\n若原始数据是普通CGCS2000高斯坐标，请把原始坐标中央子午线加0.00001″后重新转换，否则位置错误";
}

} // namespace JqAlgorithm
