#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

namespace JqIO::Gnss {

/// A paragraph with the sketch of the adjusted network as an embedded PNG of 920 × 460 pixels, or
/// with the reason why there is none. Painting text needs a GUI application.
std::string NetworkPicture(const JqDomain::Gnss::Project& project,
                           const JqDomain::Gnss::AdjustmentResult& result);

} // namespace JqIO::Gnss
