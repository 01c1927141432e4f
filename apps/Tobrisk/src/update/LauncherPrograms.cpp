#include "update/LauncherPrograms.h"

#include "FindRecord.h"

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
        {"Jq", "Jq", "Jq/Jq.exe", "水准、道路、无人机、外业数据"},
        {"Terrolan", "Terrolan", "DeVoz/Terrolan.exe", "影像、地形、模型、点云"},
        {"Pelorin", "Pelorin", "Jq/Pelorin.exe", "坐标系统及转换"},
        {"Quillet", "Quillet", "Jq/Quillet.exe", "修改 RINEX 基站坐标"},
        {"Cendrilo", "Cendrilo", "Jq/Cendrilo.exe", "CORS/VRS 采集（另行安装）"},
        {"Drusket", "Drusket", "DeVoz/Drusket.exe", "DOM、DEM 转换"},
        {"Lumivex", "Lumivex", "DeVoz/Lumivex.exe", "LAS 点云转换"},
        {"Sarvelt", "Sarvelt", "DeVoz/Sarvelt.exe", "OSGB 模型转换"},
        {"Bastolin", "VeZevo数据处理", "Jq/Bastolin.exe", "GNSS 基线解算与网平差"},
    };
    return programs;
}

const LauncherProgram* findProgram(const QString& id)
{
    return JqShared::FindRecord(launcherPrograms(), &LauncherProgram::id, id);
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
