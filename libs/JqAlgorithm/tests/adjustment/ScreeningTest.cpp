#include "NetworkFixtures.h"
#include "gnss/screening/ControlResiduals.h"
#include "gnss/screening/WeightedSimilarityFit.h"

#include <Eigen/Dense>

using Eigen::MatrixXd;
using Eigen::VectorXd;

namespace {

/// Every point is an automatically weighted control with errors of these sigmas.
SimulatedNetwork ControlledNetwork(int side, double horizontal, double vertical, unsigned seed = 1)
{
    SimulatedNetwork network({.rows = side, .columns = side, .seed = seed});
    for (int i = 0; i < side * side; ++i)
        network.AddControl(network.Name(i), Use::Weighted, network.Draw(horizontal, vertical))
            .automaticWeight = true;
    return network;
}

/// Shift (12, -7, 30) m, rotations (1, -2, 3)″, scale 4 ppm.
Triple Planted(const Triple& p)
{
    const double second = M_PI / 648000;
    const double rx = second, ry = -2 * second, rz = 3 * second, s = 1 + 4e-6;
    return {12 + s * p[0] - rz * p[1] + ry * p[2], -7 + rz * p[0] + s * p[1] - rx * p[2],
            30 - ry * p[0] + rx * p[1] + s * p[2]};
}

void ExpectPlanted(const SevenParameters& p)
{
    EXPECT_THAT((Triple{p.translationX, p.translationY, p.translationZ}), Near({12, -7, 30}, 1e-4));
    EXPECT_THAT((Triple{p.rotationX, p.rotationY, p.rotationZ}), Near({1, -2, 3}, 1e-5));
    EXPECT_NEAR(p.scale, 4, 1e-5);
}

SimilarityModel ModelOf(const SimulatedNetwork& network)
{
    std::vector<CommonPoint> points;
    for (const ControlPoint& control : network.project.controls)
        points.push_back({&control, network.truth.at(control.id)});
    return SimilarityModel(points, {});
}

} // namespace

TEST(SevenParameters, PlantedOnesAreFoundAgain)
{
    SimulatedNetwork network = ControlledNetwork(3, 0, 0);
    Project& project = network.project;
    const auto free = RunNetworkAdjustment(project, Mode::Free);
    for (ControlPoint& control : project.controls)
        control.coordinate = Planted(Named(free.points, control.id).xyz);
    project.controls[1].vertical = false;
    project.controls[4].use = Use::Check;
    project.controls[4].coordinate[2] += 1;

    const auto fit = ComputeFreeNetworkSevenParameters(project, free);
    ASSERT_TRUE(fit.valid) << fit.message;
    ExpectPlanted(fit.sevenParameters);
    EXPECT_EQ(fit.redundancy, 16);
    EXPECT_THAT(fit.transformedPoints[4].xyz, Near(Planted(free.points[4].xyz), 1e-6));

    // Controls without any error of their own leave nothing to estimate.
    const std::string refusal =
        "控制点与自由网的误差尺度不能可靠分离，请使用独立精度资料手工定权（控制点属性里的“定权方式”）";
    const auto screened = ComputeControlResiduals(project);
    EXPECT_EQ(screened.message, "控制点拟合残差已更新；自动估权不可用：" + refusal);
    ExpectPlanted(screened.sevenParameters);
    EXPECT_EQ(screened.entries.at(0).weightHorizontal, 0);
    const auto& check = screened.entries.at(4);
    EXPECT_NEAR(std::hypot(check.residualNorth, check.residualUp), 1, 1e-6);
    EXPECT_STREQ(ScreeningStateText(screened, &check), "未参与拟合");
    EXPECT_EQ(RunConstrainedAdjustment(project, Mode::Weighted).message, refusal);
}

