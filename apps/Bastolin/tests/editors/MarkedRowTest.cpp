#include "EditorFixture.h"

#include <QHeaderView>
#include <QMenu>
#include <QTest>
#include <gmock/gmock.h>

#include <semaphore>

using namespace JqDomain::Gnss;
using testing::HasSubstr;

namespace {

/// What is marked in a table is what the panel shows, however it came to be marked.
class MarkedRow : public EditorFixture {
protected:
    using Mark = std::function<void(GnssDataTable&, int row)>;

    static void key(QWidget& table, Qt::Key code)
    {
        QKeyEvent press(QEvent::KeyPress, code, Qt::NoModifier);
        QApplication::sendEvent(&table, &press);
    }

    static void mouse(GnssDataTable& table, QEvent::Type type, int row, Qt::MouseButton button)
    {
        const QPoint at = table.visualRect(table.model()->index(row, 2)).center();
        QMouseEvent event(type, at, table.viewport()->mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, {});
        QApplication::sendEvent(table.viewport(), &event);
    }

    const std::pair<const char*, Mark> marks[4] = {
        {"key",
         [](auto& table, int row) {
             while (table.currentRow() < row)
                 key(table, Qt::Key_Down);
         }},
        {"row number",
         [](auto& table, int row) { emit table.verticalHeader()->sectionPressed(row); }},
        {"right button",
         [](auto& table, int row) {
             mouse(table, QEvent::MouseButtonPress, row, Qt::RightButton);
             mouse(table, QEvent::MouseButtonRelease, row, Qt::RightButton);
         }},
        {"drag",
         [](auto& table, int row) {
             mouse(table, QEvent::MouseButtonPress, 0, Qt::LeftButton);
             for (int passed = 1; passed <= row; ++passed)
                 mouse(table, QEvent::MouseMove, passed, Qt::LeftButton);
             mouse(table, QEvent::MouseButtonRelease, row, Qt::LeftButton);
         }},
    };
};

TEST_F(MarkedRow, IsWhatThePanelShows)
{
    JqTest::SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name);
    open(network.project);
    adjust(AdjustmentMode::Free);
    const struct {
        GnssPageId page;
        const char* table;
        int nameColumn;
        const char* title;
    } cases[] = {
        {GnssPageId::Baselines, "gnssBaselineTable", 0, "基线 "},
        {GnssPageId::Controls, "gnssControlTable", 0, "点位 "},
        {GnssPageId::Stations, "gnssStationTable", 1, "点位 "},
        {GnssPageId::Points, "gnssPointTable", 0, "点位 "},
    };
    for (const auto& each : cases) {
        show(each.page);
        auto& table = find(each.table);
        for (const auto& [way, mark] : marks) {
            SCOPED_TRACE(each.table + std::string(" by ") + way);
            click(table, 0, each.nameColumn);
            QApplication::processEvents();
            mark(table, 2);
            QApplication::processEvents();
            const QString marked = table.cellText(2, each.nameColumn);
            EXPECT_EQ(table.currentRow(), 2);
            EXPECT_EQ(selection.key(), marked);
            EXPECT_EQ(label("gnssPropertyTitle"), (each.title + marked).toStdString());
        }
    }
}

TEST_F(MarkedRow, IsWhatTheButtonChanges)
{
    open();
    show(GnssPageId::Baselines);
    auto& table = find("gnssBaselineTable");
    click(table, 0, 0);
    key(table, Qt::Key_Down);
    key(table, Qt::Key_Down);
    QApplication::processEvents();
    push("gnssBaselineUse");
    push("gnssBaselineUseApply");
    EXPECT_TRUE(state.project().importedBaselines[0].enabled);
    EXPECT_FALSE(state.findBaseline(table.cellText(2, 0))->enabled);
}

TEST_F(MarkedRow, StepsThroughLoopsByKey)
{
    open();
    show(GnssPageId::AsynchronousLoops);
    auto& loops = find("gnssAsynchronousTable");
    click(loops, 0, 0);
    key(loops, Qt::Key_Down);
    ASSERT_TRUE(selection.check());
    EXPECT_EQ(selection.check()->name, loops.cellText(1, 0));
    EXPECT_EQ(value("项目"), loops.cellText(1, 0).toStdString());
}

/// What has been typed stays until the user has decided about it.
class TypedText : public EditorFixture {
protected:
    TypedText()
    {
        network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const char* name : {"P1", "P3", "P7", "P9"})
            network.AddTarget(name);
        open(network.project);
        selectPoint("P1", GnssPageId::Controls);
        typeHeight("70.5");
    }

    void typeHeight(const QString& metres) { type("controlCoordinate2", metres); }
    double storedHeight() const
    {
        return controller.ConvertGeodetic(state.project().controls[0].coordinate, true)[2];
    }

    JqTest::SimulatedNetwork network;
};

