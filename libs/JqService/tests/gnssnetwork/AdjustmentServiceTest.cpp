#include "gnss/GnssAdjustmentService.h"

#include "TestFiles.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/T47ParameterService.h"
#include "coordinates/TargetPlaneTransform.h"
#include "files/TextFile.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/quality/CoordinateListings.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using Service = JqService::GnssAdjustmentService;
using testing::DoubleNear;
using testing::Pointwise;
using testing::StartsWith;

class AdjustmentService : public testing::Test {
protected:
    Project Import(const QString& name, bool controls) const
    {
        auto read = Service::ImportTable(folder.utf8Path(name), controls);
        EXPECT_TRUE(read.success) << read.message;
        return read.project;
    }

    const JqTest::TempFolder folder;
    const std::string t47 = folder.utf8Path("site.T47");
};

QString Joined(const char* separator, std::initializer_list<double> values, double factor = 1)
{
    QString text;
    for (const double value : values)
        text += separator + QString::number(value * factor, 'g', 17);
    return text;
}

TEST_F(AdjustmentService, TheWorkedExampleComesOut)
{
    ASSERT_EQ(JqIO::Gnss::WriteExampleData(folder.utf8Path()), "");
    Project project = Import("基线示例.csv", false);
    project.controls = Import("控制点示例.csv", true).controls;
    for (const auto mode : {AdjustmentMode::Free, AdjustmentMode::Weighted}) {
        const auto result = Service::RunAdjustment(project, mode);
        ASSERT_TRUE(result.valid) << result.message;
        EXPECT_NEAR(result.sigma0, 1, 1e-6);
        EXPECT_NEAR(result.baselines[0].residual[0], 0.01, 1e-8);
        EXPECT_NEAR(result.baselines[1].residual[0], 0.01, 1e-8);
        EXPECT_NEAR(result.baselines[2].residual[0], -0.01, 1e-8);
    }
    EXPECT_EQ(Import("七列控制点示例.csv", true).controls.at(0).coordinate,
              project.controls[0].coordinate);
}

TEST_F(AdjustmentService, OneNetworkInThreeFormatsAdjustsToTheSameCoordinates)
{
    JqTest::SimulatedNetwork network({.rows = 4, .columns = 5});
    network.AddControl("P1", ControlPointUse::Fixed);
    const auto expected = Service::RunAdjustment(network.project, AdjustmentMode::Rigid);
    ASSERT_EQ(expected.points.size(), 20u) << expected.message;

    const auto named = [](const std::string& name) {
        return "公园" + QString::fromStdString(name);
    };
    QString csv = "#frame=CGCS2000\n#epoch=2024\nid,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz\n";
    QString cosa = "CosaGPS for TGO\n";
    QString tgo = "[GPS]\n";
    for (const Baseline& baseline : network.project.importedBaselines) {
        const QString from = named(baseline.from);
        const QString to = named(baseline.to);
        const auto [dx, dy, dz] = baseline.delta;
        const auto [xx, xy, xz, yy, yz, zz] = baseline.covariance;
        const std::initializer_list numbers{dx, dy, dz, xx, xy, xz, yy, yz, zz};
        csv += from + to + ',' + from + ',' + to + Joined(",", numbers) + '\n';
        tgo += "Vector=1:?:" + from + ':' + to + Joined(":", numbers) + "\r\n";
        cosa += from + ' ' + to + Joined(" ", {dx, dy, dz}) +
                Joined(" ", {xx, yy, zz, xy, xz, yz}, 1e4) + '\n';
    }
    for (const QByteArray& bytes : {csv.toUtf8(), cosa.toUtf8(), JqIO::EncodeGbk(tgo)}) {
        folder.write("net", bytes);
        Project project = Import("net", false);
        project.controls = network.project.controls;
        project.controls[0].id = "公园P1";
        const auto result = Service::RunAdjustment(project, AdjustmentMode::Rigid);
        ASSERT_EQ(result.points.size(), 20u) << result.message;
        EXPECT_NEAR(result.sigma0, expected.sigma0, 1e-6);
        for (std::size_t i = 0; i < 20; ++i) {
            EXPECT_EQ(result.points[i].name, "公园" + expected.points[i].name);
            EXPECT_THAT(result.points[i].xyz, Pointwise(DoubleNear(1e-6), expected.points[i].xyz));
        }
    }
}

TEST_F(AdjustmentService, WhatCannotBeAdjustedIsNeitherImportedNorSaved)
{
    folder.write("net", "CosaGPS for TGO\nA B 1 2 3 1 1 1 5 0 0\n");
    const auto read = Service::ImportTable(folder.utf8Path("net"), false);
    EXPECT_FALSE(read.success);
    EXPECT_THAT(read.message, testing::EndsWith("A-B"));

    Project project;
    project.residualLimit = 0;
    EXPECT_EQ(Service::SaveProject(folder.utf8Path("a.vezevo"), project),
              "标准化残差检视阈值必须为正数");
    EXPECT_EQ(folder.files().size(), 1);
}

