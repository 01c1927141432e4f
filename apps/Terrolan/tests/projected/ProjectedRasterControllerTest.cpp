#include "ModalAnswers.h"
#include "TestGround.h"
#include "WorkbenchTest.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedImageLayers.h"
#include "workbench/Controllers.h"

using namespace JqTest;
using namespace Terrolan;
using namespace testing;

namespace {

constexpr ViewKind Projected = ViewKind::Projected;

class ProjectedRasters : public WorkbenchTest {
protected:
    QString file(const QString& name, const TestRaster& raster)
    {
        return QString::fromStdString(written(raster, home.utf8Path(name)));
    }

    /// Too wide to be shown without a display pyramid.
    QString widePhoto(const QString& name)
    {
        TestRaster raster = plainPhoto({255, 0, 0});
        raster.width = 8400;
        raster.height = 100;
        raster.geoTransform = {West, 200.0 / 8400, 0, North, 0, -2};
        return file(name, raster);
    }

    void load(Command command, const QString& path)
    {
        answers.choose(path);
        run(command);
    }

    Projected3DWidget& view() const { return context().views.view<Projected3DWidget>(); }
    ProjectedRasterController& rasters() const { return window->controllers().projectedRasters; }

    bool middleBecomes(QColor color) const
    {
        return waitUntil([&] {
            const QImage image = capture(Projected);
            return image.pixelColor(image.rect().center()) == color;
        });
    }

    bool heightBecomes(double height) const
    {
        return waitUntil([&] {
            return std::abs(view().groundHeight(West + 99, North - 99).value_or(-1) - height) <
                   0.01;
        });
    }

