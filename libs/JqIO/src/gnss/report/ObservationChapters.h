#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/Project.h"
#include "gnss/QualityCheckRecords.h"

#include <span>

// The report's chapters on the observations before any adjustment, as HTML.
namespace JqIO::Gnss {

/// The approximate stations and all baselines, the disabled ones too.
std::string RawObservationSection(const JqDomain::Gnss::Project& project,
                                  std::span<const JqDomain::Gnss::BaselineGeometryRow> geometry);

/// The repeated baselines and the loops.
std::string RawCheckSection(const JqDomain::Gnss::ObservationQuality& quality);

} // namespace JqIO::Gnss
