#include "BaselineFixture.h"
#include "tables/MeasurementMethod.h"

#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <gmock/gmock.h>

using namespace DuVazuVa;
using namespace JqTest;

namespace {

class ObservationPage : public BaselineFixture {
protected:
    GnssDataTable& table() { return find("gnssObservationTable"); }
    void filter(const QString& text) { find<QLineEdit>("gnssObservationFilter").setText(text); }

    QString shownStations()
    {
        QString stations;
        for (int row = 0; row < table().rowCount(); ++row)
            if (!table().isRowHidden(row))
                stations += table().cellText(row, 1);
        return stations;
    }

    void chooseOnRow(int row, const QString& entry)
    {
        const QPoint at = table().visualItemRect(table().cell(row, 0)).center();
        useMenu(entry, [&] { emit table().customContextMenuRequested(at); });
    }
};

TEST_F(ObservationPage, SaysWhichFileMustBeImportedAgain)
{
    openFiles();
    const auto& project = state.project();
    QFile::remove(
        ToQString(JqIO::Gnss::ResolveObservationCache(project, project.files[1].cacheId)));
    ASSERT_TRUE(window.OpenProjectFile(state.projectPath()));
    waitForJob();
    EXPECT_EQ(context.statusBar.currentMessage(), "1 个观测文件的缓存损坏，请重新导入");
    EXPECT_THAT(log(), testing::EndsWith("B（B.24o）：缓存损坏，请重新导入"));
}

TEST_F(ObservationPage, ShowsHeightsByTheKindOfFileAndCountsWhatNeedsALook)
{
    auto rinex = StaticFile("A");
    rinex.antenna = "ANT1";
    rinex.hasAntennaDelta = true;
    rinex.antennaDelta = {0, 0.3, 0.4};
    rinex.startUtc = "2024-05-01T08:07:30Z";
    auto receiver = StaticFile("B");
    receiver.version = "HCN 1";
    receiver.hasAntennaDelta = true;
    receiver.antennaDelta = {0, 0, 1.6};
    receiver.hasPosition = false;
    openFiles({rinex, receiver});
    QWidget& page = show(GnssPageId::Observations);

    const auto cells = [&](int row) {
        QStringList texts;
        for (const int column : {5, 7, 10, 11, 12})
            texts << table().cellText(row, column);
        return texts.join('|').toStdString();
    };
    EXPECT_EQ(table().cellText(0, 3), "2024-05-01 08:07:30");
    EXPECT_THAT(cells(0),
                testing::MatchesRegex("01:00:00.(30°00|29°59).*相位中心高.0.5000.0.5000"));
    EXPECT_EQ(cells(1), "01:00:00||未记录||1.6000");
    EXPECT_THAT(page.findChild<QLabel*>()->text().toStdString(),
                testing::HasSubstr("1 条基线任务 · 1 项元数据提示。"));
}

TEST_F(ObservationPage, SortsByValueAndKeepsFilterAndSelectionThroughEditsAndReordering)
{
    openFiles({StaticFile("Ax", 0, 360000), StaticFile("B", 0, 7200), StaticFile("Cx", 0, 35999)});
    QWidget& page = show(GnssPageId::Observations);
    filter("X.24");
    click(table(), 0, 0);
    table().sortByColumn(5, Qt::AscendingOrder);
    EXPECT_EQ(shownStations(), "CxAx");

    chooseOnRow(2, "gnssObservationModeDynamic");
    EXPECT_EQ(state.project().files[0].mode, "动态");
    EXPECT_EQ(shownStations(), "CxAx");
    press(page, "恢复导入顺序");
    EXPECT_EQ(shownStations(), "AxCx");
    EXPECT_EQ(table().selectedTexts(1), QStringList{"Ax"});
    EXPECT_EQ(selection.observationId(), "Ax-file");
}

TEST_F(ObservationPage, AFilterHidesNoNewFile)
{
    openFiles({StaticFile("A")});
    show(GnssPageId::Observations);
    filter("A.24o");
    auto imported = state.project();
    imported.files.push_back(StaticFile("B"));
    ASSERT_TRUE(controller.ApplyObservationImport(imported, controller.Revision(), false));
    state.refresh();
    EXPECT_EQ(shownStations(), "AB");

    filter("A.24o");
    answers.answer(QMessageBox::Discard);
    openFiles({StaticFile("C")});
    EXPECT_EQ(shownStations(), "C");
}

TEST_F(ObservationPage, RemovesOnlyTheSelectedFilesThatCanBeSeen)
{
    openFiles();
    show(GnssPageId::Observations);
    filter("B.24o");
    table().selectAll();
    EXPECT_EQ(selection.observationIds(), QStringList{"B-file"});
    answers.answer("取消").answer("移除");
    chooseOnRow(1, "从工程移除选中观测");
    filter("");
    EXPECT_EQ(shownStations(), "ABC");
    filter("B.24o");
    table().selectAll();
    chooseOnRow(1, "从工程移除选中观测");

    filter("");
    EXPECT_EQ(shownStations(), "AC");
    EXPECT_TRUE(selection.observationIds().isEmpty());
}

TEST_F(ObservationPage, ShowsWhyAnEditIsRefused)
{
    openFiles({StaticFile("A"), KinematicFile("R", 2)});
    show(GnssPageId::Observations);
    chooseOnRow(1, "gnssObservationModeStatic");
    EXPECT_EQ(answers.lastBox().title, "观测类型");
    EXPECT_EQ(table().cellText(1, 2), "动态");
}

TEST(MeasurementMethod, SumsUpTheRecordPoints)
{
    const struct {
        const char* first;
        const char* second;
        int method;
        const char* text;
        const char* detailStart;
    } cases[] = {
        {"杆高", "底部高", 0, "底部高（杆高）", "R1：底部高（杆高）（杆高）\nR2"},
        {"斜高", "相位中心", -1, "多个值", "各记录点量至不同"},
        {"斜高", "代码 7", -1, "未识别量至", "以下记录点量至未识别：R2。"},
    };
    for (const auto& each : cases) {
        auto file = KinematicFile("R", 2);
        file.occupations[0].measurementMethod = each.first;
        file.occupations[1].measurementMethod = each.second;
        const auto summary = DescribeMeasurementMethod(file);
        EXPECT_EQ(summary.method, each.method);
        EXPECT_EQ(summary.text, each.text);
        EXPECT_THAT(summary.detail.toStdString(), testing::StartsWith(each.detailStart));
    }
}

} // namespace