    ModalAnswers answers;
};

TEST_F(ProjectedRasters, AHighPlateauIsLoadedDrapedHiddenAndRemoved)
{
    const QString dsm = file("高原.tif", flatModel(4200));
    load(Command::ProjectedDsm, dsm);
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(context().views.currentView(), Projected);
    EXPECT_THAT(log(), HasSubstr("投影三维 DSM 加载完成"));
    EXPECT_TRUE(middleBecomes(Qt::black)) << "the camera has risen above the ground";

    const QString dom = widePhoto("影像.tif");
    load(Command::ProjectedDom, dom);
    // This suffix gets no dialog, so no events run that could end the first build.
    EXPECT_FALSE(rasters().loadProjectedDom(widePhoto("second.jdem")));
    ASSERT_TRUE(waitForLoads());
    EXPECT_THAT(log(), AllOf(HasSubstr("DOM 加载暂缓"), HasSubstr("DOM 显示金字塔已缓存")));
    EXPECT_EQ(status(), "投影三维 DOM 已显示：" + dom);
    EXPECT_TRUE(middleBecomes(Qt::red));

    mouse(Projected, QEvent::MouseMove, {view().width() / 2.0, view().height() / 2.0});
    EXPECT_TRUE(waitUntil([&] {
        return context().messages.readout() == "东: 39500100.00 m  北: 4399900.00 m  高: 4200.00 m";
    }));

    layerItem({Projected, LayerKind::Dom, dom}).setCheckState(0, Qt::Unchecked);
    EXPECT_TRUE(middleBecomes(Qt::black));

    load(Command::ProjectedDsm, dsm);
    ASSERT_TRUE(waitForLoads());
    chooseInMenus(layerItem({Projected, LayerKind::Dsm, dsm}), {"删除"});
    EXPECT_FALSE(view().images().find(dsm.toStdString())) << "the second load has left no copy";
    EXPECT_TRUE(middleBecomes(QColor(59, 59, 115)));
    EXPECT_THAT(answers.boxes(), IsEmpty());
}

TEST_F(ProjectedRasters, TheTreeDecidesWhichLayerLiesOnTop)
{
    const QString low = file("low.tif", flatModel(10)), high = file("high.tif", flatModel(30));
    const QString red = file("red.tif", plainPhoto({255, 0, 0}));
    const QString blue = file("blue.tif", plainPhoto({0, 0, 255}));
    ASSERT_TRUE(rasters().loadProjectedDsm(low) && rasters().loadProjectedDsm(high));
    ASSERT_TRUE(rasters().loadProjectedDom(red) && rasters().loadProjectedDom(blue));
    ASSERT_TRUE(waitForLoads());

    for (const auto& [dsm, height, dom, color] :
         {std::tuple{low, 10, red, Qt::red}, {high, 30, blue, Qt::blue}, {low, 10, red, Qt::red}}) {
        context().layers.tree(Projected).moveLayerToTop({Projected, LayerKind::Dsm, dsm});
        context().layers.tree(Projected).moveLayerToTop({Projected, LayerKind::Dom, dom});
        EXPECT_TRUE(heightBecomes(height));
        EXPECT_TRUE(middleBecomes(color));
    }
    context().layers.setLayerVisible({Projected, LayerKind::Dsm, low}, false);
    EXPECT_TRUE(heightBecomes(30));
}

TEST_F(ProjectedRasters, ACorrectedPhotoOfTheSameNameTakesTheOldOnesPlace)
{
    ASSERT_TRUE(rasters().loadProjectedDsm(file("a.tif", flatModel(10))));
    for (const auto& [photo, color] :
         {std::pair(Rgba{255, 0, 0}, Qt::red), {{0, 0, 255}, Qt::blue}}) {
        load(Command::ProjectedDom, file("photo.tif", plainPhoto(photo)));
        ASSERT_TRUE(waitForLoads());
        EXPECT_TRUE(middleBecomes(color));
        EXPECT_THAT(layerIds(Projected), SizeIs(2));
    }

    // Its place alone may have been corrected, in a file beside it.
    const QString dom = home.path("photo.tif");
    home.write("photo.tif.aux.xml",
               QString("<PAMDataset><GeoTransform>%1, 1, 0, %2, 0, -1</GeoTransform></PAMDataset>")
                   .arg(West + 7, 0, 'f', 1)
                   .arg(North, 0, 'f', 1)
                   .toUtf8());
    load(Command::ProjectedDom, dom);
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(view().images().find(dom.toStdString())->extent.minX, West + 7);
}

TEST_F(ProjectedRasters, ALoadEndsWhateverHappensToItsLayerMeanwhile)
{
    const std::function<void(const LayerId&)> interruptions[] = {
        [&](const LayerId& id) { context().layers.setLayerVisible(id, false); },
        [&](const LayerId& id) { context().layers.removeLayerById(id); },
        [&](const LayerId&) {
            view().centerOnExtent({0, 1, 0, 1}, 100);
        },
        [&](const LayerId&) { context().views.setCurrentView(ViewKind::Planar); },
    };
    const QString dsm = file("a.tif", flatModel(10));
    for (const auto& interrupt : interruptions) {
        ASSERT_TRUE(rasters().loadProjectedDsm(dsm));
        interrupt({Projected, LayerKind::Dsm, dsm});
        EXPECT_TRUE(waitForLoads());
    }
    EXPECT_TRUE(heightBecomes(10));
    EXPECT_THAT(log(), Not(HasSubstr("生成失败")));

    const QString dom = widePhoto("b.tif");
    ASSERT_TRUE(rasters().loadProjectedDsm(dsm) && rasters().loadProjectedDom(dom));
    window->close();
    runQueuedCalls();
    EXPECT_THAT(log(), HasSubstr("等待DOM 显示金字塔任务结束"));
    EXPECT_THAT(log(), EndsWith("正在关闭场景：完成。"));
    EXPECT_TRUE(view().captureImage().isNull());
}

TEST_F(ProjectedRasters, APyramidCanBeCancelledAndAnUnfitPhotoGetsNone)
{
    const QString dom = widePhoto("宽.tif");
    load(Command::ProjectedDom, dom);
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("请先加载与其范围重叠的 DSM"));
    EXPECT_THAT(log(), Not(HasSubstr("DOM 显示金字塔已缓存")));

