#include "MergeFixture.h"

#include "LasReader.h"
#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/TestCloud.h"

using namespace JqDomain;
using JqTest::MadeUpFlight;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

Las::PointBlock PointsOf(const std::string& path)
{
    Las::PointBlock block;
    Las::Reader(path).Read(block);
    return block;
}

class ReviewFile : public MergeFixture {
protected:
    ReviewFile() { Prepare({}); }

    void Prepare(const MadeUpFlight& flight)
    {
        JqTest::WriteTwoFlights(folder.utf8Path(), flight);
        request.sources = Discover().sources;
        model = Processor::ComputeBoundaryModel(request.sources);
        EXPECT_EQ(model.message, "已为 2 个来源生成分界多边形和 2 条航迹折线。");
        request.boundaryPolygons = model.boundaryPolygons;
    }

    PointCloudMergeResult Merge(const QString& name = "m.las",
                                JqShared::CancelCallback canceled = {})
    {
        request.outputReviewFilePath = output.utf8Path(name);
        return Processor::Merge(
            request, [&](const auto& report) { stage = report.stage; }, canceled);
    }

    std::vector<std::uint64_t> DeletedOfEach(const QString& name = "m.las")
    {
        const auto result = Merge(name);
        EXPECT_TRUE(result.success) << result.message;
        std::vector<std::uint64_t> counts;
        std::ranges::transform(result.sources, std::back_inserter(counts),
                               &PointCloudMergeSourceSummary::deletedPoints);
        return counts;
    }

    void RewriteSecondCloud(Las::PointFormat format, int epsg = 4549) const
    {
        MadeUpFlight{.corners = {{0, 0}, {800, 0}}, .epsg = epsg}.WriteCloud(
            request.sources[1].pointCloudPath, {1, 231}, {199, 569}, 2, format);
    }

    JqTest::TempFolder output;
    PointCloudMergeRequest request;
    PointCloudMergeBoundaryModel model;
    int stage = 0;
};

} // namespace

// Run it by name after a change to the made-up flights.
TEST_F(ReviewFile, DISABLED_WriteTheSample)
{
    JqTest::WriteTwoFlights(JqTest::SamplePath("Terrolan/merge").toStdString());
}

TEST_F(ReviewFile, HoldsEveryPointUnchangedButForItsClass)
{
    RewriteSecondCloud({6});
    ASSERT_EQ(
        Merge("m.laz").message,
        "点云阶梯接边完成：共 34000 点，保留 32000 点（接边补点 0、无竞争端部 0），删除标记 2000 点，独立空间组 1 个。");
    EXPECT_EQ(output.files(), QStringList{"m.laz"});
    const Las::Header header = Las::ReadHeader(output.utf8Path("m.laz"));
    EXPECT_TRUE(header.compressed);
    EXPECT_EQ(header.layout.format.id, 6);
    EXPECT_EQ(Las::DeclaredSpatialReference(header).Description(), "EPSG:4549");

    const Las::PointBlock merged = PointsOf(output.utf8Path("m.laz"));
    std::size_t next = 0;
    for (const bool later : {false, true}) {
        const Las::PointBlock source = PointsOf(request.sources[later].pointCloudPath);
        for (std::size_t i = 0; i < source.Size(); ++i, ++next) {
            ASSERT_THAT(merged.Position(next),
                        testing::Pointwise(testing::DoubleNear(1e-8), source.Position(i)));
            ASSERT_EQ(merged.GpsTime(next), source.GpsTime(i));
            ASSERT_EQ(merged.Classification(next),
                      (source.Y(i) > 3400248) == later ? 21 + later : 12);
        }
    }
}

TEST_F(ReviewFile, HoldsThePointsOfFilesWhoseHeadersStateNoExtent)
{
    for (const PointCloudMergeSource& source : request.sources)
        JqTest::SetHeaderExtent(source.pointCloudPath, {});
    EXPECT_THAT(Merge().warning, testing::HasSubstr("的文件头范围与点不符"));
    const auto merged = PointsOf(output.utf8Path("m.las")),
               source = PointsOf(request.sources[1].pointCloudPath);
    ASSERT_EQ(merged.Size(), 34000u);
    EXPECT_THAT(merged.Position(33999),
                testing::Pointwise(testing::DoubleNear(1e-8), source.Position(16999)));
}

