#include "CloudWorkbenchTest.h"

#include <QToolTip>

#include <random>

using namespace JqTest;
using namespace Terrolan;

namespace {

class PointCloudPickControllerTest : public CloudWorkbenchTest {
protected:
    void expectPicksLikeBruteForce(ViewKind view, const CloudPoints& points)
    {
        const auto pixelOf = toPixels(view);
        std::mt19937 random(3);
        std::uniform_real_distribution<double> aside(-15, 15);
        int hits = 0;
        for (int i = 0; i < 200; ++i) {
            const QPointF mouse =
                pixelOf(points[random() % points.size()]) + QPointF(aside(random), aside(random));
            const auto pixels = [&](const auto& p) { return QLineF(pixelOf(p), mouse).length(); };
            const auto nearest = std::ranges::min(points, {}, pixels);
            const auto hit = context().input.pickPointCloudAt(view, mouse);
            ASSERT_EQ(hit.has_value(), pixels(nearest) <= 8);
            if (!hit)
                continue;
            ++hits;
            EXPECT_EQ(std::tie(hit->x, hit->y, hit->z), std::tie(nearest.x, nearest.y, nearest.z));
        }
        EXPECT_GT(hits, 30);
        EXPECT_LT(hits, 200);
    }
};

} // namespace

TEST_F(PointCloudPickControllerTest, PlanarPicksAgreeWithBruteForce)
{
    const ViewKind view = ViewKind::Planar;
    expectPicksLikeBruteForce(view, load(view, "a", {.count = 2000}, InMemory));
    expectPicksLikeBruteForce(view, load(view, "b", {.count = 2000, .seed = 2}, Packed));
}

TEST_F(PointCloudPickControllerTest, ProjectedPicksSearchAllVisibleLayers)
{
    const ViewKind view = ViewKind::Projected;
    const CloudPoints first = load(view, "a", {.count = 1000}, InMemory);
    const QString firstId = layerIds(view).value(0);
    const CloudPoints second = load(view, "b", {.count = 1000, .seed = 2}, Packed);
    CloudPoints both = first;
    both.insert(both.end(), second.begin(), second.end());
    expectPicksLikeBruteForce(view, both);

    const osg::Matrixd upright = context().views.view<Projected3DWidget>().viewProjectionMatrix();
    mouse(view, QEvent::MouseButtonPress, {300, 300}, Qt::MiddleButton);
    mouse(view, QEvent::MouseMove, {340, 200}, Qt::MiddleButton);
    mouse(view, QEvent::MouseButtonRelease, {340, 200}, Qt::MiddleButton);
    ASSERT_TRUE(waitUntil([&] {
        return context().views.view<Projected3DWidget>().viewProjectionMatrix() != upright;
    }));
    expectPicksLikeBruteForce(view, both);

    layerItem(view, firstId).setCheckState(0, Qt::Unchecked);
    expectPicksLikeBruteForce(view, second);
}

