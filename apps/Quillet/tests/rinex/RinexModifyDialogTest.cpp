#include "rinex/RinexModifyDialog.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"

#include <QTableWidget>
#include <QTest>
#include <gmock/gmock.h>

using namespace JqTest;

namespace {

class QuilletWindow : public testing::Test {
protected:
    QuilletWindow()
    {
        std::filesystem::copy(SamplePath("Quillet").toStdString(), folder.utf8Path(),
                              std::filesystem::copy_options::recursive);
        answers.choose(folder.path("control-points.csv")).choose(folder.path("base"));
        press(window, "打开控制点文件");
        press(window, "导入文件夹");
    }

    QString pressAndWait(const QString& text)
    {
        const auto before = answers.boxes().size();
        press(window, text);
        EXPECT_TRUE(waitUntil([&] { return answers.boxes().size() > before; }));
        return answers.lastBox().text;
    }

    TempFolder folder;
    ModalAnswers answers;
    Quillet::RinexModifyDialog window;
    const QString copies = folder.path("base/modifyRinex");
    QTableWidget& files = *editor<QTableWidget>(window, "Rinex基站观测文件");
};

} // namespace

TEST_F(QuilletWindow, TheTableShowsTheCopiesWithTheirNewPositions)
{
    files.item(0, 0)->setText(" k01 ");
    files.item(0, 4)->setText("2 m");
    files.item(1, 0)->setText("K99");
    press(window, "高程在接收机相位中心");
    EXPECT_EQ(pressAndWait("修改观测基站坐标"),
              "Rinex文件坐标修改完成！成功 1 个，失败 0 个。\n输出文件夹：" + copies +
                  "\n另有 1 个勾选的文件没有修改，原因见日志。\n"
                  "更正的点号和仪器高只用于计算坐标，没有写入文件头。");
    EXPECT_TRUE(showsText(window, "未找到同名控制点：K99"));
    EXPECT_EQ(files.item(1, 7)->text(), folder.path("base/K02_1320.26o"));
    EXPECT_EQ(files.item(0, 1)->text(), "031:15:40.32000N");
    EXPECT_NEAR(files.item(0, 3)->text().toDouble(), 88.412, 0.0002);
    EXPECT_EQ(files.item(0, 7)->text(), folder.path("base/modifyRinex/K01_1320.26o"));

    press(window, "清空");
    answers.choose(folder.path("base"));
    press(window, "导入文件夹");
    EXPECT_EQ(files.rowCount(), 2) << "the copies lie in the same folder";
    EXPECT_TRUE(showsText(window, "输出文件夹中的 1 个同名副本没有导入"));
    files.item(0, 4)->setText("1,562");
    files.item(1, 4)->setText("1.5");
    EXPECT_EQ(pressAndWait("修改观测基站坐标"),
              "Rinex文件坐标修改完成！成功 1 个，失败 0 个。\n输出文件夹：" + copies +
                  "\n另有 1 个勾选的文件没有修改，原因见日志。\n"
                  "更正的点号和仪器高只用于计算坐标，没有写入文件头。");
    EXPECT_TRUE(showsText(window, "K01 的仪器高“1,562”不是有效数字，未修改"));
}

TEST_F(QuilletWindow, WithoutAnythingToModifyTheBoxSaysWhy)
{
    press(window, "高程在接收机相位中心");
    files.item(0, 4)->setText("1,562");
    files.item(1, 0)->setText("K99");
    EXPECT_EQ(pressAndWait("修改观测基站坐标"),
              "勾选的文件都没有修改：\nK01 的仪器高“1,562”不是有效数字，未修改\n"
              "未找到同名控制点：K99");
    files.item(0, 0)->setText("K98");
    EXPECT_EQ(pressAndWait("修改观测基站坐标"), "没有勾选且能够匹配同名控制点的 RINEX 文件。");
}

