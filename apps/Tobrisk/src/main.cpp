#include "update/Launcher.h"

#include <QFile>
#include <QGuiApplication>

namespace Tobrisk {
namespace {

QString LauncherExecutablePath()
{
    return QFile::symLinkTarget("/proc/self/exe");
}

int LauncherMain(int argc, char** argv)
{
    QGuiApplication::setDesktopFileName(LauncherId);
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments << QString::fromLocal8Bit(argv[i]);
    LauncherShell shell(argc, argv);
    return Launcher(LauncherExecutablePath(), shell).run(arguments);
}

} // namespace
} // namespace Tobrisk

int main(int argc, char** argv)
{
    return Tobrisk::LauncherMain(argc, argv);
}