TEST(ControlScreening, WrongControlIsScreenedOut)
{
    SimulatedNetwork network = ControlledNetwork(4, 0.01, 0.02);
    network.project.controls.erase(network.project.controls.begin() + 5);
    network.AddControl("P6", Use::Weighted, {0.5, 0, 0}).automaticWeight = true;

    const auto screened = ComputeControlResiduals(network.project);
    ASSERT_EQ(screened.message, "控制点残差已更新");
    for (const auto& entry : screened.entries)
        EXPECT_EQ(entry.maxStandardizedHorizontal > 3, entry.name == "P6") << entry.name;
    const auto& wrong = Named(screened.entries, "P6");
    EXPECT_TRUE(wrong.flagged);
    EXPECT_NEAR(wrong.residualEast, -0.5, 0.02);
    EXPECT_NEAR(wrong.weightHorizontal, 3 / wrong.maxStandardizedHorizontal, 0.002);
    EXPECT_EQ(wrong.weightVertical, 1);

    const auto result = RunConstrainedAdjustment(network.project, Mode::Weighted);
    ASSERT_TRUE(result.valid && result.autoWeighted) << result.message;
    EXPECT_THAT(result.notes, Contains("控制点抗差降权，仍需核查：P6"));
    EXPECT_NEAR(result.varianceFactor, std::pow(result.freeResult->sigma0, 2), 1e-12);
    // At full weight it would drag its point 3 cm to the east.
    EXPECT_NEAR(LocalDifference(Named(result.points, "P6").xyz, network.truth["P6"], {})[0], 0,
                0.01);
}

TEST(ControlScreening, EstimatesThePrecisionOfTheControls)
{
    double horizontal = 0;
    double vertical = 0;
    constexpr int draws = 60;
    for (unsigned seed = 0; seed < draws; ++seed) {
        const auto screened =
            ComputeControlResiduals(ControlledNetwork(4, 0.008, 0.03, seed).project);
        ASSERT_TRUE(screened.automaticWeightingAvailable) << seed << screened.message;
        horizontal += std::pow(screened.sigmaHorizontal, 2) / draws;
        vertical += std::pow(screened.sigmaVertical, 2) / draws;
    }
    EXPECT_NEAR(std::sqrt(horizontal), 0.008, 0.0006);
    EXPECT_NEAR(std::sqrt(vertical), 0.03, 0.003);
}

TEST(ControlScreening, FourControlsAreEnough)
{
    constexpr int jobs = 200;
    const struct {
        const char* name;
        double horizontal, vertical; // of the controls' own errors
        Triple blunder;              // of one control
    } cases[] = {{"better than the network", 0.002, 0.002, {}},
                 {"good", 0.005, 0.01, {}},
                 {"one 5 cm off", 0.005, 0.005, {0.05, 0, 0}},
                 {"one 20 cm too high", 0.005, 0.01, {0, 0, 0.2}}};
    for (const auto& c : cases) {
        int accepted = 0, found = 0;
        std::array<int, 2> inside{};
        for (unsigned seed = 0; seed < jobs; ++seed) {
            SimulatedNetwork network({.rows = 4, .columns = 4, .seed = seed});
            network.project.qualityStandard = "GBT18314_2024";
            network.project.qualityGrade = "D";
            for (const char* name : {"P1", "P4", "P13", "P16"}) {
                const Triple error = network.Draw(c.horizontal, c.vertical);
                const bool isWrong = name == std::string("P4");
                network.AddControl(name, Use::Weighted, isWrong ? error + c.blunder : error)
                    .automaticWeight = true;
            }
            const auto result = RunConstrainedAdjustment(network.project, Mode::Weighted);
            if (!result.valid)
                continue;
            const bool exceeded = IsExceeded(result.qualityChecks.summaryRows.at(0).status);
            accepted += !exceeded;
            found += exceeded || Named(result.controlWeights, "P4").flagged;
            for (const AdjustedPoint& point : result.points) {
                const Triple error = LocalDifference(point.xyz, network.truth[point.name], {});
                inside[0] += std::abs(error[0]) <= 1.96 * point.sigmaEast;
                inside[1] += std::abs(error[2]) <= 1.96 * point.sigmaUp;
            }
        }
        if (Length(c.blunder) > 0) {
            EXPECT_GT(found, 0.9 * jobs) << c.name;
            continue;
        }
        EXPECT_GT(accepted, 0.98 * jobs) << c.name;
        for (const int count : inside) {
            EXPECT_GT(count, 0.92 * 16 * jobs) << c.name;
            EXPECT_LT(count, 0.99 * 16 * jobs) << c.name;
        }
    }
}

