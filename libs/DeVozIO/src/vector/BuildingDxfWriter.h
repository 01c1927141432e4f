#pragma once

#include "vector/BuildingRecords.h"

namespace DeVozIO {

/// Buildings as closed polylines with their feature codes, walls as lines, on the layers that
/// Chinese mapping CAD expects. False, and no file is touched, when there is nothing to write or
/// the file can't be saved.
[[nodiscard]] bool WriteBuildingDxf(const std::vector<JqDomain::BuildingFootprint>& buildings,
                                    const std::vector<JqDomain::WallSegment>& walls,
                                    const std::string& path);

} // namespace DeVozIO
