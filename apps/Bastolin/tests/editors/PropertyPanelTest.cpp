#include "EditorFixture.h"

#include <QScrollBar>
#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using PropertyPanel = EditorFixture;

TEST_F(PropertyPanel, APointsEditorDependsOnThePage)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Fixed);
    open(network.project);
    EXPECT_EQ(value("提示"), "请选择具有大地坐标的站点");
    show(GnssPageId::Controls);
    EXPECT_THAT(groups(), ElementsAre("选择对象"));

    adjust(AdjustmentMode::Free);
    selection.selectItem("P2", false);
    EXPECT_EQ(label("gnssPropertyTitle"), "点位 P2");
    EXPECT_THAT(groups(), ElementsAre("自由网成果"));
    show(GnssPageId::Stations);
    EXPECT_THAT(groups(), ElementsAre("站点", "站点大地坐标", "地心坐标"));

    selectPoint("P1", GnssPageId::Controls);
    type("controlCoordinate2", "7");
    show(GnssPageId::Network);
    EXPECT_EQ(text("controlCoordinate2"), "7");
}

TEST_F(PropertyPanel, AMarkedControlPointIsEditedAsOneHoweverItWasChosen)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Fixed);
    open(network.project);
    adjust(AdjustmentMode::Free);
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"P2",
         [&] {
             show(GnssPageId::Stations);
             emit context.requests.addControlFromStation("P2");
         }},
        {"P1",
         [&] {
             show(GnssPageId::Network);
             selection.selectInNetwork({}, "P1", false);
         }},
        {"P2", [&] { selectPoint("P2", GnssPageId::Stations); }},
    };
    for (const auto& [name, choose] : ways) {
        choose();
        EXPECT_EQ(value("控制坐标"), "控制点坐标请在“控制点”页修改；这里填写的只作近似坐标");
        show(GnssPageId::Report); // hides the panel
        show(GnssPageId::Controls);
        EXPECT_EQ(find("gnssControlTable").selectedTexts(0), QStringList{name});
        type("controlCoordinate2", "61.5");
        push("applyControlCoordinates");
        const Triple stored = state.findControl(name)->coordinate;
        EXPECT_NEAR(controller.ConvertGeodetic(stored, true)[2], 61.5, 1e-6) << name;
    }
    EXPECT_TRUE(state.project().approximateStations.empty());
}

TEST_F(PropertyPanel, AStationsTypedTextIsDecidedAboutBeforeTheControlPointIsShown)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Fixed);
    open(network.project);
    adjust(AdjustmentMode::Free);
    selectPoint("P1", GnssPageId::Stations);
    type("stationCoordinate2", "61.5");
    show(GnssPageId::Report);
    EXPECT_TRUE(answers.boxes().isEmpty());
    answers.answer("放弃修改");
    show(GnssPageId::Controls);
    ASSERT_TRUE(JqTest::waitUntil([&] { return panel().findChild<QLineEdit*>("controlSigmaH"); }));
    EXPECT_TRUE(state.project().approximateStations.empty());
}

TEST_F(PropertyPanel, ResultsAreConstrainedUnlessThePointPageSaysOtherwise)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Fixed, {0, 0, 2});
    open(network.project);
    adjust(AdjustmentMode::Rigid);
    const double height = controller.ConvertGeodetic(network.truth.at("P2"), true)[2];
    selectPoint("P2", GnssPageId::Points);
    EXPECT_THAT(groups(), ElementsAre("刚性约束成果"));
    EXPECT_NEAR(std::stod(value("大地高 h (m)")), height + 2, 0.03);

    selection.setSourcePage(GnssPageId::Points);
    selection.selectItem("P2", false);
    EXPECT_THAT(groups(), ElementsAre("自由网成果"));
    state.setPointMode(DuVazuVa::PointMode::TwoDimensional);
    EXPECT_THAT(groups(), ElementsAre("选择对象"));
}

TEST_F(PropertyPanel, OpenGroupsAndTheScrollPositionOutlastARebuild)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Weighted);
    open(network.project);
    selectPoint("P1", GnssPageId::Controls);
    ASSERT_FALSE(row("详细信息")->isExpanded());
    row("详细信息")->setExpanded(true);
    QApplication::processEvents();
    tree().verticalScrollBar()->setValue(100);

    state.refresh();
    QApplication::processEvents();
    EXPECT_EQ(tree().verticalScrollBar()->value(), 100);
    selection.selectItem("P1-P2", true);
    selection.selectItem("P1", false);
    EXPECT_TRUE(row("详细信息")->isExpanded());
}

