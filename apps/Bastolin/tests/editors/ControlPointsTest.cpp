#include "EditorFixture.h"

#include <QHeaderView>
#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

class ControlPoints : public EditorFixture {
protected:
    /// Five weighted points with targets, each off by a few millimetres.
    ControlPoints()
    {
        network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const char* name : {"P1", "P3", "P5", "P7", "P9"}) {
            auto& point = network.AddTarget(name, network.Draw(0.003, 0.005));
            for (double& coordinate : point.coordinate)
                coordinate += network.Draw(0.004, 0.004)[0];
            point.precisionSource = "人工设置";
        }
    }

    void openAt(const QString& name)
    {
        open(network.project);
        selectPoint(name, GnssPageId::Controls);
    }

    std::vector<ControlPoint>& given() { return network.project.controls; }
    const std::vector<ControlPoint>& controls() { return state.project().controls; }
    void clickHeader(int column)
    {
        emit find("gnssControlTable").horizontalHeader()->sectionClicked(column);
    }

    /// Returns while the spatial screening's completion has yet to run.
    void untilScreeningRuns()
    {
        const auto runs = [this] { return window.property("gnssScreeningBusy").toBool(); };
        QEventLoop loop;
        QObject::connect(&state, &DuVazuVa::GnssStateController::screeningChanged, &loop, [&] {
            if (runs())
                loop.quit();
        });
        if (!runs()) // on a busy machine it may have begun while the window was opening
            loop.exec();
    }

    JqTest::SimulatedNetwork network;
};

TEST_F(ControlPoints, ApplyKeepsTheDigitsOfWhatIsUntouched)
{
    given()[0].horizontalSigma = 0.0123456;
    openAt("P1");
    const ControlPoint before = controls()[0];
    type("targetCoordinate2", "51.5");
    push("applyControlCoordinates");

    ControlPoint expected = before;
    expected.target[2] = 51.5;
    EXPECT_TRUE(controls()[0] == expected);
    EXPECT_EQ(text("targetCoordinate2"), "51.500");
}

TEST_F(ControlPoints, SouthAndWestAreNegative)
{
    openAt("P1");
    const double height = controller.ConvertGeodetic(controls()[0].coordinate, true)[2];
    type("controlCoordinate0", "33°51′S");
    type("controlCoordinate1", "70.5W");
    push("applyControlCoordinates");
    EXPECT_THAT(controller.ConvertGeodetic(controls()[0].coordinate, true),
                Pointwise(DoubleNear(1e-7), Triple{-33.85, -70.5, height}));
}

TEST_F(ControlPoints, InvalidInputIsNamedAndNothingIsWritten)
{
    const char* geodetic = "请填写有效的纬度、经度和大地高";
    const char* target = "请填写有效的北坐标、东坐标和正常高 H";
    const char* sigma = "参与分量的手工标准差必须大于 0";
    const std::array<const char*, 3> cases[] = {
        {"controlCoordinate0", "91", geodetic},
        {"controlCoordinate1", "东", geodetic},
        {"controlCoordinate2", "-6000000", geodetic},
        {"targetCoordinate1", "", target},
        {"targetCoordinate0", "nan", target},
        {"controlSigmaH", "0", sigma},
        {"controlSigmaV", "-1", sigma},
    };
    openAt("P1");
    const auto revision = controller.Revision();
    for (const auto& [name, typed, message] : cases) {
        type(name, typed);
        push("applyControlCoordinates");
        EXPECT_EQ(label("controlInputError"), message) << name;
        EXPECT_TRUE(find<QLabel>("controlInputError").isVisible());
        dropEdits();
    }
    EXPECT_EQ(controller.Revision(), revision);
}

TEST_F(ControlPoints, WhatIsTypedTakesPartUntilItIsUnticked)
{
    for (ControlPoint& point : given())
        point.SetTargetHeight(std::nullopt);
    given()[0].hasTarget = given()[0].targetHorizontal = false;
    given()[0].target = {};
    openAt("P1");
    EXPECT_FALSE(isEnabled("targetHorizontal"));
    for (int i = 0; const char* typed : {"3375000.1", "528000.2", "50.3"})
        type("targetCoordinate" + QString::number(i++), typed);
    push("applyControlCoordinates");
    EXPECT_THAT(controls()[0].target, ElementsAre(3375000.1, 528000.2, 50.3));
    EXPECT_TRUE(controls()[0].FitsPlane() && controls()[0].FitsHeight());

    push("targetVertical");
    type("targetCoordinate2", "50.2");
    push("applyControlCoordinates");
    EXPECT_FALSE(controls()[0].targetVertical) << "a correction leaves the tick alone";

    type("targetCoordinate2", "");
    push("applyControlCoordinates");
    EXPECT_TRUE(controls()[0].hasTarget && !controls()[0].hasTargetHeight);
    EXPECT_FALSE(isEnabled("targetVertical"));
    EXPECT_EQ(text("targetCoordinate2"), "");
    type("targetCoordinate2", "50.4");
    push("applyControlCoordinates");
    EXPECT_EQ(controls()[0].target[2], 50.4);
    EXPECT_TRUE(controls()[0].FitsHeight());
}

