#include "projected/Projected3DWidget.h"

#include "DialogDriver.h"
#include "TestGround.h"
#include "WindowEvents.h"
#include "projected/Projected3DManipulator.h"
#include "projected/ProjectedConstraintLines.h"
#include "projected/ProjectedImageLayers.h"
#include "projected/ProjectedPointClouds.h"

#include <QCoreApplication>
#include <QWheelEvent>
#include <osg/ShapeDrawable>

using namespace JqTest;
using namespace Terrolan;
using namespace testing;
using enum RasterRole;

namespace {

const osg::Vec3d Corner(West, North, 0);
const QColor Sky(59, 59, 115);
const QPoint Middle(300, 200);

osg::ref_ptr<osg::Vec3Array> array(std::vector<osg::Vec3> values)
{
    return new osg::Vec3Array(values.begin(), values.end());
}

/// 20 m x 20 m of red and black lines, each one pixel of 5 cm wide; the middle lies so far east.
TestRaster stripesAround(double east)
{
    TestRaster photo = orthophoto([](int x, int) { return Rgba{x % 2 ? 255 : 0, 0, 0}; });
    photo.geoTransform = {West + east - 10, 0.05, 0, North - 90, 0, -0.05};
    return photo;
}

class ProjectedView : public Test {
protected:
    void SetUp() override
    {
        view.resize(600, 400);
        view.show();
        ASSERT_TRUE(JqTest::waitUntilExposed(view));
        view.zoomToBounds({West, North - 200, 0, West + 200, North, 0});
    }

    /// Without asking for frames: the view must get there by itself.
    void load(RasterRole role, const std::string& path)
    {
        ASSERT_TRUE(view.images().addImageLayer(path, role));
        ASSERT_TRUE(waitUntil([&] { return view.images().layerHasSurface(path); }));
    }

    void load(RasterRole role, const TestRaster& raster)
    {
        load(role, written(raster, folder.utf8Path(role == Dsm ? "dsm.tif" : "dom.tif")));
    }

    void settle()
    {
        ASSERT_TRUE(waitUntil([&] { return !view.requestSurfaceRefinement(); }));
    }

    QPointF onScreen(const osg::Vec3d& local) const
    {
        const osg::Vec3d clip = (Corner + local) * view.viewProjectionMatrix();
        return {(1 + clip.x()) * view.width() / 2, (1 - clip.y()) * view.height() / 2};
    }

    QColor colorAt(const osg::Vec3d& local)
    {
        return view.captureImage().pixelColor((onScreen(local) - QPointF(0.5, 0.5)).toPoint());
    }

    /// The middle of all red pixels.
    QPointF redSpot()
    {
        const QImage image = view.captureImage();
        QPointF sum;
        int count = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) {
                if (qRed(image.pixel(x, y)) > 128 && qGreen(image.pixel(x, y)) < 60) {
                    sum += QPointF(x + 0.5, y + 0.5);
                    ++count;
                }
            }
        }
        return count ? sum / count : QPointF(-1000, -1000);
    }

    void send(QEvent::Type type, QPointF at, Qt::MouseButton button, Qt::MouseButtons held)
    {
        QMouseEvent event(type, at, at, button, held, {});
        QCoreApplication::sendEvent(&view, &event);
    }

    void drag(Qt::MouseButton button, QPointF by)
    {
        send(QEvent::MouseButtonPress, Middle, button, button);
        send(QEvent::MouseMove, Middle + by, Qt::NoButton, button);
        send(QEvent::MouseButtonRelease, Middle + by, button, {});
        view.captureImage();
    }

    void wheel(QPointF at, int steps, int delta = 120)
    {
        QWheelEvent event(at, at, {}, {0, steps > 0 ? delta : -delta}, {}, {}, Qt::NoScrollPhase,
                          false);
        for (int i = 0; i < std::abs(steps); ++i)
            QCoreApplication::sendEvent(&view, &event);
        view.captureImage();
    }

    const Projected3DManipulator& camera() const
    {
        return static_cast<Projected3DManipulator&>(*view.viewer()->getCameraManipulator());
    }

    static double apart(QPointF a, QPointF b) { return QLineF(a, b).length(); }

    TempFolder folder;
    Projected3DWidget view;
};

