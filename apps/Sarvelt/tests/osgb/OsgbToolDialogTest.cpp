#include "osgb/OsgbToolDialog.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "forms/KeptValue.h"

#include <QCoreApplication>
#include <QDir>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

class SarveltWindow : public testing::Test {
protected:
    void chooseFolders()
    {
        answers.choose(SamplePath("Sarvelt/model")).choose(folder.path());
        pressBeside(window, "输入目录：");
        pressBeside(window, "输出目录：");
    }

    TempFolder folder;
    ModalAnswers answers;
    Sarvelt::OsgbToolDialog window;
};

} // namespace

TEST_F(SarveltWindow, ConvertsTheSampleAndLocksTheOtherPageMeanwhile)
{
    chooseFolders();
    answers.choose(SamplePath("Sarvelt/site.t47"));
    pressBeside(window, "T47参数文件：");
    press(window, "开始转换");
    EXPECT_FALSE(window.findChild<QTabWidget*>()->isTabEnabled(1));
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "OSGB转换：完成转换"); }));
    EXPECT_TRUE(folder.read("metadata.xml").contains(">0.0000000000,0.0000000000,32.5000000000<"));
    EXPECT_TRUE(window.findChild<QTabWidget*>()->isTabEnabled(1));

    answers.answer(QMessageBox::No);
    press(window, "开始转换");
    EXPECT_TRUE(showsText(window, "OSGB转换：用户取消覆盖已有模型"));
}

TEST_F(SarveltWindow, HeightsAboveTheSeaMayStay)
{
    const TempFolder model;
    model.write("Data/Tile/Tile.osgb",
                ReadBytes(SamplePath("Sarvelt/model/Data/Tile_0_0/Tile_0_0.osgb")));
    model.write("metadata.xml", "<ModelMetadata><SRS>EPSG:4548+5773</SRS>"
                                "<SRSOrigin>520000,3450000,30</SRSOrigin></ModelMetadata>");
    const QByteArray madeWithLatitudes =
        ReadBytes(SamplePath("Sarvelt/site.t47")).replace("[T47]", "[T47]\nMeridianSide=1");
    answers.choose(model.path()).choose(folder.path());
    answers.choose(model.write("a.t47", madeWithLatitudes)).answer("高程不变");
    for (const char* field : {"输入目录：", "输出目录：", "T47参数文件："})
        pressBeside(window, field);
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "OSGB转换：完成转换"); }));
    EXPECT_TRUE(folder.read("metadata.xml").contains(",30.0000000000<"));
}

TEST_F(SarveltWindow, TheAdjoiningModelIsOfTheSameJob)
{
    chooseFolders();
    answers.choose(SamplePath("Sarvelt/site.t47"));
    pressBeside(window, "T47参数文件：");
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "OSGB转换：完成转换"); }));
    const QByteArray metadata = ReadBytes(SamplePath("Sarvelt/model/metadata.xml"));
    for (const auto& [east, isOther] : {std::pair{"535000", false}, {"545000", true}}) {
        const QString model = folder.path(east);
        folder.write(QString(east) + "/metadata.xml",
                     QByteArray(metadata).replace("<SRSOrigin>520000.000000",
                                                  QByteArray("<SRSOrigin>") + east));
        answers.choose(model);
        pressBeside(window, "输入目录：");
        EXPECT_EQ(!window.findChild<RoVuzizUi::KeptValue*>()->isHidden(), isOther) << east;
    }
}

TEST_F(SarveltWindow, TheOutputFolderFollowsTheModelUntilItIsChosen)
{
    const auto choose = [&](const QString& label, const QString& name) {
        QDir().mkdir(folder.path(name));
        answers.choose(folder.path(name));
        pressBeside(window, label);
    };
    auto* output = editor<QLineEdit>(window, "输出目录：");
    output->clear();
    for (const QString model : {"A", "B"}) {
        choose("输入目录：", model);
        EXPECT_EQ(output->text(), folder.path(model + "_OSGB转换结果"));
    }
    choose("输出目录：", "results");
    choose("输入目录：", "A");
    EXPECT_EQ(output->text(), folder.path("results"));
}

