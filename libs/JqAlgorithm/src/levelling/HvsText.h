#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <span>
#include <string_view>

// The text of HVS files (docs/formats/levelling.md).
namespace JqAlgorithm {

/// A line that is no record is skipped and named in `warnings`.
std::vector<JqDomain::TriangleHeightObservation> ParseHvsText(std::string_view text,
                                                              std::vector<std::string>& warnings);

/// Numbers keep ten digits, more than an instrument records, so they read back unchanged.
std::string FormatHvsText(std::span<const JqDomain::TriangleHeightObservation> observations);

} // namespace JqAlgorithm
