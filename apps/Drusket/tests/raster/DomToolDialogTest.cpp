#include "raster/DomToolDialog.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/LastDirectory.h"
#include "raster/TestRaster.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

class DrusketWindow : public testing::Test {
protected:
    DrusketWindow()
    {
        JqShared::OpenLastDirectorySettings().clear();
        open();
    }

    void open(const QStringList& options = {})
    {
        window = std::make_unique<Drusket::DomToolDialog>();
        window->applyOptions(options);
        tabs = window->findChild<QTabWidget*>();
    }
    QWidget& page() const { return *tabs->currentWidget(); }
    QString copyOfSample(const QString& name) const
    {
        return folder.write(name, ReadBytes(SamplePath("Drusket/dom.tif")));
    }
    /// Takes long enough to be stopped.
    QString largeImage() const
    {
        TestRaster{.width = 3000, .height = 3000}.Write(folder.utf8Path("large.tif"));
        return folder.path("large.tif");
    }
    void fillBatch(const QStringList& inputs)
    {
        editor<QLineEdit>(page(), "原始坐标中央子午线：")->setText("117:00:00.00000E");
        answers.chooseAll(inputs).choose(results.path()).choose(SamplePath("Drusket/site.t47"));
        press(page(), "添加...");
        pressBeside(page(), "输出目录：");
        pressBeside(page(), "T47参数文件：");
    }
    bool runToEnd()
    {
        press(page(), "开始转换");
        return waitForEnd();
    }
    bool waitForEnd()
    {
        return waitUntil([&] { return button(page(), "开始转换")->isEnabled(); });
    }

    TempFolder folder, results;
    ModalAnswers answers;
    std::unique_ptr<Drusket::DomToolDialog> window;
    QTabWidget* tabs = nullptr;
};

} // namespace

TEST_F(DrusketWindow, ABatchGoesOnPastABadFileAndAsksBeforeReplacing)
{
    EXPECT_FALSE(button(page(), "开始转换")->isEnabled());
    fillBatch({folder.write("bad.tif", "no image"), copyOfSample("a.TIF")});
    press(page(), "开始转换");
    EXPECT_FALSE(tabs->isTabEnabled(1));
    ASSERT_TRUE(waitForEnd());
    EXPECT_TRUE(tabs->isTabEnabled(1));
    EXPECT_EQ(results.files(), QStringList({"a.prj", "a.tfw", "a.tif"}));
    for (const char* line : {"中央子午线不同", "bad.tif：无法打开输入文件", "部分文件处理失败"})
        EXPECT_TRUE(showsText(page(), line)) << line;

    results.write("a.tif", "old");
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    ASSERT_TRUE(runToEnd());
    EXPECT_TRUE(answers.lastBox().text.startsWith("已有 3 个输出文件，是否覆盖？"));
    EXPECT_EQ(results.read("a.tif"), "old");
    ASSERT_TRUE(runToEnd());
    EXPECT_NE(results.read("a.tif"), "old");
}

TEST_F(DrusketWindow, AListedFileThatIsGoneIsNamedBeforeTheOthersAreConverted)
{
    const QString gone = copyOfSample("gone.tif");
    fillBatch({gone, copyOfSample("a.tif")});
    QFile::remove(gone);
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(page(), "开始转换");
    EXPECT_TRUE(answers.lastBox().text.startsWith("有 1 个输入文件不存在：\n" + gone));
    EXPECT_EQ(results.files(), QStringList());
    ASSERT_TRUE(runToEnd());
    EXPECT_TRUE(results.files().contains("a.tif"));
}

TEST_F(DrusketWindow, ATypedParameterFileIsRead)
{
    auto* path = editor<QLineEdit>(page(), "T47参数文件：");
    path->insert(SamplePath("Drusket/site.t47"));
    emit path->editingFinished();
    EXPECT_EQ(editor<QLineEdit>(page(), "T47中央子午线：")->text(), "116:15:00.00000E");
}

TEST_F(DrusketWindow, OutputsThatCollideStartNothing)
{
    fillBatch({copyOfSample("a.tif"), copyOfSample("a.tiff")});
    press(page(), "开始转换");
    EXPECT_EQ(answers.lastBox().text,
              "存在同名输出文件，请调整输入文件名后再转换：\n" + results.path("a.tfw"));

    editor<QLineEdit>(page(), "输出目录：")->setText(folder.path());
    press(page(), "开始转换");
    EXPECT_EQ(answers.lastBox().text, "输出文件不能与输入文件相同。");
    EXPECT_FALSE(showsText(page(), "开始处理"));
}