TEST_F(ReviewFile, BringsTwoKindsOfGpsTimeToOne)
{
    const auto& [first, second] = std::tie(request.sources[0], request.sources[1]);
    const auto expected = PointsOf(second.pointCloudPath);
    MadeUpFlight{.corners = {{0, 0}, {800, 0}}, .startTime = 2300 * 604800.0 + 2000 - 1e9}
        .WriteCloud(second.pointCloudPath, {1, 231}, {199, 569});
    for (const bool adjustedFirst : {false, true}) {
        if (adjustedFirst) {
            std::swap(request.sources[0], request.sources[1]);
            const QString name = "b_20240501100000.las";
            folder.write(name, folder.read(name).replace(6, 1, "\1")); // now the header says so too
        }
        const QString output_ = QString::number(adjustedFirst) + ".las";
        EXPECT_THAT(Merge(output_).warning, StartsWith("各架次的 GPS 时间类型不同"));
        EXPECT_FALSE(Las::ReadHeader(output.utf8Path(output_)).HasAdjustedStandardGpsTime());
        const auto merged = PointsOf(output.utf8Path(output_));
        for (const std::size_t i : {0, 16999})
            EXPECT_NEAR(merged.GpsTime(adjustedFirst ? i : 17000 + i), expected.GpsTime(i), 1e-6);
    }
}

TEST_F(ReviewFile, DoesNotDependOnHowTheSurveyIsTurned)
{
    for (const double rotation : {0.0, 0.4, 1.5708, 2.9, 4.4}) {
        Prepare({.rotation = rotation});
        EXPECT_THAT(DeletedOfEach(QString::number(rotation) + ".las"),
                    ElementsAre(testing::AllOf(testing::Ge(1050), testing::Le(1100)),
                                testing::AllOf(testing::Ge(850), testing::Le(900))))
            << rotation;
    }
}

TEST_F(ReviewFile, DoesNotDependOnTheTrajectorysRate)
{
    for (const auto& [speed, rate] : {std::pair{10, 10}, {10, 25}, {15, 25}, {10, 50}, {10, 200}}) {
        SCOPED_TRACE(rate);
        Prepare({.speed = double(speed), .recordsPerSecond = double(rate)});
        for (const auto& polygon : request.boundaryPolygons) {
            const auto [west, east] = std::ranges::minmax(polygon.ring, {}, &CoordinatePoint::x);
            EXPECT_NEAR(west.x, 500000 - 52, 15);
            EXPECT_NEAR(east.x, 500200 + 52, 15);
        }
        EXPECT_THAT(DeletedOfEach(QString("%1-%2.las").arg(speed).arg(rate)),
                    ElementsAre(1100, 900));
    }
}

TEST_F(ReviewFile, AWayThatIsLongerThanAllLinesIsNoLine)
{
    MadeUpFlight flight{.corners = MadeUpFlight::Lawnmower({0, 0}, 200, 3)};
    flight.corners.insert(flight.corners.begin(), {-600, -800});
    flight.startTime -= 100;
    flight.WriteSbet(request.sources[0].sbetPaths[0]);
    request.boundaryPolygons = Processor::ComputeBoundaryModel(request.sources).boundaryPolygons;
    EXPECT_THAT(DeletedOfEach(), ElementsAre(1100, 900));
}

TEST_F(ReviewFile, FollowsTheMeasuredSwaths)
{
    DeVozIO::DirectLasLodStore store(
        {request.sources[0].pointCloudPath, request.sources[1].pointCloudPath});
    ASSERT_TRUE(store.Build({}, {}, nullptr));
    request.boundaryPolygons =
        Processor::RebuildCoverageWithScanWidth(model, store, {}).boundaryPolygons;
    EXPECT_NEAR(std::ranges::max(request.boundaryPolygons[0].ring, {}, &CoordinatePoint::y).y,
                3400229.85, 0.02);
    EXPECT_THAT(DeletedOfEach(), ElementsAre(2000, 0));
}

