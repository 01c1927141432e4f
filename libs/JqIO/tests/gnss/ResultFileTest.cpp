#include "ErrorOf.h"
#include "TestFiles.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "gnss/results/ResidualPlotReader.h"

#include <QDataStream>

#include <gtest/gtest.h>

#include <cmath>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

std::vector<TrajectoryEpoch> ReadTrajectory(const QByteArray& bytes, bool cancel = false)
{
    const JqTest::TempFolder folder;
    return ReadPpkTrajectory(folder.write("a.pos", bytes).toStdString(), [=] { return cancel; });
}

const QByteArray Plot = R"({"version":1,"taskId":"B1","startGps":100,"endGps":200,"interval":5,
    "frequencyMode":"L1","residualFile":"r.bin","satellites":[{"satellite":"G05","reason":"low",
    "automaticExcluded":true,"arcs":[{"startGps":110,"endGps":120,"frequency":2,"signal":"2W"}]}]})";

QByteArray PlotWith(const char* before, const char* after)
{
    return QByteArray(Plot).replace(before, after);
}

/// Written by Qt's own stream, which defines the format.
QByteArray Series(int version, const std::vector<ResidualSample>& samples,
                  const QStringList& names = {QString(), "G05", "C21"})
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_6_0);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint32(0x4A515253) << qint32(version) << names;
    for (const ResidualSample& s : samples)
        out << s.time << s.residual << s.sigma << s.satellite << s.reference << s.band
            << s.direction << s.stage << s.excluded;
    return bytes;
}

BaselineResidualPlot ReadPlot(const QByteArray& json, const QByteArray& series, bool cancel = false)
{
    const JqTest::TempFolder folder;
    folder.write("r.bin", series);
    return ParseResidualPlot(folder.write("plot.json", json).toStdString(), [=] { return cancel; });
}

} // namespace

TEST(PpkTrajectory, ReadsEpochsInFileOrder)
{
    const auto epochs =
        ReadTrajectory("% header\r\n\r\n"
                       "2024/05/01 08:00:00.250  -2248562.1597\t5e6 3.5 1 12 0.01\r\n"
                       "  2024/04/30 23:59:59.999 1 2 3 5 7");
    ASSERT_EQ(epochs.size(), 2u);
    const auto [time, status, x, y, z] = epochs[0];
    EXPECT_EQ(std::tie(time, status, x, y, z),
              std::tuple(1714550400.25, 1, -2248562.1597, 5e6, 3.5));
    EXPECT_EQ(epochs[1].time, 1714521599.999);
    EXPECT_TRUE(ReadTrajectory("% only a header\n").empty());
}

