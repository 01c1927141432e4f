#pragma once

#include "tables/GnssDataTable.h"
#include "window/GnssSelectionController.h"

#include <functional>

// For a page's `showSelection`. Each replaces the table's selection in one step; the first row
// that matches becomes current and is scrolled into view.
namespace DuVazuVa {

void SelectTableRows(GnssDataTable* table, int column,
                     const std::function<bool(const QTableWidgetItem&)>& matches);
void SelectTableRowsByList(GnssDataTable* table, int column, const QSet<QString>& texts);
/// An empty text selects nothing.
void SelectTableRowsByText(GnssDataTable* table, int column, const QString& text);

/// Notes in column 0 which check the row shows.
void SetRowCheck(GnssDataTable* table, int row, const GnssCheckKey& check);
void SetRowCheck(QTableWidgetItem& firstCell, const GnssCheckKey& check);
/// The current check's row, or those of all checks of the current baseline or point.
void SelectCheckRows(GnssDataTable* table, const GnssSelectionController& selection);

// What is marked in a table is what the window edits. These hear of every way in which the user
// marks a row: with either mouse button, on a cell or on the row's number, by a drag or by keys.

/// Calls `follow` with the row marked last; -1 when none is left.
void FollowMarkedRow(GnssDataTable* table, const GnssSelectionController& selection,
                     const std::function<void(int row)>& follow);
/// Selects the row's check.
void FollowMarkedCheck(GnssDataTable* table, GnssSelectionController& selection);
/// Selects the point that the row names in this column, as chosen on that page.
void FollowMarkedPoint(GnssDataTable* table, int column, GnssSelectionController& selection,
                       GnssPageId page);

} // namespace DuVazuVa
