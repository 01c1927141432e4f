#pragma once

#include <QString>

class QPushButton;
class QWidget;

namespace RoVuzizUi {

/// The check that a user asks for in a ribbon window: starts the updater, which starts this
/// program again after an update, or warns that there is none.
void CheckForUpdates(QWidget* owner, const QString& warningTitle = "检查更新");

/// The warning of CheckForUpdates, for a caller that starts the updater itself.
void WarnOfMissingUpdater(QWidget* owner, const QString& title = "检查更新");

/// The same check as a button "检查更新", for the programs without a ribbon. It comes without a
/// parent: its layout then puts it last in the tab order, and no window opens with the focus on it.
QPushButton* MakeCheckUpdateButton();

} // namespace RoVuzizUi
