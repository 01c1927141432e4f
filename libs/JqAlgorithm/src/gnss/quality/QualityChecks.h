#pragma once

#include "gnss/GnssValues.h"
#include "gnss/QualityCheckRecords.h"
#include "gnss/QualityStandardRecords.h"

// What all producers of a QualityCheckSet share.
namespace JqAlgorithm::Gnss {

/// Bounds the memory and the report of a large network.
inline constexpr std::size_t MaxCheckItems = 50000;

/// For a set that doesn't list all loops.
inline constexpr char UnlistedLoopsNote[] =
    "独立闭合环已全部检核；闭合环数量过多，只逐项列出一部分。";

/// False when the set is full; it is then marked incomplete and the item is dropped.
bool AppendCheckItem(JqDomain::Gnss::QualityCheckSet& set, JqDomain::Gnss::QualityCheckItem item);

/// Not checked yet, with no limits.
JqDomain::Gnss::QualityEvaluation NewEvaluation(const JqDomain::Gnss::QualityGrade& grade);

/// Sets the three components from metres, and the total to their length.
void SetComponents(JqDomain::Gnss::QualityCheckItem& item, const JqDomain::Gnss::Triple& metres);

/// False too when a value is not a number.
bool ComponentsWithin(const JqDomain::Gnss::QualityCheckItem& item, double limitMm);

/// A loop that is too long to be judged, but without which some baseline would have no check
/// besides synchronous loops.
bool IsOnlyCheck(const JqDomain::Gnss::QualityCheckItem& loop);

JqDomain::Gnss::QualityStatus Verdict(bool withinLimit);
JqDomain::Gnss::QualityStatus ProvisionalVerdict(bool withinLimit);

/// Rebuilds the counts and the summary sentence; an incomplete set says so in exactly one note.
void SummarizeChecks(JqDomain::Gnss::QualityCheckSet& set,
                     const JqDomain::Gnss::QualityGrade& grade);

} // namespace JqAlgorithm::Gnss