    ASSERT_TRUE(rasters().loadProjectedDsm(file("a.tif", flatModel(10))));
    ASSERT_TRUE(waitForLoads());
    const auto boxes = answers.boxes().size();
    load(Command::ProjectedDom, dom);
    auto* dialog = window->findChild<QProgressDialog*>();
    ASSERT_TRUE(dialog);
    dialog->close();
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(status(), "DOM 显示金字塔构建已取消：" + dom);
    EXPECT_EQ(answers.boxes().size(), boxes);
    EXPECT_THAT(layerIds(Projected), SizeIs(1));
}

TEST_F(ProjectedRasters, TheSamplesFitTogether)
{
    load(Command::ProjectedDsm, SamplePath("Terrolan/rasters/山村DSM.tif"));
    load(Command::ProjectedDom, SamplePath("Terrolan/rasters/山村DOM.tif"));
    ASSERT_TRUE(waitForLoads());
    view().centerOnExtent({West + 100, West + 120, North - 98, North - 78}, 100);
    EXPECT_TRUE(middleBecomes(QColor(190, 80, 60))) << "a roof";
}

TEST_F(ProjectedRasters, UntaggedHolesAreMentioned)
{
    TestRaster model =
        surfaceModel([](double east, double) { return east < 40 ? -9999 : 100 + east * 0.1; });
    model.noData.reset();
    load(Command::ProjectedDsm, file("z.tif", model));
    ASSERT_TRUE(waitForLoads());
    EXPECT_THAT(status().toStdString(), HasSubstr("低于 -1000 m 的高程按无数据处理"));
    EXPECT_THAT(log(), HasSubstr("低于 -1000 m 的高程按无数据处理"));
}

TEST_F(ProjectedRasters, AModelOfWhichTheViewShowsOnlyAHoleHasNotFailed)
{
    TestRaster plateau = flatModel(400);
    plateau.geoTransform = {West - 2000, 20, 0, North + 2000, 0, -20};
    load(Command::ProjectedDsm, file("高原.tif", plateau));
    ASSERT_TRUE(waitForLoads());
    const TestRaster rim = surfaceModel(
        [](double east, double south) { return std::min(east, south) > 8 ? -9999 : 100; });
    load(Command::ProjectedDsm, file("谷地.tif", rim));
    ASSERT_TRUE(waitForLoads());
    EXPECT_THAT(log(), Not(HasSubstr("首屏曲面生成失败")));
    EXPECT_THAT(status().toStdString(), HasSubstr("图层当前不在投影三维视图中显示"));
}

TEST_F(ProjectedRasters, WhatCannotBeShownIsExplained)
{
    load(Command::ProjectedDom, file("alone.tif", plainPhoto({})));
    EXPECT_EQ(answers.lastBox().title, "DOM 加载失败");
    EXPECT_THAT(log(), HasSubstr("请先加载与其范围重叠的 DSM 图层"));

    load(Command::ProjectedDsm, home.write("broken.tif", "rubbish"));
    EXPECT_EQ(answers.lastBox().title, "DSM 加载失败");
    EXPECT_FALSE(rasters().loadProjectedDsm(home.path("missing.tif")));
    EXPECT_THAT(log(), HasSubstr("文件不存在"));
    EXPECT_THAT(layerIds(Projected), IsEmpty());

    const QString cut = file("cut.tif", flatModel(10));
    QFile::resize(cut, 20000);
    load(Command::ProjectedDsm, cut);
    ASSERT_TRUE(waitForLoads());
    EXPECT_THAT(log(), AllOf(HasSubstr("DSM 读取失败"), HasSubstr("首屏曲面生成失败")));
}

} // namespace
