#pragma once

#include "levelling/Dl502Records.h"
#include "tables/Worksheet.h"

#include <span>

namespace JqIO {

/// The levelling record form: four rows for each station, with the reductions as formulas. The
/// title begins with the sheet's name, "往测" or "返测", and has blanks to fill in by hand.
void WriteLevellingRecordSheet(Worksheet& target, std::span<const JqDomain::Dl502Station> stations,
                               bool isSimulated);

} // namespace JqIO
