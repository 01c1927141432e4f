#include "FindRecord.h"
#include "NetworkFixtures.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/ComputedTargets.h"
#include "gnss/conversion/ResultWarnings.h"

using namespace JqDomain;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// A network whose parameters come from its known points. Its eastings have a zone number.
class FittedNetwork : public SimulatedNetwork {
public:
    explicit FittedNetwork(int heightType)
    {
        project.projection = MakeGaussProjectionSettings(114, 0);
        project.projection.includeZone = project.projection.heightFittingConfigured = true;
        project.projection.forward.Type = heightType;
    }

    void Know(const char* name, const Triple& error = {})
    {
        project.projection.forward = {.Type = project.projection.forward.Type};
        ControlPoint& control = AddTarget(name, error);
        control.hasGeodeticInput = control.targetVertical = true;
        control.geodeticInput = ToGeodetic(control.coordinate, {});
    }
    void Fit()
    {
        project.coordinateParameterRows = CommonPointsFromControlPoints(project).rows;
        for (const auto kind : {CommonPointFitKind::Plane, CommonPointFitKind::Height})
            TakeFit(ConvertParametersFromTable(project, kind).parameters.forward, kind,
                    project.commonPointFit);
        project.projection.forward = project.commonPointFit;
    }

    std::vector<std::string> Warnings(AdjustmentMode mode = AdjustmentMode::Free) const
    {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, mode)).warnings;
    }
    std::vector<std::string> Checks() const
    {
        return FindKnownDoubts(project, RunConstrainedAdjustment(project, AdjustmentMode::Free))
            .Statements();
    }
};

// The last point is wrong. The network is some 3 km wide.
TEST(FitChecks, WhoIsAccusedFollowsFromWhatTheOthersCheck)
{
    const struct {
        int heightType;
        std::vector<const char*> points;
        Triple error; // north, east, height
        const char* warning;
        const char* check;
    } cases[] = {
        {HeightFittingType::Constant,
         {"P1", "P9"},
         {10, 0, 0},
         "：P1、P9 的 X、Y 相差达 ",
         "P1、P9 的已知 X、Y 恰好"},
        {HeightFittingType::Constant, {"P1", "P9"}, {0, 0, 0.3}, "", "P1、P9 的已知高程恰好够用"},
        {HeightFittingType::Constant,
         {"P1", "P9"},
         {0, 0, 0.9},
         "：P1、P9 的高程相差达 ",
         "P1、P9 的已知高程恰好够用"},
        {HeightFittingType::Plane, {"P1", "P3", "P9"}, {0, 0, 0.3}, "", "P9 的已知高程恰好够用"},
        {HeightFittingType::Plane,
         {"P1", "P3", "P9"},
         {0, 0, 9.9},
         "：P1、P9 的高程相差达 ",
         "恰好够用"},
        {HeightFittingType::Plane,
         {"P1", "P3", "P7", "P9"},
         {0, 0, 0.6},
         "：P1、P3、P7、P9 的高程",
         "已知高程输错不到"},
        {HeightFittingType::Plane, // the others lie nearly on a line
         {"P1", "P2", "P3", "P8"},
         {0, 0, 10},
         "、P8 的高程",
         "P8 的已知高程恰好够用"},
        {HeightFittingType::Plane,
         {"P1", "P3", "P7", "P9", "P5"},
         {0, 0, 0.6},
         "：P5 的高程相差",
         "已知高程输错不到"},
        {HeightFittingType::Constant,
         {"P1", "P3", "P5"},
         {0, 0, 0.2},
         "改选平面",
         "已知高程输错不到"},
    };
    for (const auto& [heightType, points, error, warning, check] : cases) {
        SCOPED_TRACE(points.size());
        FittedNetwork network(heightType);
        for (const char* name : points)
            network.Know(name, name == points.back() ? error : Triple{});
        network.Fit();
        EXPECT_THAT(network.Checks(), testing::Contains(HasSubstr(check)));
        if (*warning)
            EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr(warning)));
        else
            EXPECT_THAT(network.Warnings(), IsEmpty());
        // It holds the wrong value.
        EXPECT_EQ(network.Warnings(AdjustmentMode::TwoDimensional), network.Warnings());
    }
}

