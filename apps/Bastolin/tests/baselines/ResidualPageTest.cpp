#include "BaselineFixture.h"
#include "baselines/GnssBaselineRunController.h"
#include "baselines/GnssResidualChart.h"
#include "baselines/GnssResidualPage.h"
#include "baselines/GnssSatelliteTimeline.h"

#include <QDateTimeEdit>
#include <QLabel>
#include <gmock/gmock.h>

#include <mutex>
#include <thread>

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using namespace JqTest;

namespace {

ResidualSample Sample(double time, double residual, std::uint16_t satellite = 1)
{
    return {time, residual, 0.002, satellite, 3, 1, 0, 2};
}

/// G05 and G07 have residuals, C21 was dropped by the solver, and E02 has none.
BaselineResidualPlot MadeUpPlot(const BaselineTask& task)
{
    BaselineResidualPlot plot;
    plot.loaded = plot.hasResiduals = true;
    plot.taskId = task.id;
    plot.startGps = task.startGps;
    plot.endGps = task.endGps;
    plot.names = {"", "G05", "G07", "G01", "C21"};
    for (const std::string name : {"G07", "G05", "C21", "E02"})
        plot.satellites.push_back(
            {name, "残差过大", name == "C21", {{task.startGps, task.endGps, 1, false, "1C", ""}}});
    plot.residuals.push_back(Sample(task.startGps, 0.05, 4));
    for (double time = task.startGps; time <= task.endGps; time += 10)
        plot.residuals.insert(plot.residuals.end(),
                              {Sample(time, 0.005, 1), Sample(time, -0.005, 2)});
    return plot;
}

struct Reads {
    std::mutex mutex;
    std::vector<std::string> readIds;
    std::atomic<bool> hold = false;
};

class ResidualPage : protected Reads, public BaselineFixture {
protected:
    ResidualPage()
    {
        page.setReader([this](const Project& project, const std::string& id, const auto&) {
            {
                const std::lock_guard lock(mutex);
                readIds.push_back(id);
            }
            while (hold)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return MadeUpPlot(*std::ranges::find(project.tasks, id, &BaselineTask::id));
        });
    }

    void showLoaded()
    {
        show(GnssPageId::Residuals);
        ASSERT_TRUE(waitUntil([this] { return !model.isLoading(); }));
    }

