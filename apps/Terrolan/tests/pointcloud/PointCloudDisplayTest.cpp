#include "DialogDriver.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "pointcloud/DirectLasLodQueryController.h"
#include "pointcloud/JqcLodQueryController.h"
#include "pointcloud/PointCloudLayer.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/TestCloud.h"

#include <QCoreApplication>
#include <QFile>
#include <gmock/gmock.h>
#include <osgUtil/CullVisitor>

#include <set>

using namespace Terrolan;
using namespace JqDomain;
using namespace JqTest;

namespace {

/// 160,000 points on 100 × 100 m: a package of 16 tiles and three levels.
class PointCloudDisplay : public testing::Test {
protected:
    static constexpr TestCloud Cloud = {.count = 160'000};
    static constexpr MapExtent All = {500'000, 500'100, 3'380'000, 3'380'100};
    static constexpr MapExtent Middle = {500'040, 500'060, 3'380'040, 3'380'060};

    PointCloudPackageInfo pack() const
    {
        return DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
                   {{las}, package.toStdString(), {}, 10'000, 10'000, 10'000})
            .info;
    }

    std::shared_ptr<DeVozIO::DirectLasLodStore> store() const
    {
        auto built = std::make_shared<DeVozIO::DirectLasLodStore>(std::vector{las});
        EXPECT_TRUE(built->Build({}, {}, nullptr));
        return built;
    }

    PointCloudViewRequest request(const MapExtent& box, std::uint64_t key = 0) const
    {
        PointCloudViewRequest made;
        made.packagePath = package;
        made.dataBounds = All;
        made.origin = {All.minX, All.minY, 0};
        made.viewBox = box;
        made.viewKey = key;
        return made;
    }

    std::size_t countIn(const MapExtent& box) const
    {
        return std::ranges::count_if(points, [&](const auto& p) { return box.Contains(p.x, p.y); });
    }

    static void look(JqcBlockStream& stream, int pixels)
    {
        stream.update(osg::Matrixd::ortho(All.minX, All.maxX, All.minY, All.maxY, -1e8, 1e8),
                      pixels, pixels, 1);
    }

    static std::multiset<double> settledTimes(const JqcBlockStream& stream)
    {
        EXPECT_TRUE(waitUntil([&] { return stream.isIdle(); }));
        std::multiset<double> times;
        stream.visitCachedPointsInRange(All, [&](const auto& p) { times.insert(p.gpsTime); });
        return times;
    }

    TempFolder folder;
    const std::string las = (folder.path() + "/a.las").toStdString();
    const QString package = folder.path() + "/a.JLAS";
    const CloudPoints points = WriteCloud(las, Cloud);
};

TEST_F(PointCloudDisplay, AStreamShowsEveryPointOnceAndReusesItsCache)
{
    JqcBlockStream stream(pack());
    look(stream, 50);
    EXPECT_LT(settledTimes(stream).size(), points.size() / 10);

    look(stream, 1000);
    std::multiset<double> expected;
    for (const auto& point : points)
        expected.insert(point.gpsTime);
    EXPECT_TRUE(settledTimes(stream) == expected);
    const unsigned blocks = stream.rootNode()->getNumChildren();
    EXPECT_EQ(stream.queryCount(), 2 * blocks);

    look(stream, 50);
    EXPECT_LT(settledTimes(stream).size(), points.size() / 10);
    EXPECT_EQ(stream.queryCount(), 2 * blocks);
    EXPECT_EQ(stream.reshowCount(), blocks);
}

TEST_F(PointCloudDisplay, ADenseTileIsShownInParts)
{
    constexpr std::uint64_t count = 700'000;
    WriteCloud(las, {.count = count, .width = 90, .shuffled = true});
    ASSERT_TRUE(DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
                    {{las}, package.toStdString(), {}, 2 * count})
                    .success);
    const PointCloudData data(package);
    ASSERT_EQ(data.info().finestTiles.size(), 1u);
    JqcBlockStream stream(data.info(), UINT16_MAX, data.rootPoints());
    look(stream, 2000);
    const auto times = settledTimes(stream);
    EXPECT_EQ(times.size(), count);
    EXPECT_EQ(std::set(times.begin(), times.end()).size(), count);
    EXPECT_GT(stream.rootNode()->getNumChildren(), 1u);
}

TEST_F(PointCloudDisplay, ACancelledStreamResumesAndAFailedBlockIsNotTriedAgain)
{
    JqcBlockStream stream(pack());
    look(stream, 50);
    stream.cancel();
    EXPECT_TRUE(settledTimes(stream).empty());
    look(stream, 50);
    const auto coarse = settledTimes(stream);
    ASSERT_FALSE(coarse.empty());

    QFile::resize(package, 100);
    look(stream, 1000);
    EXPECT_TRUE(settledTimes(stream) == coarse);
    EXPECT_FALSE(stream.lastError().isEmpty());
    const auto queries = stream.queryCount();
    look(stream, 1000);
    settledTimes(stream);
    EXPECT_EQ(stream.queryCount(), queries);
}

TEST_F(PointCloudDisplay, APackageGivesAnOverviewAndAWholeView)
{
    pack();
    PointCloudData data(package);
    EXPECT_EQ(data.displayedPointCount(), 40'000u);
    const auto& first = data.rootPoints().at(0);
    EXPECT_LT((osg::Vec3d(data.overviewPositions()->at(0)) + data.displayOrigin() -
               osg::Vec3d(first.x, first.y, first.z))
                  .length(),
              1e-4);

    data.loadWholeView();
    EXPECT_EQ(data.viewPositions()->size(), Cloud.count);
}

TEST_F(PointCloudDisplay, BothKindsOfCloudCanBeCancelledWhileTheyAreMade)
{
    pack();
    const auto stop = [] { return true; };
    EXPECT_THROW(PointCloudData(package, 0, {}, stop), std::runtime_error);
    EXPECT_THROW(DirectLasPointCloudData(*store(), 0, {}, stop), std::runtime_error);
}

TEST_F(PointCloudDisplay, TheFocusGetsAllItsPointsAndNoneTwice)
{
    pack();
    PointCloudViewRequest wanted = request(All);
    wanted.pointBudget = 50'000;
    wanted.focusValid = true;
    wanted.focusBox = Middle;
    const auto snapshot = BuildVisibleSnapshot(wanted);
    ASSERT_TRUE(snapshot.focusApplied);
    EXPECT_EQ(snapshot.centerLevel, 0);
    const auto outside = std::ranges::count_if(
        snapshot.query.points, [](const auto& p) { return !Middle.Contains(p.x, p.y); });
    EXPECT_EQ(snapshot.positions->size(), outside + countIn(Middle));

    const auto stopped = BuildVisibleSnapshot(wanted, [] { return true; });
    EXPECT_TRUE(stopped.canceled && !stopped.success && !stopped.positions);
}

TEST_F(PointCloudDisplay, ABurstOfPackageRequestsGivesOneWidenedAnswer)
{
    pack();
    JqcLodQueryController controller;
    std::vector<PointCloudVisibleSnapshot> answers;
    controller.setResultHandler([&](const auto& answer) { answers.push_back(answer); });
    controller.setSettleInterval(-5);
    for (int key = 1; key <= 10; ++key)
        controller.requestView(request(Middle, key));
    controller.requestView(request({NAN, 1, 0, 1}, 11));
    ASSERT_TRUE(waitUntil([&] { return !answers.empty(); }));

    controller.requestView(request(All, 12));
    QCoreApplication::processEvents(); // starts it
    controller.cancel();
    runQueuedCalls();
    ASSERT_EQ(answers.size(), 1u);
    EXPECT_EQ(answers[0].viewKey, 10u);
    EXPECT_EQ(answers[0].positions->size(), countIn({500'037, 500'063, 3'380'037, 3'380'063}));
}

TEST_F(PointCloudDisplay, OnlyTheInteractiveControllerAnswersWhileRequestsKeepComing)
{
    DirectLasLodQueryController controller;
    controller.setStore(store());
    std::vector<std::uint64_t> keys;
    controller.setResultHandler([&](const DirectLasQueryResult& result, std::uint64_t key) {
        EXPECT_THAT(result.points.size(), testing::AllOf(testing::Gt(0u), testing::Le(137u)));
        keys.push_back(key);
    });
    for (int key = 1; key <= 5; ++key)
        controller.requestView(All, 137, key);
    ASSERT_TRUE(waitUntil([&] { return !keys.empty(); }));

    controller.setInteractive(true);
    ASSERT_TRUE(waitUntil([&] {
        controller.requestView(All, 137, 7);
        return keys.size() >= 3;
    }));
    keys.resize(3); // one turn of the event loop may bring two
    EXPECT_THAT(keys, testing::ElementsAre(5, 7, 7));
}

TEST_F(PointCloudDisplay, ResidentBlocksHoldEveryPointInAnOrderThatThinsEvenly)
{
    const DirectLasPointCloudData data(*store());
    std::size_t total = 0;
    for (unsigned i = 0; i < data.residentRoot()->getNumChildren(); ++i) {
        osg::Drawable& block = *data.residentRoot()->getChild(i)->asGeode()->getDrawable(0);
        const auto& vertices = static_cast<osg::Vec3Array&>(*block.asGeometry()->getVertexArray());
        total += vertices.size();
        osg::BoundingBox firstFew;
        for (std::size_t n = 0; n < std::min<std::size_t>(256, vertices.size()); ++n)
            firstFew.expandBy(vertices[n]);
        EXPECT_GT(firstFew.radius(), 0.9 * block.getBoundingBox().radius());
    }
    EXPECT_EQ(total, points.size());
}

TEST_F(PointCloudDisplay, AResidentBlockDrawsAsManyPointsInANarrowViewAsInAWideOne)
{
    const DirectLasPointCloudData data(*store());
    osg::Geometry& block =
        *data.residentRoot()->getChild(0)->asGeode()->getDrawable(0)->asGeometry();
    // From so far that a sphere around the block is 20 pixels across.
    const osg::BoundingBox box = block.getBoundingBox();
    const double distance = box.radius() * 1000 / std::tan(osg::DegreesToRadians(15.0)) / 20;
    const osg::Matrixd view = osg::Matrixd::translate(-box.center() - osg::Vec3(0, 0, distance));
    const osg::Vec3 size = (box._max - box._min) * (10 / box.radius());
    for (const int width : {3000, 300}) {
        static_cast<osg::DrawArrays&>(*block.getPrimitiveSet(0)).setCount(0);
        const osg::ref_ptr visitor = new osgUtil::CullVisitor;
        visitor->pushViewport(new osg::Viewport(0, 0, width, 1000));
        visitor->pushProjectionMatrix(
            new osg::RefMatrix(osg::Matrixd::perspective(30, width / 1000.0, 1, 1e5)));
        visitor->pushModelViewMatrix(new osg::RefMatrix(view), osg::Transform::ABSOLUTE_RF);
        block.getCullCallback()->asDrawableCullCallback()->cull(visitor, &block,
                                                                &visitor->getRenderInfo());
        const double expected = 2 * size.x() * size.y();
        // The cloud isn't flat, which takes a few more.
        EXPECT_NEAR(block.getPrimitiveSet(0)->getNumIndices(), expected, 0.1 * expected) << width;
    }
}

TEST(ResidentDrawCount, FollowsThePixelsWithoutFlicker)
{
    const auto pixelsFor = [](double points) { return (points + 0.5) / 2; };
    EXPECT_EQ(ResidentDrawCount(1, 10, 200), 200);
    EXPECT_EQ(ResidentDrawCount(1, 5000, 5000), 256);
    EXPECT_EQ(ResidentDrawCount(pixelsFor(1000), 950, 5000), 950);
    EXPECT_EQ(ResidentDrawCount(pixelsFor(1100), 950, 5000), 1100);
    EXPECT_EQ(ResidentDrawCount(HUGE_VAL, 4990, 5000), 5000);
}

} // namespace
