#pragma once

#include "Errors.h"
#include "exchange/PointTableParsers.h"
#include "tables/LocalTableFileRepository.h"

#include <algorithm>

// What both exports of point pairs do alike.
namespace JqService {

struct PointPairs {
    std::vector<JqDomain::ControlPointPair> points{};
    std::string reading{}; ///< for the end of the log line
    std::string remark{};  ///< for the user to heed
};

inline PointPairs ReadPointPairs(const std::string& inputPath, const std::string& outputPath)
{
    Require(!inputPath.empty() && !outputPath.empty(), "控制点成果输入或输出路径为空");
    const auto file =
        JqIO::LocalTableFileRepository::ReadPoints(inputPath, JqDomain::CoordinateKind::Geodetic);
    Require(file.success, file.message);
    const auto [points, ignoredRows] = JqIO::ParseControlPointPairs(file.cells);
    // A zero in a pair would bend the whole fit.
    const auto incomplete =
        std::ranges::count_if(points, [](const JqDomain::ControlPointPair& point) {
            return !point.hasPlane || !point.hasLocalHeight;
        });
    const auto [columns, doubt] = file.notes;
    return {points,
            (ignoredRows > 0 ? "，忽略无效行=" + std::to_string(ignoredRows) : "") +
                (columns.empty() ? "" : '\n' + columns),
            doubt + (doubt.empty() || !incomplete ? "" : "\n") +
                (incomplete > 0 ? "注意：有 " + std::to_string(incomplete) +
                                      " 个点缺少施工坐标或已知高程，缺少的值写为 0。"
                                : "")};
}

} // namespace JqService