TEST_F(TypedText, OutlastsARefreshASwitchAndTheScreenings)
{
    type("controlPrecisionSource", "甲方资料");
    state.refresh();
    EXPECT_EQ(text("controlCoordinate2"), "70.5");
    EXPECT_EQ(text("controlPrecisionSource"), "甲方资料");
    push("controlVertical");
    QApplication::processEvents();
    EXPECT_FALSE(state.project().controls[0].vertical);
    EXPECT_EQ(text("controlCoordinate2"), "70.5");
    EXPECT_TRUE(screeningsEnd());
    EXPECT_EQ(text("controlCoordinate2"), "70.5");

    push("applyControlCoordinates");
    EXPECT_NEAR(storedHeight(), 70.5, 1e-6);
    EXPECT_EQ(text("controlCoordinate2"), "70.500");
    state.refresh();
    EXPECT_EQ(text("controlCoordinate2"), "70.500");
}

TEST_F(TypedText, IsAppliedOrDroppedBeforeAnAdjustment)
{
    const double before = storedHeight();
    answers.answer("取消");
    run("gnssSpatialRigidAdjustment");
    EXPECT_FALSE(controller.HasCurrentResult(AdjustmentMode::Rigid));
    EXPECT_EQ(text("controlCoordinate2"), "70.5");

    answers.answer("放弃修改");
    run("gnssFreeAdjustment");
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free));
    EXPECT_EQ(storedHeight(), before);

    selectPoint("P1", GnssPageId::Controls);
    typeHeight("70.5");
    answers.answer("应用");
    run("gnssSpatialRigidAdjustment");
    EXPECT_NEAR(
        controller.ConvertGeodetic(controller.Result(AdjustmentMode::Rigid).points[0].xyz, true)[2],
        70.5, 1e-3);
}

TEST_F(TypedText, IsStoredBySavingAndByClosing)
{
    answers.answer("应用");
    run("gnssSaveProject");
    EXPECT_NEAR(storedHeight(), 70.5, 1e-6);
    EXPECT_FALSE(state.isModified());

    typeHeight("71");
    answers.answer("取消");
    EXPECT_FALSE(window.close());
    answers.answer("应用").answer(QMessageBox::Save);
    EXPECT_TRUE(window.close());
    EXPECT_NEAR(storedHeight(), 71, 1e-6);
}

TEST_F(TypedText, IsDecidedAboutBeforeAnotherObjectIsShown)
{
    answers.answer("应用");
    auto& table = find("gnssControlTable");
    click(table, 1, 0);
    ASSERT_TRUE(JqTest::waitUntil([&] { return label("gnssPropertyTitle") == "点位 P3"; }));
    EXPECT_NEAR(storedHeight(), 70.5, 1e-6);
    EXPECT_EQ(table.currentRow(), 1);

    type("controlCoordinate0", "north");
    type("controlCoordinate1", "114.5");
    answers.answer("应用");
    click(table, 0, 0);
    ASSERT_TRUE(JqTest::waitUntil([&] { return table.currentRow() == 1; }));
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::AllOf(HasSubstr("点位 P3："), HasSubstr("请填写有效的纬度")));
    EXPECT_EQ(label("gnssPropertyTitle"), "点位 P3");
    EXPECT_EQ(text("controlCoordinate0") + " " + text("controlCoordinate1"), "north 114.5");

    answers.answer("放弃修改");
    click(table, 0, 0);
    ASSERT_TRUE(JqTest::waitUntil([&] { return label("gnssPropertyTitle") == "点位 P1"; }));
}

TEST_F(TypedText, IsAskedAboutOnceTheJobIsOver)
{
    struct Answer {
        std::string message;
    };
    std::binary_semaphore end(0);
    typeHeight("high");
    ASSERT_TRUE(context.jobs.start(
        {},
        [&end](const JqShared::JobControl&) {
            end.acquire();
            return Answer();
        },
        [](const Answer&) {}));
    selection.selectItem("P3", false);
    show(GnssPageId::Stations);
    QTest::qWait(100);
    EXPECT_TRUE(answers.boxes().isEmpty());

    answers.answer("应用");
    end.release();
    waitForJob();
    ASSERT_TRUE(JqTest::waitUntil([&] { return selection.key() == "P1"; }));
    EXPECT_EQ(context.pages.currentPageId(), GnssPageId::Controls);
    EXPECT_EQ(text("controlCoordinate2"), "high");
    answers.answer("放弃修改");
    EXPECT_TRUE(state.settleEdits());
}

TEST_F(TypedText, IsAskedAboutOnceTheMenuOfTheNextRowIsClosed)
{
    QMenu menu;
    menu.addAction("删除选中行");
    menu.popup({});
    selection.selectItem("P3", false);
    QTest::qWait(100); // the question would close the menu
    EXPECT_TRUE(menu.isVisible());
    EXPECT_TRUE(answers.boxes().isEmpty());

    answers.answer("应用");
    menu.close();
    ASSERT_TRUE(JqTest::waitUntil([&] { return label("gnssPropertyTitle") == "点位 P3"; }));
    EXPECT_NEAR(storedHeight(), 70.5, 1e-6);
}

} // namespace