// They lie nearly on a line, and the network reaches 3 km to its side: there an error in the middle
// one grows to 23 times its size.
TEST(FitChecks, APlaneThroughKnownHeightsIsDoubtedFarFromThemIfNoGeoidLeansLikeThat)
{
    const struct {
        double error;
        const char* doubt;
    } cases[] = {{0, ""},
                 {0.04, "离 P9 较远或分布不足，那一带的高程 H 可能偏差 1.2 m"},
                 {0.4, "离 P9 较远或分布不足，那一带的高程 H 可能偏差 8.4 m"}};
    for (const auto& [error, expected] : cases) {
        FittedNetwork network(HeightFittingType::Plane);
        network.Know("P1", {0, 0, 14});
        network.Know("P2", {0, 0, 14 + error});
        network.Know("P3", {0, 0, 14});
        network.Fit();
        for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::TwoDimensional}) {
            const auto result = RunConstrainedAdjustment(network.project, mode);
            const auto doubt = FindKnownDoubts(network.project, result).reach;
            EXPECT_THAT(doubt, HasSubstr(expected));
            EXPECT_EQ(doubt.empty(), error == 0);
        }
    }
}

TEST(FitChecks, KnownPlacesThatAgreeOnAnImpossibleScaleAreDoubted)
{
    FittedNetwork network(HeightFittingType::Plane);
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.Know(name);
    for (ControlPoint& control : network.project.controls)
        control.target = {1.02 * control.target[0], 1.02 * control.target[1], control.target[2]};
    network.Fit();
    EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("：P1、P3 的 X、Y 相差达 ")));
}

// A plane adjustment carries the network to them all the same.
TEST(FitChecks, KnownPlacesCheckOneAnotherBeforeThereAreParameters)
{
    FittedNetwork network(HeightFittingType::Constant);
    for (const char* name : {"P1", "P3", "P7", "P9"}) {
        network.Know(name, {0.6, -0.4, 0}); // the receivers' position is that far off
        network.project.controls.back().hasComputedPosition = true;
    }
    const auto warnings = [&] { return network.Warnings(AdjustmentMode::TwoDimensional); };
    EXPECT_THAT(warnings(), IsEmpty());
    network.project.controls.back().target[0] += 1;
    EXPECT_THAT(warnings(), ElementsAre(HasSubstr("P9 的 X、Y 相差达 ")));
    network.project.controls.resize(2);
    EXPECT_THAT(warnings(), IsEmpty());
    EXPECT_THAT(network.Checks(), testing::Contains(HasSubstr("P1、P3 的已知 X、Y 恰好够用")));
}

// A client's file has them. Only receivers tell where the network is, and nobody that the geoid
// falls by 7 cm/km.
TEST(FitChecks, KnownValuesAreNotBlamedForWhatParametersFromElsewhereDoNotTell)
{
    FittedNetwork network(HeightFittingType::Constant);
    for (const auto& [name, height] : {std::pair("P1", 2.8), {"P3", 3.}, {"P7", 2.8}, {"P9", 3.}}) {
        network.Know(name, {2, -1, height});
        network.project.controls.back().hasComputedPosition = true;
    }
    network.project.projection.forward.CX = 1e-4;
    EXPECT_THAT(network.Warnings(), IsEmpty());
    EXPECT_THAT(network.Checks(),
                testing::Contains(AllOf(HasSubstr("X、Y 相差达 2.2"), HasSubstr("高程相差达 3.0"),
                                        HasSubstr("请勾选已知的 X、Y 和高程，做二维约束平差"))));
    network.project.controls.back().target[0] += 0.5;
    EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("：P9 的 X、Y 相差达 0.3")));
}

