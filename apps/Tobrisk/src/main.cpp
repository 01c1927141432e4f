#include "update/Launcher.h"

#include <QFile>
#include <QGuiApplication>

namespace Tobrisk {
namespace {

QString launcherExecutablePath()
{
    return QFile::symLinkTarget("/proc/self/exe");
}

int launcherMain(int argc, char** argv)
{
    QGuiApplication::setDesktopFileName(LauncherId);
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments << QString::fromLocal8Bit(argv[i]);
    LauncherShell shell(argc, argv);
    return Launcher(launcherExecutablePath(), shell).run(arguments);
}

} // namespace
} // namespace Tobrisk

int main(int argc, char** argv)
{
    return Tobrisk::launcherMain(argc, argv);
}