    static void mouse(QWidget* widget, QEvent::Type type, const QPointF& at)
    {
        QMouseEvent event(type, at, widget->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(widget, &event);
    }

    /// The ends are shares of the time axis.
    static void drag(QWidget* widget, const QRectF& area, double from, double to)
    {
        const auto at = [&](double share) {
            return QPointF(area.left() + share * area.width(), area.center().y());
        };
        mouse(widget, QEvent::MouseButtonPress, at(from));
        mouse(widget, QEvent::MouseMove, at(to));
        mouse(widget, QEvent::MouseButtonRelease, at(to));
    }

    auto excluded() { return task(0).observationSelections.at(0).excluded; }

    GnssResidualPage& page = find<GnssResidualPage>("gnssResidualPage");
    GnssResidualChart& chart = find<GnssResidualChart>("gnssResidualChart");
    GnssSatelliteTimeline& timeline = find<GnssSatelliteTimeline>("gnssSatelliteTimeline");
    const GnssResidualModel& model = page.model();
};

TEST_F(ResidualPage, ReadsOnlyWhatIsShownAndOnlyTheLastOfQuickChoices)
{
    openFiles();
    selection.selectItem(taskId(1), true);
    EXPECT_FALSE(model.isLoading());

    hold = true;
    show(GnssPageId::Residuals);
    press(page, "下一条");
    press(page, "上一条");
    press(page, "上一条");
    EXPECT_FALSE(button(page, "解算")->isEnabled());
    hold = false;
    showLoaded();
    state.refresh();
    showLoaded();

    EXPECT_EQ(readIds, (std::vector{task(1).id, task(0).id}));
    EXPECT_EQ(model.plot().taskId, task(0).id);
    EXPECT_EQ(selection.key(), taskId(0));
}

TEST_F(ResidualPage, ReadsATaskAgainThatWasGoneForAWhile)
{
    openFiles({StaticFile("A"), StaticFile("B")});
    showLoaded();
    const auto before = controller;
    ASSERT_EQ(controller.DeleteBaselines({task(0).id}), 1u);
    state.refresh();
    EXPECT_TRUE(showsText(page, "请选择关联原始观测的基线"));
    EXPECT_TRUE(model.rows().isEmpty());

    controller = before;
    state.refresh();
    showLoaded();
    EXPECT_TRUE(model.plot().loaded);
}

TEST_F(ResidualPage, ADraggedRangeIsExcludedUpToAnEdgeBetweenMilliseconds)
{
    openFiles({StaticFile("A", 0.0004), StaticFile("B")}, true);
    showLoaded();
    EXPECT_EQ(model.rows(), (QStringList{"G05", "G07"}));
    EXPECT_FALSE(button(page, "剔除选中时段")->isEnabled());

    drag(timeline.viewport(), timeline.rowArea(1), 0.25, -0.5);
    EXPECT_EQ(find<QDateTimeEdit>("gnssResidualRangeEnd").text(), "2024-05-01 08:22:30.000");
    press(page, "剔除选中时段");
    ASSERT_TRUE(answers.boxes().isEmpty()) << answers.lastBox().text.toStdString();
    EXPECT_EQ(task(0).observationSelections.at(0).satellite, "G07");
    ASSERT_EQ(excluded().size(), 1u);
    EXPECT_NEAR(excluded()[0].first, SessionStart, 1e-3);
    EXPECT_EQ(excluded()[0].second, SessionStart + 900);
    EXPECT_TRUE(showsText(page, "上次成果，仅供查看，当前选择待重算"));
    EXPECT_EQ(readIds.size(), 1u);
}

// The stand-in worker makes A → B 0.2 m too long for as long as all its observations are used.
TEST_F(ResidualPage, ExcludingAPeriodAndSolvingAgainClosesAFailedLoop)
{
    openFiles();
    part<GnssBaselineRunController>().setTaskProcessor(
        [](const Project& project, const auto& ids, const auto&, const auto&, const auto& report) {
            const auto& wanted = *std::ranges::find(project.tasks, ids[0], &BaselineTask::id);
            const double error = wanted.observationSelections.empty() ? 0.2 : 0;
            const std::map<std::string, Triple> vectors{
                {"AB", {300 + error, 0, 0}}, {"BC", {0, 400, 0}}, {"AC", {300, 400, 0}}};
            const auto result =
                resultOf(project, ids[0], GoodSolution(vectors.at(wanted.from + wanted.to)));
            report(result);
            return std::vector{result};
        });
    const auto loopVerdict = [this] {
        show(GnssPageId::SynchronousLoops);
        return find("gnssSynchronousTable").cellText(0, 10).toStdString();
    };
    run("gnssProcessAllBaselines");
    EXPECT_EQ(loopVerdict(), "超限");
    click(find("gnssSynchronousTable"), 0, 0);
    ASSERT_TRUE(selection.highlightedBaselines().contains(taskId(0)));

    context.pages.showResiduals(taskId(0));
    showLoaded();
    drag(timeline.viewport(), timeline.rowArea(0), 0.2, 0.4);
    press(page, "剔除选中时段");
    press(page, "解算");
    waitForJob();
    EXPECT_EQ(context.pages.currentPageId(), GnssPageId::Residuals);
    EXPECT_THAT(log(), testing::HasSubstr("开始处理 1 条基线"));
    EXPECT_EQ(loopVerdict(), "通过");
}

TEST_F(ResidualPage, ALongNoteIsNotCutOff)
{
    page.setReader([](const Project& project, const auto&, const auto&) {
        auto plot = MadeUpPlot(project.tasks[0]);
        plot.message = "尚未解算，可先选择卫星和处理时段";
        return plot;
    });
    openFiles();
    showLoaded();
    const auto& note = find<QLabel>("gnssResidualNote");
    EXPECT_TRUE(waitUntil([&] { return note.height() >= note.heightForWidth(note.width()); }));
}

TEST_F(ResidualPage, UndoBelongsToItsBaselineAndItsProject)
{
    openFiles();
    showLoaded();
    press(page, "下一颗");
    drag(&chart, chart.plotArea(), 0.5, 0.75);
    press(page, "恢复选中时段"); // which was never left out
    EXPECT_FALSE(button(page, "撤销")->isEnabled() || state.isModified());
    press(page, "只保留选中时段");
    ASSERT_EQ(excluded().size(), 2u);
    EXPECT_NEAR(excluded()[0].second, SessionStart + 1800, 0.002);
    EXPECT_NEAR(excluded()[1].first, SessionStart + 2700, 0.002);
    press(page, "清除人工编辑");

    press(page, "下一条");
    showLoaded();
    EXPECT_FALSE(button(page, "撤销")->isEnabled());
    press(page, "上一条");
    showLoaded();
    press(page, "撤销");
    EXPECT_EQ(excluded().size(), 2u);

    run("gnssSaveProject");
    ASSERT_TRUE(window.OpenProjectFile(state.projectPath()));
    waitForJob();
    showLoaded();
    EXPECT_FALSE(button(page, "撤销")->isEnabled());
}

TEST_F(ResidualPage, ASatelliteThatTheUserSwitchedOffStaysListed)
{
    openFiles();
    showLoaded();
    press(page, "显示全部卫星");
    ASSERT_EQ(model.rows(), (QStringList{"C21", "G05", "G07"}));
    const QPointF box(20, timeline.rowArea(0).center().y());
    mouse(timeline.viewport(), QEvent::MouseButtonPress, box);
    EXPECT_FALSE(task(0).observationSelections.at(0).enabled);

    press(page, "隐藏自动剔除卫星");
    EXPECT_EQ(model.rows().size(), 3);
    EXPECT_EQ(timeline.satelliteText("C21", SessionStart),
              "C21\n自动剔除：残差过大\n频段 1  1C  双站共同观测");
    mouse(timeline.viewport(), QEvent::MouseButtonPress, box);
    EXPECT_TRUE(model.isSatelliteUsed("C21"));
}

TEST_F(ResidualPage, AReversedRangeCannotBeUsed)
{
    openFiles();
    showLoaded();
    press(page, "下一颗");
    auto& start = find<QDateTimeEdit>("gnssResidualRangeStart");
    auto& end = find<QDateTimeEdit>("gnssResidualRangeEnd");
    start.setDateTime(start.dateTime().addSecs(600));
    EXPECT_EQ(model.rangeStart(), SessionStart + 600);
    end.setDateTime(start.dateTime().addSecs(-1));
    EXPECT_FALSE(button(page, "恢复选中时段")->isEnabled());
}

TEST_F(ResidualPage, TheKeptPictureFollowsSatelliteAndScale)
{
    openFiles();
    showLoaded();
    // The share of the upper half's height, from the centre; G05 lies above it, G07 below.
    const auto hasCurveAt = [&](double share) {
        const QRectF area = chart.plotArea();
        const QImage image = chart.grab().toImage();
        const int y = int(area.center().y() - share * area.height() / 2);
        return std::ranges::any_of(std::array{y - 1, y, y + 1}, [&](int line) {
            return image.pixelColor(int(area.left()) + 30, line).saturation() > 80;
        });
    };
    EXPECT_TRUE(hasCurveAt(0.5) && hasCurveAt(-0.5));
    const QPointF centre = chart.plotArea().center();
    const QPointF up(0, -chart.plotArea().height() / 4);
    EXPECT_TRUE(chart.sampleText(centre + up).startsWith("G05"));
    EXPECT_TRUE(chart.sampleText(centre - up).startsWith("G07"));
    press(page, "下一颗");
    EXPECT_TRUE(hasCurveAt(0.5) && !hasCurveAt(-0.5));
    QWheelEvent wheel({200, 50}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&chart, &wheel);
    EXPECT_TRUE(hasCurveAt(0.375) && !hasCurveAt(0.5));

    const double x = XAtTime(model.plot(), SessionStart + 16, chart.plotArea());
    EXPECT_EQ(chart.sampleText({x, centre.y()}),
              "G05 − G01  频段 1\n2024-05-01 08:07:50.000 UTC\n残差 0.00500 m，σ 0.00200 m");
    EXPECT_EQ(chart.plotArea().right(), timeline.rowArea(0).right());
}

class Curve : public testing::Test {
protected:
    /// 100 s are 100 pixels, and a millimetre is one pixel up.
    static QList<QLineF> linesOf(std::vector<ResidualSample> samples)
    {
        BaselineResidualPlot plot;
        plot.endGps = 100;
        plot.names = {"", "G05", "G07", "G01"};
        plot.residuals = std::move(samples);
        const ResidualSeries series(plot);
        return CurveLines(series.plot, series.curves.at(0), QRectF(0, -10, 100, 20), 0.01);
    }
};

TEST_F(Curve, BreaksAtGapsAndBeforeExcludedSamplesAndSkipsOtherPasses)
{
    std::vector samples{Sample(0, 0),  Sample(15, 0), Sample(31, 0),
                        Sample(40, 0), Sample(45, 1), Sample(50, 0)};
    samples[3].excluded = true;
    samples[4].direction = 1;
    EXPECT_EQ(
        linesOf(samples),
        (QList<QLineF>{
            {0, 0, 0.5, 0}, {0, 0, 15, 0}, {31, 0, 31.5, 0}, {40, 0, 40.5, 0}, {40, 0, 50, 0}}));
}

TEST_F(Curve, ThinningKeepsALoneOutlier)
{
    std::vector<ResidualSample> samples;
    for (int epoch = 0; epoch < 10000; ++epoch)
        samples.push_back(Sample(epoch / 100.0, epoch == 5050 ? 0.008 : epoch % 2 * 0.001));
    const auto lines = linesOf(samples);
    EXPECT_LE(lines.size(), 202);
    const QLineF highest = std::ranges::min(lines, {}, &QLineF::y1);
    EXPECT_NEAR(highest.y1(), -8, 1e-9);
    EXPECT_NEAR(highest.x1(), 50.5, 0.5);
}

} // namespace
