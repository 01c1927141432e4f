#include "VectorTest.h"
#include "ViewAtRest.h"
#include "pointcloud/TestCloud.h"
#include "projected/ProjectedPointClouds.h"

#include <QDialog>

using namespace Terrolan;
using namespace JqTest;
using namespace testing;

namespace {

MATCHER_P3(IsAt, x, y, z, "")
{
    *result_listener << arg.x - 500000 << ", " << 4400000 - arg.y << ", " << arg.z;
    return std::hypot(arg.x - 500000 - x, 4400000 - y - arg.y, arg.z - z) < 0.001;
}

class Drawing : public VectorTest {
protected:
    void SetUp() override
    {
        VectorTest::SetUp();
        lookAtVillage();
    }

    const std::vector<ConstraintLineItem>& lines() const
    {
        return window->controllers().drawing.lines();
    }

    void drag(QPointF from, QPointF to) const
    {
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, from, Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseMove, to, Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseButtonRelease, to, Qt::LeftButton);
    }

    void press(Qt::Key key) const
    {
        context().window.activateWindow(); // else no shortcut works
        EXPECT_TRUE(waitUntil([] { return QApplication::activeWindow(); }));
        QTest::keyClick(&context().window, key);
    }

    void editAt(double x, double y, const char* entry) const
    {
        const MenuAnswers menu({entry});
        clickAt(x, y, Qt::RightButton);
    }
};

TEST_F(Drawing, IsLostOnlyAfterAQuestion)
{
    ModalAnswers answers;
    trace(Command::DrawLine, {{10, 10}, {40, 10}});
    answers.answer(QMessageBox::No).answer(QMessageBox::No);
    EXPECT_FALSE(window->close());
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("1 条绘制的线"));
    run(Command::ClearDrawing);
    EXPECT_EQ(lines().size(), 1u);

    answers.answer(QMessageBox::No).answer(QMessageBox::No);
    QTreeWidgetItem& item = layerItem(ViewKind::Planar, "planar_vector_constraint:1");
    chooseInMenus(*item.parent(), {"删除全部"});
    chooseInMenus(item, {"删除"});
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("矢量 1"));
    EXPECT_EQ(lines().size(), 1u);

    answers.choose(home.path("lines"));
    chooseInMenus(item, {"保存DXF"});
    drag(pixel(40, 10), pixel(50, 20));
    answers.answer(QMessageBox::Yes);
    run(Command::ClearDrawing);
    EXPECT_EQ(answers.boxes().size(), 5);
    EXPECT_TRUE(window->close());
}

TEST_F(Drawing, ALineThatWasDeletedAfterSavingIsRememberedWhileOthersAreLeft)
{
    ModalAnswers answers;
    const auto saveTwoAndDeleteOne = [&] {
        for (const double south : {10.0, 30.0})
            trace(Command::DrawLine, {{10, south}, {40, south}});
        answers.choose(home.path("lines"));
        chooseInMenus(layerItem(lines()[0].id), {"保存DXF"});
        drag(pixel(40, 30), pixel(50, 40));
        chooseInMenus(layerItem(lines()[1].id), {"删除"});
        EXPECT_TRUE(waitUntil([&] { return lines().size() == 1; }));
    };
    saveTwoAndDeleteOne();
    const auto questions = answers.boxes().size();
    run(Command::ClearDrawing);
    EXPECT_EQ(answers.boxes().size(), questions) << "the file has all that is cleared";
    EXPECT_TRUE(lines().empty());

    saveTwoAndDeleteOne();
    answers.answer(QMessageBox::No);
    EXPECT_FALSE(window->close()) << "the file still has the line";
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                AllOf(HasSubstr("1 条线的删除"), Not(HasSubstr("绘制的线"))));

    chooseInMenus(layerItem(lines()[0].id), {"删除"});
    EXPECT_TRUE(waitUntil([&] { return lines().empty(); }));
    EXPECT_TRUE(window->close());
}