TEST_F(ProjectedView, AMarkedPixelLiesUnderItsCoordinateOnTheShapedSurface)
{
    load(Dsm, surfaceModel([](double e, double) { return e / 4; }));
    EXPECT_NEAR(colorAt({50, -100, 12.5}).red(), 64, 3) << "a bare surface is grey by height";
    EXPECT_NEAR(colorAt({150, -100, 37.5}).red(), 191, 3);

    const TestRaster photo = orthophoto([](int x, int y) {
        return x / 2 == 130 && y / 2 == 40 ? Rgba{255, 0, 0} : Rgba{0, 90, 0};
    });
    const osg::Vec3d mark(130.5, -40.5, 130.5 / 4);
    for (const std::string& path :
         {written(photo, folder.utf8Path("p.tif")), packed(photo, folder.utf8Path("p.jdom"))}) {
        view.zoomToBounds(
            {Corner + mark - osg::Vec3d(13.3, 9.1, 0), Corner + mark + osg::Vec3d(7, 7, 0)});
        load(Dom, path);
        settle();
        EXPECT_LT(apart(redSpot(), onScreen(mark)), 1) << path;

        drag(Qt::MiddleButton, {150, 220});
        settle();
        EXPECT_LT(apart(redSpot(), onScreen(mark)), 1) << path;
        EXPECT_LT((view.pickSurfacePoint(onScreen(mark)).value() - Corner - mark).length(), 1e-3);
        ASSERT_TRUE(view.images().removeImageLayer(path));
    }
}

TEST_F(ProjectedView, RefinesByItselfAfterTheWheel)
{
    load(Dsm, flatModel(0));
    load(Dom, stripesAround(100));
    settle();
    const int blurred = colorAt({100.025, -100, 0}).red();
    EXPECT_NEAR(colorAt({100.075, -100, 0}).red(), blurred, 10);
    wheel(Middle, 14);
    EXPECT_TRUE(waitUntil([&] {
        return colorAt({100.025, -100, 0}).red() < 90 && colorAt({100.075, -100, 0}).red() > 165;
    }));
}

TEST_F(ProjectedView, HeightsAreThoseOfTheModelAtEveryZoom)
{
    // A mast of one pixel, too thin for the surface on the screen.
    TestRaster model = flatModel(0);
    model.width = model.height = 2000;
    model.geoTransform = {West, 0.1, 0, North, 0, -0.1};
    model.value = [](int x, int y, int) { return x == 1011 && y == 1011 ? 9 : x < 1003 ? 0 : 2; };
    load(Dsm, model);
    const auto heightAt = [&](double east) {
        return view.groundHeight(West + east, North - 101.15).value_or(-1);
    };
    for (const int steps : {0, 14}) {
        wheel(Middle, steps);
        EXPECT_NEAR(heightAt(101.15), 9, 1e-3);
        EXPECT_NEAR(heightAt(101.35), 2, 1e-3);
        EXPECT_NEAR(heightAt(100.15), 0, 1e-3);
        EXPECT_NEAR(view.pickSurfacePoint(onScreen({101.35, -101.15, 2})).value().z(), 2, 1e-3);
    }
}

TEST_F(ProjectedView, AMovingViewNeverRunsOutOfGround)
{
    load(Dsm, surfaceModel([](double e, double) { return e / 10; }));
    load(Dom, plainPhoto({0, 200, 0}));
    view.zoomToBounds({West + 98, North - 102, 0, West + 102, North - 98, 10});
    settle();
    const auto isCovered = [&] {
        const QImage image = view.captureImage();
        for (int y = 0; y < image.height(); y += 7)
            for (int x = 0; x < image.width(); x += 7)
                if (image.pixelColor(x, y).green() < 190)
                    return false;
        return true;
    };
    EXPECT_TRUE(isCovered());
    // No events run meanwhile, so nothing is built.
    send(QEvent::MouseButtonPress, Middle, Qt::LeftButton, Qt::LeftButton);
    for (int x = 0; x < 2000; x += 400) {
        send(QEvent::MouseMove, Middle + QPoint(x, 0), Qt::NoButton, Qt::LeftButton);
        EXPECT_TRUE(isCovered()) << x;
    }
    send(QEvent::MouseButtonRelease, Middle, Qt::LeftButton, {});
    wheel(Middle, -5);
    EXPECT_TRUE(isCovered());
}

