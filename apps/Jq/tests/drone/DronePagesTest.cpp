#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "app/ProgramFolders.h"
#include "drone/DjiFileTransferWidget.h"
#include "drone/DjiPhotoResultWidget.h"
#include "drone/DroneFiles.h"
#include "forms/LogPane.h"
#include "hub/HubWindow.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDir>
#include <QListWidget>
#include <QTableView>
#include <gtest/gtest.h>

namespace {

using namespace JqTest;

struct ProgramFolder : TempFolder {
    ProgramFolder() { JqShared::SetProgramDirectory(path()); }
    ~ProgramFolder() { JqShared::SetProgramDirectory({}); }
};

struct DronePages : testing::Test {
    QAbstractItemModel& table() const { return *hub.findChild<QTableView*>()->model(); }
    QString cell(int row, int column) const { return table().index(row, column).data().toString(); }
    QString header(int column) const
    {
        return table().headerData(column, Qt::Horizontal).toString();
    }

    void importSample()
    {
        answers.choose(SamplePath("Jq/drone/POS")).choose(SamplePath("Jq/drone/photos"));
        press(groupBox(hub, "POS成果文件"), "导入目录...");
        press(groupBox(hub, "MRK文件列表"), "导入目录...");
    }

    void pressAndWait(const QString& text)
    {
        press(hub, text);
        ASSERT_FALSE(button(hub, text)->isEnabled());
        ASSERT_TRUE(waitUntil([&] { return button(hub, text)->isEnabled(); }));
    }

