#include "CloudWorkbenchTest.h"
#include "ModalAnswers.h"
#include "profile/PointCloudProfilePanel.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>

using namespace JqTest;
using namespace Terrolan;
using testing::HasSubstr;

namespace {

using Cut = std::vector<std::pair<double, double>>; // height and distance, sorted

Cut bruteForceCut(const CloudPoints& points, osg::Vec2d from, osg::Vec2d to, double width)
{
    const double angle = std::atan2(to.y() - from.y(), to.x() - from.x());
    Cut cut;
    for (const auto& p : points) {
        const double dx = p.x - from.x(), dy = p.y - from.y();
        const double turn = std::atan2(dy, dx) - angle, range = std::hypot(dx, dy);
        const double along = range * std::cos(turn);
        if (std::abs(range * std::sin(turn)) <= width / 2 && along >= 0 &&
            along <= (to - from).length())
            cut.emplace_back(p.z, along);
    }
    std::ranges::sort(cut);
    return cut;
}

class PointCloudProfileControllerTest : public CloudWorkbenchTest {
protected:
    PointCloudProfileController& profile() const { return window->controllers().profile; }
    PointCloudProfilePanel& panel() const { return profile().panel(); }
    ProfileChartWidget& chart() const { return panel().chart(); }
    const std::vector<Polyline>& planarLines() const
    {
        auto& planar = context().views.view<OsgPlanarWidget>();
        return planar.scene().vectors().constraintOverlay().polylines;
    }

    void enter()
    {
        run(Command::PointCloudProfile);
        finishLayout(context().window);
    }
    void drawDiagonal()
    {
        profile().acceptProfilePoint({from, 0});
        profile().acceptProfilePoint({to, 0});
    }
    void waitForProfile()
    {
        ASSERT_TRUE(waitUntil([&] { return !profile().isExtracting(); }));
    }
    void typeWidth(double width)
    {
        panel().widthBox().setValue(width);
        QTest::keyClick(&panel().widthBox(), Qt::Key_Return);
    }
    void expectChart(const Cut& expected)
    {
        waitForProfile();
        Cut shown;
        for (int i = 0; i < chart().points().count(); ++i)
            shown.emplace_back(chart().points().at(i).z, chart().points().at(i).distance);
        std::ranges::sort(shown);
        ASSERT_GT(expected.size(), 10u);
        ASSERT_EQ(shown.size(), expected.size());
        for (std::size_t i = 0; i < shown.size(); ++i) {
            EXPECT_EQ(shown[i].first, expected[i].first);
            EXPECT_NEAR(shown[i].second, expected[i].second, 1e-6);
        }
    }

    osg::Vec2d from{500'005, 3'380'010}, to{500'090, 3'380'095};
};

} // namespace

