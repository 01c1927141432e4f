#include "SettingsFixture.h"
#include "baselines/BaselineFixture.h"
#include "drone/DroneFiles.h"
#include "gnss/ScriptedTrajectoryWorker.h"
#include "gnss/WithoutRtklib.h"
#include "tables/AngleDisplay.h"

#include <QComboBox>

using namespace JqTest;
using testing::HasSubstr;

namespace {

/// A base and a drone whose trajectory is still to be solved. The trajectory will end between the
/// flight's two exposures.
class DronePhotos : public BaselineFixture {
protected:
    DronePhotos()
    {
        constexpr double WeekStart = 1714262400; // 2024-04-28
        Files files{StaticFile("A"), KinematicFile("K")};
        for (auto& file : files) {
            file.startGps = WeekStart + 60;
            file.endGps = WeekStart + 3600;
        }
        openFiles(files);
        auto settings = state.project();
        settings.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        EXPECT_TRUE(state.finishEdit(controller.UpdateSettings(settings)));
        for (const char* photo : {"F1/DJI_20240428_0001_V.JPG", "F1/DJI_20240428_0002_V.JPG"})
            folder.write(photo, JqTest::DronePhoto());
        folder.write("F1/a.MRK", MrkLine("1", 100.1) + MrkLine("2", 102.1));
    }

    void manage(std::function<void(QDialog&)> work)
    {
        answers.inDialog(std::move(work));
        run("gnssDroneFlights");
    }

    void importFlight()
    {
        manage([&](QDialog& dialog) {
            answers.choose(folder.path("F1/a.MRK"));
            press(dialog, "批量导入 MRK");
        });
    }

    QDialog& photoDialog() { return find<QDialog>("gnssDronePhotoProgress"); }

    void calculate()
    {
        run("gnssDroneCalculatePhotos");
        ASSERT_TRUE(showsText(photoDialog(), "照片POS计算完成并保存")) << log();
        press(photoDialog(), "关闭");
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    const JqDomain::Gnss::DroneFlight& flight() { return state.project().droneFlights.at(0); }

    ScriptedTrajectoryWorker worker{3};
};

constexpr char StalePhotos[] = "存在过期照片成果，请先重新计算";

TEST_F(DronePhotos, GoFromTheMrkFileToTheExportedList)
{
    importFlight();
    calculate();
    EXPECT_EQ(worker.runCount(), 1);
    EXPECT_THAT(log(), HasSubstr("照片：生成坐标 1，固定 1，浮点 0，其他状态 0，异常 1"));
    EXPECT_EQ(savedProject().droneFlights.at(0).photos.size(), 2u);

    EXPECT_EQ(context.pages.currentPageId(), GnssPageId::DronePhotos);
    find<QAbstractButton>("gnssCloseDronePhotoTab").click();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(context.pages.page(GnssPageId::DronePhotos));
    run("gnssDroneViewPhotos");
    auto& table = find("gnssDronePhotoTable");
    ASSERT_EQ(table.rowCount(), 2);
    EXPECT_EQ(table.cellText(0, 1), "DJI_20240428_0001_V.JPG");
    EXPECT_TRUE(DuVazuVa::FormatAngleCell(&table, table.model()->index(0, 4)).contains("′"));

    answers.choose(folder.path("photos.csv"));
    run("gnssDroneExportPhotos");
    EXPECT_TRUE(answers.choosers().last().proposedName.startsWith("PPK_DJI"));
    EXPECT_EQ(folder.read("photos.csv").count('\n'), 2);
    folder.write("F1/DJI_20240428_0003_V.JPG", JqTest::DronePhoto());
    run("gnssDroneExportPhotos");
    EXPECT_EQ(answers.lastBox().text, StalePhotos);

    EXPECT_FALSE(showsText(window, StalePhotos));
    ASSERT_EQ(controller.SetTaskProcessingEnabled(task(0).id, false), "");
    state.refresh();
    EXPECT_TRUE(showsText(window, StalePhotos));
}

TEST_F(DronePhotos, NameABaseThatIsOnlyRoughlyPlacedBeforeAndAfter)
{
    const QString warning = "基站 A 采用观测文件里的坐标";
    const auto timesIn = [&](const QString& text) { return text.count(warning); };
    importFlight();
    run("gnssDroneCalculatePhotos");
    EXPECT_EQ(timesIn(photoDialog().findChild<QPlainTextEdit*>()->toPlainText()), 2);
    EXPECT_EQ(timesIn(QString::fromStdString(log())), 2);
    press(photoDialog(), "关闭");
}

TEST_F(DronePhotos, LeaveTheCoordinatesInSightBesideALongFolder)
{
    importFlight();
    calculate();
    auto& table = find("gnssDronePhotoTable");
    ASSERT_GT(table.fontMetrics().horizontalAdvance(table.cellText(0, 0)), 0);
    table.cell(0, 0)->setText(QString(200, 'x'));
    table.scheduleColumnFit();
    QApplication::processEvents();
    EXPECT_LT(table.columnWidth(0), 300);
}

TEST_F(DronePhotos, AreNeitherComputedNorExportedWhileTheUserGoesOnTyping)
{
    importFlight();
    calculate();
    int asked = 0;
    state.setEditSettler([&] { return ++asked == 0; });
    const auto before = flight();
    for (const char* command : {"gnssDroneCalculatePhotos", "gnssDroneExportPhotos"})
        run(command);
    EXPECT_EQ(asked, 2);
    EXPECT_TRUE(answers.choosers().size() == 1 && flight() == before);
}

TEST_F(DronePhotos, AnExportNamesTheFlightsThatAreNotInIt)
{
    importFlight();
    calculate();
    folder.write("F2/DJI_20240428_0003_V.JPG", JqTest::DronePhoto());
    folder.write("F2/b.MRK", MrkLine("3", 200.1));
    manage([&](QDialog& dialog) {
        answers.choose(folder.path("F2/b.MRK"));
        press(dialog, "批量导入 MRK");
    });
    answers.answer("取消");
    run("gnssDroneExportPhotos");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("架次 b.MRK 尚无照片位置"));
}

TEST_F(DronePhotos, ACancelledOrOvertakenRunKeepsTheOldPhotos)
{
    importFlight();
    calculate();
    const auto before = flight();
    folder.write("F1/a.MRK", MrkLine("1", 100.2));

    trigger(window, "gnssDroneCalculatePhotos");
    pressKey(photoDialog(), Qt::Key_Escape);
    EXPECT_FALSE(photoDialog().close());
    press(photoDialog(), "取消");
    waitForJob();
    EXPECT_EQ(flight(), before);
    answers.choose(folder.path("log.txt"));
    press(photoDialog(), "保存日志");
    EXPECT_TRUE(folder.read("log.txt").contains("照片计算已取消，保留上次成果"));
    EXPECT_TRUE(photoDialog().close());
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

    trigger(window, "gnssDroneCalculatePhotos");
    ASSERT_EQ(controller.UpdatePlaneSettings({.multiple = false}), "");
    waitForJob();
    EXPECT_THAT(log(), HasSubstr("工程版本变化，未接收照片成果"));
    EXPECT_EQ(flight(), before);
}

TEST_F(DronePhotos, ABaseWithAFileEachHourOffersTasksThatCanBeToldApart)
{
    Files files{StaticFile("A", 0, 1800), StaticFile("A2", 1800), KinematicFile("K")};
    files[1].station = "A";
    run("gnssSaveProject");
    openFiles(files);
    importFlight();
    QStringList texts;
    manage([&](QDialog& dialog) {
        const auto& choice = *dialog.findChild<QComboBox*>();
        for (int i = 1; i < choice.count(); ++i)
            texts << choice.itemText(i);
    });
    ASSERT_EQ(texts.size(), 2);
    EXPECT_TRUE(texts[0].contains("A.24o"));
    EXPECT_TRUE(texts[1].contains("A2.24o"));
}

TEST_F(DronePhotos, SayWhatTheyLack)
{
    answers.inDialog([](QDialog&) {});
    run("gnssDroneCalculatePhotos");
    EXPECT_THAT(log(), HasSubstr("请先在架次管理中导入 MRK 和指定照片目录。"));

    importFlight();
    {
        const WithoutRtklib bare;
        run("gnssDroneCalculatePhotos");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("rtklib"));
        EXPECT_EQ(worker.runCount(), 0);
    }
    worker.thenRun("rm \"$here/trajectory.pos\"");
    run("gnssDroneCalculatePhotos");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("轨迹成果仍不可用"));
    EXPECT_EQ(worker.runCount(), 1);

    for (const char* photo : {"F1/DJI_20240428_0001_V.JPG", "F1/DJI_20240428_0002_V.JPG"})
        QFile::remove(folder.path(photo));
    run("gnssDroneCalculatePhotos");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("照片目录不存在或没有照片"));
}

