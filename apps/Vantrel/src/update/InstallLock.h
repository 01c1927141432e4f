#pragma once

#include <QString>

namespace Vantrel {

/// Keeps a second runner out of an install root, whichever user starts it.
///
/// The kernel's lock on the folder itself, not a lock file: it needs neither write access nor disk
/// space, and a killed runner leaves nothing behind that another user could not remove.
class InstallLock {
public:
    /// Gives up after a second; isRefused() tells.
    explicit InstallLock(const QString& installRoot);
    ~InstallLock();
    InstallLock(const InstallLock&) = delete;
    InstallLock& operator=(const InstallLock&) = delete;

    /// Whether another runner holds the root.
    bool isRefused() const { return m_refused; }

    static bool isHeld(const QString& installRoot);

private:
    int m_folder = -1;
    bool m_refused = false;
};

} // namespace Vantrel
