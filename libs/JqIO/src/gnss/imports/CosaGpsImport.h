#pragma once

#include "gnss/imports/BaselineText.h"

namespace JqIO::Gnss {

bool IsCosaGpsFile(const BaselineText& file);

/// The baselines of a 科傻 file, with covariances turned from cm² into m². Throws.
JqDomain::Gnss::Project ImportCosaGpsBaselines(const BaselineText& file);

} // namespace JqIO::Gnss