namespace {

std::pair<double, double> RangeOf(const QString& path, int band = 1)
{
    const GDALDatasetUniquePtr raster(GDALDataset::Open(qUtf8Printable(path)));
    double range[2] = {};
    if (raster)
        raster->GetRasterBand(band)->ComputeRasterMinMax(FALSE, range);
    return {range[0], range[1]};
}

} // namespace

TEST_F(DrusketWindow, PhotoAndSurfaceModelAreToldApartWhateverTheBoxSays)
{
    const QString photo = SamplePath("Drusket/dom.tif"), model = SamplePath("Drusket/dem.tif");
    fillBatch({photo, model});
    for (const bool ticked : {true, false}) {
        SCOPED_TRACE(ticked);
        button(page(), "DEM/DSM高程模型")->setChecked(ticked);
        if (!ticked) {
            selectEntry(page(), "输出格式：", "跟原文件一致");
            answers.answer(QMessageBox::Yes).answer("转换高程");
        }
        ASSERT_TRUE(runToEnd());
        EXPECT_NEAR(RangeOf(results.path("dem.tif")).first, RangeOf(model).first - 12.35, 0.01);
        EXPECT_EQ(RangeOf(results.path("dom.tif")).second, RangeOf(photo).second);
        EXPECT_TRUE(
            showsText(page(), "1 个高程模型的高程按参数中的高程拟合转换，1 个影像的像元值不变"));
    }
    EXPECT_TRUE(answers.lastBox().text.contains("像是高程模型：\ndem.tif\n"));

    answers.answer(QMessageBox::Yes).answer(QMessageBox::Cancel);
    press(page(), "开始转换");
    EXPECT_TRUE(button(page(), "开始转换")->isEnabled());
    EXPECT_TRUE(showsText(page(), "用户取消转换"));
}

TEST_F(DrusketWindow, ColoursOfSixteenBitsAreNoHeights)
{
    TestRaster photo{.type = GDT_UInt16};
    photo.value = [](int x, int, int) { return 1000 + x; };
    photo.Write(folder.utf8Path("photo.tif"));
    fillBatch({folder.path("photo.tif")});
    press(page(), "DEM/DSM高程模型");
    ASSERT_TRUE(runToEnd());
    EXPECT_EQ(RangeOf(results.path("photo.tif")).second, 1063);
}

TEST_F(DrusketWindow, AModelWhoseSecondBandTellsItsHolesKeepsThem)
{
    TestRaster model{.bands = 2, .type = GDT_Float32, .options = {"ALPHA=YES"}};
    model.value = [](int x, int, int band) { return x < 32 ? 0 : band == 0 ? 30.25 : 255; };
    model.Write(folder.utf8Path("model.tif"));
    fillBatch({folder.path("model.tif")});
    answers.answer("转换高程");
    ASSERT_TRUE(runToEnd());
    EXPECT_NEAR(RangeOf(results.path("model.tif")).second, 30.25 - 12.35, 0.01);
    EXPECT_EQ(RangeOf(results.path("model.tif"), 2), std::pair(0., 255.));
}

TEST_F(DrusketWindow, HeightsAboveTheSeaMayStay)
{
    TestRaster sea{.bands = 1, .type = GDT_Float32, .epsg = 0};
    sea.value = [](int x, int, int) { return 30.25 + x; };
    OGRSpatialReference aboveSea;
    aboveSea.SetFromUserInput("EPSG:4548+5773");
    sea.Write(folder.utf8Path("sea.tif"))->SetSpatialRef(&aboveSea);
    fillBatch(
        {SamplePath("Drusket/dom.tif"), SamplePath("Drusket/dem.tif"), folder.path("sea.tif")});
    const QByteArray madeWithLatitudes =
        ReadBytes(SamplePath("Drusket/site.t47")).replace("[T47]", "[T47]\nMeridianSide=1");
    editor<QLineEdit>(page(), "T47参数文件：")->setText(folder.write("a.t47", madeWithLatitudes));
    button(page(), "DEM/DSM高程模型")->setChecked(true);
    answers.answer("高程不变");
    ASSERT_TRUE(runToEnd());
    EXPECT_TRUE(answers.lastBox().text.startsWith("有 1 个文件写明高程已是海拔高：\nsea.tif\n"));
    EXPECT_EQ(RangeOf(results.path("sea.tif")).first, 30.25);
}

TEST_F(DrusketWindow, ElevationRastersBecomeTiff)
{
    fillBatch({SamplePath("Drusket/dem.tif")});
    selectEntry(page(), "输出格式：", "PNG (*.png)");
    press(page(), "DEM/DSM高程模型");
    EXPECT_FALSE(editor<QComboBox>(page(), "输出格式：")->isEnabled());
    ASSERT_TRUE(runToEnd());

    EXPECT_EQ(results.files().filter(".tif"), QStringList("dem.tif"));
}