TEST_F(AdjustmentService, AProjectThatCannotBeReadIsNoEmptyProject)
{
    for (const QString& path : {folder.path("gone/a.vezevo"), folder.write("a.vezevo", "{ cut")}) {
        const auto read = Service::OpenProject(path.toStdString());
        EXPECT_FALSE(read.success);
        EXPECT_NE(read.message, "");
    }
}

TEST_F(AdjustmentService, OpeningGivesControlsFromTablesTheirGeodeticFormBack)
{
    JqTest::SimulatedNetwork network;
    network.AddControl("P1", ControlPointUse::Fixed).originalFields = {"P1", "30", "114", "5"};
    network.AddControl("P2", ControlPointUse::Fixed);
    ASSERT_EQ(Service::SaveProject(folder.utf8Path("a.vezevo"), network.project), "");
    const auto read = Service::OpenProject(folder.utf8Path("a.vezevo"));
    ASSERT_TRUE(read.success) << read.message;
    const auto& controls = read.project.controls;
    EXPECT_TRUE(controls[0].hasGeodeticInput && !controls[1].hasGeodeticInput);
    EXPECT_THAT(Service::ConvertGeodetic(controls[0].geodeticInput, false, {}),
                Pointwise(DoubleNear(1e-6), network.truth["P1"]));
}

TEST_F(AdjustmentService, ATwoDimensionalResultExportsHeightsOnlyWhenOneIsHeld)
{
    JqTest::SimulatedNetwork network;
    Project& project = network.project;
    project.projection = MakeGaussProjectionSettings(114, 0);
    project.projection.hasHeightAnomaly = true;
    const std::string path = folder.utf8Path("points.csv");
    EXPECT_EQ(Service::ExportCoordinateCsv(
                  path, project, JqAlgorithm::Gnss::CoordinateRows(project, nullptr), false),
              "没有当前有效的坐标成果可导出");
    EXPECT_THAT(folder.files(), testing::IsEmpty());

    network.AddTarget("P1");
    network.AddTarget("P9", {0.1, 0, 0});
    for (const bool held : {false, true}) {
        project.controls[0].targetVertical = held;
        const auto result = Service::RunAdjustment(project, AdjustmentMode::TwoDimensional);
        ASSERT_TRUE(result.valid) << result.message;
        ASSERT_EQ(Service::ExportCoordinateCsv(
                      path, project, JqAlgorithm::Gnss::CoordinateRows(project, &result), false),
                  "");
        EXPECT_TRUE(folder.read("points.csv").startsWith("\uFEFF点号"));
        const auto fields = folder.read("points.csv").split('\n').at(1).split(',');
        EXPECT_NEAR(fields.at(4).toDouble(), project.controls[0].target[0], 1e-4);
        EXPECT_EQ(fields.at(3).isEmpty(), !held);
        EXPECT_EQ(fields.at(6).isEmpty(), !held);
    }
}

TEST_F(AdjustmentService, CoordinateSettingsReturnFromAT47File)
{
    Project project;
    EXPECT_EQ(Service::ExportT47Settings(t47, project), "导出 T47 前请先设置投影");
    project.sourceEllipsoid = EllipsoidPresets()[1];
    auto settings = MakeGaussProjectionSettings(-70.25, 850);
    settings.ellipsoid = EllipsoidPresets()[2];
    settings.falseNorthing = 1e7;
    settings.scaleFactor = 0.9996;
    settings.forward = {10, 20, 0.001, 1.00001, 1, 1e-5, 2e-5, 3};
    settings.inverse = JqDomain::InvertFourParameters(settings.forward);
    settings.sevenForward = {1, 2, 3, 1e-6, 2e-6, 3e-6, 4e-6};
    for (const int model : {0, 4, 7, 2000}) {
        settings.modelCode = model;
        settings.hasHeightAnomaly = model > 4; // the other two have a height fit
        settings.heightAnomaly = settings.hasHeightAnomaly ? 21.5 : 0;
        project.projection = NormalizeConversionModel(settings);
        ASSERT_EQ(Service::ExportT47Settings(t47, project), "") << model;
        Project other;
        ASSERT_EQ(Service::ImportT47Settings(t47, other), "") << model;
        auto expected = project.projection;
        if (model > 4) // without a height fit, the project's own choice of a model stays
            expected.forward.Type = HeightFittingType::Plane;
        EXPECT_TRUE(other.projection == expected) << model;
        EXPECT_TRUE(other.sourceEllipsoid == project.sourceEllipsoid);
    }
}

