#include "LasReader.h"
#include "ModalAnswers.h"
#include "WindowEvents.h"
#include "WorkbenchTest.h"
#include "merge/MadeUpFlight.h"
#include "merge/MergePreparation.h"
#include "planar/PlanarPictures.h"
#include "pointcloud/TestCloud.h"
#include "workbench/Controllers.h"

#include <QLineEdit>
#include <QTreeWidget>

using namespace JqTest;
using namespace Terrolan;
using testing::HasSubstr;

namespace {

constexpr double East = 500000, North = 3400000, Seam = 229.85;

class MergeWorkbench : public WorkbenchTest {
protected:
    MergeWorkbench() { WriteTwoFlights(flights.utf8Path()); }

    MergeController& merge() const { return window->controllers().merge; }
    OsgPlanarWidget& view() const { return context().views.view<OsgPlanarWidget>(); }
    QPointF at(double east, double north) const
    {
        return PixelOf(view(), East + east, North + north);
    }
    bool says(const QString& text) const { return showsText(merge().panel(), text); }
    void finish() const
    {
        ASSERT_TRUE(waitUntil([&] { return !merge().isBusy(); }));
    }

    void scan(const QString& folder)
    {
        answers.choose(folder);
        run(Command::ChooseMergeDirectory);
        finish();
    }

    void execute()
    {
        dropFiles(*editor<QLineEdit>(merge().panel(), "复核文件："), {output.path("merged.las")});
        run(Command::ExecuteMerge);
    }

    TempFolder flights, output;
    ModalAnswers answers;
};

} // namespace

TEST_F(MergeWorkbench, AFolderBecomesOneCloudAlongTheMeasuredSeam)
{
    scan(flights.path());
    ASSERT_TRUE(says("分界多边形已生成，可在二维视图中编辑。"));
    EXPECT_TRUE(Shows(view(), East + 220, North + Seam, {64, 217, 140}));
    EXPECT_TRUE(context().commands.action(Command::PointCloudProfile).isEnabled());
    auto* tree = merge().panel().findChild<QTreeWidget*>();
    tree->setCurrentItem(tree->topLevelItem(1)->child(0));
    EXPECT_TRUE(Shows(view(), East + 100, North + 400, Qt::cyan));
    for (int east = 10; east < 190; east += 20)
        EXPECT_TRUE(Shows(view(), East + east, North + 100, {242, 140, 64})) << east;

    execute();
    finish();
    EXPECT_THAT(log(), HasSubstr("共 34000 点，保留 32000 点"));
    execute();
    EXPECT_TRUE(says("输出文件已存在，请选择新的路径。"));
}

