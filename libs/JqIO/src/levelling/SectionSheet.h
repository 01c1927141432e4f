#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingRecords.h"
#include "tables/Worksheet.h"

#include <span>

// The sheets of sums: captions, then each line's start point with a row for each of its sections.
// A last column holds the remarks, where there are any.
namespace JqIO {

struct SectionTable {
    std::span<const JqDomain::LevellingSection> sections;
    bool isSimulated = false;
};

void WriteRoundTripSections(Worksheet& target, const SectionTable& table);
void WriteOneWaySections(Worksheet& target, const SectionTable& table);
void WriteTriangleHeightSections(Worksheet& target, const SectionTable& table);

/// Reads any of the three back, each row as the segment from the row before. Of a round trip it
/// takes the forward run. A missing distance becomes 100 m.
std::vector<JqDomain::LevelingSegment> ReadSectionSheet(const Worksheet& sheet);

} // namespace JqIO
