#include "GnssWindowFixture.h"
#include "tables/AngleDisplay.h"
#include "tables/GnssTexts.h"
#include "tables/NumberEdit.h"
#include "tables/TableContent.h"
#include "tables/TableSelection.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>

#include <ctime>

using namespace DuVazuVa;
using namespace JqTest;
using testing::ElementsAre;

namespace {

class Tables : public GnssWindowFixture {
protected:
    void SetUp() override
    {
        table->resize(600, 300);
        table->show();
    }

    void fill(const QList<QStringList>& rows)
    {
        const TableFill filling(table.get(), rows.size());
        for (int row = 0; const auto& texts : rows)
            table->setRow(row++, texts);
    }

    QStringList column(int index)
    {
        QStringList texts;
        for (int row = 0; row < table->rowCount(); ++row)
            texts << table->cellText(row, index);
        return texts;
    }

    static QList<QStringList> numberedRows(int count)
    {
        QList<QStringList> rows;
        for (int row = 0; row < count; ++row)
            rows << QStringList{QString::number(row), "1", "2"};
        return rows;
    }

    std::unique_ptr<GnssDataTable> table{MakeDataTable("testTable", {"点号", "B", "L"})};
};

TEST_F(Tables, ColumnsFitTheWidestCellOfAnyRowAndShareTheRest)
{
    const QString longName = "很长很长很长很长的点名";
    auto rows = numberedRows(3000);
    rows[2500][0] = longName;
    fill(rows);
    const auto fills = [&] {
        return table->horizontalHeader()->length() == table->viewport()->width();
    };
    ASSERT_TRUE(waitUntil(fills));
    EXPECT_NEAR(table->columnWidth(1), table->columnWidth(2), 4);
    EXPECT_GT(table->columnWidth(0) - table->columnWidth(1), 80);

    table->hideColumn(1);
    EXPECT_TRUE(waitUntil(fills));
    const QString longer = longName.repeated(6);
    table->cell(7, 2)->setText(longer);
    EXPECT_TRUE(waitUntil(
        [&] { return table->columnWidth(2) > table->fontMetrics().horizontalAdvance(longer); }));
}

TEST_F(Tables, RefillKeepsTheSortOrderAndWholeRows)
{
    table->enableColumnSorting({1});
    const QList<QStringList> rows = {{"c", "12.5"}, {"a", ""}, {"d", "3"}, {"b", "-20"}};
    fill(rows);
    EXPECT_THAT(column(0), ElementsAre("c", "a", "d", "b"));
    table->sortByColumn(1, Qt::AscendingOrder);
    fill(rows);
    EXPECT_THAT(column(0), ElementsAre("b", "d", "c", "a"));

    fill({{"long", "100:00:00"}, {"short", "20:00:00"}});
    for (int row = 0; row < 2; ++row) {
        QTableWidgetItem* cell = table->findItems(row ? "20:00:00" : "100:00:00", {}).first();
        cell->setData(SortValueRole, row ? 72000 : 360000);
    }
    EXPECT_THAT(column(0), ElementsAre("short", "long"));
}

TEST_F(Tables, RefillKeepsTheScrollPosition)
{
    fill(numberedRows(500));
    table->verticalScrollBar()->setValue(300);
    fill(numberedRows(500));
    QApplication::processEvents();
    EXPECT_EQ(table->rowAt(0), 300);
}

TEST_F(Tables, RowsThatNobodyHasSeenAreSortedMeasuredAndFound)
{
    const QString longText = QString("很长的说明").repeated(12);
    std::vector<TableRow> rows;
    for (int i = 0; i < 500; ++i)
        rows.push_back({{QString("P%1").arg(i), QString::number(1000 - i), "-"}});
    rows[250].cells[2] = TableCell(longText, CellLook::Alert, "说明");
    table->enableColumnSorting({1});
    TableContent content(table.get());
    content.show(rows);
    const auto fits = [&](const QString& text) {
        return table->columnWidth(2) > table->fontMetrics().horizontalAdvance(text);
    };
    EXPECT_TRUE(waitUntil([&] { return fits(longText); }));

    table->selectRow(250);
    table->sortByColumn(1, Qt::AscendingOrder);
    EXPECT_EQ(table->cellText(0, 0), "P499");
    EXPECT_EQ(table->cellText(499, 1), "1000");
    EXPECT_THAT(table->selectedTexts(0), ElementsAre("P250"));
    EXPECT_EQ(table->cell(249, 2)->toolTip(), "说明");

    rows[100].cells[1] = "-5"; // goes to the top
    rows[100].cells[2] = longText + "更长";
    content.show(rows);
    EXPECT_EQ(table->cellText(0, 0), "P100");
    EXPECT_EQ(table->cellText(0, 2), longText + "更长");
    EXPECT_TRUE(waitUntil([&] { return fits(longText + "更长"); }));

    rows.pop_back();
    rows[300].cells[2] = "Z";
    content.show(rows);
    EXPECT_EQ(table->cellText(0, 0), "P100");
    EXPECT_EQ(table->cellText(1, 0), "P498");
    table->setCurrentCell(0, 2);
    table->keyboardSearch("z");
    EXPECT_EQ(table->cellText(table->currentRow(), 0), "P300");
}

TEST_F(Tables, RowsAreSelectedAsRangesAndBroughtIntoView)
{
    table->setSelectionMode(QAbstractItemView::ExtendedSelection);
    fill(numberedRows(500));
    SelectTableRowsByList(table.get(), 0, {"400", "401", "402", "499", "none"});
    EXPECT_EQ(table->selectionModel()->selection().size(), 2);
    EXPECT_THAT(table->selectedTexts(0), ElementsAre("400", "401", "402", "499"));
    EXPECT_TRUE(table->viewport()->rect().intersects(table->visualItemRect(table->cell(400, 0))));

    SelectTableRowsByText(table.get(), 0, "");
    EXPECT_THAT(table->selectedTexts(0), ElementsAre());
    EXPECT_EQ(table->currentRow(), -1);
}

TEST_F(Tables, CheckRowsFollowTheCurrentCheckOrBaseline)
{
    open();
    for (const auto& item : state.qualityChecks().items)
        SetRowCheck(table.get(), AppendTableRow(table.get(), {ToQString(item.name)}),
                    GnssCheckKey::of(item));
    FollowMarkedCheck(table.get(), selection);
    click(*table, 2, 1);
    ASSERT_TRUE(selection.check());
    EXPECT_EQ(selection.check()->name, table->cellText(2, 0));

    selection.selectItem("P1-P5", true); // the diagonal of the first square
    SelectCheckRows(table.get(), selection);
    EXPECT_EQ(table->selectedTexts(0).size(), 2);
}

TEST_F(Tables, AnglesAreShownInTheRememberedForm)
{
    QPushButton* toggle = CreateAngleDisplayButton(table.get(), 1, 2);
    fill({{"30.5", "33°51′S", "75.5"}, {"P", "95", "东"}});
    const auto shown = [&](int row, int index) {
        return FormatAngleCell(table.get(), table->model()->index(row, index));
    };
    EXPECT_EQ(shown(0, 0), "30.5");
    EXPECT_EQ(shown(0, 1), "-33°51′00.00000″");
    EXPECT_EQ(shown(0, 2), "075°30′00.00000″");
    EXPECT_EQ(shown(1, 1) + shown(1, 2), "95东");
    toggle->click();
    EXPECT_EQ(shown(0, 1), "-33.8500000000°");

    table.reset(MakeDataTable("testTable", {"点号", "B", "L"}));
    EXPECT_EQ(CreateAngleDisplayButton(table.get(), 1, 2, true)->text(), "角度：十进制度");
    fill({{"P", "30.5", "114.25"}, {"Q", "12.5", "500000"}});
    EXPECT_EQ(shown(0, 2), "114.2500000000°");
    EXPECT_EQ(shown(1, 1), "12.5");
}

TEST(Texts, TimesAreUtcWhateverTheMachinesZone)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
    tzset();
    const std::pair<const char*, const char*> cases[] = {
        {"2024-03-31T02:30:00", "2024-03-31 02:30:00"}, // summer time skips this hour
        {" 2024-05-01 12:00:00.9999999 ", "2024-05-01 12:00:00"},
        {"2024-05-01T12:00:00+08:00", "2024-05-01 04:00:00"},
        {"2024-05-01T12:00:00-03:00", "2024-05-01 15:00:00"},
        {"2024-05-01T12:00:00Z", "2024-05-01 12:00:00"},
        {"2024-05-01", "2024-05-01 00:00:00"},
        {"昨天", "昨天"},
        {"", ""},
    };
    for (const auto& [text, shown] : cases)
        EXPECT_EQ(FormatUtcDateTime(text), shown);
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();

