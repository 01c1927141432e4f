#pragma once

#include "levelling/ReverseLevelingRecords.h"

#include <memory>

namespace JqAlgorithm {
class IReverseLevelingAlgorithm;
}
namespace JqIO {
class IReverseLevelingFileRepository;
}

namespace JqService {

class IReverseLevelingService {
public:
    virtual ~IReverseLevelingService() = default;

    /// The sections of a levelling or triangle-height book.
    virtual JqDomain::SegmentImportResult ImportSegments(const std::string& workbookPath) const = 0;

    /// Why `Generate` would refuse the request; empty when it would not.
    virtual std::string CheckRequest(const JqDomain::ReverseLevelingRequest& request) const = 0;

    /// Other readings every time.
    virtual JqDomain::ReverseLevelingResult
    Generate(const JqDomain::ReverseLevelingRequest& request) const = 0;
};

/// From known height differences to a simulated DL502 file, which says that it is one. Failures are
/// in the results; nothing is thrown.
class ReverseLevelingService final : public IReverseLevelingService {
public:
    ReverseLevelingService();
    ~ReverseLevelingService() override;

    JqDomain::SegmentImportResult ImportSegments(const std::string& workbookPath) const override;
    std::string CheckRequest(const JqDomain::ReverseLevelingRequest& request) const override;
    JqDomain::ReverseLevelingResult
    Generate(const JqDomain::ReverseLevelingRequest& request) const override;

private:
    std::unique_ptr<JqAlgorithm::IReverseLevelingAlgorithm> m_algorithm;
    std::unique_ptr<JqIO::IReverseLevelingFileRepository> m_files;
};

} // namespace JqService