TEST_F(SarveltWindow, TheRememberedOutputFolderFollowsTooWhenItsModelIsGone)
{
    auto* output = editor<QLineEdit>(window, "输出目录：");
    output->clear();
    QDir().mkdir(folder.path("A"));
    answers.choose(folder.path("A")).choose(SamplePath("Sarvelt/site.t47"));
    pressBeside(window, "输入目录：");
    pressBeside(window, "T47参数文件：");
    QDir().rmdir(folder.path("A"));

    Sarvelt::OsgbToolDialog next;
    output = editor<QLineEdit>(next, "输出目录：");
    EXPECT_EQ(output->text(), folder.path("A_OSGB转换结果"));
    QDir().mkdir(folder.path("B"));
    answers.choose(folder.path("B"));
    pressBeside(next, "输入目录：");
    EXPECT_EQ(output->text(), folder.path("B_OSGB转换结果"));
}

TEST_F(SarveltWindow, NeitherEscapeNorTheCloseButtonEndsARunUnasked)
{
    chooseFolders();
    answers.choose(SamplePath("Sarvelt/site.t47"));
    pressBeside(window, "T47参数文件：");
    window.show();
    const auto finishes = [&] {
        return waitUntil([&] { return button(window, "开始转换")->isEnabled(); }) &&
               showsText(window, "OSGB转换：完成转换") && !showsText(window, "收到停止请求");
    };
    answers.answer(QMessageBox::No);
    press(window, "开始转换");
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(button(window, "停止"), &escape);
    EXPECT_TRUE(finishes());

    answers.answer(QMessageBox::Yes).answer(QMessageBox::No); // the first lets it replace the model
    press(window, "开始转换");
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(finishes());
}

TEST_F(SarveltWindow, OpensReadyForTheJobAndNotForAnUpdate)
{
    window.show();
    EXPECT_NE(window.focusWidget(), button(window, "检查更新"));
}

TEST_F(SarveltWindow, ExportsTheChosenProducts)
{
    window.showExportPage();
    chooseFolders();
    selectEntry(window, "输出类型：", "DOM + 点云");
    folder.write("dom.tif", "another site's");
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(window, "开始转换");
    EXPECT_EQ(folder.read("dom.tif"), "another site's");
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "格网：500×500 像素，分辨率 0.20 米"); }));
    EXPECT_EQ(folder.files(), (QStringList{"dom.prj", "dom.tif", "output.las"}));
}

TEST_F(SarveltWindow, AnExportInALocalSystemSaysSo)
{
    const QByteArray metadata = ReadBytes(SamplePath("Sarvelt/model/metadata.xml"));
    folder.write("model/metadata.xml",
                 QByteArray(metadata).replace("EPSG:4548", "ENU:31.17,117.21"));
    folder.write("model/a.osgb",
                 ReadBytes(SamplePath("Sarvelt/model/Data/Tile_0_0/Tile_0_0_L1.osgb")));
    window.showExportPage();
    answers.choose(folder.path("model")).choose(folder.path());
    pressBeside(window, "输入目录：");
    pressBeside(window, "输出目录：");
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS 输出："); }));
    EXPECT_TRUE(showsText(window, "成果的坐标从模型原点起算，不是测量坐标"));
}

TEST_F(SarveltWindow, AnExportEndsWithWhatItLacks)
{
    for (const QString file : {"metadata.xml", "Data/Tile_0_0/Tile_0_0_L1.osgb"})
        folder.write("model/" + file, ReadBytes(SamplePath("Sarvelt/model/" + file)));
    folder.write("model/Data/Tile_1_1/Tile_1_1_L1.osgb", "damaged");
    window.showExportPage();
    answers.choose(folder.path("model")).choose(folder.path());
    pressBeside(window, "输入目录：");
    pressBeside(window, "输出目录：");
    press(window, "开始转换");
    const auto logs = window.findChildren<QPlainTextEdit*>();
    EXPECT_TRUE(waitUntil([&] {
        return std::ranges::any_of(logs, [](const QPlainTextEdit* log) {
            return log->toPlainText().endsWith(
                "有 1 个瓦片缺失或无法读取，成果在这些位置可能有空洞");
        });
    }));
}
