#pragma once

#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"

namespace JqService {

/// Nothing stands between the service's callers and the files.
using DjiFlightPhotoKmlService = JqIO::LocalDjiFlightPhotoKmlFileRepository;

} // namespace JqService
