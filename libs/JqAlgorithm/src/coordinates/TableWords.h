#pragma once

#include "tables/TableRecords.h"

namespace JqAlgorithm {

/// Of lines that were split at blanks, joins the words of captions and of names such as "GPS 1",
/// and drops units behind numbers, so that all stand in their columns.
void JoinWords(JqDomain::TextRows& rows);

} // namespace JqAlgorithm
