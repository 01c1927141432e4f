#pragma once

#include "gnss/QualityCheckRecords.h"
#include "gnss/quality/QualityStandards.h"
#include "jobs/Progress.h"

namespace JqAlgorithm::Gnss {

/// Gives a measured repeat or loop its verdict, in place of an earlier one.
void JudgeRawCheck(const QualityRules& rules, JqDomain::Gnss::QualityCheckItem& item);

/// Judges measured repeats and loops by the project's standard and grade, replacing earlier
/// verdicts, notes and summary.
JqDomain::Gnss::QualityCheckSet EvaluateRawChecks(const NetworkInput& input,
                                                  JqDomain::Gnss::QualityCheckSet set,
                                                  const JqShared::CancelCallback& cancel);

} // namespace JqAlgorithm::Gnss
