#pragma once

#include "InputOutputPaths.h"
#include "levelling/Dl502Records.h"
#include "levelling/TriangleHeightRecords.h"

#include <memory>

namespace JqAlgorithm {
class ITriangleHeightAlgorithm;
}
namespace JqIO {
class ITriangleHeightFileRepository;
}

namespace JqService {

class ITriangleHeightService {
public:
    virtual ~ITriangleHeightService() = default;
    virtual JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request) const = 0;
    virtual JqDomain::HvsConversionResult
    ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths) const = 0;

    /// Saves the calculation data, then its handbook table.
    virtual JqDomain::CalculationDataResult
    ConvertHvsToCalculationData(const JqDomain::TriangleHeightFileRequest& request) const = 0;

    /// Saves the detail and the summary table, also when a limit is broken.
    virtual JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(const JqDomain::TriangleHeightFileRequest& request) const = 0;

    /// The handbook table as a workbook.
    virtual JqDomain::ServiceRunResult
    WriteObservationBook(const JqDomain::InputOutputPaths& paths) const = 0;

    /// A DL502 file, and the two levelling books made from one.
    virtual JqDomain::Dl502ReadResult
    ReadDl502File(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::RoundTripBookResult
    CreateRoundTripBook(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::ServiceRunResult
    CreateOneWayBook(const JqDomain::InputOutputPaths& paths) const = 0;

    /// The triangle-height book. A GT3 file and the HVS file made from it give the same one.
    virtual JqDomain::TriangleHeightBookResult
    CreateBookFromGt3(const JqDomain::TriangleHeightBookRequest& request) const = 0;
    virtual JqDomain::TriangleHeightBookResult
    CreateBookFromHvs(const JqDomain::TriangleHeightBookRequest& request) const = 0;
};

/// From instrument files to heights and handbooks. Failures are in the results; nothing is thrown.
/// `success` means that every file is on the disk.
class TriangleHeightService final : public ITriangleHeightService {
public:
    TriangleHeightService();
    ~TriangleHeightService() override;

    JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request) const override;
    JqDomain::HvsConversionResult
    ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::CalculationDataResult
    ConvertHvsToCalculationData(const JqDomain::TriangleHeightFileRequest& request) const override;
    JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(const JqDomain::TriangleHeightFileRequest& request) const override;
    JqDomain::ServiceRunResult
    WriteObservationBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::Dl502ReadResult ReadDl502File(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::RoundTripBookResult
    CreateRoundTripBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::ServiceRunResult
    CreateOneWayBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::TriangleHeightBookResult
    CreateBookFromGt3(const JqDomain::TriangleHeightBookRequest& request) const override;
    JqDomain::TriangleHeightBookResult
    CreateBookFromHvs(const JqDomain::TriangleHeightBookRequest& request) const override;

private:
    std::unique_ptr<JqAlgorithm::ITriangleHeightAlgorithm> m_algorithm;
    std::unique_ptr<JqIO::ITriangleHeightFileRepository> m_files;
};

} // namespace JqService