TEST_F(Drawing, IsGivenUpOrTakenBackPointByPoint)
{
    const auto& drawing = window->controllers().drawing;
    trace(Command::DrawLine, {{10, 10}, {40, 10}});
    for (const int points : {0, 1}) {
        run(Command::DrawLine);
        for (int i = 0; i < points; ++i)
            clickAt(50, 50);
        clickAt(60, 60, Qt::RightButton);
        EXPECT_FALSE(drawing.unfinishedLine());
        run(Command::DrawPolygon);
        press(Qt::Key_Escape);
        EXPECT_FALSE(drawing.unfinishedLine());
    }

    run(Command::DrawPolygon);
    for (const double x : {10, 40, 40, 70})
        clickAt(x, 50);
    press(Qt::Key_Backspace);
    ModalAnswers answers;
    // In another window the key closes that, and no more.
    QDialog other(&context().window);
    other.show();
    other.activateWindow();
    EXPECT_TRUE(waitUntil([&] { return other.isActiveWindow(); }));
    QTest::keyClick(&other, Qt::Key_Escape);
    EXPECT_FALSE(other.isVisible());
    ASSERT_TRUE(drawing.unfinishedLine());
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(Qt::Key_Escape);
    ASSERT_TRUE(drawing.unfinishedLine());
    EXPECT_THAT(drawing.unfinishedLine()->points, ElementsAre(IsAt(10, 50, 0), IsAt(40, 50, 0)));
    press(Qt::Key_Escape);
    EXPECT_FALSE(drawing.unfinishedLine());
    EXPECT_EQ(lines().size(), 1u);
}

TEST_F(Drawing, ThePositionFollowsTheMouse)
{
    const auto position = [this] { return context().messages.readout().toStdString(); };
    run(Command::DrawLine);
    clickAt(10, 10);
    mouse(ViewKind::Planar, QEvent::MouseMove, pixel(40, 10));
    EXPECT_THAT(position(), HasSubstr("东: 500040."));
    clickAt(40, 10);
    run(Command::FinishLine);
    drag(pixel(40, 10), pixel(70, 10));
    EXPECT_THAT(position(), HasSubstr("东: 500070."));

    loadDsm(Command::ProjectedDsm);
    ASSERT_TRUE(waitUntil([&] {
        capture(ViewKind::Projected);
        return projected().groundHeight(500020, 4399985).value_or(0) > 105;
    }));
    const QPointF from(projected().width() / 2, projected().height() / 2);
    const auto follows = [&](QPointF to, Qt::MouseButton held) {
        mouse(ViewKind::Projected, QEvent::MouseMove, to, held);
        return waitUntil([&] {
            const auto ground = projected().pickSurfacePoint(to);
            return ground && QString::fromStdString(position())
                                 .startsWith(QString::asprintf("东: %.2f m", ground->x()));
        });
    };
    run(Command::DrawLine);
    click(ViewKind::Projected, from);
    EXPECT_TRUE(follows(from + QPointF(40, 0), Qt::NoButton));
    click(ViewKind::Projected, from + QPointF(0, 60));
    run(Command::FinishLine);
    mouse(ViewKind::Projected, QEvent::MouseButtonPress, from, Qt::LeftButton);
    EXPECT_TRUE(follows(from + QPointF(80, 0), Qt::LeftButton));
    mouse(ViewKind::Projected, QEvent::MouseButtonRelease, from + QPointF(80, 0), Qt::LeftButton);
    EXPECT_NE(lines()[1].points[0].x, lines()[1].points[1].x);
}

