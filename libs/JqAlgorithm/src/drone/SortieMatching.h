#pragma once

#include <span>
#include <string>
#include <vector>

namespace JqAlgorithm {

/// The names by which a flight can be recognised; those of files are without their suffix.
struct SortieNames {
    std::vector<std::string> rawFiles; ///< the receiver's BIN and RTK files
    std::string mrkFile;
    std::string folder;
};

/// The indices of the point names that one of the raw files starts with, in any letter case; the
/// longest for each file.
/// Only when there is none do the MRK file and the folder count.
std::vector<std::size_t> MatchingPointNames(const SortieNames& sortie,
                                            std::span<const std::string> pointNames);

} // namespace JqAlgorithm
