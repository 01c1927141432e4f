#pragma once

#include "FileWriteResult.h"
#include "coordinates/PointTableRecords.h"

namespace JqService {

class ICoordinateTransformService {
public:
    virtual ~ICoordinateTransformService() = default;
    virtual JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const = 0;
    virtual JqDomain::TableReadResult ReadTable(const std::string& path) const = 0;
    /// Each row is a name and three values.
    virtual JqDomain::PointTableResult ConvertTable(const JqDomain::PointTableRequest& request,
                                                    JqDomain::TextRows rows) const = 0;
    /// A workbook for a path that ends in ".xlsx", else CSV.
    virtual JqDomain::FileWriteResult SaveTable(const std::string& path,
                                                const JqDomain::TextRows& rows) const = 0;
};

/// Converts points and tables of points with a T47 set, and reads and saves those tables. Failures
/// are in the results; nothing is thrown.
class CoordinateTransformService final : public ICoordinateTransformService {
public:
    JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const override;
    JqDomain::TableReadResult ReadTable(const std::string& path) const override;
    JqDomain::PointTableResult ConvertTable(const JqDomain::PointTableRequest& request,
                                            JqDomain::TextRows rows) const override;
    JqDomain::FileWriteResult SaveTable(const std::string& path,
                                        const JqDomain::TextRows& rows) const override;
};

} // namespace JqService