TEST_F(Drawing, LinesSnapToEachOtherAndComeBackFromTheirDxf)
{
    trace(Command::DrawPolygon, {{10, 10}, {40, 10}});
    EXPECT_EQ(status(), "闭合多边形至少需要 3 个点");
    mouse(ViewKind::Planar, QEvent::MouseMove, pixel(40, 40));
    EXPECT_TRUE(shows(40, 30, LineRed));
    clickAt(40, 40);
    run(Command::ClosePolygon);
    EXPECT_EQ(status(), "已闭合多边形，共 4 个点");
    EXPECT_TRUE(shows(25, 10, SelectedAmber));

    trace(Command::DrawLine, {{40.4, 40.3}, {80, 60}});
    EXPECT_TRUE(shows(25, 10, LineRed));
    const QString polygon = "planar_vector_constraint:1";
    context().layers.setLayerVisible(LayerId::fromText(polygon), false);
    EXPECT_FALSE(shows(25, 10, LineRed));
    run(Command::DrawLine); // unfinished, and beside a hidden vertex
    clickAt(10.4, 10);
    clickAt(10, 70);

    ModalAnswers answers;
    answers.choose(home.path("lines"));
    chooseInMenus(layerItem(ViewKind::Planar, polygon), {"保存DXF"});
    const auto expected =
        ElementsAre(ElementsAre(IsAt(10, 10, 0), IsAt(40, 10, 0), IsAt(40, 40, 0), IsAt(10, 10, 0)),
                    ElementsAre(IsAt(40, 40, 0), IsAt(80, 60, 0)),
                    ElementsAre(IsAt(10.4, 10, 0), IsAt(10, 70, 0)));
    EXPECT_THAT(ReadLines(home.path("lines.dxf")), expected);
    {
        const FullDisk full(100);
        answers.choose(home.path("lines.dxf"));
        chooseInMenus(layerItem(ViewKind::Planar, polygon), {"保存DXF"});
    }
    EXPECT_EQ(answers.lastBox().title, "保存 DXF 失败");
    EXPECT_THAT(ReadLines(home.path("lines.dxf")), expected);

    run(Command::ClearDrawing);
    EXPECT_THAT(overlay().polylines, IsEmpty());
    trace(Command::DrawLine, {{1, 1}, {9, 9}});
    EXPECT_THAT(layerIds(ViewKind::Planar), ElementsAre("planar_vector_constraint:3"));
}

TEST_F(Drawing, VerticesAreDraggedInsertedAndDeleted)
{
    trace(Command::DrawPolygon, {{10, 10}, {40, 10}, {40, 40}});
    trace(Command::DrawLine, {{5, 50}, {80, 60}});
    editAt(80, 60, "删除节点");
    EXPECT_EQ(lines()[1].points.size(), 2);

    clickAt(10, 10);
    EXPECT_EQ(context().layers.tree(ViewKind::Planar).currentLayerId(), lines()[0].id);
    drag(pixel(10, 10), pixel(5.4, 50.3));
    mouse(ViewKind::Planar, QEvent::MouseMove, pixel(70, 70));
    editAt(40.3, 20, "插入节点");
    EXPECT_EQ(overlay().selectedVertex, 2);
    drag(pixel(40, 20), pixel(60, 20));
    editAt(40, 40, "删除节点");
    EXPECT_THAT(lines()[0].points,
                ElementsAre(IsAt(5, 50, 0), IsAt(40, 10, 0), IsAt(60, 20, 0), IsAt(5, 50, 0)));

    // A ring that loses the corner where it begins and ends stays closed, and keeps three.
    trace(Command::DrawPolygon, {{10, 65}, {40, 65}, {40, 75}, {10, 75}});
    for (int i = 0; i < 2; ++i)
        editAt(10 + 30 * i, 65, "删除节点");
    EXPECT_THAT(lines()[2].points,
                ElementsAre(IsAt(10, 75, 0), IsAt(40, 65, 0), IsAt(40, 75, 0), IsAt(10, 75, 0)));

    // On empty ground the selection goes and the map moves.
    const MapExtent before = planar().visibleExtent();
    drag(pixel(90, 10), pixel(80, 10));
    EXPECT_EQ(overlay().selectedLine, -1);
    EXPECT_NEAR(planar().visibleExtent().minX - before.minX, 10, 0.5);

    // A click in the tree brings it back.
    auto& tree = context().layers.tree(ViewKind::Planar);
    EXPECT_TRUE(tree.selectedItems().isEmpty());
    tree.setCurrentItem(&layerItem(lines()[2].id));
    EXPECT_EQ(overlay().selectedLine, 2);
}

