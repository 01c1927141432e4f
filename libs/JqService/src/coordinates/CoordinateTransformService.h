#pragma once

#include "FileWriteResult.h"
#include "coordinates/PointTableRecords.h"

#include <optional>

namespace JqService {

/// Converts tables of points with a T47 set, and reads and saves them. Failures are in the results;
/// nothing is thrown.
class CoordinateTransformService {
public:
    /// Where points have two places, one of this kind comes first.
    static JqDomain::TableReadResult
    ReadTable(const std::string& path, std::optional<JqDomain::CoordinateKind> kind = std::nullopt);
    /// Each row is a name and three values.
    static JqDomain::PointTableResult ConvertTable(const JqDomain::PointTableRequest& request,
                                                   JqDomain::TextRows rows);
    /// A workbook for a path that ends in ".xlsx", else CSV.
    static JqDomain::FileWriteResult SaveTable(const std::string& path,
                                               const JqDomain::TextRows& rows);
};

} // namespace JqService
