#pragma once

#include "Errors.h"
#include "exchange/PointTableParsers.h"
#include "tables/LocalTableFileRepository.h"

// What both exports of point pairs do alike.
namespace JqService {

inline JqIO::PointTable<JqDomain::ControlPointPair> ReadPointPairs(const std::string& inputPath,
                                                                   const std::string& outputPath)
{
    Require(!inputPath.empty() && !outputPath.empty(), "控制点成果输入或输出路径为空");
    const auto file = JqIO::LocalTableFileRepository::Read(inputPath);
    Require(file.success, file.message);
    return JqIO::ParseControlPointPairs(file.cells);
}

inline std::string IgnoredRowsText(int count)
{
    return count > 0 ? "，忽略无效行=" + std::to_string(count) : "";
}

} // namespace JqService