TEST_F(Drawing, ALineOfTheDualViewIsSharedAndLiesOnTheSurface)
{
    loadDsm(Command::ProjectedDsm);
    run(Command::DualView);
    ASSERT_TRUE(waitUntil([&] {
        capture(ViewKind::Projected);
        return planar().isExposed() && projected().groundHeight(500020, 4399985).value_or(0) > 105;
    }));
    lookAtVillage();
    run(Command::DrawLine);
    clickAt(20, 15);
    const QPointF middle(projected().width() / 2, projected().height() / 2);
    const osg::Vec3d ground = projected().pickSurfacePoint(middle).value();
    click(ViewKind::Projected, middle);
    run(Command::FinishLine);
    ASSERT_EQ(lines().size(), 1);
    EXPECT_THAT(lines()[0].points, ElementsAre(IsAt(20, 15, 106), IsAt(ground.x() - 500000,
                                                                       4400000 - ground.y(), 100)));
    drag(pixel(20, 15), pixel(55, 15));
    EXPECT_THAT(lines()[0].points[0], IsAt(55, 15, 109));

    ModalAnswers answers;
    answers.answer(QMessageBox::Yes);
    const QString id = "shared_vector_constraint:1";
    EXPECT_THAT(layerIds(ViewKind::Planar), Contains(id));
    EXPECT_THAT(PixelsOf(capture(ViewKind::Projected), SelectedAmber, 10), Not(IsEmpty()));
    chooseInMenus(layerItem(ViewKind::Projected, id), {"删除"});
    EXPECT_THAT(layerIds(ViewKind::Planar), IsEmpty());
    EXPECT_THAT(overlay().polylines, IsEmpty());
}

TEST_F(Drawing, ASharedLineTakesItsHeightsFromASurfaceThatComesLater)
{
    run(Command::DualView);
    ASSERT_TRUE(waitUntilExposed(planar()));
    lookAtVillage();
    trace(Command::DrawLine, {{20, 15}, {55, 15}, {105, 15}});
    EXPECT_THAT(lines()[0].points, Each(Field(&JqDomain::CoordinatePoint::z, 0)));
    loadDsm(Command::ProjectedDsm);
    EXPECT_THAT(lines()[0].points, ElementsAre(IsAt(20, 15, 106), IsAt(55, 15, 109),
                                               IsAt(105, 15, 0))); // no ground is known there
    // Nor does the line dive to it.
    context().layers.zoomToLayer({ViewKind::Planar, LayerKind::SharedLine, "1"}, {});
    const auto shown = [&](double x, double height) {
        const QPointF at = pixelIn3D({500000 + x, 4399985, height});
        return Resembles(capture(ViewKind::Projected).pixelColor(at.toPoint()), SelectedAmber);
    };
    EXPECT_TRUE(shown(20, 106) && shown(55, 109) && shown(104.9, 109));
}