TEST(PpkTrajectory, SaysWhatIsWrong)
{
    const std::pair<const char*, const char*> cases[] = {
        {"2024/05/01 08:00:00.000 1 2 3 1", "PPK 轨迹列数无效"},
        {"2024/05/01 08:00:60.000 1 2 3 1 7", "PPK 轨迹时标无效"},
        {"2024/02/30 08:00:00.000 1 2 3 1 7", "PPK 轨迹时标无效"},
        {"2312 288000.000 1 2 3 1 7", "PPK 轨迹时标无效"},
        {"2024/05/01 08:00:00.000 1 nan 3 1 7", "PPK 轨迹坐标无效"},
        {"2024/05/01 08:00:00.000 1 2 3 1.0 7", "PPK 轨迹状态无效"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ErrorOf([&] { ReadTrajectory(c.first); }), c.second) << c.first;
    EXPECT_EQ(ErrorOf([] { ReadTrajectory("%", true); }), "轨迹加载已取消");
    EXPECT_EQ(ErrorOf([] { ReadPpkTrajectory({}); }), "无法读取 PPK 轨迹");
}

TEST(ResidualPlot, ReadsArcsWithoutASeries)
{
    const auto plot = ReadPlot(PlotWith("r.bin", ""), {});
    EXPECT_TRUE(plot.loaded && !plot.hasResiduals);
    EXPECT_EQ(std::tie(plot.taskId, plot.frequencyMode, plot.startGps, plot.endGps, plot.interval),
              std::tuple("B1", "L1", 100.0, 200.0, 5.0));
    const ResidualSatellite& satellite = plot.satellites.at(0);
    EXPECT_EQ(std::tie(satellite.satellite, satellite.reason, satellite.automaticExcluded),
              std::tuple("G05", "low", true));
    const ResidualArc& arc = satellite.arcs.at(0);
    EXPECT_EQ(std::tie(arc.startGps, arc.endGps, arc.frequency, arc.signal),
              std::tuple(110.0, 120.0, 2, "2W"));
}

TEST(ResidualPlot, MergesRepeatedSamplesAndSortsByTime)
{
    const auto plot = ReadPlot(Plot, Series(2, {{150, 1, 0.1, 1, 2, 1, 0, 1, true},
                                                {150, 2, 0.1, 1, 2, 1, 0, 2}, // another stage
                                                {150.0000005, 3, 0.1, 1, 2, 1, 0, 1},
                                                {150.001, 4, 0.1, 1, 2, 1, 0, 1},
                                                {140, 5, 0, 2, 0}}));
    EXPECT_TRUE(plot.loaded && plot.hasResiduals);
    std::vector<std::pair<double, bool>> seen;
    for (const ResidualSample& sample : plot.residuals)
        seen.emplace_back(sample.residual, sample.excluded);
    ASSERT_EQ(seen, (decltype(seen){{5, false}, {2, false}, {3, true}, {4, false}}));
    EXPECT_EQ(plot.SatelliteOf(plot.residuals[0]), "C21");
    EXPECT_EQ(plot.ReferenceOf(plot.residuals[0]), "");
    EXPECT_EQ(plot.ReferenceOf(plot.residuals[1]), "C21");
}

TEST(ResidualPlot, SaysWhatIsWrong)
{
    const QByteArray good = Series(1, {{150, 1, 0.1, 1, 2, 4, 1, 2}});
    const struct {
        QByteArray json;
        QByteArray series;
        const char* message;
    } cases[] = {
        {Plot, good, ""},
        {Plot.chopped(1), good, "残差时段图格式无效"},
        {PlotWith("\"interval\":5", "\"interval\":0"), good, "残差图观测时段无效"},
        {PlotWith("\"frequency\":2,", ""), good, "卫星观测弧段无效"},
        {PlotWith("r.bin", "./r.bin"), good, "残差序列文件引用无效"},
        {PlotWith("r.bin", ".."), good, "残差序列文件引用无效"},
        {PlotWith("r.bin", "s.bin"), good, "完整残差序列文件缺失，请重新解算"},
        {Plot, 'x' + good.mid(1), "残差序列版本无效"},
        {Plot, Series(3, {}), "残差序列版本无效"},
        {Plot, Series(1, {}, QStringList(1025)), "残差序列版本无效"},
        {Plot, Series(1, {{150, 1, 0, 1, 0}}), "残差序列观测语义无效"},
        {Plot, Series(2, {{150, 1, 0.1, 1, 1, 1, 0, 1}}), "残差序列观测语义无效"},
        {Plot, Series(2, {{150, 1, 0.1, 1, 3, 1, 0, 1}}), "残差序列记录损坏"},
        {Plot, Series(2, {{150, NAN, 0.1, 1, 2, 1, 0, 1}}), "残差序列记录损坏"},
        {Plot, good.chopped(1), "残差序列记录损坏"},
        {Plot, Series(1, {}).chopped(1), "残差序列记录损坏"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ErrorOf([&] { ReadPlot(c.json, c.series); }), c.message) << &c - cases;
    EXPECT_EQ(ErrorOf([&] { ReadPlot(Plot, good, true); }), "已取消残差读取");
}