TEST_F(QuilletWindow, ACorrectedControlPointReachesTheCopiesAndTheFlights)
{
    files.item(0, 0)->setText("k01");
    pressAndWait("修改观测基站坐标");
    const QByteArray table = folder.read("control-points.csv");
    QFile points(folder.write("control-points.csv", QByteArray(table).replace("86.412", "87.412")));
    ASSERT_TRUE(points.open(QIODevice::ReadWrite) &&
                points.setFileTime(QDateTime::currentDateTime().addSecs(5),
                                   QFileDevice::FileModificationTime));
    points.close();

    answers.choose(folder.path("L2")).answer(QMessageBox::No);
    press(window, "分发基站到激光雷达观测目录");
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::HasSubstr("不是控制点“k01”的已知坐标"));
    EXPECT_EQ(pressAndWait("修改观测基站坐标"),
              "Rinex文件坐标修改完成！成功 2 个，失败 0 个。\n输出文件夹：" + copies);
    EXPECT_EQ(files.rowCount(), 2);
    EXPECT_NEAR(files.item(0, 3)->text().toDouble(), 87.412, 0.0002);
    pressAndWait("分发基站到激光雷达观测目录");
    EXPECT_EQ(folder.read("L2/flight1/DJI_0001.OBS"), folder.read("base/modifyRinex/K01_1320.26o"));

    press(window, "高程在接收机相位中心");
    answers.answer(QMessageBox::No);
    press(window, "分发基站到激光雷达观测目录");
    EXPECT_THAT(answers.lastBox().text.toStdString(), testing::HasSubstr("不在所选的高程位置"));
}

TEST_F(QuilletWindow, AnotherStationsPositionIsWrittenOnlyOnRequest)
{
    files.item(0, 0)->setText("K02");
    answers.answer(QMessageBox::No);
    press(window, "修改观测基站坐标");
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::HasSubstr(
                    "K01_1320.26o 的概略位置距控制点 K02 2.9 km，而与控制点 K01 的位置相符"));
    EXPECT_FALSE(QFile::exists(folder.path("base/modifyRinex/K01_1320.26o")));
}

TEST_F(QuilletWindow, AFileWithoutAPositionIsNotGivenTheNextSitesPointOfItsName)
{
    const QByteArray header = folder.read("base/K01_1320.26o");
    const auto line = header.indexOf(" -2501510.2000");
    folder.write("base/K01_1320.26o",
                 QByteArray(header).replace(line, 42, QByteArray("        0.0000").repeated(3)));
    press(window, "清空");
    answers.choose(folder.path("base"));
    press(window, "导入文件夹");
    pressAndWait("修改观测基站坐标");
    pressAndWait("修改观测基站坐标");
    const QByteArray copy = folder.read("base/modifyRinex/K01_1320.26o");

    answers.choose(folder.write("site2.csv", "K01,30,114,50\n")).answer(QMessageBox::No);
    press(window, "打开控制点文件");
    press(window, "修改观测基站坐标");
    EXPECT_THAT(answers.lastBox().text.toStdString(), testing::HasSubstr("距控制点 K01"));
    EXPECT_EQ(folder.read("base/modifyRinex/K01_1320.26o"), copy);
}

TEST_F(QuilletWindow, HeightsAtThePhaseCentreAreAskedAboutForTheNextSitesPoints)
{
    press(window, "高程在接收机相位中心");
    pressAndWait("修改观测基站坐标");
    pressAndWait("修改观测基站坐标");
    EXPECT_EQ(answers.boxes().size(), 2) << "no question within a site";

    const QString points = folder.write("site2.csv", folder.read("control-points.csv"));
    answers.choose(points).answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(window, "打开控制点文件");
    press(window, "修改观测基站坐标");
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::HasSubstr("写入时会在 site2.csv 的大地高上加仪器高"));
    press(window, "修改观测基站坐标");
    ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() == 5; }));
    pressAndWait("修改观测基站坐标");
    EXPECT_EQ(answers.boxes().size(), 6);

    press(window, "高程在控制点上");
    press(window, "高程在接收机相位中心"); // for the next site, whose file comes afterwards
    answers.choose(folder.write("site3.csv", folder.read("control-points.csv")));
    press(window, "打开控制点文件");
    pressAndWait("修改观测基站坐标");
    EXPECT_EQ(answers.boxes().size(), 7);
}

TEST_F(QuilletWindow, OriginalsInTheOutputFolderAreImportedToo)
{
    QDir(folder.path("base")).mkdir("modifyRinex");
    QFile::rename(folder.path("base/K02_1320.26o"), folder.path("base/modifyRinex/K02_1320.26o"));
    press(window, "清空");
    answers.choose(folder.path("base"));
    press(window, "导入文件夹");
    EXPECT_EQ(files.rowCount(), 2);
}

TEST_F(QuilletWindow, EarlierCopiesAreNoFilesOfTheirOwnWhereverTheNextOnesGo)
{
    pressAndWait("修改观测基站坐标");
    answers.choose(folder.path("L2")).choose(folder.path("base"));
    press(window, "设置输出文件夹");
    press(window, "导入文件夹");
    EXPECT_EQ(files.rowCount(), 2);
}

