#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/PointTable.h"
#include "forms/Choosers.h"

// The files of the tabs "投影变形" and "一点一方向". Each function asks for the file and logs a
// failure.
namespace Terrolan {

/// All rows of the file; nothing when none was chosen or read. `resultKey` is that of the chooser
/// for the results.
std::optional<JqDomain::TextRows> ReadChosenTable(const RoVuzizUi::CoordinateContext& context,
                                                  const RoVuzizUi::Chooser& chooser,
                                                  const QString& resultKey);

/// Replaces the table's rows by name, X, Y and Z of the file's rows that have so many cells.
void ImportPoints(const RoVuzizUi::CoordinateContext& context, const RoVuzizUi::Chooser& chooser,
                  const QString& resultKey, std::size_t fewestCells, RoVuzizUi::PointTable& table);

/// Whether the file was written.
bool ExportPoints(const RoVuzizUi::CoordinateContext& context, const RoVuzizUi::Chooser& chooser,
                  const JqDomain::TextRow& header, RoVuzizUi::PointTable& table);

} // namespace Terrolan
