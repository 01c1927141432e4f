#pragma once

#include "drone/DjiPhotoCoordinateService.h"

#include <memory>

namespace JqWorkflow {

class IDjiPhotoCoordinateWorkflow {
public:
    virtual ~IDjiPhotoCoordinateWorkflow() = default;
    virtual JqDomain::DjiPhotoCoordinateResult
    computePhotoCoordinates(const JqDomain::DjiPhotoCoordinateRequest& request,
                            const JqDomain::DjiPhotoRunListener& listener,
                            const JqShared::CancelCallback& canceled) const = 0;
    virtual JqDomain::FileWriteResult ExportCsv(const std::string& path,
                                                std::span<const JqDomain::DjiPhotoResultRow> rows,
                                                bool geodetic) const = 0;
};

/// What a window calls for photo positions; forwards to `JqService::DjiPhotoCoordinateService`.
class DjiPhotoCoordinateWorkflow final : public IDjiPhotoCoordinateWorkflow {
public:
    JqDomain::DjiPhotoCoordinateResult
    computePhotoCoordinates(const JqDomain::DjiPhotoCoordinateRequest& request,
                            const JqDomain::DjiPhotoRunListener& listener,
                            const JqShared::CancelCallback& canceled) const override
    {
        return m_service->computePhotoCoordinates(request, listener, canceled);
    }

    JqDomain::FileWriteResult ExportCsv(const std::string& path,
                                        std::span<const JqDomain::DjiPhotoResultRow> rows,
                                        bool geodetic) const override
    {
        return m_service->ExportCsv(path, rows, geodetic);
    }

private:
    std::unique_ptr<JqService::IDjiPhotoCoordinateService> m_service =
        std::make_unique<JqService::DjiPhotoCoordinateService>();
};

} // namespace JqWorkflow