TEST_F(QuilletWindow, TheCopiesOfAnotherSiteLieBesideItsOwnFiles)
{
    press(window, "清空");
    for (const char* name : {"site2", "chosen"})
        QDir().mkdir(folder.path(name));
    QFile::copy(folder.path("base/K01_1320.26o"), folder.path("site2/K01_1330.26o"));
    answers.choose(folder.path("site2"));
    press(window, "导入文件夹");
    pressAndWait("修改观测基站坐标");
    EXPECT_EQ(files.item(0, 7)->text(), folder.path("site2/modifyRinex/K01_1330.26o"));

    press(window, "清空");
    answers.choose(folder.path("chosen")).choose(folder.path("base"));
    press(window, "设置输出文件夹");
    press(window, "导入文件夹");
    pressAndWait("修改观测基站坐标");
    EXPECT_EQ(files.item(0, 7)->text(), folder.path("chosen/K01_1320.26o"));
}

TEST_F(QuilletWindow, TheCurrentRowIsDistributed)
{
    files.setCurrentCell(1, 0);
    files.item(1, 0)->setText("no control point");
    answers.answer(QMessageBox::No);
    press(window, "分发基站到激光雷达观测目录");
    EXPECT_EQ(answers.lastBox().text, "未找到同名控制点：no control point\n仍要分发这个文件吗？");

    answers.answer(QMessageBox::Yes).choose(folder.path("L2"));
    press(window, "分发基站到激光雷达观测目录");
    ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() == 3; }));
    EXPECT_EQ(answers.lastBox().text, "基站数据分发完成！共分发到 1 个目录。");
    EXPECT_EQ(folder.read("L2/flight1/DJI_0001.OBS"), folder.read("base/K02_1320.26o"));

    answers.answer(QMessageBox::Yes).choose(folder.path("base"));
    press(window, "分发基站到激光雷达观测目录");
    ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() == 5; }));
    EXPECT_EQ(answers.lastBox().text, "所选目录中未找到 RTK 文件");
}

TEST_F(QuilletWindow, AnotherDaysBaseFileIsReplacedOnRequest)
{
    pressAndWait("修改观测基站坐标");
    const QByteArray today = folder.read("base/modifyRinex/K01_1320.26o");
    folder.write("L2/flight1/DJI_0001.OBS",
                 QByteArray(today).replace("5    12", "5    11").replace("05 12", "05 11"));
    const QByteArray yesterday = folder.read("L2/flight1/DJI_0001.OBS");
    folder.write("L2/flight2/DJI_0002.RTK", "");
    answers.choose(folder.path("L2"));
    const QString done = pressAndWait("分发基站到激光雷达观测目录");
    EXPECT_TRUE(done.startsWith("基站数据分发完成！共分发到 1 个目录。\n\n这些架次旁边已有"));
    EXPECT_EQ(folder.read("L2/flight1/DJI_0001.OBS"), yesterday);

    answers.choose(folder.path("L2/flight1")).answer(QMessageBox::Yes);
    press(window, "分发基站到激光雷达观测目录");
    ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() == 4; }));
    EXPECT_TRUE(answers.boxes()[2].text.endsWith("要换成这个文件吗？"));
    EXPECT_EQ(answers.lastBox().text, "基站数据分发完成！共分发到 1 个目录。");
    EXPECT_EQ(folder.read("L2/flight1/DJI_0001.OBS"), today);
}

TEST_F(QuilletWindow, FilesAreListedOnceAndCommandsFollowTheRows)
{
    answers.choose(folder.path("base/K01_1320.26o"));
    press(window, "添加文件");
    EXPECT_EQ(files.rowCount(), 2);
    press(window, "删除行");
    press(window, "删除行");
    for (const char* text : {"删除行", "清空", "修改观测基站坐标", "分发基站到激光雷达观测目录"})
        EXPECT_FALSE(button(window, text)->isEnabled()) << text;
}

TEST_F(QuilletWindow, EscAsksBeforeCorrectionsAreLost)
{
    window.show();
    const auto escape = [this] { QTest::keyClick(&window, Qt::Key_Escape); };
    files.item(0, 0)->setText("K02");
    answers.answer(QMessageBox::No);
    escape();
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(files.item(0, 0)->text(), "K02");

    files.item(0, 0)->setText("k01");
    pressAndWait("修改观测基站坐标"); // the corrections are used
    escape();
    EXPECT_FALSE(window.isVisible());
}
