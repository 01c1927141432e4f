#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/ImportControl.h"

namespace JqIO::Gnss {

/// Fills the record from the GNS raw file at `record.path`, or throws the user's message. Every
/// frame is checked, and one bad CRC rejects the file. Only foreign bytes before the first frame
/// and a cut last frame are forgiven, the latter with a note in `originalHeader`.
void ReadGnsFile(JqDomain::Gnss::ObservationFile& record, ImportControl& control);

} // namespace JqIO::Gnss
