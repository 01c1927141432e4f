#pragma once

#include "view/ViewKind.h"

#include <QString>

namespace Terrolan {

struct WorkbenchContext;

/// What the first visible layer of a map view declares that declares anything; else empty.
std::string SystemOfMap(const WorkbenchContext& context, ViewKind map);

/// For a drawing made on the map, whose file can't declare UTM: a CAD program would take it for a
/// Gauss plane. Empty on any other map.
QString UtmNote(const WorkbenchContext& context, ViewKind map);

} // namespace Terrolan