TEST_F(AdjustmentService, OtherProgramsGetTheProjectsCoordinatesFromItsT47FileOrNone)
{
    const auto& [cgcs2000, wgs84, xian1980, beijing1954] = EllipsoidPresets();
    const PlaneFitParameters plane{10, 20, 0.001, 1.00001};
    const PlaneFitParameters withHeights{10, 20, 0.001, 1.00001, 1, 1e-5, 2e-5, 3};
    const T47SevenParameters seven{1, 2, 3, 1e-6, 2e-6, 3e-6, 4e-6};
    const struct {
        const char* name;
        int model;
        EllipsoidParameters target;
        PlaneFitParameters fit{};
        T47SevenParameters shift{};
        double anomaly = 0;
    } cases[] = {
        {"projection alone", 2000, cgcs2000},
        {"plane fit", 4, cgcs2000, plane},
        {"both fits, ellipsoids of one shape", 4, wgs84, withHeights},
        {"anomaly in place of the height fit", 4, cgcs2000, withHeights, {}, 21.5},
        {"seven parameters", 7, xian1980, {}, seven},
        {"another ellipsoid", 7, beijing1954},
        {"another ellipsoid and a fit", 0, beijing1954, plane},
        {"seven parameters and an anomaly", 0, cgcs2000, {}, seven, 21.5},
    };
    const UCoordinatePoint geodetic{30.5, 114.3, 32};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        Project project;
        GaussProjectionSettings& settings = project.projection;
        settings = MakeGaussProjectionSettings(114, 850);
        settings.falseEasting = 300000;
        settings.ellipsoid = each.target;
        settings.forward = each.fit;
        settings.sevenForward = each.shift;
        settings.hasHeightAnomaly = each.anomaly != 0;
        settings.heightAnomaly = each.anomaly;
        const auto geocentric = JqAlgorithm::GeodeticToCartesian(geodetic, project.sourceEllipsoid);
        const auto own = JqAlgorithm::TransformToTargetPlane(geocentric, settings, false);

        ASSERT_EQ(Service::ExportT47Settings(t47, project), "");
        using Others = JqService::T47ParameterService;
        const T47ParameterSet set = Others::LoadParameterFile(t47).parameters;
        EXPECT_EQ(set.model, each.model);
        const auto theirs =
            Others::Transform({set, CoordinateKind::Geodetic, CoordinateKind::Plane, geodetic});
        ASSERT_EQ(theirs.success, each.model != ConversionModel::Combined);
        if (theirs.success) {
            EXPECT_LT(std::hypot(theirs.x - own.x, theirs.y - own.y, theirs.z - own.z), 2e-4);
        }

        Project again;
        ASSERT_EQ(Service::ImportT47Settings(t47, again), "");
        EXPECT_TRUE(JqAlgorithm::TransformToTargetPlane(geocentric, again.projection, false) ==
                    own);
        EXPECT_EQ(HasTargetConversion(again.projection), HasTargetConversion(settings));
    }
}

TEST_F(AdjustmentService, AT47FileOfTheCoordinateToolKeepsTheProjectsPlaneOptions)
{
    Project project;
    project.projection.falseEasting = 300000;
    project.projection.zoneWidth = 6;
    const Project before = project;
    T47ParameterSet set = MakeSevenParameterSet({1, 2, 3});
    set.centralMeridianText = "117:00:00.00000E";
    const auto import = [&] {
        EXPECT_TRUE(JqService::T47ParameterService::SaveParameterFile(t47, set).success);
        return Service::ImportT47Settings(t47, project);
    };
    set.sevenParameterSpace = SevenParameterSpace::LegacyProjected;
    EXPECT_THAT(import(), StartsWith("此文件标识为旧版投影七参数"));
    set.sevenParameterSpace = SevenParameterSpace::Geocentric;
    set.meridianSide = MeridianSide::Target;
    EXPECT_THAT(import(), StartsWith("这个 T47 文件的参数从地方坐标转到国家坐标"));
    set.meridianSide = MeridianSide::Source;
    set.projectionHeight = 1e9;
    EXPECT_NE(import(), "");
    EXPECT_TRUE(project == before);

    set.projectionHeight = 100;
    ASSERT_EQ(import(), "");
    EXPECT_EQ(project.projection.centralMeridian, 117);
    EXPECT_EQ(project.projection.sevenForward.CZ, 3);
    EXPECT_EQ(project.projection.zoneWidth, 3);
    EXPECT_EQ(project.projection.falseEasting, 300000);
}

TEST_F(AdjustmentService, APointPairFileIsReducedToItsPairs)
{
    folder.write("pairs.csv",
                 "A,30:30:00N,114.3,5,1000,2000,3\nB,30,114\nC,3400000,500000,5,1,2,3,0\n");
    const auto table = Service::ReadPointPairTable(folder.utf8Path("pairs.csv"));
    EXPECT_EQ(table.message, "有效 2 行，目标列为空 0 行，解析失败 0 行，列数不足 1 行");
    ASSERT_EQ(table.rows, 2);
    EXPECT_EQ(table.cells[1].at(7), "0");
}

} // namespace
