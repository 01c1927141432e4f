#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"
#include "jobs/Progress.h"

// Judges an adjustment by the project's standard and grade. Errors carry the user's message.
namespace JqAlgorithm::Gnss {

/// The raw checks, followed by the precisions of points and baselines and by the corrections.
JqDomain::Gnss::QualityCheckSet GradeAdjustmentResult(
    const NetworkInput& input, const JqDomain::Gnss::ObservationQuality& rawQuality,
    const JqDomain::Gnss::AdjustmentResult& result, const JqShared::CancelCallback& cancel = {});

/// What the quality table shows: the raw checks alone when `result` is null. Refuses a result of
/// other baselines than the project's.
JqDomain::Gnss::QualityCheckSet
QualityChecksFor(const NetworkInput& input, const JqDomain::Gnss::ObservationQuality& rawQuality,
                 const JqDomain::Gnss::AdjustmentResult* result);

/// Judges a result again after only the standard or grade has changed.
JqDomain::Gnss::QualityCheckSet
RecheckAdjustmentResult(const NetworkInput& input, const JqDomain::Gnss::AdjustmentResult& result);

} // namespace JqAlgorithm::Gnss
