#pragma once

#include "exchange/LocalHuacePointPairFileRepository.h"
#include "tables/LocalTableFileRepository.h"

#include <memory>

namespace JqService {

class IHuacePointPairExportService {
public:
    virtual ~IHuacePointPairExportService() = default;
    virtual JqDomain::HuacePointPairExportResult
    Export(const JqDomain::HuacePointPairExportRequest& request) const = 0;
};

/// Turns a control-point table into the point pairs from which CHC's programs fit their parameters.
class HuacePointPairExportService final : public IHuacePointPairExportService {
public:
    JqDomain::HuacePointPairExportResult
    Export(const JqDomain::HuacePointPairExportRequest& request) const override;

private:
    std::unique_ptr<JqIO::ITableFileRepository> m_tables =
        std::make_unique<JqIO::LocalTableFileRepository>();
    std::unique_ptr<JqIO::IHuacePointPairFileRepository> m_files =
        std::make_unique<JqIO::LocalHuacePointPairFileRepository>();
};

} // namespace JqService