TEST_F(MergeWorkbench, AStrayPointLeavesTheFlightsLarge)
{
    const std::string path = flights.utf8Path("a_20240501090000.las");
    const std::int32_t place[] = {-400'000'000, -2'000'000'000}; // in millimetres from its flight
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    std::uint32_t firstPoint = 0;
    file.seekg(96).read(reinterpret_cast<char*>(&firstPoint), sizeof firstPoint);
    file.seekp(firstPoint).write(reinterpret_cast<const char*>(place), sizeof place);
    file.close();
    SetHeaderExtent(path, {East - 400'000, East + 199, North - 2'000'000, North + 269});
    scan(flights.path());
    EXPECT_GT(at(200, 0).x() - at(0, 0).x(), 50);
}

TEST_F(MergeWorkbench, DraggedAndInsertedVerticesDecideWhoKeepsAPoint)
{
    scan(flights.path());
    const auto& ring = merge().polygons()[0].ring;
    const std::size_t corners = ring.size();
    click(ViewKind::Planar, at(100, -70));
    const MenuAnswers menu{"插入节点"};
    const auto bottom = std::ranges::min(ring, {}, &JqDomain::CoordinatePoint::y);
    click(ViewKind::Planar, at(100, bottom.y - North), Qt::RightButton);
    ASSERT_EQ(ring.size(), corners + 1);

    for (const JqDomain::CoordinatePoint vertex : std::vector(ring)) {
        if (vertex.y < North + 200)
            continue;
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, at(vertex.x - East, vertex.y - North),
              Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseMove, at(vertex.x - East, 260), Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseButtonRelease, at(vertex.x - East, 260),
              Qt::LeftButton);
    }
    execute();
    finish();
    Las::PointBlock points;
    Las::Reader(output.utf8Path("merged.las")).Read(points);
    for (std::size_t i = 0; i < points.Size(); ++i)
        ASSERT_EQ(points.Classification(i), (points.Y(i) < North + 260) != (i < 17000) ? 12
                                            : i < 17000                                ? 21
                                                                                       : 22);
}

TEST_F(MergeWorkbench, TheCommonSeamIsEditedAsOneLine)
{
    scan(flights.path());
    const auto sharedCorners = [&] {
        const auto &first = merge().polygons()[0].ring, &second = merge().polygons()[1].ring;
        return std::ranges::count_if(
            first, [&](const auto& corner) { return std::ranges::count(second, corner) == 1; });
    };
    click(ViewKind::Planar, at(100, -70));
    EXPECT_TRUE(Shows(view(), East + 220, North + Seam, {255, 224, 20})) << "over the neighbour";
    ASSERT_EQ(sharedCorners(), 2);
    const MenuAnswers menus({"插入节点", "删除节点"});
    click(ViewKind::Planar, at(100, Seam), Qt::RightButton);
    EXPECT_EQ(sharedCorners(), 3);
    click(ViewKind::Planar, at(100, Seam), Qt::RightButton);
    EXPECT_EQ(sharedCorners(), 2);
}

TEST_F(MergeWorkbench, CorrectionsAreNotLostWithoutAQuestion)
{
    scan(flights.path());
    click(ViewKind::Planar, at(100, -70));
    const MenuAnswers menu{"插入节点"};
    click(ViewKind::Planar, at(100, Seam), Qt::RightButton);
    const std::size_t corners = merge().polygons()[0].ring.size();
    answers.answer(QMessageBox::No);
    scan(flights.path());
    answers.answer(QMessageBox::No);
    run(Command::ClearMergeData);
    ASSERT_EQ(merge().polygons().size(), 2u);
    EXPECT_EQ(merge().polygons()[0].ring.size(), corners);
    answers.answer(QMessageBox::Yes);
    run(Command::ClearMergeData);
    EXPECT_TRUE(merge().polygons().empty());
}

TEST_F(MergeWorkbench, AReviewFileGoesAmongTheFlightsByItsNameAloneAndIsNoFlight)
{
    scan(flights.path());
    merge().panel().setOutputPath("b_20240501100000合并.laz");
    run(Command::ExecuteMerge);
    finish();
    ASSERT_TRUE(flights.files().contains("b_20240501100000合并.laz"));
    scan(flights.path());
    EXPECT_TRUE(says("分界多边形已生成，可在二维视图中编辑。"));
    EXPECT_TRUE(says("以前合并出的 1 个复核文件不是架次，已略过。"));
    EXPECT_EQ(merge().polygons().size(), 2u);
    ASSERT_TRUE(QFile::remove(flights.path("a_20240501090000.las")));
    scan(flights.path());
    EXPECT_TRUE(says("至少需要两个点云文件。目录中以前合并出的 1 个复核文件不是架次"));
}

TEST_F(MergeWorkbench, AFailedScanLeavesNothingOfTheFolderBefore)
{
    scan(flights.path());
    const TempFolder other;
    for (const char* name : {"a.las", "b.las", "x_sbet.out"})
        other.write(name, "damaged");
    scan(other.path());
    EXPECT_TRUE(says("自动匹配失败：SBET 文件大小无效"));
    EXPECT_TRUE(merge().polygons().empty());
    execute();
    EXPECT_TRUE(says("请先选择目录并识别。"));
}

TEST_F(MergeWorkbench, WhileBusyNoFolderIsAskedForAndClearingOnlyCancels)
{
    scan(flights.path());
    execute();
    run(Command::ChooseMergeDirectory);
    run(Command::ClearMergeData);
    finish();
    EXPECT_EQ(output.files(), says("已取消。") ? QStringList() : QStringList{"merged.las"});
    EXPECT_EQ(merge().polygons().size(), 2u);
    run(Command::ClearMergeData);
    EXPECT_TRUE(merge().polygons().empty());
}

TEST_F(MergeWorkbench, ACancelIsHeardAtEveryStepOfTheRecognition)
{
    const auto request = DeVozWorkflow::FindFlightFiles(flights.path());
    const auto prepare = [&](int answersBefore) {
        int asked = 0;
        try {
            EXPECT_TRUE(DeVozWorkflow::PrepareMerge(
                            request, [](int, const std::string&) {},
                            [&] { return ++asked > answersBefore; })
                            .success);
        } catch (const JqShared::Canceled&) {
            return -1;
        }
        return asked;
    };
    const int all = prepare(INT_MAX);
    for (int tenth = 0; tenth < 10; ++tenth)
        EXPECT_EQ(prepare(all * tenth / 10), -1) << tenth;
    EXPECT_EQ(prepare(all - 1), -1);
}