TEST_F(ProjectedView, ADistantSiteIsThereAndClearUnderAMovingHand)
{
    // Squares of 20 m.
    TestRaster photo = orthophoto([](int x, int y) {
        return (x / 40 + y / 40) % 2 ? Rgba{200, 0, 0} : Rgba{0, 200, 0};
    });
    TestRaster model = flatModel(0);
    load(Dsm, model);
    load(Dom, photo);
    for (TestRaster* distant : {&model, &photo})
        distant->geoTransform[0] += 42000;
    load(Dsm, written(model, folder.utf8Path("dsm2.tif")));
    load(Dom, written(photo, folder.utf8Path("dom2.tif")));
    settle();
    // No events run meanwhile, so nothing is built.
    for (const double site : {42000, 0}) {
        view.zoomToBounds({West + site, North - 200, 0, West + site + 200, North, 0});
        for (int i = 1; i < 9; ++i) {
            const QColor color = colorAt({site + 20 * i + 10, -70, 0});
            EXPECT_GT(i % 2 ? color.green() - color.red() : color.red() - color.green(), 100)
                << site << ' ' << i;
        }
    }
}

TEST_F(ProjectedView, ADistantValleyDoesNotBlurThePlateau)
{
    load(Dsm, surfaceModel([](double e, double) { return e < 40 ? -300 : 0; }));
    load(Dom, stripesAround(150));
    settle();
    view.zoomToBounds({West + 148, North - 102, 0, West + 152, North - 98, 0});
    EXPECT_TRUE(waitUntil([&] {
        return colorAt({150.025, -100, 0}).red() < 90 && colorAt({150.075, -100, 0}).red() > 165;
    }));
}

TEST_F(ProjectedView, GroundFarBelowIsHiddenByTheHillInFrontOfIt)
{
    load(Dsm, surfaceModel([](double e, double s) {
             return std::max(std::abs(e - 100), std::abs(s - 100)) < 20 ? 0 : -300;
         }));
    settle();
    const osg::Vec3d eye = Corner + osg::Vec3d(100, -100, 10);
    const auto seen = view.images().groundInSight({{eye, {-1, -0.5, -1}}, {eye, {1, 0.5, -1}}});
    EXPECT_NEAR(seen->Width(), 20, 0.1);
    EXPECT_NEAR(seen->Height(), 10, 0.1);
}

TEST_F(ProjectedView, TheMousePansTurnsAndZoomsOnTheGroundUnderIt)
{
    load(Dsm, surfaceModel([](double, double s) { return s < 100 ? 40 : 0; }));
    int changes = 0;
    view.setViewChangedCallback([&] { ++changes; });
    view.centerOnExtent({West, West + 200, North - 200, North}, 400);
    view.captureImage();
    QCoreApplication::processEvents();
    EXPECT_EQ(changes, 0);
    EXPECT_NEAR(view.viewCenterAndScale().unitsPerPixel, 0.5, 1e-9);

    drag(Qt::LeftButton, {30, 20});
    const osg::Vec3d centre(100, -100, 20); // halfway up the step
    EXPECT_LT(apart(onScreen(centre), Middle + QPoint(30, 20)), 0.01);
    EXPECT_TRUE(waitUntil([&] { return changes > 0; }));

    const double distance = camera().distance();
    wheel({300, 80}, 20, 6);
    EXPECT_NEAR(camera().center().z(), 40, 1e-3);
    EXPECT_NEAR(camera().distance(), 0.8 * distance, 1e-9);
    wheel({300, 330}, -1);
    EXPECT_NEAR(camera().center().z(), 0, 1e-3);
    wheel(Middle, 40);
    EXPECT_EQ(camera().distance(), 3);

    drag(Qt::MiddleButton, {0, 5000});
    const osg::Vec3d toEye = camera().getMatrix().getTrans() - camera().center();
    EXPECT_NEAR(osg::RadiansToDegrees(std::atan2(toEye.z(), -toEye.y())), 8, 1e-4);
}

TEST_F(ProjectedView, AReleaseThatAToolKeptDoesNotLeaveTheCameraDragging)
{
    std::optional<osg::Vec3d> hovered;
    view.setHoverCallback([&](double e, double n, double h) { hovered = {e, n, h}; });
    send(QEvent::MouseButtonPress, Middle, Qt::LeftButton, Qt::LeftButton);
    send(QEvent::MouseMove, Middle, Qt::NoButton, Qt::LeftButton);
    view.updateHoverPick();
    EXPECT_FALSE(hovered);

    send(QEvent::MouseMove, onScreen({20, -30, 0}), Qt::NoButton, {});
    view.captureImage();
    EXPECT_EQ(view.viewCenterAndScale().east, West + 100);
    ASSERT_TRUE(waitUntil([&] { return view.updateHoverPick(), hovered.has_value(); }));
    EXPECT_LT((*hovered - Corner - osg::Vec3d(20, -30, 0)).length(), 1e-3);
}