TEST_F(Drawing, ALineThatGoesOnInTheOtherViewShowsInBothWithHeights)
{
    loadDsm(Command::ProjectedDsm);
    ASSERT_TRUE(waitUntil([&] {
        capture(ViewKind::Projected);
        return projected().groundHeight(500020, 4399985).value_or(0) > 105;
    }));
    const QPointF middle(projected().width() / 2, projected().height() / 2);
    const osg::Vec3d ground = projected().pickSurfacePoint(middle).value();
    const double east = ground.x() - 500000, south = 4400000 - ground.y();
    run(Command::DrawLine);
    clickAt(20, 15);
    click(ViewKind::Projected, middle);
    clickAt(55, 15);
    EXPECT_EQ(status(), "已添加点：3");
    clickAt(105, 15);
    EXPECT_THAT(status().toStdString(), HasSubstr("没有点到地表"));
    run(Command::FinishLine);
    EXPECT_THAT(lines()[0].points, ElementsAre(IsAt(20, 15, 106), IsAt(east, south, 100),
                                               IsAt(55, 15, 109), IsAt(105, 15, 0)));
    EXPECT_THAT(layerIds(ViewKind::Planar), Contains("shared_vector_constraint:1"));

    // Between two heights that it was snapped to, a planar line doesn't fall to 0.
    trace(Command::DrawLine, {{20, 15}, {55, 15}});
    for (const double x : {37.5, 30.0})
        editAt(x, 15, "插入节点");
    EXPECT_THAT(lines()[1].points, ElementsAre(IsAt(20, 15, 106), IsAt(30, 15, 106.857),
                                               IsAt(37.5, 15, 107.5), IsAt(55, 15, 109)));

    // A vertex keeps its own height, not that of another on its way.
    mouse(ViewKind::Planar, QEvent::MouseButtonPress, pixel(37.5, 15), Qt::LeftButton);
    for (const auto& [x, y] : {std::pair(55, 15), {40, 50}})
        mouse(ViewKind::Planar, QEvent::MouseMove, pixel(x, y), Qt::LeftButton);
    mouse(ViewKind::Planar, QEvent::MouseButtonRelease, pixel(40, 50), Qt::LeftButton);
    EXPECT_THAT(lines()[1].points[2], IsAt(40, 50, 107.5));

    run(Command::DrawLine);
    click(ViewKind::Projected, middle);
    EXPECT_EQ(status(), "已添加点：1");
    click(ViewKind::Projected, {2, 2});
    EXPECT_THAT(status().toStdString(), HasSubstr("没有点到地表"));
    run(Command::FinishLine);
    mouse(ViewKind::Projected, QEvent::MouseButtonPress, middle, Qt::LeftButton);
    mouse(ViewKind::Projected, QEvent::MouseMove, middle + QPointF(20, 0), Qt::LeftButton);
    EXPECT_EQ(status(), "已移动节点");
    mouse(ViewKind::Projected, QEvent::MouseMove, {2, 50}, Qt::LeftButton);
    EXPECT_THAT(status().toStdString(), HasSubstr("没有点到地表"));
    mouse(ViewKind::Projected, QEvent::MouseButtonRelease, {2, 50}, Qt::LeftButton);

    run(Command::DrawLine);
    click(ViewKind::Projected, {4, 51});
    EXPECT_THAT(status().toStdString(), HasSubstr("没有点到地表"))
        << "nor has the vertex that it snapped to";
}

TEST_F(Drawing, ARoofDrawnOnTheMapIsAsHighAsInALargeCloud)
{
    CloudPoints points;
    for (int i = 0; i < 640'000; ++i) {
        const double east = 1.25 * (i % 800), south = 1.25 * (i / 800);
        const bool isRoof = std::max(std::abs(east - 30), std::abs(south - 30)) < 6;
        points.push_back({.x = 500000 + east, .y = 4400000 - south, .z = isRoof ? 108.0 : 100.0});
    }
    WriteCloud(home.utf8Path("village.las"), points);
    ModalAnswers answers;
    answers.choose(home.path("village.las"));
    run(Command::LoadPointCloudToProjected);
    ASSERT_TRUE(waitUntil([&] { return projected().groundHeight(500070, 4399930) == 100; }));
    run(Command::DualView);
    lookAtVillage();
    trace(Command::DrawLine, {{25, 25}, {35, 25}, {35, 35}, {25, 35}, {45, 35}});
    EXPECT_THAT(lines()[0].points,
                ElementsAre(IsAt(25, 25, 108), IsAt(35, 25, 108), IsAt(35, 35, 108),
                            IsAt(25, 35, 108), IsAt(45, 35, 100)));
}

