#pragma once

#include <QString>
#include <QStringList>

#include <functional>

class QObject;

namespace JqShared {

/// The folder that holds "Updater/Vantrel.exe": the program folder or its parent. Else empty.
QString FindUpdaterBaseDirectory();
/// Empty when there is no updater.
QString UpdaterExecutablePath();

/// An empty launch path stands for the running program.
QStringList BuildUpdaterArguments(bool silent, bool startupCheck, const QString& launchPath = {});

/// A check at start-up sets both flags; one that the user asked for sets neither.
struct UpdaterStart {
    bool silent = false;
    bool startupCheck = false;
    QString launchPath = {};  // what the updater starts afterwards, relative to the base folder
    QObject* owner = nullptr; // null: detached
    std::function<void()> finished = {}; // only with an owner, on its thread
};

/// False when the updater is missing or did not start; the caller tells the user.
bool StartUpdater(const UpdaterStart& start);
bool StartUpdaterDetached(bool silent);

} // namespace JqShared