    ProgramFolder job;
    Jq::HubWindow hub;
    ModalAnswers answers;
};

TEST_F(DronePages, TakesTheSampleFromFoldersToCsv)
{
    trigger(hub, "dji_photo_coordinate");
    press(hub, "开始计算");
    EXPECT_EQ(answers.lastBox().text, "请先添加POS成果文件。");
    importSample();
    importSample();
    EXPECT_EQ(answers.choosers().last().folder, QDir(SamplePath("Jq/drone")).absolutePath());
    EXPECT_TRUE(showsText(hub, "发现 2 个MRK文件，新增 0 个，共 2 个"));

    pressAndWait("开始计算");
    EXPECT_TRUE(showsText(hub, "照片总数 12，固定解 10，浮动解 1，单点解 1"));
    ASSERT_EQ(table().rowCount(), 12);
    EXPECT_EQ(header(1) + cell(0, 1).left(4), "纬度(Lat)30.5");
    EXPECT_EQ(cell(11, 10), "WJ");
    EXPECT_EQ(table().index(11, 3).data(Qt::ForegroundRole), QBrush(Qt::red));

    answers.choose(job.path("out.csv"));
    press(hub, "导出CSV...");
    EXPECT_EQ(QFileInfo(answers.choosers().last().folder), QFileInfo(SamplePath("Jq/drone")));
    EXPECT_TRUE(job.read("out.csv").contains(".JPG," + cell(0, 1).toUtf8() + ",114.25"));

    answers.choose(SamplePath("Jq/drone/site.T47"));
    press(hub, "加载...");
    pressAndWait("开始计算");
    ASSERT_EQ(table().rowCount(), 12);
    EXPECT_EQ(header(1) + cell(0, 1).left(3), "Y坐标(东)524");
    EXPECT_EQ(header(3), "Z(高程)");
}

TEST_F(DronePages, TakesDroppedFoldersForTheFilesInThem)
{
    trigger(hub, "dji_photo_coordinate");
    const QString flight = job.write("flight/a.MRK", ""), point = job.write("flight/p.TXT", "");
    const struct {
        const char* group;
        QStringList dropped;
        QString listed;
    } cases[] = {
        {"POS成果文件", {point, job.path("flight")}, point},
        {"MRK文件列表", {job.path("flight"), flight}, flight},
    };
    for (const auto& c : cases) {
        auto* list = groupBox(hub, c.group).findChild<QListWidget*>();
        dropFiles(*list->viewport(), c.dropped);
        ASSERT_EQ(list->count(), 1) << c.group;
        EXPECT_EQ(list->item(0)->text(), c.listed);
    }
}

TEST_F(DronePages, TheLastPhotosT47FileIsNamedForAnotherSitesAndCanGo)
{
    trigger(hub, "dji_photo_coordinate");
    importSample();
    answers.choose(SamplePath("Jq/drone/site.T47"));
    press(hub, "加载...");
    pressAndWait("开始计算");
    importSample();
    pressAndWait("开始计算");
    EXPECT_FALSE(showsText(hub, "沿用上次的"));
    EXPECT_TRUE(showsText(hub, "（T47参数文件 drone/site.T47）"));

    for (const char* group : {"POS成果文件", "MRK文件列表"}) {
        auto* list = groupBox(hub, group).findChild<QListWidget*>();
        ASSERT_GT(list->count(), 1);
        list->selectAll();
        press(groupBox(hub, group), "删除选中");
        EXPECT_EQ(list->count(), 0);
    }
    const QDir flight(SamplePath("Jq/drone/photos/DJI_202405011000_001"));
    for (const QString& name : flight.entryList(QDir::Files))
        job.write("flight/" + name, ReadBytes(flight.filePath(name))
                                        .replace("114.2", "114.6")); // the photos have no such text
    dropFiles(*groupBox(hub, "POS成果文件").findChild<QListWidget*>(),
              {SamplePath("Jq/drone/POS/DJI_202405011000_001.txt")});
    dropFiles(*groupBox(hub, "MRK文件列表").findChild<QListWidget*>(), {job.path("flight")});
    EXPECT_TRUE(showsText(groupBox(hub, "T47参数（可选）"), "沿用"));
    pressAndWait("开始计算");
    const QString log = hub.findChild<RoVuzizUi::LogPane*>()->toPlainText();
    EXPECT_TRUE(log.section('\n', -1).contains(
        "沿用上次的T47参数文件 drone/site.T47（DJI_202405011000_001_Time"))
        << log.toStdString();

    press(hub, "取消加载");
    pressAndWait("开始计算");
    EXPECT_EQ(header(1), "纬度(Lat)");
}

TEST_F(DronePages, OnlyTheShownInputsResultCanBeExported)
{
    trigger(hub, "dji_photo_coordinate");
    importSample();
    const QString t47 = job.write("a.T47", "[T47]\nFormatVersion=3\nModel=2000\nComputed=1\n"
                                           "CentralMeridian=\"114:00:00.00000E\"\n");
    answers.choose(t47).choose(t47); // the second time it may hold other parameters
    const std::function<void()> changes[] = {
        [&] { press(hub, "加载..."); },
        [&] { press(hub, "加载..."); },
        [&] { press(hub, "从JPG照片读取云台姿态角(Yaw/Pitch/Roll)"); },
        [&] {
            QWidget& group = groupBox(hub, "MRK文件列表");
            group.findChild<QListWidget*>()->setCurrentRow(0);
            press(group, "删除选中");
        },
    };
    for (const auto& change : changes) {
        pressAndWait("开始计算");
        EXPECT_TRUE(button(hub, "导出CSV...")->isEnabled());
        change();
        EXPECT_FALSE(button(hub, "导出CSV...")->isEnabled());
        EXPECT_EQ(table().rowCount(), 12);
    }
    EXPECT_EQ(header(3), "椭球高(H)"); // these parameters convert none
    EXPECT_TRUE(showsText(hub, "不作高程拟合，高程保持不变，仍为大地高"));
}

TEST_F(DronePages, ARunThatFailsCannotBeExported)
{
    trigger(hub, "dji_photo_coordinate");
    importSample();
    pressAndWait("开始计算");
    QWidget& posGroup = groupBox(hub, "POS成果文件");
    posGroup.findChild<QListWidget*>()->setCurrentRow(0);
    press(posGroup, "删除选中");

    pressAndWait("开始计算");
    EXPECT_TRUE(showsText(hub, "校验失败，未开始解算"));
    EXPECT_EQ(table().rowCount(), 0);
    EXPECT_FALSE(button(hub, "导出CSV...")->isEnabled() || button(hub, "停止计算")->isEnabled());

    press(hub, "开始计算");
    delete hub.findChild<Jq::DjiPhotoResultWidget*>(); // what the run still posts is dropped
    QCoreApplication::processEvents();
}

TEST_F(DronePages, GathersFilesAndRemembersItsFolders)
{
    job.write("card/1/a.RTK", "raw");
    trigger(hub, "dji_file_transfer");
    EXPECT_FALSE(button(hub, "执行")->isEnabled());
    answers.choose(job.path("card"));
    pressBeside(hub, "源文件位置");
    pressAndWait("执行");
    EXPECT_EQ(job.read("card/a.rtcm3"), "raw");
    EXPECT_EQ(cell(0, 4), "成功：复制并修改后缀名成功");

    delete hub.findChild<Jq::DjiFileTransferWidget*>();
    trigger(hub, "dji_file_transfer");
    selectEntry(hub, "选择文件类型", "全部文件（*）");
    pressAndWait("执行");
    EXPECT_TRUE(showsText(hub, "复制和移动：拷贝或剪切时，源文件夹与目标文件夹不能相同"));
    editor<QComboBox>(hub, "选择文件类型")->setEditText(" ");
    EXPECT_FALSE(button(hub, "执行")->isEnabled());
}

TEST_F(DronePages, TheTargetChosenForOneCardStaysForTheNext)
{
    job.write("card 1/a.RTK", "first");
    job.write("card 2/b.RTK", "second");
    job.write("site/keep.txt", "");
    const auto choose = [&](const char* label, const char* folder) {
        answers.choose(job.path(folder));
        pressBeside(hub, label);
    };
    trigger(hub, "dji_file_transfer");
    choose("源文件位置", "card 1");
    choose("目标文件位置", "site");
    choose("源文件位置", "card 2");
    EXPECT_TRUE(showsText(hub, "目标文件夹不变：" + job.path("site")));
    pressAndWait("执行");
    EXPECT_EQ(job.read("site/b.rtcm3"), "second");

    delete hub.findChild<Jq::DjiFileTransferWidget*>();
    trigger(hub, "dji_file_transfer");
    choose("源文件位置", "card 1");
    EXPECT_TRUE(showsText(hub, "目标文件夹是上次的，请核对：" + job.path("site")));
    choose("目标文件位置", "card 2");
    EXPECT_FALSE(showsText(hub, "请核对"));
}

TEST_F(DronePages, AsksBeforeClosingStopsATransfer)
{
    job.write("card/a.RTK", "raw");
    hub.show();
    trigger(hub, "dji_file_transfer");
    answers.choose(job.path("card")).answer(QMessageBox::No).answer(QMessageBox::Yes);
    pressBeside(hub, "源文件位置");
    press(hub, "执行");
    EXPECT_FALSE(hub.close());
    ASSERT_TRUE(waitUntil([&] { return button(hub, "执行")->isEnabled(); }));

    press(hub, "执行");
    EXPECT_TRUE(hub.close());
    EXPECT_TRUE(showsText(hub, "成功 0 个，跳过 1 个"));
}

TEST_F(DronePages, NamesTheKmlAfterItsFolderAndTellsWhatIsLeftOut)
{
    job.write("测区/1/a.MRK", MrkLine("1", 1) + MrkLine("2", 2).left(30));
    answers.choose(job.path("测区"));
    trigger(hub, "dji_flight_photo_kml");
    EXPECT_EQ(answers.lastBox().text,
              "所有架次照片 KML 已生成，架次=1，照片=1\n" + job.path("测区/测区.kml"));
    EXPECT_TRUE(showsText(hub, "1 行无法识别"));

    job.write("测区/测区.kml", "drawn by hand");
    answers.choose(job.path("测区")).answer(QMessageBox::No);
    trigger(hub, "dji_flight_photo_kml");
    EXPECT_EQ(job.read("测区/测区.kml"), "drawn by hand");

    QFile::remove(job.path("测区/1/a.MRK"));
    answers.choose(job.path("测区")).answer(QMessageBox::Yes);
    trigger(hub, "dji_flight_photo_kml");
    EXPECT_EQ(answers.lastBox().title, "生成失败");
}

} // namespace