TEST_F(ProjectedView, TellsWhatGroundIsInSightAndNothingAboveTheHorizon)
{
    view.centerOnExtent({West, West + 200, North - 200, North}, 400);
    const auto seen = view.visibleGroundBounds(NAN, 0).value();
    EXPECT_NEAR(seen.minX, West - 50, 1e-6);
    EXPECT_NEAR(seen.maxY, North, 1e-6);
    const auto square = view.screenSquareGroundBounds({400, 100}, 10, 0, camera().distance() / 2);
    ASSERT_TRUE(square);
    EXPECT_NEAR(square->maxX, West + 155, 1e-3);
    EXPECT_NEAR(square->minX, West + 122.5, 1e-3);
    EXPECT_NEAR(square->maxY, North - 45, 1e-3);

    drag(Qt::MiddleButton, {0, 5000});
    EXPECT_TRUE(view.pickSurfacePoint({300, 300}));
    EXPECT_FALSE(view.pickSurfacePoint({300, 10}));
    EXPECT_FALSE(view.screenSquareGroundBounds({300, 10}, 5, 0, 10));
}

TEST_F(ProjectedView, OtherFormatsShowAtOnceAsAMeshOrAsAPlaneWithTheirPicture)
{
    const auto converted = [&](const TestRaster& raster, const char* name) {
        const auto source = raster.Write(folder.utf8Path("source.tif"));
        GDALClose(GetGDALDriverManager()->GetDriverByName("HFA")->CreateCopy(
            folder.utf8Path(name).c_str(), source.get(), false, nullptr, nullptr, nullptr));
        return folder.utf8Path(name);
    };
    const std::string slope = converted(surfaceModel([](double, double s) { return s; }), "a.img");
    ASSERT_TRUE(view.images().addImageLayer(slope, Dsm));
    EXPECT_NEAR(view.groundHeight(West + 5, North - 60).value(), 60, 1e-3);
    view.images().removeImageLayer(slope);
    EXPECT_EQ(colorAt({100, -100, 0}), Sky);

    TestRaster picture = orthophoto([](int, int y) { return Rgba{7, y < 200 ? 255 : 0, 0}; });
    picture.noData = 7;
    const std::string heightless = converted(picture, "b.img");
    ASSERT_TRUE(view.images().addImageLayer(heightless, Dsm, nullptr, {}, 12));
    ASSERT_TRUE(waitUntil([&] { return view.images().isSurfaceBuildEmpty(heightless); }));
    EXPECT_NEAR(view.groundHeight(West + 5, North - 60).value(), 12, 1e-3);
    EXPECT_EQ(colorAt({100, -50, 12}), QColor(7, 255, 0));
    EXPECT_EQ(colorAt({100, -150, 12}), QColor(7, 0, 0));
}

TEST_F(ProjectedView, APhotoLiesOnAModelOfTheSamePlaneThatAlsoNamesItsHeights)
{
    const std::string model = written(flatModel(20), folder.utf8Path("dsm.tif"));
    OGRSpatialReference withHeights;
    withHeights.SetFromUserInput("EPSG:4527+5737");
    auto* const file = static_cast<GDALDataset*>(GDALOpen(model.c_str(), GA_Update));
    file->SetSpatialRef(&withHeights);
    GDALClose(file);
    load(Dsm, model);
    load(Dom, plainPhoto({0, 90, 0}));
}