TEST_F(DronePhotos, TheManagerChangesTaskAndFolderApart)
{
    importFlight();
    folder.write("other/x.JPG", {});
    manage([&](QDialog& dialog) {
        auto& table = child<GnssDataTable>(dialog, "gnssDroneFlightTable");
        const auto choice = [&] { return static_cast<QComboBox*>(table.cellWidget(0, 1)); };
        EXPECT_TRUE(choice()->currentText().startsWith("K.24o / A / "));
        answers.choose(folder.path("other"));
        static_cast<QAbstractButton*>(table.cellWidget(0, 2))->click();
        EXPECT_EQ(flight().taskId, task(0).id);

        QApplication::processEvents();
        choice()->setCurrentIndex(0);
        QApplication::processEvents();
        EXPECT_EQ(table.cellText(0, 4), "未关联轨迹任务；请自动匹配或指定任务");
        press(dialog, "重新自动匹配");
        QApplication::processEvents();
        EXPECT_EQ(choice()->currentIndex(), 1);
    });
    EXPECT_EQ(flight().photoDirectory, folder.utf8Path("other"));
}

TEST_F(DronePhotos, AFlightWhoseFilesAreGoneCanBeRemovedFromTheOthersWay)
{
    folder.write("F0/gone.MRK", MrkLine("1", 100.1));
    manage([&](QDialog& dialog) {
        answers.choose(folder.path("F0/gone.MRK"));
        press(dialog, "批量导入 MRK");
    });
    importFlight();
    QFile::remove(folder.path("F0/gone.MRK"));
    run("gnssDroneCalculatePhotos");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("可以在架次管理中移除"));

    manage([&](QDialog& dialog) {
        child<GnssDataTable>(dialog, "gnssDroneFlightTable").selectRow(0);
        answers.answer("移除");
        press(dialog, "移除选中架次");
    });
    ASSERT_EQ(savedProject().droneFlights.size(), 1u);
    EXPECT_EQ(flight().mrkPath, folder.utf8Path("F1/a.MRK"));
    calculate();
}

} // namespace
