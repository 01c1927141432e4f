#pragma once

#include "InputOutputPaths.h"
#include "exchange/ExchangeRecords.h"
#include "exchange/LocalTextFileRepository.h"
#include "tables/LocalTableFileRepository.h"

#include <memory>

namespace JqService {

class IControlPointStakeoutExportService {
public:
    virtual ~IControlPointStakeoutExportService() = default;
    virtual JqDomain::ControlPointStakeoutExportResult
    Export(const JqDomain::InputOutputPaths& request) const = 0;
};

/// Writes each control point twice for a field controller: in its construction coordinates, and,
/// named "…-2000", in the three-degree zone of CGCS2000 that suits the whole table.
class ControlPointStakeoutExportService final : public IControlPointStakeoutExportService {
public:
    JqDomain::ControlPointStakeoutExportResult
    Export(const JqDomain::InputOutputPaths& request) const override;

private:
    std::unique_ptr<JqIO::ITableFileRepository> m_tables =
        std::make_unique<JqIO::LocalTableFileRepository>();
    std::unique_ptr<JqIO::ITextFileRepository> m_files =
        std::make_unique<JqIO::LocalTextFileRepository>();
};

} // namespace JqService
