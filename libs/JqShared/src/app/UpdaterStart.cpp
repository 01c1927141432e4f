#include "app/UpdaterStart.h"

#include "app/Processes.h"
#include "app/ProgramFolders.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QProcess>

#include <memory>

namespace JqShared {
namespace {

constexpr char UpdaterPath[] = "Updater/Vantrel.exe";

QString OwnLaunchPath()
{
    const QString base = FindUpdaterBaseDirectory();
    if (base.isEmpty())
        return {};
    const QString name = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    return QDir(base).relativeFilePath(QDir(ProgramDirectory()).filePath(name));
}

bool StartAsChild(const QString& program, const QStringList& arguments, const UpdaterStart& start)
{
    auto process = std::make_unique<QProcess>();
    process->setWorkingDirectory(QFileInfo(program).absolutePath());
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->start(program, arguments);
    if (!process->waitForStarted())
        return false;
    if (start.finished)
        QObject::connect(process.get(), &QProcess::finished, start.owner, start.finished);
    // The owner is not made the parent: destroying a QProcess kills its program, and an update
    // must not be cut off halfway because the window that asked for it closes.
    QProcess* running = process.release();
    QObject::connect(running, &QProcess::finished, running, &QObject::deleteLater);
    return true;
}

} // namespace

QString FindUpdaterBaseDirectory()
{
    return FindInstalledTreeWith(UpdaterPath);
}

QString UpdaterExecutablePath()
{
    const QString base = FindUpdaterBaseDirectory();
    return base.isEmpty() ? QString() : QDir(base).filePath(UpdaterPath);
}

QStringList BuildUpdaterArguments(bool silent, bool startupCheck, const QString& launchPath)
{
    QStringList arguments;
    if (silent)
        arguments << "--silent";
    if (startupCheck)
        arguments << "--startup-check";
    const QString launch =
        launchPath.isEmpty() ? OwnLaunchPath() : QString(launchPath).replace('\\', '/');
    if (!launch.isEmpty())
        arguments << "--launch" << launch;
    return arguments;
}

bool StartUpdater(const UpdaterStart& start)
{
    const QString program = UpdaterExecutablePath();
    if (program.isEmpty())
        return false;
    const auto arguments =
        BuildUpdaterArguments(start.silent, start.startupCheck, start.launchPath);
    return start.owner ? StartAsChild(program, arguments, start)
                       : StartDetached(program, arguments);
}

bool StartUpdaterDetached(bool silent)
{
    return StartUpdater({.silent = silent, .startupCheck = silent});
}

} // namespace JqShared