TEST_F(DrusketWindow, TheBatchComesBackAtTheNextStart)
{
    const QString network = "//server/share/b.tif", image = copyOfSample("a.tif");
    editor<QPlainTextEdit>(page(), "输入文件：")->setPlainText("/first.tif\n" + network);
    fillBatch({image});
    press(page(), "DEM/DSM高程模型");
    open();
    EXPECT_EQ(editor<QPlainTextEdit>(page(), "输入文件：")->toPlainText(),
              "/first.tif\n" + network + '\n' + image);
    EXPECT_EQ(editor<QLineEdit>(page(), "T47中央子午线：")->text(), "116:15:00.00000E");
    EXPECT_FALSE(button(page(), "DEM/DSM高程模型")->isChecked()) << "it spoke of yesterday's files";
    EXPECT_TRUE(button(page(), "开始转换")->isEnabled());

    editor<QPlainTextEdit>(page(), "输入文件：")->setPlainText(image);
    ASSERT_TRUE(runToEnd());
    open();
    EXPECT_EQ(editor<QPlainTextEdit>(page(), "输入文件：")->toPlainText(), image);
}

TEST_F(DrusketWindow, StoppingOrClosingDuringABatchLeavesNoFile)
{
    fillBatch({largeImage()});
    selectEntry(page(), "输出格式：", "PNG (*.png)");
    press(page(), "开始转换");
    press(page(), "停止");
    ASSERT_TRUE(waitForEnd());
    EXPECT_TRUE(showsText(page(), "DOM转换：已停止"));

    press(page(), "开始转换");
    ASSERT_TRUE(waitUntil([&] { return !results.files().isEmpty(); }));
    window.reset();
    EXPECT_EQ(results.files(), QStringList());
}

TEST_F(DrusketWindow, ThePyramidPageInspectsPacksAndRefusesToReplace)
{
    open({"--page=jqf"});
    press(page(), "开始转换");
    EXPECT_EQ(answers.lastBox().text, "请完整设置源 GeoTIFF 和目标 JDOM。");
    answers.choose(copyOfSample("a.b.tif"));
    pressBeside(page(), "源 GeoTIFF：");
    EXPECT_TRUE(showsText(page(), "东 421000.000 ～ 421256.000，北 3385000.000 ～ 3385192.000"));

    press(page(), "开始转换");
    EXPECT_FALSE(tabs->isTabEnabled(0));
    ASSERT_TRUE(waitForEnd());
    EXPECT_TRUE(tabs->isTabEnabled(0));
    EXPECT_TRUE(showsText(page(), "转换完成：11 层，14 个图块"));
    EXPECT_EQ(folder.files(), QStringList({"a.b.jdom", "a.b.tif"}));

    ASSERT_TRUE(runToEnd());
    EXPECT_EQ(answers.lastBox().text, "目标 JDOM 已存在，且未允许覆盖");
    press(page(), "覆盖已有 JDOM");
    ASSERT_TRUE(runToEnd());
    EXPECT_EQ(answers.lastBox().text, "JDOM 转换并校验完成。");

    // The leave was for this image, and the next one's path may be typed above the same target.
    const QByteArray package = folder.read("a.b.jdom");
    editor<QLineEdit>(page(), "源 GeoTIFF：")->setText(largeImage());
    ASSERT_TRUE(runToEnd());
    EXPECT_EQ(answers.lastBox().text, "目标 JDOM 已存在，且未允许覆盖");
    EXPECT_EQ(folder.read("a.b.jdom"), package);
}

TEST_F(DrusketWindow, AProposedPackageFollowsTheTypedSource)
{
    open({"--page=jqf"});
    auto* source = editor<QLineEdit>(page(), "源 GeoTIFF：");
    auto* target = editor<QLineEdit>(page(), "目标 JDOM：");
    const std::pair<const char*, const char*> cases[] = {{"/1/a.tif", "/1/a.jdom"},
                                                         {"/2/b.tif", "/2/b.jdom"}};
    for (const auto& [typed, proposal] : cases) {
        source->setText(typed);
        emit source->editingFinished();
        EXPECT_EQ(target->text(), proposal);
    }
    target->setText("/own.jdom");
    source->setText("/1/a.tif");
    emit source->editingFinished();
    EXPECT_EQ(target->text(), "/own.jdom");
}

TEST_F(DrusketWindow, StoppingOrClosingDuringPackingLeavesNoPackage)
{
    open({"--page=jqf", "--input", largeImage(), "--output=" + results.path("a.jdom")});
    press(page(), "开始转换");
    press(page(), "停止");
    ASSERT_TRUE(waitForEnd());
    EXPECT_TRUE(answers.boxes().isEmpty());

    press(page(), "开始转换");
    window.reset();
    EXPECT_EQ(results.files(), QStringList());
}