// The geoid falls by 14 cm/km to the east, which the constant in a client's file doesn't know. A
// network that is held at known heights is right between them, and beyond only as high as they are.
TEST(FitChecks, HeightsThatAConstantLeavesOffAreNamedAndAPlaneMendsThem)
{
    const struct {
        std::vector<const char*> points;
        double slip; // in the last height
        const char* warning;
    } cases[] = {
        {{"P1", "P3", "P7", "P9"}, 0, ""},
        {{"P1", "P7", "P2", "P8"}, 0, "高程异常有倾斜，其他点的高程可能差 0.2"},
        {{"P4", "P2", "P8"}, 0, "高程异常有倾斜，其他点的高程可能差 0.2"},
        {{"P1", "P2", "P3"}, 0, ""}, // nearly on a line
        {{"P1", "P7", "P2", "P8", "P5"}, 0.6, "：P5 的高程相差"},
    };
    for (const auto& [points, slip, warning] : cases) {
        SCOPED_TRACE(points.back());
        FittedNetwork network(HeightFittingType::Constant);
        for (const char* name : points) {
            const double east = network.TruePlane(name)[1] - network.TruePlane("P1")[1];
            network.Know(name, {0, 0, 14 + 1.4e-4 * east + (name == points.back() ? slip : 0)});
            network.project.controls.back().hasComputedPosition = true;
        }
        network.project.projection.forward = {.CX = 1e-4, .a = 14};
        const auto warnings = [&] { return network.Warnings(AdjustmentMode::TwoDimensional); };
        if (!*warning) {
            EXPECT_THAT(warnings(), IsEmpty());
            continue;
        }
        EXPECT_THAT(warnings(), ElementsAre(HasSubstr(warning)));
        if (slip > 0)
            continue;
        network.project.projection.forward.Type = HeightFittingType::Plane;
        network.Fit();
        EXPECT_THAT(warnings(), IsEmpty());
    }
}

// As those of an imported list do, beside its latitudes and longitudes.
TEST(FitChecks, HeightsThatWaitToBeTickedTellOfASlopingGeoid)
{
    FittedNetwork network(HeightFittingType::Constant);
    for (const char* name : {"P1", "P2", "P8", "P9"}) {
        const double east = network.TruePlane(name)[1] - network.TruePlane("P5")[1];
        network.Know(name, {0, 0, 14 + 1.4e-4 * east});
        network.project.controls.back().targetVertical = false;
    }
    network.project.projection.forward = {.CX = 1e-4, .a = 14};
    for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::TwoDimensional})
        EXPECT_THAT(network.Warnings(mode), ElementsAre(HasSubstr("高程异常有倾斜")));
}

TEST(FitChecks, TrajectoriesFromAKnownBaseNeedNoNetworkToCompareThemWith)
{
    FittedNetwork network(HeightFittingType::Constant);
    network.Know("P1");
    network.project.projection.forward.CX = 1e-4;
    EXPECT_EQ(FindKnownDoubts(network.project, {}).offset, "");
    network.project.controls.back().hasComputedPosition = true;
    EXPECT_THAT(FindKnownDoubts(network.project, {}).offset, HasSubstr("网中没有已知点可以对照"));
}

TEST(FitChecks, XAndYThatAreExchangedAtBothPointsAreDoubted)
{
    for (const double toNextMeridian : {0, -288000}) {
        FittedNetwork network(HeightFittingType::Constant);
        for (const char* name : {"P1", "P9"}) {
            network.Know(name, {0, toNextMeridian, 0});
            auto& target = network.project.controls.back().target;
            std::swap(target[0], target[1]);
        }
        network.Fit();
        EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("：P1、P9 的 X、Y 相差达 ")));
    }
}