    EXPECT_EQ(FormatDuration(3725.4), "01:02:05");
    EXPECT_EQ(FormatDuration(359999.6), "100:00:00");
    EXPECT_EQ(FormatDuration(-1), "");
}

TEST(Texts, TrajectoryIsFixedAboveNinetyPercent)
{
    JqDomain::Gnss::Baseline baseline;
    baseline.observationMode = "Kinematic";
    baseline.solutionStatus = "Mixed";
    baseline.solutionEpochs = 100;
    baseline.fixedEpochs = 90;
    EXPECT_EQ(SolutionStatusText(baseline), "固定/浮点混合");
    baseline.fixedEpochs = 91;
    EXPECT_EQ(SolutionStatusText(baseline), "固定");
}

TEST(Texts, CoefficientsCanBeNotedDown)
{
    for (const auto& [value, text] : {std::pair(1.23456789012e-9, "1.23456789012e-09"),
                                      {14125.713878931, "14125.713878931"},
                                      {0.0, "0.000000000"},
                                      {-0.5, "-0.500000000"}})
        EXPECT_EQ(FormatCoefficient(value), text);
}

TEST(NumberEdit, KeepsTheExactValueUntilItIsChanged)
{
    QLineEdit edit;
    SetNumberText(&edit, -0.0004, 3);
    EXPECT_EQ(edit.text(), "0.000");
    EXPECT_EQ(ReadNumericEdit(&edit), -0.0004);
    edit.setText(" 1.5 ");
    EXPECT_EQ(ReadNumericEdit(&edit), 1.5);
    bool ok = true;
    edit.setText("inf");
    ReadNumericEdit(&edit, &ok);
    EXPECT_FALSE(ok);
}

} // namespace
