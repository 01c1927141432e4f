#include "update/LauncherPrograms.h"

#include "FindRecord.h"

#include <QDir>
#include <QGuiApplication>
#include <QSettings>

#include <algorithm>

namespace Tobrisk {
namespace {

QSettings LauncherSettings()
{
    return QSettings("RoVuziz", "Launcher");
}

} // namespace

const QList<LauncherProgram>& LauncherPrograms()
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

const LauncherProgram* FindProgram(const QString& id)
{
    return JqShared::FindRecord(LauncherPrograms(), &LauncherProgram::id, id);
}

const LauncherProgram& LastProgramEntry()
{
    const LauncherProgram* last = FindProgram(LauncherSettings().value("LastProgram").toString());
    return last ? *last : LauncherPrograms().first();
}

void StoreLastProgram(const LauncherProgram& program)
{
    LauncherSettings().setValue("LastProgram", program.id);
}

bool RunLauncherSelfTest()
{
    const auto isSound = [](const LauncherProgram& program) {
        const bool isFirstOfItsId = FindProgram(program.id) == &program;
        return QDir::isRelativePath(program.relativePath) &&
               program.relativePath.endsWith(".exe") && !program.id.isEmpty() && isFirstOfItsId;
    };
    return QGuiApplication::desktopFileName() == LauncherId &&
           std::ranges::all_of(LauncherPrograms(), isSound) && FindProgram("Jq") &&
           FindProgram("Terrolan");
}

} // namespace Tobrisk
