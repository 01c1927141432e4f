#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/ImportControl.h"

namespace JqIO::Gnss {

/// Fills the record from the HCN raw file at `record.path`, with the occupations of its point
/// records, or throws the user's message. Every frame is checked, and one bad or cut frame rejects
/// the file.
void ReadHcnFile(JqDomain::Gnss::ObservationFile& record, ImportControl& control);

} // namespace JqIO::Gnss