// Its residuals show nothing: with so few points the fit meets every target. The last one is wrong.
TEST(FitChecks, AWrongPositionIsNamedWhileParametersLeadFromIt)
{
    const struct {
        std::vector<const char*> points, unticked;
        Triple error; // of latitude, longitude and height
        const char* warning;
    } cases[] = {
        {{"P1", "P9"}, {"P9"}, {3e-5, 0, 0}, "：P1、P9 的经纬度相差达 3.3"},
        {{"P1", "P9"}, {"P1", "P9"}, {0, 0, 1.05}, "：P1、P9 的大地高相差达 1.0"},
        {{"P1", "P3", "P9"}, {"P9"}, {0, 0, 1.05}, "：P9 的大地高相差达 1.0"},
        {{"P1", "P3", "P9"}, {"P1"}, {0, 0, 1.05}, "：P9 的大地高相差达 1.0"},
        {{"P1", "P3", "P9"}, {"P9"}, {}, ""},
    };
    for (const auto& [points, unticked, error, warning] : cases) {
        FittedNetwork network(points.size() > 2 ? HeightFittingType::Plane
                                                : HeightFittingType::Constant);
        for (const char* name : points)
            network.Know(name);
        ControlPoint& last = network.project.controls.back();
        last.geodeticInput = last.geodeticInput + error;
        last.coordinate = ToGeocentric(last.geodeticInput, {});
        for (const char* name : unticked)
            JqShared::FindRecord(network.project.controls, &ControlPoint::id, name)->use =
                ControlPointUse::Excluded;
        network.Fit();
        if (!*warning) {
            EXPECT_THAT(network.Warnings(), IsEmpty());
            continue;
        }
        const char* remedy =
            last.use == ControlPointUse::Excluded ? "时更正或清空" : "时更正、清空或取消勾选";
        EXPECT_THAT(network.Warnings(), ElementsAre(AllOf(HasSubstr(warning), HasSubstr(remedy))));
        last.hasComputedPosition = true; // cleared, and the others are ticked again
        for (ControlPoint& control : network.project.controls)
            control.use = ControlPointUse::Weighted;
        FollowNetwork(RunConstrainedAdjustment(network.project, AdjustmentMode::Free).points,
                      network.project);
        network.Fit();
        EXPECT_THAT(network.Warnings(), IsEmpty());
    }
}

TEST(FitChecks, ParametersThatTooFewPointsAreLeftForAreNamedAsOld)
{
    FittedNetwork network(HeightFittingType::Plane);
    for (const char* name : {"P1", "P3", "P9"})
        network.Know(name);
    network.Fit();
    ASSERT_THAT(network.Warnings(), IsEmpty());
    auto& controls = network.project.controls;
    controls[1].targetVertical = false;
    EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("高程拟合的已知点只剩 P1、P9，不够")));
    controls[0].targetVertical = controls[2].targetVertical = false;
    EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("高程拟合的已知点一个不剩，不够")));
    controls.resize(1);
    EXPECT_THAT(network.Warnings(), ElementsAre(HasSubstr("平面拟合的已知点只剩 P1，不够")));
}

// Parameters that were fitted to it carry the others along.
TEST(FitChecks, ATargetThatLiesKilometresOffIsNamedWhenThePlaneAdjustmentRefusesIt)
{
    const struct {
        std::vector<const char*> points; // the first is wrong
        const char* named;
    } cases[] = {{{"P1", "P3", "P9"}, "：P1、P3、P9 偏离"},
                 {{"P5", "P6", "P9", "P3", "P1"}, "：P5 偏离"}};
    for (const auto& [points, named] : cases) {
        FittedNetwork network(HeightFittingType::Constant);
        for (const char* name : points)
            network.Know(name, {0, name == points.front() ? 9000. : 0, 0});
        network.Fit();
        const auto result =
            RunConstrainedAdjustment(network.project, AdjustmentMode::TwoDimensional);
        EXPECT_THAT(result.message, HasSubstr(named));
    }
}

} // namespace
