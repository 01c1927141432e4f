#pragma once

#include "drone/FlightPhotos.h"

namespace JqService {

// What the log says of a paired flight; empty when there is nothing to say.

/// Which photos have which exposures, if an exposure without a photo has the number of one that is
/// there: behind a lost shot the camera's numbers run on.
std::string NoteOnNumbers(const FlightPhotos& flight);

/// What to do when photos are missing because the camera began another folder.
std::string AdviceOnSecondFolder(const FlightPhotos& flight);

} // namespace JqService
