#pragma once

#include "gnss/imports/BaselineText.h"

namespace JqIO::Gnss {

bool IsTgoFile(const BaselineText& file);

/// Baselines, approximate stations and the frame of a TGO text export, or of the same layout from
/// Hi-Target Business Center. Throws.
JqDomain::Gnss::Project ImportTgoText(const BaselineText& file);

} // namespace JqIO::Gnss
