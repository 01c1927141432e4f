#include "DialogDriver.h"
#include "WindowEvents.h"
#include "planar/PlanarPictures.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <gmock/gmock.h>

using namespace Terrolan;
using namespace JqTest;

namespace {

constexpr double East = 39500001.3;
constexpr double North = 4400000.2;

osg::Vec3d at(double east, double north)
{
    return {East + east, North + north, 35};
}

/// 11 m of the map in 440 pixels, where floats have steps of 4 m.
class PlanarViewTest : public testing::Test {
protected:
    void SetUp() override
    {
        view.resize(440, 440);
        ASSERT_TRUE(view.ensureInitialized());
        view.zoomToExtent({East, East + 10, North, North + 10});
    }

    bool shows(double east, double north, QColor color)
    {
        return Shows(view, East + east, North + north, color);
    }

    void mouse(QEvent::Type type, QPointF position, Qt::MouseButton held)
    {
        QMouseEvent event(type, position, position, Qt::RightButton, held, {});
        QCoreApplication::sendEvent(&view, &event);
    }

    void wheel(QPointF position, int angle)
    {
        QWheelEvent event(position, position, {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&view, &event);
    }

    OsgPlanarWidget view;
    PlanarScene& scene = view.scene();
    const QColor yellow{255, 224, 20};
};

TEST_F(PlanarViewTest, TheMapFollowsTheCursor)
{
    int changes = 0;
    view.setViewChangedCallback([&] { ++changes; });
    const osg::Vec2d held = *view.screenToMap({100, 300});
    EXPECT_LT((held - osg::Vec2d(East + 2, North + 3)).length(), 1e-6);

    mouse(QEvent::MouseButtonPress, {100, 300}, Qt::RightButton);
    mouse(QEvent::MouseMove, {150, 120}, Qt::RightButton);
    mouse(QEvent::MouseMove, {400, 400}, Qt::NoButton); // the release was lost
    wheel({150, 120}, 60);
    for (int i = 0; i < 10; ++i)
        wheel({150, 120}, 6);
    wheel({10, 10}, 0);
    EXPECT_LT((*view.screenToMap({150, 120}) - held).length(), 1e-6);
    EXPECT_NEAR(view.visibleExtent().maxX - view.visibleExtent().minX, 8.8, 1e-6);
    EXPECT_EQ(changes, 12);

    for (int i = 0; i < 40; ++i)
        wheel({150, 120}, 120);
    EXPECT_NEAR(view.visibleExtent().maxX - view.visibleExtent().minX, 0.1, 1e-6);
}

TEST(PlanarZoomTest, NoFrameIsSquashedWhenTheWindowChangesItsShape)
{
    struct Watched : OsgPlanarWidget {
        void afterFrame() override
        {
            const osg::Matrixd& projection = viewer()->getCamera()->getProjectionMatrix();
            EXPECT_NEAR(projection(0, 0) * deviceSize().width(),
                        projection(1, 1) * deviceSize().height(), 1e-6);
            ++frames;
        }
        int frames = 0;
    } view;
    view.resize(800, 200);
    view.show();
    ASSERT_TRUE(waitUntilExposed(view));
    view.resize(300, 600);
    const int before = view.frames;
    EXPECT_TRUE(waitUntil([&] { return view.frames > before; }));
}

TEST(PlanarZoomTest, AnExtentFitsWithAMargin)
{
    OsgPlanarWidget view;
    view.resize(400, 200);
    view.zoomToExtent({0, 100, 0, 300});
    view.zoomToExtent({5, 5, 0, 10});
    view.zoomToFullExtent();
    EXPECT_NEAR(view.visibleExtent().minX, 50 - 330, 1e-9);
    EXPECT_NEAR(view.visibleExtent().maxY, 150 + 165, 1e-9);
}

TEST_F(PlanarViewTest, LinesAndLabelsLieOnTheirCoordinates)
{
    scene.vectors().setConstraintLines({{at(1, 1), at(1, 4), at(3, 4)}, {at(NAN, 0), at(9, 9)}}, {},
                                       {{"Mast", at(7, 7)}}, {}, -1, -1);
    const QImage image = view.captureImage();
    const QRectF line = AreaOf(image, [](QColor c) { return Resembles(c, Qt::red); });
    EXPECT_LE(QLineF(line.bottomLeft(), PixelOf(view, East + 1, North + 1)).length(), 2);
    EXPECT_LE(QLineF(line.topRight(), PixelOf(view, East + 3, North + 4)).length(), 2);

    const QRectF label = AreaOf(image, [](QColor c) { return c.green() > 100; });
    EXPECT_NEAR(label.center().x(), PixelOf(view, East + 7, North).x(), 3);
    // Clear of the square that marks a point.
    EXPECT_THAT(PixelOf(view, East, North + 7).y() - label.bottom(),
                testing::AllOf(testing::Gt(4), testing::Lt(10)));
    EXPECT_THAT(label.height(), testing::AllOf(testing::Gt(7), testing::Lt(20)));

    view.zoomToExtent({East, East + 5, North, North + 5});
    EXPECT_TRUE(shows(2, 4, Qt::red));
    EXPECT_FALSE(shows(1, 2, Qt::black));
    scene.vectors().setConstraintLinesVisible(false);
    EXPECT_TRUE(shows(2, 4, Qt::black));
}

TEST_F(PlanarViewTest, ALineIsShownOnceBesideALayerWithoutZoneNumber)
{
    const Polyline far{{500000, North, 0}, {500010, North, 0}};
    scene.vectors().setConstraintLines({{at(1, 1), at(1, 4)}, far}, {}, {}, {}, -1, -1);
    const QRectF line = AreaOf(view.captureImage(), [](QColor c) { return Resembles(c, Qt::red); });
    EXPECT_NEAR(line.left(), PixelOf(view, East + 1, North).x(), 2);
    EXPECT_NEAR(line.right(), PixelOf(view, East + 1, North).x(), 2);
}

TEST_F(PlanarViewTest, EditingHighlightsTheSegmentsAtTheVertex)
{
    const Polyline ring{at(1, 1), at(9, 1), at(9, 9), at(1, 9), at(1, 1)};
    for (const int vertex : {0, 4}) {
        scene.vectors().setConstraintLines({ring}, {}, {}, {}, 0, vertex);
        scene.vectors().setConstraintEditSegment({}, {}, true);
        EXPECT_TRUE(shows(5, 1, Qt::red) && shows(1, 5, Qt::red)) << vertex;
        EXPECT_TRUE(shows(9, 5, yellow) && shows(5, 9, yellow)) << vertex;
        EXPECT_TRUE(shows(1, 1, {0, 217, 255}));
    }
    scene.vectors().setConstraintCursor(at(5, 5), true);
    EXPECT_TRUE(shows(5.2, 5, {255, 140, 0}));
    EXPECT_TRUE(shows(1, 1, {255, 191, 0}));
}

TEST_F(PlanarViewTest, KeysOrderLinesAndBuildings)
{
    scene.vectors().setBuildingExtractionResult({{at(2, 2), at(8, 2), at(2, 8)}}, {});
    const QColor footprint(0, 242, 255);
    for (const int key : {9998, 10000}) {
        scene.vectors().setConstraintOverlay(
            {.polylines = {{at(0, 4), at(4, 4)}},
             .order = {.lineOrder = {key}, .buildingOrder = 9999}});
        EXPECT_TRUE(shows(2, 4, key == 10000 ? QColor(Qt::red) : footprint)) << key;
    }
    scene.vectors().setBuildingExtractionResultVisible(false);
    EXPECT_TRUE(shows(5, 2, Qt::black));
    for (const bool closed : {false, true}) {
        scene.vectors().setBuildingSelectionPolygon({at(6, 6), at(9, 9), at(9, 6)}, {}, closed);
        EXPECT_TRUE(shows(7.5, 6, closed ? yellow : QColor(Qt::black)));
    }
}

TEST_F(PlanarViewTest, AHighlightedSourceDarkensTheOthers)
{
    scene.points().setPlanarPointCloudOverlay({at(INFINITY, 0), at(2, 2), at(6, 6)},
                                              {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 0, 1});
    EXPECT_TRUE(shows(2, 2, Qt::green) && shows(6, 6, Qt::blue));
    scene.points().setHighlightedPointCloudSource(1);
    EXPECT_TRUE(shows(2, 2, {0, 64, 0}) && shows(6, 6, Qt::yellow));
    scene.points().clearPointCloudOverlay();
    EXPECT_TRUE(shows(6, 6, Qt::black));
}

TEST_F(PlanarViewTest, ALoadedCloudLiesFlatAndSurvivesShortColours)
{
    const osg::Vec3f offsets[] = {{2, 2, 90000}, {6, 6, 0}};
    const osg::Vec4ub colors[] = {{0, 128, 0, 255}, {0, 0, 255, 255}};
    const osg::ref_ptr vertices = new osg::Vec3Array(2, offsets);
    scene.points().setLoadedPointCloudPointSize(25);
    scene.points().setLoadedPointCloud(nullptr, at(0, 0), vertices,
                                       new osg::Vec4ubArray(2, colors));
    EXPECT_TRUE(shows(2.1, 2, {0, 128, 0}) && shows(2.2, 2, Qt::black));
    scene.points().setLoadedPointCloud(nullptr, at(0, 0), vertices,
                                       new osg::Vec4ubArray(1, colors));
    EXPECT_TRUE(shows(6, 6, {184, 184, 184}));
    scene.points().setLoadedPointCloudOverlayVisible(false);
    EXPECT_TRUE(shows(6, 6, Qt::black));
}

TEST_F(PlanarViewTest, MergePolygonsAreClosedAndHighlightedByName)
{
    scene.merge().setMergeDragging(true);
    scene.merge().setMergeTrajectories({{{at(0, 0), at(10, 0)}}, {"A"}});
    scene.merge().setMergeBoundaries({{{at(1, 1), at(9, 1), at(1, 9)}}, {"A"}}, 0, 0);
    EXPECT_TRUE(shows(1, 5, Qt::red) && shows(5, 1, Qt::red) && shows(5, 5, yellow));
    EXPECT_TRUE(shows(5, 0, {242, 140, 64}));
    scene.merge().setMergeHighlightName("A", false, true);
    EXPECT_TRUE(shows(5, 0, Qt::cyan));
    scene.merge().setMergeTrajectories({});
    scene.merge().setMergeBoundaries({}, -1, -1);
    EXPECT_TRUE(shows(5, 0, Qt::black) && shows(1, 5, Qt::black));
}

TEST_F(PlanarViewTest, AModelEarlierInTheOrderCoversAHigherOne)
{
    const auto addPlate = [&](float height, const osg::Vec4f& color) {
        OverlayBuilder builder({}, height);
        for (const osg::Vec3d corner : {osg::Vec3d(-3, -3, 0), {3, -3, 0}, {0, 3, 0}})
            builder.addPoint(corner, color);
        builder.endRun(GL_TRIANGLES);
        const osg::ref_ptr plate = MakeOverlayGeometry();
        builder.applyTo(*plate);
        plate->getOrCreateStateSet()->setAttribute(OverlayPointProgram());
        return scene.addOsgbModel(*plate, at(50, 50));
    };
    auto* low = addPlate(0, {1, 0, 0, 1});
    auto* high = addPlate(500, {0, 0, 1, 1});
    view.zoomToFullExtent();
    EXPECT_TRUE(shows(50, 50, Qt::blue));
    ApplyPlanarLayerDrawOrder(low, 0, 2);
    ApplyPlanarLayerDrawOrder(high, 1, 2);
    EXPECT_TRUE(shows(50, 50, Qt::red));
    EXPECT_TRUE(scene.removeOsgbModel(low));
    EXPECT_TRUE(shows(50, 50, Qt::blue));
}

TEST_F(PlanarViewTest, TheGridKeepsItsColoursAndRoundSteps)
{
    for (const auto& [width, step] :
         {std::pair{2900.0, 100.0}, {5000, 200}, {14000, 500}, {21000, 1000}, {0.01, 0.001}})
        EXPECT_DOUBLE_EQ(GridStepForViewWidth(width), step);
    view.zoomToExtent({-100, 100, -100, 100});
    const auto greenArea = [&] {
        return AreaOf(view.captureImage(),
                      [](QColor c) { return c.green() > c.red() + 50 && c.green() > c.blue(); });
    };
    EXPECT_TRUE(greenArea().isEmpty());
    view.setCoordinateGridVisible(true);
    EXPECT_NEAR(greenArea().center().x(), 220, 1);
}

} // namespace