TEST_F(PointCloudPickControllerTest, TheProjectedReadoutIsThatOfThePointUnderTheMouse)
{
    const ViewKind view = ViewKind::Projected;
    const CloudPoints points = load(view, "a", {.count = 200'000}, Packed);
    for (const int i : {100'001, 120'003}) { // too fine for the overview
        const auto& p = points[i];
        mouse(view, QEvent::MouseMove, toPixels(view)(p));
        const auto expected =
            QString::asprintf("东: %.2f m  北: %.2f m  高: %.2f m", p.x, p.y, p.z);
        EXPECT_TRUE(waitUntil([&] { return context().messages.readout() == expected; },
                              std::chrono::seconds(10)))
            << context().messages.readout().toStdString();
    }
}

TEST_F(PointCloudPickControllerTest, ARoofIsClickedBetweenItsPointsToo)
{
    CloudPoints points;
    for (double x = 0; x < 60; x += 0.5)
        for (double y = 0; y < 60; y += 0.5)
            points.push_back(
                {.x = x, .y = y, .z = std::max(std::abs(x - 30), std::abs(y - 30)) < 5 ? 8.0 : 0});
    WriteCloud(data.utf8Path("house.las"), points);
    const ViewKind view = ViewKind::Projected;
    show(view, data.path("house.las"));

    // So near that the points lie 20 pixels apart.
    auto& window3D = context().views.view<Projected3DWidget>();
    const osg::Vec3d middle(30, 30, 8);
    const double away = 0.025 * window3D.height() / 2 / std::tan(osg::PI / 12);
    window3D.viewer()->getCameraManipulator()->setByInverseMatrix(
        osg::Matrixd::lookAt(middle + osg::Vec3d(0, -0.7, 0.7) * away, middle, {0, 0, 1}));
    for (double x = 26; x < 34; x += 0.6) {
        for (double y = 28; y < 33; y += 0.7) {
            const QPointF mouse = toPixels(view)({.x = x, .y = y, .z = 8});
            const auto point = context().input.pickPointCloudAt(view, mouse);
            const auto place = window3D.pickSurfacePoint(mouse);
            EXPECT_EQ(point ? point->z : 8, 8) << x << ' ' << y;
            ASSERT_TRUE(place && place->isOnSurface);
            EXPECT_LT((*place - osg::Vec3d(x, y, 8)).length(), 1e-3);
        }
    }
}

TEST_F(PointCloudPickControllerTest, TheMapTakesHeightsFromASparseCloudAndNoneFromBesideADenseOne)
{
    const ViewKind view = ViewKind::Projected;
    const auto heightAt = [&](double east, double north) {
        return context().views.view<Projected3DWidget>().exactGroundHeight(east, north);
    };
    CloudPoints dense = load(view, "dense", {.count = 20'000}, InMemory);
    std::ranges::sort(dense, {}, &JqDomain::PointCloudPackagePoint::x);
    for (const double beside : {8.0, 16.0, 64.0}) // from there, only three points are so near
        EXPECT_FALSE(heightAt(dense[2].x - beside, 3'380'050)) << beside;

    CloudPoints sparse;
    for (int i = 0; i < 100; ++i)
        sparse.push_back(
            {.x = 600'000 + 25.0 * (i % 10), .y = 3'380'000 + 25.0 * (i / 10), .z = 7});
    WriteCloud(data.utf8Path("sparse.las"), sparse);
    show(view, data.path("sparse.las"));
    for (double aside = 0; aside < 225; aside += 9)
        EXPECT_EQ(heightAt(600'000 + aside, 3'380'112), 7) << aside;
}

TEST_F(PointCloudPickControllerTest, NothingIsPickedOutsideTheProjectedView)
{
    const ViewKind view = ViewKind::Projected;
    const auto point = load(view, "a", {.count = 50}, InMemory)[25];
    const auto pickFrom = [&](double eastward) {
        const osg::Vec3d centre(point.x + eastward, point.y, point.z), half(5, 5, 0);
        context().views.view<Projected3DWidget>().zoomToBounds({centre - half, centre + half});
        return context().input.pickPointCloudAt(view, toPixels(view)(point));
    };
    EXPECT_TRUE(pickFrom(1));
    EXPECT_FALSE(pickFrom(50));
}

TEST_F(PointCloudPickControllerTest, AClickShowsThePointAndSnappingFollowsItsSwitch)
{
    const ViewKind view = ViewKind::Planar;
    const auto point = load(view, "测区.1", {.count = 50}, InMemory)[25];
    const QPointF near = toPixels(view)(point) + QPointF(2, 1);
    click(view, near);
    EXPECT_TRUE(
        QToolTip::text().startsWith(QString("图层：测区.1\n东坐标：%1 m").arg(point.x, 0, 'f', 6)));

    InputRouter& input = context().input;
    EXPECT_FALSE(input.queryPointCloudFocusDetail(view, {-50, -50}));
    EXPECT_TRUE(input.pickedLayerId().isEmpty());
    EXPECT_EQ(input.queryPointCloudFocusDetail(view, near).value().z, point.z);
    EXPECT_EQ(input.pickedLayerId().toText(), layerIds(view).value(0));
    run(Command::PointSnap);
    EXPECT_FALSE(input.queryPointCloudFocusDetail(view, near));
}

TEST_F(PointCloudPickControllerTest, TheStripsOfAMergeServeWhileNoCloudIsLoaded)
{
    const CloudPoints points = WriteCloud(data.utf8Path("strip.las"), {.count = 50});
    const auto store =
        std::make_shared<DeVozIO::DirectLasLodStore>(std::vector{data.utf8Path("strip.las")});
    ASSERT_TRUE(store->Build({}, {}, nullptr));
    window->controllers().picking.setMergeStore(store);
    EXPECT_TRUE(context().commands.action(Command::PointCloudProfile).isEnabled());

    const ViewKind view = ViewKind::Planar;
    context().views.view<OsgPlanarWidget>().zoomToExtent({500'000, 500'100, 3'380'000, 3'380'100});
    const auto pick = [&] {
        return context().input.pickPointCloudAt(view, toPixels(view)(points[9]));
    };
    EXPECT_EQ(pick().value().layerId.toText(), "merged_pointcloud");
    load(view, "far", {.count = 50, .east = 600'000}, InMemory);
    EXPECT_FALSE(pick());
}
