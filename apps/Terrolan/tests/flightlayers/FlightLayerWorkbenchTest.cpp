#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "flightlayers/FlightLayerAdjustmentWorkbench.h"
#include "flightlayers/MadeUpSortie.h"
#include "planar/PlanarPictures.h"
#include "pointcloud/TestCloud.h"

using namespace JqTest;
using namespace Terrolan;

namespace {

class FlightLayerWorkbench : public WorkbenchTest {
protected:
    void SetUp() override
    {
        WorkbenchTest::SetUp();
        MadeUpSortie().WriteTo(project.utf8Path());
        run(Command::FlightStripAdjustment);
        dialog = context().window.findChild<FlightLayerAdjustmentWorkbench*>();
        ASSERT_TRUE(waitUntilExposed(*dialog->pictures().view));
    }

    void finish() const
    {
        ASSERT_TRUE(waitUntil([&] { return !dialog->isBusy(); }));
    }

    void load(const QString& folder)
    {
        answers.choose(folder);
        press(*dialog, "选择目录...");
        finish();
    }

    void analyse()
    {
        load(project.path());
        press(*dialog, "开始分析");
        finish();
    }

    bool shows(QColor color) const
    {
        return !AreaOf(dialog->pictures().view->captureImage(), [&](QColor seen) {
                    return Resembles(seen, color);
                }).isEmpty();
    }

    QTreeWidgetItem& root() const { return *dialog->findChild<QTreeWidget*>()->topLevelItem(0); }
    int pairRows() const { return dialog->findChild<QTableWidget*>()->rowCount(); }

    TempFolder project;
    ModalAnswers answers;
    QPointer<FlightLayerAdjustmentWorkbench> dialog;
};

} // namespace

TEST_F(FlightLayerWorkbench, ALayeredSortieIsDiagnosedShownAndReported)
{
    analyse();
    ASSERT_TRUE(showsText(*dialog, "存在设备系统误差证据"));
    EXPECT_EQ(dialog->findChild<QTableWidget*>()->item(2, 2)->text(), "-0.3000");
    const QColor above(140, 108, 26), level(26, 217, 60);
    EXPECT_TRUE(shows(above));
    selectEntry(*dialog, "显示状态：", "改正后（只读预览）");
    EXPECT_TRUE(shows(level) && !shows(above));
    root().treeWidget()->setCurrentItem(root().child(0)->child(1));
    EXPECT_TRUE(showsText(*dialog, "航带高亮：航带 2"));
    EXPECT_TRUE(shows({255, 122, 0}) && !shows({0, 230, 255}));

    answers.choose(project.path("报告.txt"));
    press(*dialog, "导出诊断报告...");
    EXPECT_TRUE(project.read("报告.txt").contains("\n4,是,-0.450000,"));
}

TEST_F(FlightLayerWorkbench, TwoClicksCutAProfileThroughAllStrips)
{
    // Stray points neither shrink the rest nor move it aside.
    WriteCloud(project.utf8Path("cloud/b.las"),
               CloudPoints{{.x = 400000, .y = 4300000, .z = 100, .gpsTime = 100010},
                           {.x = 500050, .y = 4400150, .z = -8000, .gpsTime = 100010}},
               {.format = 6, .epsg = 4548});
    analyse();
    editor<QDoubleSpinBox>(*dialog, "剖面总宽度：")->setValue(2);
    press(*dialog, "绘制剖面线");
    QWindow* view = dialog->pictures().view;
    for (const int x : {2, view->width() - 2})
        QTest::mouseClick(view, Qt::LeftButton, {}, {x, view->height() / 2});
    finish();
    EXPECT_TRUE(showsText(*dialog, "带宽内保留 480 个点"));
    EXPECT_TRUE(button(*dialog, "剖面量距")->isEnabled());
    EXPECT_TRUE(shows({255, 224, 20}));
}

TEST_F(FlightLayerWorkbench, AForeignPackageThatDoesNotOpenIsLeftAlone)
{
    project.write("cloud/old.jlas", "other data");
    load(project.path());
    EXPECT_TRUE(showsText(*dialog, "JLAS 已加载：1 个 LAS"));
    EXPECT_EQ(project.read("cloud/old.jlas"), "other data");
    EXPECT_TRUE(project.files().contains("cloud/cloud.jlas"));
}

TEST_F(FlightLayerWorkbench, NoOldResultStandsBesideAFailure)
{
    analyse();
    const QByteArray track = project.read("a_sbet.out");
    project.write("a_sbet.out", "cut");
    press(*dialog, "开始分析");
    finish();
    EXPECT_EQ(root().text(0), "智图项目（1 个实际架次）");
    EXPECT_FALSE(button(*dialog, "导出诊断报告...")->isEnabled());

    project.write("a_sbet.out", track);
    analyse();
    ASSERT_EQ(pairRows(), 3);
    answers.choose(project.path("cloud"));
    press(*dialog, "选择目录...");
    finish();
    EXPECT_EQ(pairRows(), 0);
    EXPECT_TRUE(showsText(*dialog, "等待分析"));
}

TEST_F(FlightLayerWorkbench, TheNextDaysFlightIsPackedTooAndKeepsItsOwnResult)
{
    load(project.path());
    MadeUpSortie{.startTime = 200000}.WriteTo(project.utf8Path("later"));
    answers.answer(QMessageBox::Yes);
    analyse();
    EXPECT_TRUE(showsText(*dialog, "复用 JLAS") && pairRows() == 3);
    auto* sorties = editor<QComboBox>(*dialog, "实际架次：");
    sorties->setCurrentIndex(1);
    EXPECT_EQ(pairRows(), 3);
    EXPECT_TRUE(root().text(0).startsWith("架次 " + sorties->itemText(0)));
    press(*dialog, "开始分析");
    finish();
    EXPECT_EQ(pairRows(), 3);
}

TEST_F(FlightLayerWorkbench, DuringARunTheSortieStaysAndClosingOnlyCancels)
{
    MadeUpSortie{.startTime = 200000}.WriteTo(project.utf8Path("later"));
    load(project.path());
    press(*dialog, "开始分析");
    root().treeWidget()->setCurrentItem(root().child(1));
    EXPECT_EQ(editor<QComboBox>(*dialog, "实际架次：")->currentIndex(), 0);
    dialog->close();
    EXPECT_TRUE(dialog->isVisible() && showsText(*dialog, "已请求取消单架次分析。"));
    finish();
    dialog->close();
    EXPECT_FALSE(dialog->isVisible());
}

TEST_F(FlightLayerWorkbench, OpenedAgainItIsEmptyAndWorksInTheSameView)
{
    analyse();
    const QWindow* view = dialog->pictures().view;
    dialog->close();
    run(Command::FlightStripAdjustment);
    ASSERT_TRUE(waitUntilExposed(*view));
    EXPECT_EQ(context().window.findChildren<FlightLayerAdjustmentWorkbench*>().size(), 1);
    EXPECT_TRUE(showsText(*dialog, "等待输入") && pairRows() == 0);
    const QColor above(140, 108, 26);
    EXPECT_FALSE(shows(above));
    analyse();
    EXPECT_TRUE(shows(above) && pairRows() == 3);
}