TEST_F(ControlPoints, WhatWasTypedIsKnownUntilItIsCleared)
{
    openAt("P1");
    adjust(AdjustmentMode::Free);
    emit context.requests.addControlFromStation("P2");
    selectPoint("P2", GnssPageId::Controls);
    const auto point = [this] { return controls().back(); };
    push("applyControlCoordinates");
    EXPECT_FALSE(point().HasKnownPosition() || point().HasKnownPlace());
    const Triple computed = point().target;
    const QString shown = edit("targetCoordinate0").text();
    type("targetCoordinate0", shown);
    push("applyControlCoordinates");
    EXPECT_TRUE(point().HasKnownPlace()) << "though the client's list agrees with it";
    for (const char* name : {"targetCoordinate0", "targetCoordinate1"})
        type(name, "");
    type("targetCoordinate2", "12.5");
    push("applyControlCoordinates");
    EXPECT_FALSE(point().HasKnownPlace());
    EXPECT_TRUE(point().HasKnownHeight());
    EXPECT_NEAR(point().target[0], computed[0], 1e-3);

    const Triple place = point().coordinate;
    type("controlCoordinate2", "900");
    push("applyControlCoordinates");
    EXPECT_TRUE(point().HasKnownPosition());
    for (const char* name : {"controlCoordinate0", "controlCoordinate1", "controlCoordinate2"})
        type(name, "");
    push("applyControlCoordinates");
    adjust(AdjustmentMode::Rigid);
    EXPECT_FALSE(point().HasKnownPosition());
    EXPECT_NEAR(point().coordinate[0], place[0], 0.05);
}

TEST_F(ControlPoints, OnlyAComputedTargetFollowsTheCoordinate)
{
    openAt("P1");
    adjust(AdjustmentMode::Free);
    emit context.requests.addControlFromStation("P2");
    for (const char* name : {"P1", "P2"}) {
        selectPoint(name, GnssPageId::Controls);
        const Triple before = state.findControl(name)->target;
        type("controlCoordinate0", "30.5");
        push("applyControlCoordinates");
        const bool moved = state.findControl(name)->target != before;
        EXPECT_EQ(moved, std::string(name) == "P2");
    }
    EXPECT_NEAR(controls().back().target[0], 3375500, 500); // 30.5° north of the equator
}

TEST_F(ControlPoints, SwitchesDecideTheUse)
{
    given()[1].use = ControlPointUse::Check; // with both flags stored as set
    openAt("P3");
    EXPECT_FALSE(isEnabled("controlWeighting"));
    push("controlVertical");
    EXPECT_EQ(controls()[1].use, ControlPointUse::Weighted);
    EXPECT_FALSE(controls()[1].horizontal);

    ASSERT_TRUE(JqTest::waitUntil([&] { return isEnabled("controlSigmaV"); }));
    EXPECT_EQ(find("gnssControlTable").cell(1, 2)->checkState(), Qt::Checked);
    find("gnssControlTable").cell(1, 2)->setCheckState(Qt::Unchecked);
    ASSERT_TRUE(JqTest::waitUntil([&] { return !isEnabled("controlSigmaV"); }));
    EXPECT_EQ(controls()[1].use, ControlPointUse::Excluded);
    EXPECT_EQ(value("筛查状态"), "不参与");
}

TEST_F(ControlPoints, AScreeningFillsItsRowsAndLeavesWhatIsTyped)
{
    for (ControlPoint& point : given())
        point.automaticWeight = true;
    openAt("P5");
    EXPECT_EQ(value("筛查状态"), "正在计算残差…");
    EXPECT_EQ(text("controlSigmaH"), "");
    type("controlCoordinate2", "12");
    const auto refreshes = state.refreshCount();
    ASSERT_TRUE(screeningsEnd());

    ASSERT_TRUE(controller.ScreeningResult().automaticWeightingAvailable);
    const ControlScreeningEntry entry = controller.ScreeningResult().entries.at(2);
    EXPECT_NEAR(std::stod(value("dN (m)")), entry.residualNorth, 5e-5);
    EXPECT_NEAR(std::stod(text("controlSigmaV")), entry.sigmaVertical, 5e-5);
    EXPECT_THAT(value("定权详情"), HasSubstr("标准化残差："));
    EXPECT_EQ(text("controlCoordinate2"), "12");
    EXPECT_EQ(state.refreshCount(), refreshes);
    EXPECT_THAT(log(), HasSubstr(controller.ScreeningResult().message));

    choose("controlWeighting", "手工设置");
    EXPECT_FALSE(controls()[2].automaticWeight);
    EXPECT_EQ(controls()[2].horizontalSigma, entry.sigmaHorizontal);
    EXPECT_EQ(controls()[2].precisionSource, "人工设置");
    EXPECT_FALSE(edit("controlSigmaH").isReadOnly());
}