TEST_F(PropertyPanel, ABaselineIsShownAndSwitchedOff)
{
    JqTest::SimulatedNetwork network;
    Baseline& baseline = network.AddBaseline("P1", "P9");
    baseline.delta = {300, -400, 0};
    baseline.covariance = {2.5e-5, -0.0, 0, 1e-5, 0, 1e-5};
    open(network.project);
    selection.selectItem("P1-P9", true);
    EXPECT_EQ(value("斜距 (m)"), "500.000");
    EXPECT_NEAR(std::hypot(std::stod(value("平距 (m)")), std::stod(value("高差 (m)"))), 500, 0.1);
    EXPECT_EQ(value("XX"), "2.500e-05");
    EXPECT_EQ(value("XY"), "0.000e+00");

    push("gnssBaselineUse");
    EXPECT_TRUE(state.findBaseline("P1-P9")->enabled);
    push("gnssBaselineUseApply");
    EXPECT_FALSE(state.findBaseline("P1-P9")->enabled);
    EXPECT_TRUE(state.findBaseline("P1-P2")->enabled);
}

TEST_F(PropertyPanel, AFailedLoopLeadsToItsBaselines)
{
    JqTest::SimulatedNetwork network;
    network.project.importedBaselines[0].delta[0] += 0.5;
    open(network.project);
    const auto items = state.qualityChecks().items;
    const auto passed = std::ranges::find_if(items, IsPassed, StatusOf);
    const auto failed = std::ranges::find_if(items, IsExceeded, StatusOf);
    ASSERT_TRUE(passed != items.end() && failed != items.end());

    selection.selectQualityCheck(DuVazuVa::GnssCheckKey::of(*passed));
    EXPECT_EQ(value("结论"), "通过");
    EXPECT_FALSE(panel().findChild<QPushButton*>("gnssReturnToBaselineProcessing"));

    selection.selectQualityCheck(DuVazuVa::GnssCheckKey::of(*failed));
    EXPECT_EQ(label("gnssPropertyTitle"), "检核属性");
    EXPECT_EQ(value("结论"), "超限");
    EXPECT_NEAR(std::stod(value("全长/较差 (mm)")), 500, 30);
    EXPECT_THAT(value("限差"), HasSubstr("分量 ≤ "));
    push("gnssReturnToBaselineProcessing");
    EXPECT_EQ(context.pages.currentPageId(), GnssPageId::Baselines);
    EXPECT_EQ(find("gnssBaselineTable").selectedTexts(0).size(), std::ssize(failed->baselineIds));
    EXPECT_THAT(selection.baselineIds(), Contains("P1-P2"));
    EXPECT_THAT(groups(), Contains("基线属性"));
}

class StationEditor : public EditorFixture {
protected:
    StationEditor()
    {
        open();
        adjust(AdjustmentMode::Free);
        selectPoint("P2", GnssPageId::Stations);
    }

    void set(int index, const QString& keys) { type(name(index), keys); }
    double number(int index) { return edit(name(index)).text().toDouble(); }
    static QString name(int index) { return "stationCoordinate" + QString::number(index); }
};

TEST_F(StationEditor, EachFormFollowsTheOther)
{
    set(0, "0");
    set(1, "90W");
    set(2, "10");
    EXPECT_NEAR(number(4), -6378147, 1e-4);
    set(4, "-6378157");
    EXPECT_EQ(text(name(2)), "20.0000");

    set(0, "33°51′S");
    push("gnssStationApply");
    const auto& typed = state.project().approximateStations;
    const auto station = std::ranges::find(typed, "P2", &ApproximateStation::id);
    ASSERT_NE(station, typed.end());
    EXPECT_THAT(station->geodetic,
                testing::Pointwise(testing::DoubleNear(1e-7), Triple{-33.85, -90, 20}));
    EXPECT_EQ(text(name(2)), "20.0000");
}

TEST_F(StationEditor, WhatIsNotOnScreenCannotBeApplied)
{
    const auto expectHint = [&](const std::string& hint) {
        EXPECT_EQ(label("gnssStationHint"), hint);
        EXPECT_EQ(isEnabled("gnssStationApply"), hint.empty());
    };
    set(1, "181"); // 18 was taken on the way
    expectHint("坐标超出有效范围");
    set(2, "60");
    expectHint("请补全有效坐标");
    emit edit(name(2)).editingFinished();
    EXPECT_EQ(text(name(1)), "181");
    set(1, "114");
    expectHint("");

    set(2, "");
    expectHint("请输入有效坐标");
    edit(name(5)).setText(QString::number(number(5) + 1, 'f', 4)); // rewrites the emptied edit
    expectHint("");
    set(3, "9000000"); // far above the ground
    expectHint("请补全有效坐标");
}

} // namespace
