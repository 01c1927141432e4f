#include "../WorkbenchTest.h"
#include "../planar/PlanarPictures.h"
#include "ModalAnswers.h"
#include "PackedCloud.h"
#include "planar/OsgPlanarWidget.h"
#include "pointcloud/JlasReader.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/TestCloud.h"
#include "projected/Projected3DWidget.h"
#include "raster/TestRaster.h"
#include "workbench/Controllers.h"

#include <QComboBox>
#include <QProgressDialog>
#include <gmock/gmock.h>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;
using testing::HasSubstr;

namespace {

class PointCloudLayers : public WorkbenchTest {
protected:
    std::uint16_t intensity = 200; // of a scanner with 8 bits
    std::array<std::uint16_t, 3> rgb = {65535, 0, 0};

    PointCloudController& clouds() const { return window->controllers().pointClouds; }

    /// 100 × 100 m of red points of class 9 (water), with a zone number in front of the east.
    QString writeLas(const QString& name, double east = 38'500'000) const
    {
        const QString path = home.path() + "/" + name;
        WriteCloudPoints(path.toStdString(), 20'000, [&](std::uint64_t i) {
            auto point = TestCloud{.count = 20'000, .east = east}.Point(i);
            point.red = rgb[0], point.green = rgb[1], point.blue = rgb[2];
            point.classification = 9;
            point.intensity = intensity;
            return point;
        });
        return path;
    }

    QString writePackage(const QString& name) const
    {
        const QString path = home.path() + "/" + name;
        EXPECT_TRUE(DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
                        {{writeLas("source.las").toStdString()}, path.toStdString()})
                        .success);
        return path;
    }

    /// Gives the last message box.
    SeenBox load(ViewKind view, const QStringList& paths) const
    {
        ModalAnswers answers;
        answers.chooseAll(paths);
        run(view == Planar ? Command::LoadPointCloudToPlanar : Command::LoadPointCloudToProjected);
        EXPECT_TRUE(waitUntil([&] { return !clouds().isLoading(); }));
        // A view that has come to the front gets its size a moment later.
        EXPECT_TRUE(waitUntilExposed(*context().views.window(context().views.currentView())));
        finishLayout(context().window);
        for (const auto& layer : clouds().visibleLayers(view))
            EXPECT_TRUE(!layer->blockStream ||
                        waitUntil([&] { return layer->blockStream->isIdle(); }));
        return answers.lastBox();
    }

    int pixels(ViewKind view, QColor color) const
    {
        const QImage image = capture(view);
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                count += Resembles(image.pixelColor(x, y), color);
        return count;
    }
};

