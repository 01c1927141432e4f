#pragma once

#include "levelling/TriangleHeightService.h"

namespace JqWorkflow {

class ITriangleHeightWorkflow {
public:
    virtual ~ITriangleHeightWorkflow() = default;
    virtual JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request) const = 0;
    virtual JqDomain::HvsConversionResult
    ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::CalculationDataResult
    ConvertHvsToCalculationData(const JqDomain::TriangleHeightFileRequest& request) const = 0;
    virtual JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(const JqDomain::TriangleHeightFileRequest& request) const = 0;
    virtual JqDomain::ServiceRunResult
    WriteObservationBook(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::RoundTripBookResult
    CreateRoundTripBook(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::ServiceRunResult
    CreateOneWayBook(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::TriangleHeightBookResult
    CreateBookFromGt3(const JqDomain::TriangleHeightBookRequest& request) const = 0;
    virtual JqDomain::TriangleHeightBookResult
    CreateBookFromHvs(const JqDomain::TriangleHeightBookRequest& request) const = 0;
    virtual std::string Description() const = 0;
};

/// What the levelling and triangle-height windows call, made for one run; forwards to
/// `JqService::TriangleHeightService`.
class TriangleHeightWorkflow final : public ITriangleHeightWorkflow {
public:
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
    JqDomain::RoundTripBookResult
    CreateRoundTripBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::ServiceRunResult
    CreateOneWayBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::TriangleHeightBookResult
    CreateBookFromGt3(const JqDomain::TriangleHeightBookRequest& request) const override;
    JqDomain::TriangleHeightBookResult
    CreateBookFromHvs(const JqDomain::TriangleHeightBookRequest& request) const override;
    std::string Description() const override;

private:
    std::unique_ptr<JqService::ITriangleHeightService> m_service =
        std::make_unique<JqService::TriangleHeightService>();
};

} // namespace JqWorkflow
