#pragma once

#include "editors/PropertyTree.h"
#include "gnss/GnssProjectController.h"

namespace DuVazuVa {

/// The base coordinate that the next kinematic run will take from this file, and the one that the
/// task's result, if any, was made with.
void AddPpkBaseCoordinateGroup(PropertyTree& tree,
                               const JqWorkflow::GnssProjectController& controller,
                               const std::string& baseFileId,
                               const JqDomain::Gnss::BaselineTask* task = nullptr);

} // namespace DuVazuVa
