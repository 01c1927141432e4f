#pragma once

#include "drone/NumberedPhoto.h"

#include <span>
#include <vector>

namespace JqAlgorithm {

/// Behind its last number a camera begins with 1 again, and behind 999 photos with another folder,
/// in which most do so, too. This lets the numbers run on, in the order that the photos' times or
/// places tell, or else in the present one. Leaves the photos in the order of their numbers.
void LetRunOn(std::vector<NumberedPhoto>& photos,
              std::span<const JqDomain::DjiMrkExposure> exposures);

/// The same for sorted numbers alone: a camera that hasn't counted anew in a folder begins behind
/// the widest gap, and may have come to its last number on the way, or to 999 if only then there
/// are no more numbers than exposures.
void BeginBehindWidestGap(std::vector<NumberedPhoto>& photos, std::size_t exposureCount);

} // namespace JqAlgorithm
