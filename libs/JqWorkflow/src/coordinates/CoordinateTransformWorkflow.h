#pragma once

#include "coordinates/CoordinateTransformService.h"

#include <memory>

namespace JqWorkflow {

class ICoordinateTransformWorkflow {
public:
    virtual ~ICoordinateTransformWorkflow() = default;
    virtual JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const = 0;
    virtual JqDomain::TableReadResult ReadTable(const std::string& path) const = 0;
    virtual JqDomain::PointTableResult ConvertTable(const JqDomain::PointTableRequest& request,
                                                    JqDomain::TextRows rows) const = 0;
    virtual JqDomain::FileWriteResult SaveTable(const std::string& path,
                                                const JqDomain::TextRows& rows) const = 0;
    virtual std::string Description() const = 0;
};

/// What windows call for points and their tables; forwards to its service.
class CoordinateTransformWorkflow final : public ICoordinateTransformWorkflow {
public:
    JqDomain::T47TransformResult
    Transform(const JqDomain::T47TransformRequest& request) const override
    {
        return m_service->Transform(request);
    }
    JqDomain::TableReadResult ReadTable(const std::string& path) const override
    {
        return m_service->ReadTable(path);
    }
    JqDomain::PointTableResult ConvertTable(const JqDomain::PointTableRequest& request,
                                            JqDomain::TextRows rows) const override
    {
        return m_service->ConvertTable(request, std::move(rows));
    }
    JqDomain::FileWriteResult SaveTable(const std::string& path,
                                        const JqDomain::TextRows& rows) const override
    {
        return m_service->SaveTable(path, rows);
    }
    std::string Description() const override { return "Terrolan 坐标转换入口通过 JqWorkflow 串联"; }

private:
    std::unique_ptr<JqService::ICoordinateTransformService> m_service =
        std::make_unique<JqService::CoordinateTransformService>();
};

} // namespace JqWorkflow
