#include "profile/ProfileChartWidget.h"

#include "TestFiles.h"
#include "WindowEvents.h"

#include <QMouseEvent>
#include <QTest>
#include <QToolTip>
#include <gtest/gtest.h>

using namespace JqDomain;
using namespace Terrolan;

namespace {

class ProfileChartWidgetTest : public testing::Test {
protected:
    void SetUp() override
    {
        chart.resize(888, 476); // a plot of 800 × 400
        chart.setPointSize(6);
        chart.show();
        ASSERT_TRUE(JqTest::waitUntilExposed(chart));
        show({{.distance = 0, .z = 100},
              {30, 102, 101, 0.25, 0.01, 0, true, true},
              {.distance = 34, .z = 105, .correctedZ = 999, .stripIndex = 11},
              {.distance = 100, .z = 110}});
    }
    void show(std::vector<FlightLayerProfilePoint> points)
    {
        chart.setStripProfile({.selection = {.totalWidth = 0.5}, .points = std::move(points)});
    }
    void mouse(QEvent::Type type, QPointF at, Qt::MouseButton button = Qt::NoButton)
    {
        QMouseEvent event(type, at, chart.mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : button, button, {});
        QCoreApplication::sendEvent(&chart, &event);
    }
    void wheel(QPointF at, int steps)
    {
        QWheelEvent event(at, at, {}, {0, 120 * steps}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&chart, &event);
    }
    void pick(int index, QPointF off = {})
    {
        mouse(QEvent::MouseButtonPress, chart.pixelOf(index) + off, Qt::LeftButton);
    }
    QString tipAt(int index)
    {
        mouse(QEvent::MouseMove, chart.pixelOf(index) + QPointF(1, 1));
        return QToolTip::text();
    }
    QColor colorOf(int index)
    {
        return chart.grab().toImage().pixelColor(chart.pixelOf(index).toPoint());
    }

    ProfileChartWidget chart;
};

void expectSpan(const ProfileSpan& span, double min, double max)
{
    EXPECT_NEAR(span.min, min, 1e-9);
    EXPECT_NEAR(span.max, max, 1e-9);
}

} // namespace

TEST_F(ProfileChartWidgetTest, FitsTheDataAndWidensWhatIsFlat)
{
    expectSpan(chart.viewport().distances(), 0, 100);
    expectSpan(chart.viewport().heights(), 99.2, 110.8);
    EXPECT_EQ(chart.pixelOf(2), QPointF(64 + 272, 28 + 200));

    show({{.distance = 7, .z = 3}});
    expectSpan(chart.viewport().distances(), 6.5, 7.5);
    expectSpan(chart.viewport().heights(), 2.95, 3.05);
}

TEST_F(ProfileChartWidgetTest, ZoomsAboutTheCursorAndPansWithinTheData)
{
    const QPointF at = chart.pixelOf(1);
    wheel(at, 2);
    EXPECT_NEAR(chart.viewport().distances().length(), 100 * 0.82 * 0.82, 1e-9);
    EXPECT_LT((chart.pixelOf(1) - at).manhattanLength(), 1e-6);
    EXPECT_EQ(colorOf(2), QColor(255, 122, 0));

    // Far past the left edge, and a little down.
    mouse(QEvent::MouseButtonPress, at, Qt::LeftButton);
    mouse(QEvent::MouseMove, at + QPointF(500, 20), Qt::LeftButton);
    mouse(QEvent::MouseButtonRelease, at, Qt::LeftButton);
    expectSpan(chart.viewport().distances(), 0, 67.24);
    EXPECT_NEAR(chart.pixelOf(1).y(), at.y() + 20, 1e-6);
    EXPECT_EQ(colorOf(2), QColor(255, 122, 0));

    wheel(at, 100);
    EXPECT_NEAR(chart.viewport().distances().length(), 0.05, 1e-9);
    wheel(at, -200);
    expectSpan(chart.viewport().heights(), 99.2, 110.8);
    wheel(at, 3);
    mouse(QEvent::MouseButtonDblClick, at, Qt::LeftButton);
    expectSpan(chart.viewport().distances(), 0, 100);
}