TEST_F(ReviewFile, FollowsADraggedBoundaryAndGivesItsEdgeToTheFirst)
{
    for (auto& polygon : request.boundaryPolygons)
        for (CoordinatePoint& vertex : polygon.ring)
            if (std::abs(vertex.y - 3400248) < 1)
                vertex.y = 3400261;
    EXPECT_THAT(DeletedOfEach(), ElementsAre(400, 1600));
}

TEST_F(ReviewFile, ThinnedCloudsOverlapNoMoreThanDenseOnes)
{
    for (const bool later : {false, true}) {
        const double east = later ? 3 : 1, north = later ? 231 : -69;
        MadeUpFlight{.corners = {{0, 0}, {800, 0}}}.WriteCloud(
            request.sources[later].pointCloudPath, {east, north}, {east + 200, north + 335}, 5);
    }
    EXPECT_THAT(DeletedOfEach(), ElementsAre(4 * 41, 4 * 41));
}

TEST_F(ReviewFile, APatchFlownAgainAmidTheFirstFlightReplacesItThere)
{
    MadeUpFlight first{.corners = MadeUpFlight::Lawnmower({0, 0}, 800, 8)},
        again{.corners = MadeUpFlight::Lawnmower({300, 300}, 200, 3), .startTime = 90000};
    first.WriteSbet(request.sources[0].sbetPaths[0]);
    first.WriteCloud(request.sources[0].pointCloudPath, {1, 1}, {799, 699});
    again.WriteSbet(request.sources[1].sbetPaths[0]);
    again.WriteCloud(request.sources[1].pointCloudPath, {301, 301}, {499, 499});
    request.boundaryPolygons = Processor::ComputeBoundaryModel(request.sources).boundaryPolygons;
    EXPECT_THAT(DeletedOfEach(), ElementsAre(10000, 0));

    // A corner that was dragged over the opposite edge leaves two triangles to the patch.
    auto& ring = request.boundaryPolygons[1].ring = {};
    for (const auto& [east, north] : {std::pair{290, 290}, {510, 510}, {510, 290}, {290, 510}})
        ring.push_back({500000.0 + east, 3400000.0 + north});
    const auto deleted = DeletedOfEach("crossed.las");
    EXPECT_EQ(deleted[0] + deleted[1], 10000u);
    EXPECT_NEAR(deleted[0], 5000, 100);
}

TEST_F(ReviewFile, WithoutDatesInTheNamesTheFlightsThemselvesTellWhichWasLater)
{
    constexpr double weekAndTimeOfWeek = 600 * 604800.0;
    const struct {
        double first, again;
    } cases[] = {{100000, 190000}, {weekAndTimeOfWeek + 190000, weekAndTimeOfWeek + 704800}};
    const auto write = [&](int source, const QString& name, const MadeUpFlight& flight,
                           JqTest::MadeUpFlight::EastNorth from, int width, int written) {
        const QString sbet = folder.path(name + "_sbet.out");
        request.sources[source] = {
            name.toStdString(), folder.utf8Path(name + ".las"), {sbet.toStdString()}};
        flight.WriteSbet(sbet.toStdString());
        flight.WriteCloud(request.sources[source].pointCloudPath, from,
                          {from.east + width, from.north + width});
        QFile file(sbet);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) &&
                    file.setFileTime(QDateTime({2024, 5, 4}, {12, written}, Qt::UTC),
                                     QFileDevice::FileModificationTime));
    };
    for (const auto& [first, again] : cases) {
        write(0, "补飞",
              {.corners = MadeUpFlight::Lawnmower({300, 300}, 200, 3), .startTime = again},
              {301, 301}, 198, 0);
        write(1, "东区", {.corners = MadeUpFlight::Lawnmower({0, 0}, 800, 8), .startTime = first},
              {1, 1}, 698, 30);
        const auto divided = Processor::ComputeBoundaryModel(request.sources);
        ASSERT_TRUE(divided.success) << divided.message;
        request.boundaryPolygons = divided.boundaryPolygons;
        EXPECT_THAT(DeletedOfEach(QString::number(first) + ".las"), ElementsAre(0, 10000));
    }
}

