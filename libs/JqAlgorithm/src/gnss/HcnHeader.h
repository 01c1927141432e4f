#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace JqAlgorithm::Gnss {

/// The "key: value" lines of an HCN file's header, trimmed. It points into the text, which must
/// outlive it. Keys are compared exactly; a missing one has the empty value.
class HcnHeader {
public:
    explicit HcnHeader(std::string_view text);

    bool Has(std::string_view key) const;

    /// Of a repeated key the import takes the last line, the rules for antenna heights the first.
    std::string_view FirstValue(std::string_view key) const;
    std::string_view LastValue(std::string_view key) const;

private:
    using Entry = std::pair<std::string_view, std::string_view>;
    std::vector<Entry> m_entries;
};

/// Upper case, without blanks and tabs: firmwares spell one model in several ways.
std::string CompactModelName(std::string_view model);

/// Whether method code 3 of this file's point records is known to mean a height to the bottom of
/// the antenna.
bool IsCode3BottomReceiver(std::string_view headerText);

} // namespace JqAlgorithm::Gnss