TEST_F(ProjectedView, PointLayersHaveTheirColoursAndGiveHeights)
{
    const osg::Vec3 a(50, -50, 7), b(150, -150, 9), c(50, -150, 0);
    const osg::Vec3 shift(100, -100, 5);
    ProjectedPointClouds& clouds = view.clouds();
    clouds.setPointSize(9);
    clouds.setPointCloudLayer({.source = "x"}, Corner + shift, array({b - shift}),
                              array({{0, 1, 0}}), true);
    clouds.setPointCloudLayer({.source = "y"}, Corner, array({a, c}), array({{1, 0, 0}}), true);
    EXPECT_EQ(colorAt(a), Qt::white) << "too few colours";
    EXPECT_EQ(colorAt(b), Qt::green);
    EXPECT_EQ(clouds.pointCloudHeightNear(West + 50, North - 150, 1), 0);
    EXPECT_EQ(view.pickSurfacePoint(onScreen(b)).value().z(), 9);

    const osg::ref_ptr stream = new osg::Geometry;
    stream->setVertexArray(array({a}));
    stream->setColorArray(array({{0, 0, 1}}), osg::Array::BIND_PER_VERTEX);
    stream->addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, 1));
    clouds.setPointCloudLayerNode({.source = "y"}, stream, false);
    EXPECT_EQ(colorAt(a), Qt::blue);
    EXPECT_EQ(colorAt(c), Qt::black);

    clouds.removePointCloudLayer({.source = "y"});
    EXPECT_EQ(colorAt(a), Qt::black);
    EXPECT_FALSE(view.groundHeight(West + 50, North - 50));
    EXPECT_EQ(view.groundHeight(West + 150, North - 150), 9);
    clouds.setPointCloudVisible(false);
    EXPECT_FALSE(clouds.hasPointCloudVertices());
    EXPECT_EQ(colorAt(b), Qt::black);
}

TEST_F(ProjectedView, TheOverlayShowsThroughTheGroundAndIsNeverPicked)
{
    load(Dsm, flatModel(20));
    const auto at = [](double east, double north) { return Corner + osg::Vec3d(east, north, 0); };
    view.lines().setConstraintLines({{at(20, -50), at(90, -50)}, {at(20, -150), at(90, -150)}},
                                    {at(150, -50)},
                                    {{"MMMM", at(150, -150) + osg::Vec3d(0, 0, 60)}}, {}, 1, 1);
    view.setPickMarker(at(100, -100), true);
    EXPECT_EQ(colorAt({50, -50, 0}), Qt::red);
    EXPECT_EQ(colorAt({150, -50, 0}), Qt::red);
    EXPECT_EQ(colorAt({20, -150, 0}), QColor(255, 224, 20));
    EXPECT_EQ(colorAt({90, -150, 0}), QColor(0, 217, 255));
    EXPECT_EQ(colorAt({100, -100, 0}), QColor(255, 204, 0));
    const QPointF onLabel = onScreen({150, -150, 60}) - QPointF(3, 11);
    EXPECT_NEAR(view.pickSurfacePoint(onLabel).value().z(), 20, 1e-3);

    const QRect label(onLabel.toPoint() - QPoint(15, 5), QSize(30, 10));
    const QImage labelled = view.captureImage().copy(label);
    view.lines().setConstraintLinesVisible(false);
    EXPECT_NE(view.captureImage().copy(label), labelled);
    EXPECT_EQ(colorAt({50, -50, 0}), Qt::black);
}

TEST_F(ProjectedView, TheFirstLineBeingDrawnKeepsItsCentimetres)
{
    const osg::Vec3d from(101.37, -50.21, 0), to(102.11, -50.77, 0);
    view.zoomToBounds({Corner + from - osg::Vec3d(3, 3, 0), Corner + from + osg::Vec3d(3, 3, 0)});
    view.lines().setConstraintLines({}, {}, {}, {Corner + from, Corner + to}, -1, -1);
    EXPECT_LT(apart(redSpot(), onScreen((from + to) / 2)), 1);
}

TEST_F(ProjectedView, AModelStandsAtItsPlaceUntilItIsHiddenOrRemoved)
{
    load(Dsm, flatModel(20));
    const osg::ref_ptr tile = new osg::Geode;
    tile->addDrawable(osg::createTexturedQuadGeometry({0, 0, 5}, {2, 0, 0}, {0, 2, 0}));
    const auto model = view.addOsgbModel(*tile, Corner + osg::Vec3d(101, -99, 30));
    ASSERT_TRUE(model);
    const auto heightAt = [&](double east) {
        return view.groundHeight(West + east, North - 98).value();
    };
    EXPECT_NEAR(heightAt(101.1), 35, 1e-3);
    EXPECT_NEAR(heightAt(100.9), 20, 1e-3);

    model->setNodeMask(0);
    EXPECT_NEAR(heightAt(101.1), 20, 1e-3);
    EXPECT_TRUE(view.removeOsgbModel(model));
    EXPECT_FALSE(view.removeOsgbModel(model));
}

} // namespace