TEST_F(Drawing, ARoofOfASurfaceModelHidesTheCloudBelowIt)
{
    CloudPoints ground;
    for (int i = 0; i < 8000; ++i)
        ground.push_back({.x = 500000.0 + i % 100, .y = 4400000.0 - i / 100, .z = 100});
    WriteCloud(home.utf8Path("ground.las"), ground);
    loadDsm(Command::ProjectedDsm);
    ModalAnswers answers;
    answers.choose(home.path("ground.las"));
    run(Command::LoadPointCloudToProjected);
    ASSERT_TRUE(waitUntil([&] { return projected().clouds().hasPointCloudVertices(); }));
    ASSERT_TRUE(ComesToRest(projected()));

    run(Command::DrawLine);
    click(ViewKind::Projected, pixelIn3D({500020.2, 4399985.2, 106}));
    click(ViewKind::Projected, pixelIn3D({500005.1, 4399995.1, 100}));
    const auto& points = window->controllers().drawing.unfinishedLine()->points;
    ASSERT_EQ(points.size(), 2);
    EXPECT_NEAR(points[0].z, 106, 0.01);
    EXPECT_THAT(points[1], IsAt(5, 5, 100)) << "on open ground the cloud's point";
}

TEST_F(Drawing, APlaceThatADraggedVertexHasLeftSaysNothingOfTheNextOneThere)
{
    run(Command::DualView);
    loadDsm(Command::ProjectedDsm);
    lookAtVillage();
    trace(Command::DrawLine, {{20, 15}, {55, 15}});
    drag(pixel(20, 15), pixel(105, 15));
    EXPECT_THAT(status().toStdString(), HasSubstr("没有点到地表"));
    drag(pixel(105, 15), pixel(20, 25));

    TestRaster wide = VillageDsm();
    wide.width = 480;
    wide.value = [](int, int, int) { return 106; }; // as high as the vertex was
    loadDsm(Command::ProjectedDsm, wide, "wide.tif");
    trace(Command::DrawLine, {{105, 15}, {105, 40}});
    EXPECT_THAT(lines()[1].points, ElementsAre(IsAt(105, 15, 106), IsAt(105, 40, 106)));
    EXPECT_EQ(status(), "已完成线，共 2 个点");
}

TEST_F(Drawing, ASmallPolygonOnTheGlobeIsClosedAndStaysThere)
{
    context().views.setCurrentView(ViewKind::Globe);
    ASSERT_TRUE(waitUntil([&] { return globe().isInitialized() && globe().window().isExposed(); }));
    globe().window().manipulator()->setViewpoint({.focalPoint = {116.4, 39.9}, .range = 100});
    settledGlobe();
    run(Command::DrawPolygon);
    for (const QPointF at : {QPointF(200, 100), {400, 100}, {300, 300}}) {
        click(ViewKind::Globe, at);
        clickAt(10, 10);
    }
    click(ViewKind::Globe, {5, 5}, Qt::RightButton);

    ASSERT_EQ(lines().size(), 1);
    EXPECT_EQ(lines()[0].points.size(), 4);
    EXPECT_THAT(layerIds(ViewKind::Globe), Contains("vector_globe:1"));
    EXPECT_THAT(overlay().polylines, IsEmpty());
    EXPECT_NEAR(CentreOf(PixelsOf(settledGlobe(), {64, 217, 140}, 10)).x(), 300, 10);
}

TEST_F(Drawing, TheProfileModeBorrowsTheOverlayAndGivesItBack)
{
    trace(Command::DrawLine, {{10, 10}, {40, 10}});
    context().views.enterProfileMode(ViewKind::Planar);
    planar().scene().vectors().setConstraintLines({}, {}, {}, {}, -1, -1);
    context().layers.setLayerVisible(lines()[0].id, true);
    EXPECT_THAT(overlay().polylines, IsEmpty());
    drag(pixel(10, 10), pixel(20, 20));
    run(Command::DrawLine); // would be drawn unseen
    EXPECT_FALSE(window->controllers().drawing.unfinishedLine());
    context().views.leaveProfileMode();
    EXPECT_EQ(overlay().polylines.size(), 1);
    EXPECT_THAT(lines()[0].points[0], IsAt(10, 10, 0));
}

} // namespace
