#include "coordinates/T47ParameterService.h"

#include "TestFiles.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>

using namespace JqDomain;

namespace {

class T47Service : public testing::Test {
protected:
    T47ParameterFileResult Load(const QByteArray& content) const
    {
        return Service::LoadParameterFile(folder.write("given.T47", content).toStdString());
    }

    using Service = JqService::T47ParameterService;
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("参数.T47");
};

/// Every number of a set that has a coordinate system.
std::vector<double*> NumbersOf(T47ParameterSet& set)
{
    auto& system = *set.coordinateSystem;
    std::vector numbers{&set.projectionHeight,   &system.falseEasting, &system.falseNorthing,
                        &system.averageLatitude, &system.scaleFactor,  &system.heightAnomaly};
    for (auto* g : {&set.forward, &set.inverse})
        numbers.insert(numbers.end(),
                       {&g->CX, &g->CY, &g->Ra, &g->Km, &g->a, &g->b, &g->c, &g->d, &g->e, &g->f});
    for (auto* g : {&set.parameters7, &set.parameters7f})
        numbers.insert(numbers.end(), {&g->CX, &g->CY, &g->CZ, &g->RX, &g->RY, &g->RZ, &g->Km});
    for (auto* ellipsoid : {&system.sourceEllipsoid, &system.targetEllipsoid})
        numbers.insert(numbers.end(), {&ellipsoid->semiMajorAxis, &ellipsoid->inverseFlattening});
    return numbers;
}

} // namespace

TEST_F(T47Service, FileReadsBackBitForBit)
{
    std::mt19937_64 random(47);
    for (const int model : {0, 4, 7, 2000}) {
        T47ParameterSet set{.modelIdentifier = model ? T47IdentifierOf(model) : "CGCS2000",
                            .model = model,
                            .centralMeridianText = "075:30:00.12345W",
                            .forward = {.Type = 2},
                            .inverse = {.Type = 3},
                            .sevenParameterSpace = SevenParameterSpace::Geocentric,
                            .computed = true,
                            .coordinateSystem = {{.sourceEllipsoid = {"a\\\"b\"; c=d,\\"},
                                                  .targetEllipsoid = {"北京1954"},
                                                  .zoneWidth = 6,
                                                  .includeZone = true,
                                                  .northPositive = model == 4,
                                                  .eastPositive = model == 7,
                                                  .hasHeightAnomaly = true,
                                                  .heightFittingConfigured = model == 0}}};
        const auto written = NumbersOf(set);
        for (double* number : written)
            *number = std::ldexp(static_cast<double>(random() >> 11),
                                 static_cast<int>(random() % 200) - 150);
        set.forward.CY = -0.0;
        set.forward.b = -5e-324;
        set.coefficients = T47Coefficients(set);

        const auto saved =
            Service::SaveParameterFile({path, set, "ignored", "X=1\r[T47]\nModel=9"});
        ASSERT_EQ(saved.message, "T47 参数文件已保存 " + path);
        auto loaded = Service::LoadParameterFile(" " + path + " ");
        ASSERT_EQ(loaded.message, "T47 参数文件已加载 " + path);
        ASSERT_TRUE(loaded.parameters == set) << model;
        const auto read = NumbersOf(loaded.parameters);
        for (std::size_t i = 0; i < read.size(); ++i)
            EXPECT_EQ(std::bit_cast<std::uint64_t>(*read[i]),
                      std::bit_cast<std::uint64_t>(*written[i]));
    }
}

TEST_F(T47Service, PlainSetTakesTheRequestsMeridianAndGetsNoFurtherSections)
{
    auto set = MakeFourParameterSet({.CX = 1});
    set.centralMeridianText.clear();
    ASSERT_TRUE(Service::SaveParameterFile({path, set, "117:00:00.00000E"}).success);
    set.centralMeridianText = "117:00:00.00000E";
    EXPECT_TRUE(Service::LoadParameterFile(path).parameters == set);
    EXPECT_FALSE(folder.read("参数.T47").contains("[parameters7]"));
}

TEST_F(T47Service, ShortHandWrittenFileIsCompleted)
{
    const auto loaded =
        Load("\xEF\xBB\xBF[T47]\r\nFormatVersion = 3\r\nModel=4\r\nModelName=\"四参数\"\r\n"
             "CentralMeridian=114\r\n[parameters4]\r\ncx=10\r\n[parametersH]\r\na=0.25\r\n");
    ASSERT_TRUE(loaded.success);
    EXPECT_EQ(loaded.centralMeridianText, "114");
    EXPECT_EQ(loaded.parameters.modelIdentifier, "t47-four-parameter");
    EXPECT_EQ(loaded.parameters.coefficients, (std::vector<double>{10, 0, 0, 1, 0.25}));
    const auto back = Service::Transform(
        {loaded.parameters, CoordinateKind::Plane, CoordinateKind::Plane, {10, 0, 1}, true});
    EXPECT_EQ(back.message, "inverse,model=t47-four-parameter");
    EXPECT_EQ(std::pair(back.x, back.z), std::pair(0.0, 0.75));
}

