#pragma once

#include <QString>

// The suite on this user's desktop and in the application menu: a freedesktop entry that starts the
// last program, with one action for each choice of the launcher's menu.
namespace Tobrisk {

/// A failure leaves no entry behind.
bool RegisterDesktopFolder(const QString& launcherPath);

/// Leads entries here whose launcher is gone, as after the suite has moved to another folder.
void RepairDesktopFolder(const QString& launcherPath);

/// True also when there was none.
bool UnregisterDesktopFolder();

} // namespace Tobrisk
