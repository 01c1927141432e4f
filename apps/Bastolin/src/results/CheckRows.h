#pragma once

#include "tables/TableContent.h"
#include "window/GnssStateController.h"

// What the tables of the quality checks say.
namespace DuVazuVa {

/// Repeated baselines or loops. Loops of an unknown period count as asynchronous.
std::vector<TableRow> MakeObservationCheckRows(const GnssStateController& state,
                                               JqDomain::Gnss::QualityCheckKind kind);

/// Both are empty while the precision page's mode has no current result.
std::vector<TableRow> MakePrecisionRows(const GnssStateController& state);
std::vector<TableRow> MakeWeakestRows(const GnssStateController& state);

} // namespace DuVazuVa