TEST_F(ControlPoints, AFailedScreeningSaysWhyAndIsNotRepeated)
{
    given().resize(1);
    openAt("P1");
    ASSERT_TRUE(screeningsEnd());
    ASSERT_FALSE(controller.HasCurrentScreening());
    EXPECT_EQ(value("筛查状态"), controller.ScreeningResult().message);

    bool ranAgain = false;
    QObject receiver;
    QObject::connect(&state, &DuVazuVa::GnssStateController::screeningChanged, &receiver,
                     [&] { ranAgain = true; });
    state.refresh();
    EXPECT_FALSE(JqTest::waitUntil([&] { return ranAgain; }, std::chrono::milliseconds(600)));
}

TEST_F(ControlPoints, ThePlanarScreeningFollowsTheCentralMeridian)
{
    openAt("P1");
    ASSERT_TRUE(screeningsEnd());
    Project edited = state.project();
    edited.projection.centralMeridian = 114.5;
    ASSERT_TRUE(state.finishEdit(controller.UpdateSettings(edited)));
    ASSERT_TRUE(screeningsEnd());
    EXPECT_TRUE(controller.PlanarScreeningResult().planeFitted);
    EXPECT_EQ(controller.PlanarScreeningResult().settings.centralMeridian, 114.5);
}

TEST_F(ControlPoints, AScreeningOfTheProjectBeforeIsDropped)
{
    openAt("P1");
    untilScreeningRuns();
    given().pop_back();
    ASSERT_TRUE(window.OpenProjectFile(write(network.project, "other/net.vezevo")));
    waitForJob();
    ASSERT_TRUE(screeningsEnd());
    EXPECT_EQ(controller.ScreeningResult().entries.size(), 4u);
}

TEST_F(ControlPoints, AHeaderClickChecksAllUnlessAllAreChecked)
{
    given()[1].horizontal = false;
    given()[2].hasTarget = given()[2].targetHorizontal = false;
    given()[2].target = {};
    openAt("P1");
    const auto count = [&](bool ControlPoint::*flag) {
        waitForJob();
        return std::ranges::count(controls(), true, flag);
    };
    clickHeader(1);
    EXPECT_EQ(count(&ControlPoint::horizontal), 5);
    clickHeader(1);
    EXPECT_EQ(count(&ControlPoint::horizontal), 0);
    clickHeader(6); // all that have a target are checked
    EXPECT_EQ(count(&ControlPoint::targetHorizontal), 0);

    const auto revision = controller.Revision();
    clickHeader(2);
    clickHeader(7);
    EXPECT_EQ(count(&ControlPoint::targetVertical), 4);
    EXPECT_EQ(controls()[0].use, ControlPointUse::Excluded);
    EXPECT_EQ(controller.Revision(), revision + 1);
}

TEST_F(ControlPoints, ASecondHeaderClickTakesTheFirstBack)
{
    given()[0].use = ControlPointUse::Fixed;
    given()[1].horizontal = false;
    openAt("P1");
    const auto before = controls();
    untilScreeningRuns();
    for (const int column : {1, 2}) { // partly and fully checked
        clickHeader(column);
        EXPECT_TRUE(state.isLocked());
        EXPECT_FALSE(panel().isEnabled());
        clickHeader(column);
        EXPECT_FALSE(state.isLocked());
    }
    ASSERT_TRUE(screeningsEnd()) << "the stopped screening runs again";
    EXPECT_TRUE(controls() == before);
    EXPECT_FALSE(state.isModified());
}

TEST_F(ControlPoints, AHeaderClickWaitsForTheScreeningThatItStops)
{
    openAt("P1");
    untilScreeningRuns();
    clickHeader(2);
    waitForJob();
    EXPECT_FALSE(controls()[0].vertical);
    EXPECT_EQ(controller.ScreeningResult().revision, 0u);
    EXPECT_TRUE(screeningsEnd());
}

TEST_F(ControlPoints, StationsAreAddedAndPointsRemoved)
{
    openAt("P1");
    adjust(AdjustmentMode::Free);
    emit context.requests.addControlFromStation("P2");
    EXPECT_TRUE(state.findControl("P2"));
    EXPECT_EQ(selection.key(), "P2");
    emit context.requests.addControlFromStation("nowhere");
    EXPECT_EQ(answers.lastBox().text, "站点不存在");

    emit context.requests.removeControlFromStation("P9");
    selection.selectItem("P3", false);
    selection.selectControlRows({"P1", "P3"});
    emit context.requests.removeControlPoints(selection.controlIds());
    Texts names;
    for (const ControlPoint& point : controls())
        names.push_back(point.id);
    EXPECT_THAT(names, ElementsAre("P5", "P7", "P2"));
    EXPECT_EQ(selection.key(), "");
    EXPECT_THAT(log(),
                testing::AllOf(HasSubstr("已添加控制点：P2"), HasSubstr("已从控制点删除：P9"),
                               HasSubstr("已删除 2 个控制点，相关成果待重算")));
}

} // namespace
