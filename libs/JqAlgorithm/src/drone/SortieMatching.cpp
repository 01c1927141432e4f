#include "drone/SortieMatching.h"

#include "text/TextColumns.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

std::vector<std::size_t> PrefixesOfAny(const std::vector<std::string>& names,
                                       std::span<const std::string> prefixes)
{
    using JqShared::AsciiUpper;
    std::vector<std::size_t> found;
    for (const std::string& name : names) {
        // The longest alone counts: F10 also begins with F1.
        std::size_t longest = 1;
        std::vector<std::size_t> ofName;
        for (std::size_t i = 0; i < prefixes.size(); ++i) {
            const std::size_t length = prefixes[i].size();
            if (length < longest || !AsciiUpper(name).starts_with(AsciiUpper(prefixes[i])))
                continue;
            if (length > longest)
                ofName.clear();
            longest = length;
            ofName.push_back(i);
        }
        for (const std::size_t i : ofName)
            if (std::ranges::find(found, i) == found.end())
                found.push_back(i);
    }
    return found;
}

} // namespace

std::vector<std::size_t> MatchingPointNames(const SortieNames& sortie,
                                            std::span<const std::string> pointNames)
{
    const auto found = PrefixesOfAny(sortie.rawFiles, pointNames);
    if (found.empty())
        return PrefixesOfAny({sortie.mrkFile, sortie.folder}, pointNames);
    // Several flights lie together: then the MRK file's own name tells.
    const auto ofMrkFile =
        found.size() > 1 ? PrefixesOfAny({sortie.mrkFile}, pointNames) : std::vector<std::size_t>();
    return ofMrkFile.size() == 1 ? ofMrkFile : found;
}

} // namespace JqAlgorithm