TEST_F(ProfileChartWidgetTest, ShowsRawOrCorrectedValues)
{
    EXPECT_EQ(chart.title(), "原始二维剖面：4 点，总宽度 0.50 米");
    EXPECT_EQ(tipAt(0), "航带：未归属\n水平距离：0.000 m\n高程：100.000 m");
    EXPECT_EQ(tipAt(1), "航带：1\n水平距离：30.000 m\n高程：102.000 m\n法向残差：0.250 m");

    chart.setShowCorrected(true);
    EXPECT_EQ(chart.title(), "改正后二维剖面：4 点，总宽度 0.50 米");
    EXPECT_EQ(tipAt(1), "航带：1\n水平距离：30.000 m\n高程：101.000 m\n法向残差：0.010 m");
    EXPECT_EQ(tipAt(2), "航带：12\n水平距离：34.000 m\n高程：105.000 m");
    EXPECT_EQ(colorOf(1), QColor(0, 230, 255));
}

TEST_F(ProfileChartWidgetTest, MeasuresBetweenTwoPoints)
{
    chart.setMeasureMode(true);
    pick(2, {13.9, 0});
    pick(1, {14.1, 0});
    EXPECT_EQ(chart.measurement(), "");
    pick(1);
    EXPECT_EQ(chart.measurement(), "航带 12 → 1   Δ水平 4.000 m   Δ高程 -3.000 m   斜距 5.000 m");

    pick(1);
    EXPECT_EQ(chart.measurement(), "");
    pick(2);
    EXPECT_TRUE(chart.measurement().startsWith("航带 1 → 12"));
    QTest::keyClick(&chart, Qt::Key_Escape);
    EXPECT_EQ(chart.measurement(), "");

    // The marks of an earlier profile must not outlive its points.
    pick(1);
    pick(2);
    show({{}});
    EXPECT_EQ(chart.measurement(), "");
}

TEST_F(ProfileChartWidgetTest, AHighlightedStripLiesOnTopOfDimmedOnes)
{
    show({{0, 0},
          {.distance = 5, .z = 5, .stripIndex = 1},
          {.distance = 5, .z = 5, .stripIndex = 0},
          {.distance = 7, .z = 5, .stripIndex = 2},
          {10, 10}});
    EXPECT_EQ(colorOf(1), QColor(255, 122, 0));
    chart.setHighlightedStrip(0);
    EXPECT_EQ(colorOf(1), QColor(0, 230, 255));
    EXPECT_EQ(colorOf(3), QColor(46, 54, 64));
    EXPECT_TRUE(chart.title().endsWith("高亮航带 1"));
}

TEST_F(ProfileChartWidgetTest, TheLegendLeavesTheHighestStripVisible)
{
    chart.resize(688, 260);
    show({{0, 0}, {.distance = 5, .z = 10, .stripIndex = 1}, {10, 0}});
    EXPECT_EQ(colorOf(1), QColor(255, 122, 0));
}

TEST_F(ProfileChartWidgetTest, PointsOfACloudFollowTheColourMode)
{
    chart.setProfileContext(JqAlgorithm::TrueColor, true, 0, 10);
    chart.setPointCloudProfile({.points = {{0, 0}, {5, 5, 200, 30000, 300, 65535}, {10, 10}}});
    EXPECT_EQ(chart.title(), "点云二维剖面：3 点，总宽度 0.20 米");
    EXPECT_EQ(colorOf(1), QColor(0, 117, 1));
    chart.setProfileContext(JqAlgorithm::ColorByIntensity, true, 0, 10);
    EXPECT_EQ(colorOf(1), QColor(Qt::white));
    chart.setProfileContext(JqAlgorithm::TrueColor, false, 0, 10);
    EXPECT_EQ(colorOf(1), QColor(Qt::green));
    EXPECT_EQ(tipAt(1), "水平距离：5.000 m\n高程：5.000 m");
}
