#include "gnss/HcnHeader.h"

#include "text/TextColumns.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using JqShared::Trimmed;

HcnHeader::HcnHeader(std::string_view text)
{
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find("\r\n"));
        text.remove_prefix(std::min(line.size() + 2, text.size()));
        if (const auto colon = line.find(':'); colon != line.npos && colon > 0)
            m_entries.emplace_back(Trimmed(line.substr(0, colon)), Trimmed(line.substr(colon + 1)));
    }
}

bool HcnHeader::Has(std::string_view key) const
{
    return std::ranges::find(m_entries, key, &Entry::first) != m_entries.end();
}

std::string_view HcnHeader::FirstValue(std::string_view key) const
{
    const auto entry = std::ranges::find(m_entries, key, &Entry::first);
    return entry == m_entries.end() ? std::string_view() : entry->second;
}

std::string_view HcnHeader::LastValue(std::string_view key) const
{
    const auto entry = std::ranges::find(m_entries.rbegin(), m_entries.rend(), key, &Entry::first);
    return entry == m_entries.rend() ? std::string_view() : entry->second;
}

std::string CompactModelName(std::string_view model)
{
    std::string compact;
    for (const char c : model) {
        if (c != ' ' && c != '\t')
            compact += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    }
    return compact;
}

bool IsCode3BottomReceiver(std::string_view headerText)
{
    const HcnHeader header(headerText);
    const auto either = [&header](std::string_view key, std::string_view otherKey) {
        return header.FirstValue(header.FirstValue(key).empty() ? otherKey : key);
    };
    return CompactModelName(either("REC TYPE", "Model")) == "CHCX13AIR" &&
           header.FirstValue("REC VERS") == "1.4.3" && either("MeasuredTo", "MeasureTo") == "1";
}

} // namespace JqAlgorithm::Gnss
