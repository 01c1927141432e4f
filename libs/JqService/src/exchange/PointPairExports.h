#pragma once

#include "Errors.h"
#include "exchange/PointTableParsers.h"
#include "tables/LocalTableFileRepository.h"

#include <algorithm>

// What both exports of point pairs do alike.
namespace JqService {

inline JqIO::PointTable<JqDomain::ControlPointPair> ReadPointPairs(const std::string& inputPath,
                                                                   const std::string& outputPath)
{
    Require(!inputPath.empty() && !outputPath.empty(), "控制点成果输入或输出路径为空");
    const auto file =
        JqIO::LocalTableFileRepository::ReadPoints(inputPath, JqDomain::CoordinateKind::Geodetic);
    Require(file.success, file.message);
    auto table = JqIO::ParseControlPointPairs(file.cells);
    table.notes = file.notes.Lines();
    return table;
}

inline std::string IgnoredRowsText(int count)
{
    return count > 0 ? "，忽略无效行=" + std::to_string(count) : "";
}

/// A zero in a pair would bend the whole fit.
inline std::string IncompletePairsText(const std::vector<JqDomain::ControlPointPair>& points)
{
    const auto count = std::ranges::count_if(points, [](const JqDomain::ControlPointPair& point) {
        return !point.hasPlane || !point.hasLocalHeight;
    });
    return count > 0 ? "注意：有 " + std::to_string(count) +
                           " 个点缺少施工坐标或已知高程，缺少的值写为 0。"
                     : "";
}

} // namespace JqService
