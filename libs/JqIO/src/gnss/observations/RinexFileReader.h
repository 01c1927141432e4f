#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/ImportControl.h"

namespace JqIO::Gnss {

/// Fills the record from the header, epoch lines and occupation events of the RINEX file at
/// `record.path`. False for a navigation file; throws the user's message for any other.
bool ReadRinexFile(JqDomain::Gnss::ObservationFile& record, ImportControl& control);

} // namespace JqIO::Gnss
