#pragma once

#include "gnss/imports/BaselineText.h"

namespace JqIO::Gnss {

enum class NetworkFileKind { Baselines, ControlPoints };

/// The program's own table of either kind.
JqDomain::Gnss::Project ImportCsvNetwork(const BaselineText& file, NetworkFileKind kind);

} // namespace JqIO::Gnss
