#pragma once

#include "gnss/Project.h"
#include "gnss/QualityCheckRecords.h"

namespace JqAlgorithm::Gnss {

/// Judges measured repeats and loops by the project's standard and grade, replacing earlier
/// verdicts, notes and summary.
JqDomain::Gnss::QualityCheckSet EvaluateRawChecks(const JqDomain::Gnss::Project& project,
                                                  JqDomain::Gnss::QualityCheckSet set);

} // namespace JqAlgorithm::Gnss
