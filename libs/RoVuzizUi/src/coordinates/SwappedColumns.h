#pragma once

#include "coordinates/CoordinateContext.h"

namespace RoVuzizUi {

/// Tells the user when an imported table seems to have its east column before the north one, which
/// converts without an error. `side` is the word for these columns, such as "源".
void WarnOfSwappedColumns(const CoordinateContext& context, const QString& side,
                          const JqDomain::TextRows& rows, std::size_t firstColumn,
                          JqDomain::CoordinateKind kind);

} // namespace RoVuzizUi
