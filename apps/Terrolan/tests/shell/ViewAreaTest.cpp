#include "lineedit/PickQuery.h"
#include "shell/ShellTest.h"
#include "shell/StatusReadout.h"

#include <QSignalSpy>
#include <QSplitter>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;
using testing::ElementsAre;

namespace {

class Views : public ShellTest {
protected:
    ViewArea& views() const { return context().views; }

    /// The views on screen, after checking that the layer lists agree.
    std::vector<ViewKind> shown() const
    {
        std::vector<ViewKind> result;
        for (const ViewKind view : AllViews) {
            EXPECT_EQ(context().layers.tree(view).isVisible(), views().window(view)->isVisible());
            if (views().window(view)->isVisible())
                result.push_back(view);
        }
        return result;
    }
};

} // namespace

TEST_F(Views, TabsDualViewAndProfileModeShowTheirViews)
{
    auto* panel = new QWidget;
    views().setProfilePanel(panel);
    EXPECT_THAT(shown(), ElementsAre(Planar));
    views().setCurrentView(Globe);
    EXPECT_THAT(shown(), ElementsAre(Globe));

    run(Command::DualView);
    EXPECT_THAT(shown(), ElementsAre(Planar, Projected));
    EXPECT_DOUBLE_EQ(views().dualViewDensityScale(100), views().dualViewSplitter().width() / 100.0);

    views().enterProfileMode(Projected);
    EXPECT_THAT(shown(), ElementsAre(Projected));
    EXPECT_TRUE(panel->isVisible());
    EXPECT_EQ(views().dualViewDensityScale(100), 1);

    const QSignalSpy asked(&views(), &ViewArea::profileExitRequested);
    views().enterDualView();
    EXPECT_EQ(asked.count(), 1);
    EXPECT_THAT(shown(), ElementsAre(Planar, Projected));
    EXPECT_FALSE(panel->isVisible());

    views().exitDualView();
    EXPECT_THAT(shown(), ElementsAre(Planar));
    EXPECT_FALSE(context().commands.action(Command::DualView).isChecked());
}

TEST_F(Views, AViewThatWasPreparedOutOfSightFillsItsPlaceLater)
{
    ViewWindow& projected = *views().window(Projected);
    projected.viewer()->getCamera()->setClearColor({0, 1, 0, 1});
    ASSERT_TRUE(projected.ensureInitialized());
    const QSize place = views().window(Planar)->size();
    views().setCurrentView(Projected);
    EXPECT_EQ(projected.size(), place) << "the first frame would be too narrow";
    ASSERT_TRUE(waitUntil([&] {
        const QImage image = capture(Projected);
        return image.size() == place && image.pixelColor(place.width() - 1, 0) == Qt::green;
    }));
}

TEST_F(Views, TheSideAtRestFollowsAndItsPointCloudsAreTold)
{
    PerView<JqDomain::MapExtent> extents;
    for (const ViewKind view : {Planar, Projected}) {
        views().hooks(view).visibleExtent = [&, view] { return extents[view]; };
        views().hooks(view).followExtent = [&, view](const JqDomain::MapExtent& extent, int) {
            extents[view] = extent;
        };
    }
    extents[Projected].maxX = 100;
    views().setCurrentView(Projected);
    views().enterDualView();
    const QSignalSpy told(&views(), &ViewArea::cameraChanged);
    ASSERT_TRUE(waitUntil([&] { return extents[Planar].maxX == 100; }));
    EXPECT_EQ(told.at(0).at(0).value<ViewKind>(), Planar);

    extents[Planar].maxX = 200;
    mouse(Planar, QEvent::MouseMove, {5, 5}, Qt::LeftButton);
    views().syncDualViews();
    EXPECT_EQ(extents[Projected].maxX, 200);

    // The frame that ends this drag comes after a command in the other view.
    extents[Projected].maxX = 300;
    views().reportCameraMoved(Projected);
    views().reportCameraFollowed(Planar);
    views().syncDualViews();
    EXPECT_EQ(extents[Planar].maxX, 300);
}

TEST(DualViewSync, TheLastUsedViewLeadsFor600Ms)
{
    const auto at = [](int ms) { return DualViewSync::Time(std::chrono::milliseconds(ms)); };
    DualViewSync sync;
    sync.start(Planar, at(0));
    EXPECT_EQ(sync.takeLeader(at(5000)), Planar) << "the first copy is made however late";
    EXPECT_EQ(sync.takeLeader(at(5250)), std::nullopt);
    sync.noteInteraction(Planar, at(6000));
    sync.noteInteraction(Projected, at(6000));
    EXPECT_EQ(sync.takeLeader(at(6100)), Projected);
    sync.noteInteraction(Planar, at(6200));
    EXPECT_EQ(sync.takeLeader(at(6800)), Planar);
    EXPECT_EQ(sync.takeLeader(at(6801)), std::nullopt);

    sync.start(Projected, at(7000));
    sync.noteInteraction(Planar, at(7100));
    EXPECT_EQ(sync.takeLeader(at(8000)), Planar) << "what the user has just done there is kept";
}

TEST_F(Views, OnlyAViewInSightWritesThePosition)
{
    views().reportCursor(Planar, 39500000.125001, 4400000, std::nullopt);
    views().reportCursor(Projected, 1, 2, 3);
    EXPECT_EQ(context().messages.readout(), "东: 39500000.13 m  北: 4400000.00 m  高: ---.-- m");
    views().setCurrentView(Projected);
    EXPECT_EQ(context().messages.readout(), "东: ---.-- m  北: ---.-- m  高: ---.-- m");

    views().hooks(Globe).refreshReadout = [this] {
        context().messages.setReadout(FormatStatusReadout(10.99999999, -0.5, 45, 12, 60));
    };
    views().setCurrentView(Globe);
    EXPECT_EQ(context().messages.readout(),
              "位置: 11°00'00.00\"  -00°30'00.00\"  高程: 45.000  层级:12  帧率: 60     ");
}

TEST_F(Views, SideBySideTheProjectedViewWritesThePositionWhileUnderTheMouse)
{
    int refreshes = 0;
    views().hooks(Projected).refreshReadout = [&] { ++refreshes; };
    views().enterDualView();
    const auto refreshesOver = [&](ViewKind view) {
        const int before = refreshes;
        QCursor::setPos(views().window(view)->mapToGlobal(QPoint(20, 20)));
        views().updateStatusReadout();
        return refreshes > before;
    };
    EXPECT_TRUE(waitUntil([&] { return refreshesOver(Projected) && !refreshesOver(Planar); }));
    views().hooks(Projected).refreshReadout = {};
}

TEST_F(Views, APickReachesTenPixelsButAtLeastHalfAUnit)
{
    const QSize size = views().window(Planar)->size();
    for (const auto& [scale, tolerance] : {std::pair(2.0, 20.0), {0.01, 0.5}}) {
        const JqDomain::MapExtent extent{500, 500 + size.width() * scale,
                                         900 - size.height() * scale, 900};
        views().hooks(Planar).visibleExtent = [extent] { return extent; };
        const PickQuery query = BuildPlanarPickQuery(views(), {100, 50}).value();
        EXPECT_NEAR(query.point.x, 500 + 100 * scale, 1e-9);
        EXPECT_NEAR(query.point.y, 900 - 50 * scale, 1e-9);
        EXPECT_NEAR(query.tolerance, tolerance, 1e-9);
    }
}
