#include "terrain/TifToJqtConverterDialog.h"

#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "raster/TestRaster.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "terrain/TerrainConversionPlan.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>

using namespace JqDomain;
using namespace JqTest;
using namespace Terrolan;

namespace {

class TifToJqtConverterDialogTest : public testing::Test {
protected:
    void chooseSample()
    {
        answers.choose(
            folder.write("hill.tif", ReadBytes(SamplePath("Terrolan/terrain/hill.tif"))));
        pressBeside(dialog, "源 tif：");
    }
    void waitForEnd()
    {
        ASSERT_TRUE(waitUntil([&] { return button(dialog, "关闭")->isEnabled(); }));
    }
    QString overallText() const { return dialog.findChild<QProgressBar*>()->text(); }

    TempFolder folder;
    ModalAnswers answers;
    TifToJqtConverterDialog dialog;
};

} // namespace

TEST_F(TifToJqtConverterDialogTest, ConvertsTheSampleForTheGlobe)
{
    press(dialog, "开始转换");
    EXPECT_EQ(answers.lastBox().text, "请先选择源 tif 文件。");
    chooseSample();
    EXPECT_TRUE(showsText(dialog, "源数据检查完成：320×320，投影坐标，EPSG:4548"));
    EXPECT_FALSE(button(dialog, "非标准投影坐标系")->isEnabled());

    selectEntry(dialog, "输出用途：", "三维地球地形（经纬度分层）");
    press(dialog, "非标准投影坐标系");
    press(dialog, "开始转换");
    EXPECT_EQ(answers.lastBox().text, "当前已勾选“非标准投影坐标系”，请先选择 T47 参数文件。");
    press(dialog, "非标准投影坐标系");
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_TRUE(showsText(dialog, "转换完成：" + folder.path("hill.jdem")));
    EXPECT_TRUE(showsText(dialog, "转换报告："));
    EXPECT_FALSE(showsText(dialog, "处理中"));
    EXPECT_EQ(overallText(), "总进度 100%");
    EXPECT_EQ(
        DeVozWorkflow::LocalTerrainConversionWorkflow::InspectJqt(folder.utf8Path("hill.jdem"))
            .compression,
        TerrainCompression::Zstd);
}

TEST_F(TifToJqtConverterDialogTest, AModelInALocalFrameDoesNotBecomeTerrainAtTheEquator)
{
    JqTest::TestRaster local{.width = 40,
                             .height = 40,
                             .bands = 1,
                             .type = GDT_Float32,
                             .geoTransform = {12000, 2, 0, 8000, 0, -2}};
    local.Write(folder.utf8Path("local.tif")); // declares EPSG:4548
    answers.choose(folder.path("local.tif"));
    pressBeside(dialog, "源 tif：");
    EXPECT_TRUE(showsText(dialog, "可能在地方坐标系中"));

    selectEntry(dialog, "输出用途：", "三维地球地形（经纬度分层）");
    answers.answer(QMessageBox::No);
    press(dialog, "开始转换");
    EXPECT_TRUE(answers.lastBox().text.contains("T47 参数文件"));
    EXPECT_FALSE(QFile::exists(folder.path("local.jdem")));
    selectEntry(dialog, "输出用途：", "平面 DSM 无损（二维 / 投影三维）");
    editor<QLineEdit>(dialog, "目标 jdem：")->setText("地形"); // a name alone will do
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_TRUE(QFile::exists(folder.path("地形.jdem")));

    selectEntry(dialog, "输出用途：", "三维地球地形（经纬度分层）");
    press(dialog, "非标准投影坐标系");
    answers.choose(SamplePath("Drusket/site.t47")).answer(QMessageBox::Yes);
    pressBeside(dialog, "T47 参数文件：");
    press(dialog, "开始转换");
    EXPECT_TRUE(showsText(dialog, "高程保持不变"));
    waitForEnd();
    EXPECT_TRUE(showsText(dialog, "地形.jdem（T47 参数文件 Drusket/site.t47）"));
    EXPECT_EQ(overallText(), "总进度 100%");
}

TEST_F(TifToJqtConverterDialogTest, AsksBeforeReplacingAndStaysOpenWhileItRuns)
{
    dialog.show();
    chooseSample();
    folder.write("hill.jdem", "old");
    answers.answer(QMessageBox::No);
    press(dialog, "开始转换");
    EXPECT_FALSE(button(dialog, "终止转换")->isEnabled());

    // The run fails, however fast it is, and its end arrives only through the event loop.
    folder.write("hill.tif", "no raster");
    answers.answer(QMessageBox::Yes);
    press(dialog, "开始转换");
    press(dialog, "终止转换");
    EXPECT_FALSE(button(dialog, "终止转换")->isEnabled());
    EXPECT_FALSE(dialog.close());
    EXPECT_EQ(answers.lastBox().text, "当前正在执行转换，请等待完成后再关闭窗口。");
    waitForEnd();
    EXPECT_EQ(overallText(), "已终止转换");
    EXPECT_EQ(dialog.findChild<QProgressBar*>()->value(), 0);
    EXPECT_TRUE(
        dialog.findChild<QPlainTextEdit*>()->toPlainText().trimmed().endsWith("转换已终止。"));

    answers.answer(QMessageBox::Yes);
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_EQ(overallText(), "转换失败");
    EXPECT_TRUE(showsText(dialog, "转换失败：源 tif 元数据不完整"));
    EXPECT_EQ(folder.read("hill.jdem"), "old");
    EXPECT_TRUE(dialog.close());
}

TEST(TerrainConversionPlan, ALargeAreaGetsFewerLevelsAndCoarserHeights)
{
    TifSourceInspectionResult source;
    source.coordinateKind = GeographicSource;
    source.recommendedMaxLod = 14;
    source.extent = {116, 116.5, 30, 30.5}; // 2676 km²
    auto plan = PlanTerrainConversion(GlobalGeodeticProfile, source, true);
    EXPECT_TRUE(plan.request.fineEncoding && plan.request.maxLod == -1);
    EXPECT_EQ(plan.request.projectionTransformMode, ProjectionTransformMode::None);

    source.extent.maxX = 116.6;
    plan = PlanTerrainConversion(GlobalGeodeticProfile, source, false);
    EXPECT_TRUE(!plan.request.fineEncoding && plan.request.maxLod == 12);
    EXPECT_EQ(plan.description, "三维地球地形，大范围轻量档，最大层级 12（推荐 14）");
}

TEST_F(WorkbenchTest, TheRibbonOpensTheTerrainConversion)
{
    ModalAnswers answers;
    answers.inDialog([](QDialog& dialog) { EXPECT_EQ(dialog.windowTitle(), "本地高程转换"); });
    run(Command::ConvertTerrain);
    EXPECT_EQ(status(), "已打开本地高程 tif 转 jdem 转换窗口");
}