TEST(ControlScreening, NamesThoseThatAreWrongAndFewOthers)
{
    constexpr unsigned jobs = 100;
    enum Fault { None, SwappedNames, Height };
    const struct {
        int controls;
        Fault fault;
    } cases[] = {{4, None},         {5, None},   {6, None},   {7, None},  {8, None},
                 {6, SwappedNames}, {5, Height}, {6, Height}, {8, Height}};
    int sound = 0, suspected = 0;
    for (const auto& [count, fault] : cases) {
        unsigned named = 0;
        for (unsigned seed = 0; seed < jobs; ++seed) {
            SimulatedNetwork network({.rows = 4, .columns = 4, .seed = seed});
            std::vector<std::string> wrong;
            for (int i = 0; i < count; ++i) // spread over the grid, each job in its own way
                network
                    .AddControl(network.Name(int(5 * i + seed) % 16), Use::Weighted,
                                network.Draw(0.01, 0.02))
                    .automaticWeight = true;
            auto& controls = network.project.controls;
            if (fault == SwappedNames) {
                std::swap(controls[0].coordinate, controls[1].coordinate);
                wrong = {controls[0].id, controls[1].id};
            } else if (fault == Height) {
                const double factor = 1 + 0.3 / Length(controls[0].coordinate);
                controls[0].coordinate = factor * controls[0].coordinate;
                wrong = {controls[0].id};
            }
            const auto result = RunConstrainedAdjustment(network.project, Mode::Weighted);
            ASSERT_TRUE(result.valid) << count << " " << seed << result.message;
            named += std::ranges::all_of(wrong, [&](const std::string& id) {
                return Named(result.controlWeights, id).flagged;
            });
            sound += fault == None;
            suspected += fault == None && std::ranges::any_of(result.controlWeights,
                                                              &ControlScreeningEntry::flagged);
        }
        EXPECT_GE(named, 0.9 * jobs) << count << " " << fault;
    }
    EXPECT_LT(suspected, 0.1 * sound);
}

// Neither pair is a majority, so the fit spreads the kilometres over all four.
TEST(ControlScreening, TwoSwappedNamesAmongFourGiveNoWeights)
{
    SimulatedNetwork network = ControlledNetwork(2, 0.01, 0.02);
    auto& controls = network.project.controls;
    std::swap(controls[1].coordinate, controls[3].coordinate);
    const std::string refusal =
        "控制点之间相互矛盾，相差超过 10 m，不能自动定权；请核对点名、坐标和坐标系";
    EXPECT_EQ(ComputeControlResiduals(network.project).unavailableReason, refusal);
    EXPECT_EQ(RunConstrainedAdjustment(network.project, Mode::Weighted).message, refusal);
}

TEST(ControlScreening, ControlsBetterThanTheNetworkGetAnUpperBound)
{
    SimulatedNetwork network = ControlledNetwork(3, 0.02, 0);
    const auto free = RunNetworkAdjustment(network.project, Mode::Free);
    for (ControlPoint& control : network.project.controls) {
        Triple geodetic = ToGeodetic(control.coordinate, {});
        geodetic[2] = Named(free.points, control.id).geodetic[2] + network.Draw(0, 0.0003)[2];
        control.coordinate = ToGeocentric(geodetic, {});
    }
    const auto screened = ComputeControlResiduals(network.project);
    ASSERT_TRUE(screened.automaticWeightingAvailable) << screened.message;
    const auto& entry = screened.entries.at(0);
    EXPECT_TRUE(entry.upperBoundVertical && !entry.upperBoundHorizontal);
    EXPECT_GT(entry.sigmaVertical, 0.0002);
    EXPECT_THAT(entry.precisionSource,
                testing::HasSubstr("水平 原估计（对比自由度 0），高程 上界（对比自由度 8）；"));
}

TEST(ControlScreening, IsNotAskedForAKnownPointThatNobodyOccupied)
{
    SimulatedNetwork network;
    for (const char* name : {"P1", "P9"})
        network.AddControl(name, Use::Weighted);
    network.truth["K"] = network.truth.at("P5");
    network.AddControl("K", Use::Weighted).automaticWeight = true;
    const auto result = RunConstrainedAdjustment(network.project, Mode::Weighted);
    EXPECT_TRUE(result.valid && !result.autoWeighted) << result.message;
}

