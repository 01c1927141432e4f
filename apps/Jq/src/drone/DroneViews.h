#pragma once

class QLayout;
class QTableView;
class QWidget;

// What the drone pages have in common.
namespace Jq {

/// Read-only rows of one line. Long paths lose their beginning, so that the file name shows.
void SetUpPathTable(QTableView* table);

/// Settings on the left, results in the rest of the room; the user can move the border.
QLayout* SettingsBesideResults(QWidget* settings, int settingsWidth, QWidget* results);

} // namespace Jq