TEST_F(T47Service, DamagedFilesAreRefused)
{
    const QByteArray head = "[T47]\nFormatVersion=3\nModel=4\n";
    const QByteArray contents[] = {"",
                                   "[T47]\nModel=4\n",
                                   "[T47]\nFormatVersion=3\n",
                                   "[T47]\nFormatVersion=4\nModel=4\n",
                                   "[T47]\nFormatVersion=3\nModel=7\n[parameters7]\nSpace=2\n",
                                   head + "[parameters4]\nCX=1,5\n",
                                   head + "[parameters4]\nCX=nan\n",
                                   head + "[parameters4]\nCX 5\n",
                                   head + "[parameters4]\nKm=0\n",
                                   head + "[parameters4]\nKm=0\n[parameters4f]\nKm=1\n",
                                   head + "Computed=1\n[parameters4]\nCX=5\n",
                                   head + "Computed=1\n[parametersH]\nType=1\na=5\nb=1\n",
                                   head + QByteArray(1 << 20, ';')};
    for (const auto& content : contents) {
        const auto loaded = Load(content);
        EXPECT_FALSE(loaded.success);
        EXPECT_EQ(loaded.message, "T47 参数文件内容无效") << content.left(80).constData();
    }
    EXPECT_EQ(Load(head + "[parameters4]\nCX=5\nCY=?\n").parameters.forward.CX, 5);
    EXPECT_EQ(Service::LoadParameterFile(" ").message, "T47 参数文件路径为空");
    EXPECT_EQ(Service::LoadParameterFile(folder.utf8Path()).message, "T47 参数文件不存在");
}

TEST_F(T47Service, AFileThatWasCutOffAnywhereIsRefused)
{
    auto site = MakeFourParameterSet({.CX = 1, .Km = 1.5, .Type = 2, .f = 12.25});
    site.coordinateSystem = {.falseEasting = 39500000};
    for (const auto& set : {site, MakeSevenParameterSet({.CX = 1, .Km = 0.5}), MakeCgcs2000Set()}) {
        ASSERT_TRUE(Service::SaveParameterFile(path, set).success);
        const auto whole = folder.read("参数.T47");
        EXPECT_TRUE(Load(whole.chopped(1)).success) << "only the last line break is missing";
        for (qsizetype size = 0; size < whole.size() - 1; ++size)
            ASSERT_FALSE(Load(whole.first(size)).success) << whole.first(size).constData();
    }
}

TEST_F(T47Service, FailedSaveKeepsTheOldFile)
{
    folder.write("参数.T47", "old");
    EXPECT_FALSE(Service::SaveParameterFile(path, MakeFourParameterSet({.a = NAN})).success);
    EXPECT_FALSE(Service::SaveParameterFile(path, {}).success);
    {
        const JqTest::FullDisk full(100);
        EXPECT_EQ(Service::SaveParameterFile(path, MakeCgcs2000Set()).message,
                  "T47 参数文件无法写入：" + path);
    }
    EXPECT_EQ(folder.files(), QStringList{"参数.T47"});
    EXPECT_EQ(folder.read("参数.T47"), "old");
}

TEST_F(T47Service, CalculatesFromAPointFile)
{
    const auto file =
        folder
            .write("points.csv", "点号,B,L,H,x,y,h\n"
                                 "A,39:54:00,116.3,50,4418670.2365,440136.9275,48\n"
                                 "B,31.2345678,118°24′,20,3457836.3202,633383.7453,18,1\n"
                                 "C,31,118,0,0,0,0,FALSE\n")
            .toStdString();
    const auto result =
        Service::Calculate({.controlPointFilePath = file, .centralMeridianText = "117"});
    EXPECT_EQ(result.message, "points=2,model=t47-four-parameter, source=" + file);
    EXPECT_NEAR(result.parameters.forward.CX, 10, 1e-3);
    EXPECT_NEAR(result.parameters.forward.a, -2, 1e-9);
    EXPECT_EQ(Service::Calculate({.controlPointFilePath = path}).message, "表格文件不存在");
    EXPECT_EQ(Service::Calculate({.useDefaultPoints = true, .centralMeridianText = "117"}).message,
              "no control points");
}

TEST_F(T47Service, ProjectionErrorsBecomeResults)
{
    T47TransformRequest request{.parameters = MakeCgcs2000Set(), .point = {30, 0.5}};
    EXPECT_EQ(Service::Transform(request).message, "请先输入中央子午线");
    request.parameters.centralMeridianText = "117";
    const auto result = Service::Transform(request);
    EXPECT_FALSE(result.success);
    EXPECT_TRUE(result.message.starts_with("目标高斯投影要求"));
}
