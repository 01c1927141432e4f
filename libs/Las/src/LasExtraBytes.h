#pragma once

#include "LasHeader.h"

namespace Las {

/// A named value in the extra bytes of every record.
struct ExtraField {
    std::string name; // unique within a file
    int position = 0; // from the start of the record
    int length = 0;
    std::array<std::uint8_t, 192> descriptor = {};

    /// Whether equal bytes mean equal values: same type, scale and offset.
    bool IsStoredLike(const ExtraField& other) const;
};

/// Covers all extra bytes; those that the file does not describe get the name "undocumented".
std::vector<ExtraField> ExtraFields(const Header& header);

/// Gives `target` those fields of `source` that it lacks, by name. Throws Error when the two store
/// a field of one name differently.
void AddExtraFields(Header& target, const Header& source);

} // namespace Las
