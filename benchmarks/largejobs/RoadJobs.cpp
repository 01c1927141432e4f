#include "Errors.h"
#include "LargeJob.h"
#include "hub/HubWindow.h"

#include <QCoreApplication>
#include <QDialog>

using namespace JqTest;

namespace JqBenchmark {

namespace {

constexpr int Length = 100'000;
constexpr int Straight = 200; // one after the other, due north

QString WriteGroundLine(const TempFolder& folder)
{
    QByteArray text = "HINTCAD5.83_DMX_SHUJU\r\n";
    for (int station = 0; station <= Length; station += 5)
        text += QString::asprintf("A%d.000\t%.6f\r\n", station, 40 + station % 700 * 0.02).toUtf8();
    return folder.write("road.dmx", text);
}

/// Every 20 m, with 40 points on each side.
QString WriteCrossSections(const TempFolder& folder)
{
    QByteArray text = "HINTCAD5.83_HDM_SHUJU\r\n";
    for (int station = 0; station <= Length; station += 20) {
        text += "A" + QByteArray::number(station) + ".000\r\n";
        for (int side = 0; side < 2; ++side) {
            text += "40";
            for (int point = 0; point < 40; ++point)
                text += QString::asprintf(" 1.25 %.2f", (station / 20 + point) % 7 * 0.1).toUtf8();
            text += "\r\n";
        }
    }
    return folder.write("road.hdm", text);
}

QString WriteProject(const TempFolder& folder)
{
    constexpr int Elements = Length / Straight;
    QString plan = QString("PM_SHUJU\r\n%1\r\n\r\n").arg(Elements);
    QString points = QString("PM_SHUJU_JD\r\n%1\r\n").arg(Elements + 1);
    for (int i = 0; i <= Elements; ++i) {
        const int start = i * Straight;
        const int north = 9000 + start;
        if (i < Elements)
            plan +=
                QString("1\t0.000000\t%1\t0\t9999\t9999\t1\r\n%2\t7000\t0\t0\t%3\t7000\t0\t0\r\n"
                        "%4\t%5\t0\t0\r\n")
                    .arg(Straight)
                    .arg(north)
                    .arg(north + Straight)
                    .arg(start)
                    .arg(start + Straight);
        points += QString("0 JD%1 0 0 0\r\n0 0 0 0 0 0 0 0 0 0\r\n0 0 0 0 %2 %3 0 0 0 %3\r\n"
                          "0\r\n0\r\n0\r\n0 0 0 0 9999 9999\r\n0\r\n0\r\n0 0 0 0 9999\r\n0\r\n0\r\n"
                          "0 0 0 0 9999 9999\r\n0 0 0 0 %4 7000\r\n0\r\n")
                      .arg(i)
                      .arg(std::max(0, start - Straight))
                      .arg(start)
                      .arg(north);
    }
    folder.write("road.pm", plan.toUtf8());
    folder.write("road.jd", points.toUtf8());
    folder.write("road.zdm", "ZDM_SHUJU\r\n3\r\nA0 40 0 0 0\r\nA40000 440 9000 0 0\r\n"
                             "A100000 50 0 0 0\r\n");
    return folder.write("road.prj", "101=road.pm\r\n102=road.jd\r\n103=road.dmx\r\n104=road.zdm\r\n"
                                    "105=road.hdm\r\n");
}

/// Each tool of the hub, from its files to the one that it saves.
void WorkOnRoad(benchmark::State& state)
{
    const TempFolder folder;
    const QString
        project = WriteProject(folder),
        ground = WriteGroundLine(folder), sections = WriteCrossSections(folder),
        t47 = folder.write(
            "site.T47",
            "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"117:00:00.00000E\"\n[parameters4]\nCX=-3450000\nCY=-520000\n");
    const struct {
        const char* action;
        std::vector<std::pair<const char*, QString>> inputs;
        const char *run, *save;
    } tools[] = {
        {"station_calc", {{"纬地项目文件:", project}}, "逐桩计算", "导出CSV"},
        {"jd_to_rtk", {{"项目文件:", project}}, "生成RTK手簿", "保存手簿"},
        {"road_kml", {{"纬地项目文件:", project}, {"坐标参数文件:", t47}}, "生成KML", "保存KML"},
        {"hdm_simplify", {{"文件:", sections}}, "执行抽稀", "保存结果"},
        {"dmx_simplify", {{"文件:", project}}, "执行抽稀", "保存结果"},
        {"station_offset", {{"横断面文件:", sections}}, "执行加值", "保存结果"},
        {"ground_line_thinning",
         {{"横断面文件:", sections}, {"地面线文件:", ground}},
         "执行",
         "保存结果"},
    };
    ModalAnswers answers;
    Jq::HubWindow hub;
    hub.show();
    for ([[maybe_unused]] auto round : state)
        for (const auto& tool : tools) {
            answers.inDialog([&](QDialog& dialog) {
                for (const auto& [label, file] : tool.inputs) {
                    answers.choose(file);
                    pressBeside(dialog, label);
                }
                Watch(state, tool.action, [&] {
                    press(dialog, tool.run);
                    QCoreApplication::processEvents();
                });
                answers.choose(folder.path(QString("out-") + tool.action));
                Watch(state, tool.action + std::string("_save"), [&] { press(dialog, tool.save); });
            });
            trigger(hub, tool.action);
        }
    Require(folder.files().filter("out-").size() == std::ssize(tools), "not every tool saved");
}

} // namespace

void AddRoadJobs()
{
    AddJob("Hub/road", WorkOnRoad);
}

} // namespace JqBenchmark
