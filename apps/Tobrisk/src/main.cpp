#include "update/Launcher.h"

#include <QFile>
#include <QGuiApplication>

int main(int argc, char** argv)
{
    QGuiApplication::setDesktopFileName(Tobrisk::LauncherId);
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments << QString::fromLocal8Bit(argv[i]);
    Tobrisk::LauncherShell shell(argc, argv);
    return Tobrisk::Launcher(QFile::symLinkTarget("/proc/self/exe"), shell).run(arguments);
}