TEST_F(PointCloudProfileControllerTest, TwoClicksOnTheMapCutAProfile)
{
    const ViewKind view = ViewKind::Planar;
    EXPECT_FALSE(context().commands.action(Command::PointCloudProfile).isEnabled());
    const CloudPoints points = load(view, "a", {.count = 20'000}, Packed);
    enter();
    run(Command::PointSnap);
    const auto pixelOf = toPixels(view);
    click(view, pixelOf({from.x(), from.y()}));
    click(view, pixelOf({from.x() + 0.005, from.y()}));
    EXPECT_EQ(status(), "剖面线过短，请选择距离起点更远的位置");

    mouse(view, QEvent::MouseMove, pixelOf({from.x() + 30, from.y()}));
    ASSERT_EQ(planarLines().size(), 5u);
    EXPECT_TRUE(context().messages.readout().startsWith("东: 500035.00 m  北: 3380010.00 m"));
    EXPECT_LT((planarLines()[1][1] - osg::Vec3d(from.x() + 30, from.y() + 0.1, 0)).length(), 1e-6);

    click(view, pixelOf({to.x(), to.y()}));
    expectChart(bruteForceCut(points, from, to, 0.2));
    EXPECT_EQ(status(), "点云二维剖面已生成");
    EXPECT_FALSE(panel().legend().isVisible());

    typeWidth(3);
    expectChart(bruteForceCut(points, from, to, 3));
    typeWidth(3);
    EXPECT_FALSE(profile().isExtracting());

    context().commands.colorModeBox().setCurrentIndex(JqAlgorithm::ColorByReturn);
    run(Command::IncreasePointSize);
    EXPECT_EQ(chart().look().colourMode, JqAlgorithm::ColorByReturn);
    EXPECT_EQ(chart().look().pointSize, 3);

    press(panel(), "剖面量距");
    press(panel(), "关闭");
    EXPECT_FALSE(panel().isVisible());
    EXPECT_FALSE(button(panel(), "剖面量距")->isChecked());
    EXPECT_TRUE(planarLines().empty());
    EXPECT_EQ(status(), "已关闭点云剖面并恢复原视图");
}

TEST_F(PointCloudProfileControllerTest, JoinsTheVisibleLayersOfTheProjectedView)
{
    const ViewKind view = ViewKind::Projected;
    load(view, "hidden", {.count = 3000, .seed = 3}, InMemory);
    layerItem(view, layerIds(view).value(0)).setCheckState(0, Qt::Unchecked);
    CloudPoints points = load(view, "a<b", {.count = 3000}, InMemory);
    std::ranges::copy(load(view, "c", {.count = 3000, .seed = 2}, Packed), back_inserter(points));
    context().views.setCurrentView(ViewKind::Planar);
    enter();
    EXPECT_EQ(context().views.profileView(), view);

    const auto &start = points[400], &end = points[5600];
    click(view, toPixels(view)(start) + QPointF(0.2, 0));
    EXPECT_EQ(profile().profileStartPoint(), osg::Vec3d(start.x, start.y, start.z));
    click(view, {5, 5}, Qt::RightButton);
    EXPECT_FALSE(profile().profileStartPoint());
    click(view, toPixels(view)(start));
    click(view, toPixels(view)(end));
    EXPECT_EQ(profile().profileBandPolylines().at(0)[1], osg::Vec3d(end.x, end.y, end.z + 0.5));

    press(panel(), "重新绘制");
    finishLayout(context().window);
    const QSize viewBefore = context().views.window(view)->size();
    typeWidth(2);
    drawDiagonal();
    finishLayout(context().window);
    EXPECT_TRUE(panel().legend().isVisible());
    EXPECT_EQ(context().views.window(view)->size(), viewBefore);
    const Cut cut = bruteForceCut(points, from, to, 2);
    expectChart(cut);
    EXPECT_THAT(log(),
                HasSubstr("已提取 2 个可见图层，共 " + std::to_string(cut.size()) + " 个剖面点"));

    // The chart has the two colours of the legend.
    const QString legend = panel().legend().text();
    EXPECT_EQ(legend.count("■"), 2);
    EXPECT_TRUE(legend.contains("a&lt;b"));
    const QImage picture = chart().grab().toImage();
    QSet<QString> colors;
    for (int i = 0; i < chart().points().count(); ++i)
        if (chart().plotRect().adjusted(2, 2, -2, -2).contains(chart().pixelOf(i)))
            colors << picture.pixelColor(chart().pixelOf(i).toPoint()).name();
    EXPECT_EQ(colors.size(), 2);
    for (const QString& color : colors)
        EXPECT_TRUE(legend.contains(color));

    // A layer that fails leaves no profile of the others.
    ModalAnswers answers;
    ASSERT_TRUE(QFile::remove(data.path("c.jlas")));
    press(panel(), "重新绘制");
    drawDiagonal();
    waitForProfile();
    EXPECT_EQ(answers.lastBox().title, "点云剖面查询失败");
    EXPECT_TRUE(chart().points().isEmpty());
}

TEST_F(PointCloudProfileControllerTest, AnExtractionThatIsGivenUpShowsNothing)
{
    const ViewKind view = ViewKind::Planar;
    load(view, "a", {.count = 20'000}, InMemory);
    const std::function<void()> ways[] = {
        [&] {
            click(view, {50, 50}, Qt::RightButton);
        },
        [&] { press(panel(), "清除"); },
        [&] { run(Command::DualView); },
        [&] { layerItem(view, layerIds(view).value(0)).setCheckState(0, Qt::Unchecked); },
    };
    for (const auto& giveUp : ways) {
        enter();
        drawDiagonal();
        ASSERT_TRUE(profile().isExtracting());
        giveUp();
        const QString before = status();
        runQueuedCalls();
        EXPECT_FALSE(profile().isExtracting());
        EXPECT_TRUE(chart().points().isEmpty());
        EXPECT_TRUE(planarLines().empty());
        EXPECT_EQ(status(), before);
    }
    EXPECT_FALSE(context().views.isProfileMode());
    EXPECT_FALSE(context().commands.action(Command::PointCloudProfile).isEnabled());
}

TEST_F(PointCloudProfileControllerTest, AnEmptyBandCannotBeMeasuredAndADrawingGoesFirst)
{
    load(ViewKind::Planar, "a", {.count = 100, .east = 600'000}, InMemory);
    bool drawing = true;
    context().input.addTool(ToolRule::BuildingPolygon, {.blocksPicking = [&] { return drawing; }});
    enter();
    EXPECT_EQ(status(), "请先结束当前绘制或框选操作");
    EXPECT_FALSE(panel().isVisible());

    drawing = false;
    enter();
    drawDiagonal();
    waitForProfile();
    EXPECT_EQ(chart().title(), "点云二维剖面：0 点，总宽度 0.20 米");
    EXPECT_FALSE(button(panel(), "剖面量距")->isEnabled());
}
