#pragma once

#include "gnss/ResidualPlotRecords.h"

#include <functional>

namespace JqIO::Gnss {

/// Reads a residual-plot.json (UTF-8 path) and the binary series that it names in its own folder.
/// Throws the user's message for a damaged file, and when `canceled` (may be empty) says so.
/// Both formats are in docs/formats/gnss-observation-files.md.
JqDomain::Gnss::BaselineResidualPlot ParseResidualPlot(const std::string& path,
                                                       const std::function<bool()>& canceled = {});

} // namespace JqIO::Gnss