TEST(ControlScreening, SaysWhyItCannot)
{
    const auto messageWith = [](std::initializer_list<const char*> names, bool vertical = true) {
        SimulatedNetwork network;
        for (const char* name : names)
            network.AddControl(name, Use::Fixed, network.Draw(0.01, 0.01)).vertical = vertical;
        return ComputeControlResiduals(network.project).message;
    };
    EXPECT_EQ(messageWith({"P1", "P9"}), "三维残差至少需要 3 个分布合理的有效共同点");
    EXPECT_EQ(
        messageWith({"P1", "P3", "P9"}),
        "控制点拟合残差已更新；自动估权不可用：三个共同点仅计算拟合残差；自动估权至少需要 4 点及足够冗余");
    EXPECT_EQ(messageWith({"P1", "P3", "P9"}, false),
              "七参成果至少需要 3 个分布合理的同名控制点及 7 个有效分量");
    EXPECT_EQ(messageWith({"P1", "P3", "P7", "P9"}, false), "七参数筛查的有效分量或冗余不足");

    SimulatedNetwork line = ControlledNetwork(2, 0.01, 0.01);
    auto free = RunNetworkAdjustment(line.project, Mode::Free);
    for (int i = 1; i < 4; ++i)
        free.points[i].xyz = free.points[0].xyz + i * Triple{700.1, 300.3, -100.7};
    EXPECT_EQ(ComputeFreeNetworkSevenParameters(line.project, free).message,
              "共同点近共线或参与分量不足，七参数秩亏；请调整控制点分布及参与开关");
    EXPECT_EQ(ComputeControlResiduals(line.project, [] { return true; }).message, "已取消筛查");
}

TEST(WeightedSimilarityFit, EqualsTheFullMatrixFormulas)
{
    const SimulatedNetwork network = ControlledNetwork(6, 0.01, 0.02);
    const SimilarityModel model = ModelOf(network);
    const MatrixXd& a = model.design;
    const MatrixXd root = 0.001 * MatrixXd::Random(108, 108);
    const MatrixXd covariance = root * root.transpose();
    const VectorXd variances = VectorXd::LinSpaced(108, 1e-5, 1e-3);
    const MatrixXd weight = (covariance + MatrixXd(variances.asDiagonal())).inverse();
    const MatrixXd m = MatrixXd::Identity(108, 108) -
                       a * (a.transpose() * weight * a).inverse() * a.transpose() * weight;
    const auto fit = FitWeighted(model, covariance, variances, {});
    EXPECT_TRUE(fit.residuals.isApprox(m * model.observed, 1e-9));
    EXPECT_TRUE(fit.influence.isApprox(m.cwiseAbs2(), 1e-9));
    EXPECT_TRUE(fit.networkVariances.isApprox((m * covariance * m.transpose()).diagonal(), 1e-9));
}

TEST(WeightedSimilarityFit, ScatterEqualsThatOfTheWholeResidualSpace)
{
    // Over hundreds of kilometres the horizontal and vertical directions really mix.
    SimulatedNetwork network({.spacing = 900000, .southWest = {10, 90, 0}});
    for (int i = 0; i < 9; ++i)
        network.AddControl(network.Name(i), Use::Fixed, network.Draw(1, 2)).vertical = i % 2;
    const SimilarityModel model = ModelOf(network);
    const auto rows = model.design.rows();
    const MatrixXd space =
        MatrixXd(model.design.householderQr().householderQ()).rightCols(rows - 7);
    VectorXd horizontal(rows);
    for (Eigen::Index k = 0; k < rows; ++k)
        horizontal[k] = model.rows[k].component < 2;
    const Eigen::SelfAdjointEigenSolver<MatrixXd> split(
        MatrixXd(space.transpose() * horizontal.asDiagonal() * space));
    const VectorXd along = (space * split.eigenvectors()).transpose() * model.observed;
    std::array<GroupScatter, 2> expected;
    for (Eigen::Index i = 0; i < along.size(); ++i) {
        const double share = split.eigenvalues()[i];
        expected[share < 0.5].sumOfSquares += along[i] * along[i] / std::max(share, 1 - share);
        ++expected[share < 0.5].degreesOfFreedom;
    }
    const auto scatter = ScatterByGroup(model);
    for (int g = 0; g < 2; ++g) {
        EXPECT_NEAR(scatter[g].sumOfSquares, expected[g].sumOfSquares, 1e-9);
        EXPECT_EQ(scatter[g].degreesOfFreedom, expected[g].degreesOfFreedom);
    }
}
