#pragma once

#include "gnss/ObservationRecords.h"

#include <functional>

/// Both functions stream the file and keep no state, so several threads may each read one.
/// Paths are UTF-8. `canceled` and `progress` (percent) may be empty and are called on the reading
/// thread; a cancelled read throws "导入已取消".
namespace JqIO::Gnss {

/// Describes a GNS, HCN or RINEX 2 or 3 observation file: station, equipment, period and
/// occupations, but no observation values. Returns false for a RINEX navigation file and throws
/// the user's message for anything else; `out` changes only when it returns true.
/// A known fingerprint saves hashing the file.
[[nodiscard]] bool ReadObservationFile(const std::string& path,
                                       JqDomain::Gnss::ObservationFile& out,
                                       const std::function<bool()>& canceled = {},
                                       const std::string& knownFingerprint = {},
                                       const std::function<void(int)>& progress = {});

/// SHA-256 in lower-case hexadecimal; empty when the file can't be read.
std::string ComputeFileFingerprint(const std::string& path,
                                   const std::function<bool()>& canceled = {},
                                   const std::function<void(int)>& progress = {});

} // namespace JqIO::Gnss
