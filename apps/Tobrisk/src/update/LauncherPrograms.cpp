#include "update/LauncherPrograms.h"

#include <QDir>
#include <QGuiApplication>
#include <QSettings>

#include <algorithm>

namespace Tobrisk {
namespace {

QSettings launcherSettings()
{
    return QSettings("RoVuziz", "Launcher");
}

} // namespace

const QList<LauncherProgram>& launcherPrograms()
{
    static const QList<LauncherProgram> programs{
        {"Jq", "Jq", "Jq/Jq.exe"},
        {"Terrolan", "Terrolan", "DeVoz/Terrolan.exe"},
        {"Pelorin", "Pelorin", "Jq/Pelorin.exe"},
        {"Quillet", "Quillet", "Jq/Quillet.exe"},
        {"Cendrilo", "Cendrilo", "Jq/Cendrilo.exe"}, // installed separately
        {"Drusket", "Drusket", "DeVoz/Drusket.exe"},
        {"Lumivex", "Lumivex", "DeVoz/Lumivex.exe"},
        {"Sarvelt", "Sarvelt", "DeVoz/Sarvelt.exe"},
        {"Bastolin", "VeZevo数据处理", "Jq/Bastolin.exe"},
    };
    return programs;
}

const LauncherProgram* findProgram(const QString& id)
{
    const auto found = std::ranges::find(launcherPrograms(), id, &LauncherProgram::id);
    return found == launcherPrograms().end() ? nullptr : &*found;
}

const LauncherProgram& lastProgramEntry()
{
    const LauncherProgram* last = findProgram(launcherSettings().value("LastProgram").toString());
    return last ? *last : launcherPrograms().first();
}

void storeLastProgram(const LauncherProgram& program)
{
    launcherSettings().setValue("LastProgram", program.id);
}

bool runLauncherSelfTest()
{
    const auto isSound = [](const LauncherProgram& program) {
        const bool isFirstOfItsId = findProgram(program.id) == &program;
        return QDir::isRelativePath(program.relativePath) &&
               program.relativePath.endsWith(".exe") && !program.id.isEmpty() && isFirstOfItsId;
    };
    return QGuiApplication::desktopFileName() == LauncherId &&
           std::ranges::all_of(launcherPrograms(), isSound) && findProgram("Jq") &&
           findProgram("Terrolan");
}

} // namespace Tobrisk