TEST_F(ReviewFile, AFlightThatALaterOneCoversIsNamed)
{
    MadeUpFlight{.corners = MadeUpFlight::Lawnmower({-100, -100}, 400, 5), .startTime = 2000}
        .WriteSbet(request.sources[1].sbetPaths[0]);
    EXPECT_THAT(Processor::ComputeBoundaryModel(request.sources).message,
                testing::HasSubstr("来源 20240501090000 已被后飞的架次全部覆盖"));
}

TEST_F(ReviewFile, GroundThatNoBoundaryHoldsGoesToTheNearest)
{
    for (CoordinatePoint& vertex : request.boundaryPolygons[0].ring)
        vertex.y = std::min(vertex.y, 3400240.0);
    const auto result = Merge();
    EXPECT_EQ(result.sources[0].deletedPoints, 1300u);
    EXPECT_EQ(result.sources[1].deletedPoints, 700u);
    EXPECT_EQ(result.warning, "");
}

TEST_F(ReviewFile, AFlightThatLiesHigherIsNamed)
{
    for (const auto& [height, warning] :
         {std::pair{20.1, ""},
          {20.8, "来源 20240501090000 与 20240501100000 在重叠处的高程相差约 0.80 米，"
                 "接缝处会有台阶，请核对各架次的基站坐标。"}}) {
        MadeUpFlight{.corners = {{0, 0}, {800, 0}}, .groundHeight = height}.WriteCloud(
            request.sources[1].pointCloudPath, {1, 231}, {199, 569});
        EXPECT_EQ(Merge(QString::number(height) + ".las").warning, warning);
    }
}

TEST_F(ReviewFile, WithoutPolygonsTheFirstKeepsItsSwath)
{
    request.boundaryPolygons.clear();
    const auto deleted = DeletedOfEach();
    const auto result = Merge("again.las");
    EXPECT_THAT(result.warning, StartsWith("没有分界多边形"));
    EXPECT_THAT(result.message, testing::EndsWith(result.warning));
    ASSERT_EQ(deleted.size(), 2u);
    EXPECT_NEAR(deleted[0], 900, 50);
    EXPECT_NEAR(deleted[1], 1100, 50);
}

TEST_F(ReviewFile, ReplacesNoFile)
{
    output.write("a.las", "mine");
    EXPECT_EQ(Merge("a.las").message, "复核文件已存在，请选择新的输出路径。");
    const auto arrivesMeanwhile = [&] { return output.write("c.las", "new").isEmpty(); };
    EXPECT_EQ(Merge("c.las", [&] { return stage == 5 && arrivesMeanwhile(); }).message,
              "点云阶梯接边失败：复核文件校验通过，但无法改名为正式输出文件。");
    EXPECT_EQ(output.files(), (QStringList{"a.las", "c.las"}));
    EXPECT_EQ(output.read("c.las"), "new");
}

TEST_F(ReviewFile, AFailureLeavesNothingBehind)
{
    EXPECT_TRUE(Merge("m.las", [&] { return stage == 5; }).canceled);
    {
        const JqTest::FullDisk full(100000);
        EXPECT_THAT(Merge().message, StartsWith("点云阶梯接边失败："));
    }
    folder.write("b_20240501100000.las", folder.read("b_20240501100000.las").chopped(500));
    EXPECT_THAT(Merge().message, StartsWith("点云阶梯接边失败："));
    for (const auto& [format, epsg] : {std::pair{3, 4549}, {1, 4548}}) {
        RewriteSecondCloud({format}, epsg);
        EXPECT_EQ(Merge().message, "点云阶梯接边失败：输入点云的坐标系或标准点维度不一致。");
    }
    request.secondRetainedClass = 12;
    EXPECT_THAT(Merge().message, StartsWith("两个保留分类"));
    EXPECT_EQ(output.files(), QStringList());
}

TEST_F(ReviewFile, NoBoundaryComesFromCloudsInAnotherSystemOrLinesFlownAtAnotherTime)
{
    RewriteSecondCloud({1}, 4548);
    EXPECT_EQ(Processor::ComputeBoundaryModel(request.sources).message,
              "点云的坐标系与其他架次不同，无法合并：20240501100000");
    RewriteSecondCloud({1});
    EXPECT_EQ(Processor::ComputeBoundaryModel(request.sources).message,
              "分界多边形计算失败：来源 20240501100000 没有 LAS 时间支持的有效测线。");
}
