#pragma once

#include "gnss/Project.h"

#include <string>
#include <vector>

// Judges one baseline by itself. Everything here only reads, so any thread may call it.
namespace JqAlgorithm::Gnss {

/// An imported baseline, or a new solution of the task with its id.
JqDomain::Gnss::BaselineQualityAssessment
AssessBaselineQuality(const JqDomain::Gnss::Project& project,
                      const JqDomain::Gnss::Baseline& baseline);

/// A task without a current result fails.
JqDomain::Gnss::BaselineQualityAssessment
AssessTaskQuality(const JqDomain::Gnss::Project& project, const JqDomain::Gnss::BaselineTask& task);

/// Every reason not to accept a task's solution, for the user; none when it is accepted.
std::vector<std::string> CheckTaskSolution(const JqDomain::Gnss::Project& project,
                                           const JqDomain::Gnss::BaselineTask& task);

/// Such a solution has a position RMS in place of a phase RMS, and no ratio test.
bool IsPpkLibrarySolution(const JqDomain::Gnss::Baseline& baseline);

/// The engine that solves all record points of a file in one run.
inline constexpr char PpkBatchEngine[] = "Jq PPK Batch 1";

bool IsFixedSolution(const JqDomain::Gnss::Baseline& baseline);

/// Finite, with positive leading minors, and fit to weight an observation.
bool IsUsableCovariance(const JqDomain::Gnss::Covariance& covariance);

} // namespace JqAlgorithm::Gnss
