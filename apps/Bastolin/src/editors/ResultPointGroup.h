#pragma once

#include "editors/PropertyTree.h"
#include "gnss/AdjustmentRecords.h"

namespace DuVazuVa {

/// A point's adjusted coordinates, to be read only. False when the result lacks the point.
bool AddResultPointGroup(PropertyTree& tree, const JqDomain::Gnss::AdjustmentResult& result,
                         const QString& name);

} // namespace DuVazuVa