TEST_F(PointCloudLayers, BothKindsAreShownColouredSizedHiddenAndRemovedInBothViews)
{
    const QColor water(31, 115, 217);
    for (const QString& path : {writeLas("a.laz"), writePackage("b.jlas")}) {
        for (const ViewKind view : {Planar, Projected}) {
            SCOPED_TRACE(path.toStdString() + (view == Planar ? " planar" : " projected"));
            load(view, {path});
            ASSERT_EQ(layerIds(view).size(), 1);
            const auto id = LayerId::fromText(layerIds(view).front());
            EXPECT_EQ(context().views.currentView(), view);
            EXPECT_GT(clouds().visibleLayers(view).at(0)->rootNode()->getNumChildren(), 0u);
            const int red = pixels(view, Qt::red);
            EXPECT_GT(red, 20'000);

            context().commands.colorModeBox().setCurrentIndex(1);
            EXPECT_EQ(pixels(view, Qt::red), 0);
            EXPECT_GT(pixels(view, water), 20'000);
            context().commands.colorModeBox().setCurrentIndex(2);
            EXPECT_GT(pixels(view, QColor(200, 200, 200)), 20'000);
            EXPECT_FALSE(status().contains("接近全黑"));
            context().commands.colorModeBox().setCurrentIndex(0);

            run(Command::DecreasePointSize);
            run(Command::DecreasePointSize);
            EXPECT_EQ(status(), "点大小：1 px");
            EXPECT_LT(pixels(view, Qt::red), red / 2);
            run(Command::IncreasePointSize);

            context().layers.setLayerVisible(id, false);
            EXPECT_EQ(pixels(view, Qt::red), 0);
            context().layers.setLayerVisible(id, true);
            EXPECT_EQ(pixels(view, Qt::red), red);

            chooseInMenus(layerItem(id), {"删除"});
            EXPECT_EQ(pixels(view, Qt::red), 0);
            EXPECT_TRUE(clouds().visibleLayers(view).empty());
        }
    }
}

TEST_F(PointCloudLayers, ADenseCloudIsClosedWithDotsOfAnySize)
{
    const QString path = home.path("dense.las");
    WriteCloudPoints(path.toStdString(), 1'000'000, [](std::uint64_t i) {
        auto point = TestCloud{.count = 1'000'000, .shuffled = true}.Point(i);
        point.red = 65535, point.green = point.blue = 0;
        return point;
    });
    load(Planar, {path});
    // 300 m across the view: a third of it is the cloud, with far more points than pixels.
    context().views.view<OsgPlanarWidget>().zoomToExtent({499'900, 500'200, 3'379'900, 3'380'200});
    const int closed = pixels(Planar, Qt::red);
    EXPECT_GT(closed, 10'000);
    run(Command::DecreasePointSize);
    EXPECT_GT(pixels(Planar, Qt::red), 0.95 * closed);
}

TEST_F(PointCloudLayers, ACloudWithoutIntensitiesSaysWhyItIsBlack)
{
    intensity = 0;
    load(Planar, {writeLas("a.las")});
    context().commands.colorModeBox().setCurrentIndex(2);
    EXPECT_TRUE(status().contains("接近全黑"));
}

TEST_F(PointCloudLayers, ColoursThatNobodyFilledInGiveWayToHeights)
{
    rgb = {};
    for (const QString& path : {writeLas("a.las"), writePackage("b.jlas")}) {
        for (const ViewKind view : {Planar, Projected}) {
            load(view, {path});
            EXPECT_THAT(log(), HasSubstr("颜色值全为 0"));
            EXPECT_TRUE(status().contains("颜色值全为 0"));
            EXPECT_GT(pixels(view, Qt::green), 100);
        }
    }
}

TEST_F(PointCloudLayers, APackageSaysWhenItsCloudWasConvertedAgain)
{
    const QString package = writePackage("a.jlas");
    for (const bool isChanged : {false, true}) {
        if (QFile cloud(home.path() + "/source.las"); isChanged && cloud.open(QFile::ReadWrite))
            cloud.setFileTime(QDateTime::currentDateTime().addSecs(60),
                              QFile::FileModificationTime);
        for (const ViewKind view : {Planar, Projected}) {
            load(view, {package});
            EXPECT_EQ(status().contains("source.las 比点云包新"), isChanged);
        }
    }
}

TEST_F(PointCloudLayers, ACloudOnAnotherPlaneThanTheRasterBeneathIsShownWithAWarning)
{
    TestRaster().Write(home.utf8Path("dom.tif"));
    ASSERT_TRUE(window->controllers().planarRasters.loadPlanarImageLayer(home.path("dom.tif"),
                                                                         LayerKind::Dom, "test"));
    const struct {
        int epsg;
        bool isPacked;
        const char* warning;
    } cases[] = {
        {0, false, ""},
        {4548, false, ""},
        {4548, true, ""},
        {4549, false, "4549 的坐标系是 CGCS2000 / 3-degree Gauss-Kruger CM 120E，dom 的是 "},
        {4549, true, ""}, // is told
        {32650, true, "32650 的坐标系是 WGS 84 / UTM zone 50N，dom 的是 "},
    };
    for (const auto& [epsg, isPacked, warning] : cases) {
        const QString path = home.path(QString("%1.las").arg(epsg));
        WriteCloud(path.toStdString(), {}, {.epsg = epsg});
        const SeenBox box = load(Planar, {isPacked ? PackCloud(path) : path});
        EXPECT_EQ(box.title, *warning ? "坐标系不一致" : "") << epsg;
        EXPECT_THAT(box.text.toStdString(), testing::StartsWith(warning));
    }
}

TEST_F(PointCloudLayers, AStrayPointLeavesTheRestLarge)
{
    const QString path = home.path("stray.las");
    WriteCloudPoints(path.toStdString(), 20'000, [](std::uint64_t i) {
        auto point = TestCloud{.count = 20'000}.Point(i);
        point.red = 65535, point.green = point.blue = 0;
        if (i == 10'000)
            point.x -= 400'000, point.y -= 2'000'000, point.z = 0;
        return point;
    });
    for (const ViewKind view : {Planar, Projected}) {
        load(view, {path});
        EXPECT_GT(pixels(view, Qt::red), 10'000);
    }
}

TEST_F(PointCloudLayers, ThePlanarCloudIsReplacedOnlyByALoadThatSucceeds)
{
    const QString package = writePackage("a.jlas");
    load(Planar, {package});
    for (const QString name : {"bad.jlas", "bad.las"}) {
        home.write(name, "not a cloud");
        EXPECT_EQ(load(Planar, {home.path() + "/" + name}).title, "点云加载失败");
        EXPECT_EQ(clouds().planarCloud()->sourcePath(), package);
        EXPECT_GT(pixels(Planar, Qt::red), 20'000);
    }
    const QString las = writeLas("b.las");
    EXPECT_EQ(load(Planar, {package, las}).title, "选择无效");
    context().views.setCurrentView(Projected);
    finishLayout(context().window);
    load(Planar, {las});
    const MapExtent seen = context().views.view<OsgPlanarWidget>().visibleExtent();
    EXPECT_NEAR(seen.maxY - seen.minY, 110, 1); // fitted to the size that it has in front
    EXPECT_EQ(layerIds(Planar), QStringList{"planar_las:" + las});
}

TEST_F(PointCloudLayers, ProjectedLayersAreAppendedOnceAndNearOnesStayInSight)
{
    const QString a = writeLas("a.las"), upperA = writeLas("A.las");
    load(Projected, {a, upperA, a});
    const auto first = clouds().projectedPointClouds().begin()->second;
    EXPECT_EQ(first->directStore->SourceCount(), 2);
    context().layers.setLayerVisible(first->id, false);
    load(Projected, {upperA, a});
    EXPECT_EQ(layerIds(Projected).size(), 1);
    EXPECT_TRUE(first->visible);

    home.write("bad.las", "not a cloud");
    EXPECT_EQ(load(Projected, {home.path() + "/bad.las"}).title, "点云加载失败");
    EXPECT_THAT(log(), HasSubstr("点云加载失败，已有图层已保留："));

    const QString far = writeLas("far.las", 38'501'000);
    load(Projected, {far});
    EXPECT_EQ(clouds().projectedPointClouds().at({Projected, LayerKind::Las, far})->colorIndex, 1);
    const auto seen = [this] { return context().views.view<Projected3DWidget>().visibleExtent(); };
    EXPECT_LT(seen().minX, 38'500'001);
    EXPECT_GT(seen().maxX, 38'501'099);
    load(Projected, {writeLas("another zone.las", 39'500'000)});
    EXPECT_LT(seen().Width(), 1000); // else the cloud would be a speck
}

TEST_F(PointCloudLayers, AFileThatHasChangedIsReadAgainAndKeepsItsPlace)
{
    const QString las = writeLas("a.las"), package = writePackage("b.jlas");
    load(Projected, {las});
    load(Projected, {package});
    const QStringList listed = layerIds(Projected);
    rgb = {0, 65535, 0};
    writeLas("a.las");
    writePackage("b.jlas");
    context().views.view<Projected3DWidget>().zoomToBounds({38'500'010, 0, 0, 38'500'011, 1, 1});
    for (const QString& path : {package, las})
        load(Projected, {path});
    EXPECT_EQ(layerIds(Projected), listed);
    EXPECT_EQ(pixels(Projected, Qt::red), 0);
    EXPECT_GT(pixels(Projected, Qt::green), 20'000);
}

TEST_F(PointCloudLayers, APackageIsReadAgainOnlyIfItHasGaps)
{
    const QString las = home.path("site.las");
    WriteCloud(las.toStdString(), {.count = 160'000});
    const QString package = PackCloud(las);
    const QByteArray sound = ReadBytes(package);
    QByteArray damaged = sound;
    for (const auto& block : DeVozIO::ReadJlasPackage(package.toStdString()).index)
        if (block.level == 0)
            std::fill_n(damaged.begin() + block.blockOffset, block.compressedSize, '\0');
    // As on a network drive that fails for a while: the file's time stays.
    const auto loadAs = [&, time = QFileInfo(package).lastModified()](const QByteArray& bytes) {
        QFile file(package);
        EXPECT_TRUE(file.open(QFile::ReadWrite) && file.write(bytes) == bytes.size() &&
                    file.flush() && file.setFileTime(time, QFile::FileModificationTime));
        file.close();
        load(Planar, {package});
        return clouds().planarCloud();
    };
    EXPECT_FALSE(loadAs(damaged)->blockStream->lastError().isEmpty());
    EXPECT_THAT(log(), HasSubstr("显示不完整"));

    const PointCloudLayer* whole = loadAs(sound);
    EXPECT_EQ(whole->blockStream->lastError(), "");
    context().layers.setLayerVisible(whole->id, false);
    EXPECT_EQ(loadAs(sound), whole);
    EXPECT_TRUE(whole->visible);
}

TEST_F(PointCloudLayers, ALoadBlocksTheWindowAndEndsWithIt)
{
    const QString las = writeLas("a.las");
    EXPECT_FALSE(clouds().load({las + "x"}, Planar));
    EXPECT_THAT(log(), HasSubstr("点云加载失败：文件不存在"));

    ASSERT_TRUE(clouds().load({las}, Planar));
    auto* dialog = context().window.findChild<QProgressDialog*>();
    dialog->show(); // as after a moment
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
    QCoreApplication::sendEvent(dialog, &escape);
    dialog->close();
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(dialog->isModal()) << "the window couldn't be closed";
    QComboBox& colours = context().commands.colorModeBox();
    QTest::keyClick(&colours, Qt::Key_Down);
    EXPECT_EQ(colours.currentIndex(), 0);
    EXPECT_FALSE(clouds().load({las}, Planar));
    EXPECT_THAT(log(), HasSubstr("已有点云正在后台加载，请稍候。"));

    context().shutdown.shutdownScene();
    runQueuedCalls();
    EXPECT_EQ(clouds().planarCloud(), nullptr);
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
}

TEST_F(PointCloudLayers, ALoadCanBeCancelled)
{
    load(Planar, {writeLas("a.las")});
    const QString big = home.path() + "/big.laz";
    WriteCloud(big.toStdString(), {.count = 2'000'000});
    ASSERT_TRUE(clouds().load({big}, Planar));
    press(*context().window.findChild<QProgressDialog*>(), "取消");
    ASSERT_TRUE(waitUntil([&] { return !clouds().isLoading(); }));
    EXPECT_EQ(status(), "点云加载已取消，已有图层已保留。");
    EXPECT_TRUE(clouds().planarCloud()->sourcePath().endsWith("a.las"));
}

} // namespace
