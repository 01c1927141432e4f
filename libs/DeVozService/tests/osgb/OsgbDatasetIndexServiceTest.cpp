#include "osgb/OsgbDatasetIndexService.h"

#include "TestFiles.h"
#include "coordinates/T47ParameterService.h"
#include "coordinates/T47Transformer.h"
#include "gnss/LocalFrame.h"
#include "osgb/OsgbPlacement.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using namespace testing;
using Indexes = DeVozService::OsgbDatasetIndexService;

namespace {

class OsgbIndex : public Test {
protected:
    OsgbIndex() { folder.write("城区/Data/T1/T1.osgb", ""); }

    ObliqueIndexResult build(const QByteArray& origin, const QString& parameterFile = {},
                             const QByteArray& srs = " epsg ： 4548+5737 ")
    {
        folder.write("城区/metadata.xml",
                     "<M><SRS>" + srs + "</SRS><SRSOrigin>" + origin + "</SRSOrigin></M>");
        return Indexes::buildIndexFromDirectory(folder.path("城区"), parameterFile);
    }

    QString fileOf(T47ParameterSet set)
    {
        set.centralMeridianText = "117:00:00.00000E";
        EXPECT_TRUE(
            JqService::T47ParameterService::SaveParameterFile({folder.utf8Path("set.T47"), set})
                .success);
        return folder.path("set.T47");
    }

    JqTest::TempFolder folder;
};

TEST_F(OsgbIndex, NamesAreFoundInAnyCaseAndKeptAsTheyAre)
{
    for (const char* name :
         {"site/DATA/b/B.OSGB", "site/DATA/C/C.osgb", "site/DATA/C/C_L1.osgb",
          "site/DATA/A/other.osgb", "site/loose.osgb", "flat/b.osgb", "flat/A.OSGB", "none/x.txt"})
        folder.write(name, "");
    folder.write("site/MetaData.XML", "<M><SRSOrigin>1,,2,3</SRSOrigin></M>");

    const auto site = Indexes::buildIndexFromDirectory(folder.path("site") + "\\", {}).index;
    EXPECT_EQ(site.datasetName, "site");
    EXPECT_THAT(site.rootFiles, ElementsAre("DATA/C/C.osgb", "DATA/b/B.OSGB"));
    EXPECT_EQ(site.metadataXml, folder.utf8Path("site/MetaData.XML"));
    EXPECT_EQ(site.insert.translation, (CoordinatePoint{1, 2, 3}));
    EXPECT_EQ(Indexes::buildIndexFromMetadataFile(folder.path("site/MetaData.XML"), {}).index,
              site);

    EXPECT_THAT(Indexes::buildIndexFromDirectory(folder.path("flat"), {}).index.rootFiles,
                ElementsAre("A.OSGB", "b.osgb"));
    EXPECT_EQ(Indexes::buildIndexFromDirectory(folder.path("none"), {}).message,
              "未在数据目录中发现可作为根节点的 OSGB 文件。请选择含有 Data 文件夹的模型目录。");
    EXPECT_FALSE(
        Indexes::buildIndexFromDirectory(folder.path("site"), {}, [] { return true; }).success);
    EXPECT_THAT(Indexes::buildIndexFromDirectory(folder.path("gone"), {}).message,
                StartsWith("OSGB 数据目录不存在："));
}

TEST_F(OsgbIndex, DamagedMetadataIsRefusedButADamagedSetIsNot)
{
    EXPECT_EQ(build("1, 2").message, "Invalid SRSOrigin format: 1, 2");
    EXPECT_EQ(build("1,2,nan").message, "Invalid SRSOrigin value: 1,2,nan");
    EXPECT_THAT(build("1,2,3<a/>").message, StartsWith("Failed to parse metadata.xml: "));

    const std::pair<QString, std::string> modes[] = {{"", "none"},
                                                     {folder.path("gone.T47"), "missing"},
                                                     {folder.write("bad.T47", "?"), "invalid"}};
    for (const auto& [file, mode] : modes) {
        const auto index = build("5,6,7", file).index;
        EXPECT_EQ(index.coordTransformMode, mode);
        EXPECT_EQ(index.insert, (OsgbInsertTransform{.translation = {5, 6, 7}}));
    }
}

TEST_F(OsgbIndex, AnOriginOfEitherOrderFindsItsPlaceOnTheGlobe)
{
    for (const char* origin : {"520000,3450000,30", "3450000,520000,30"}) {
        const auto index = build(origin, fileOf(MakeCgcs2000Set())).index;
        EXPECT_EQ(index.epsgCode, 4548);
        EXPECT_EQ(index.coordTransformMode, "cgcs2000");
        // From PROJ.
        EXPECT_NEAR(index.insert.translation.x, 117.209790759915, 1e-9);
        EXPECT_NEAR(index.insert.translation.y, 31.1714310761865, 1e-9);
        EXPECT_EQ(index.insert.translation.z, 30);
    }
    const CoordinatePoint zoned{39500000, 4400000, 0}, bothLarge{4400000, 3400000, 0};
    EXPECT_EQ(JqAlgorithm::OriginEastFirst(zoned), zoned);
    EXPECT_EQ(JqAlgorithm::OriginEastFirst(bothLarge), bothLarge);
}

TEST_F(OsgbIndex, TheGlobeGetsTheDeclaredPlaceOrBothWhenTheSetContradictsIt)
{
    struct Case {
        const char *srs, *origin;
        double longitude, latitude; // from PROJ
        bool isAsked = false;
    };
    const Case cases[] = {
        {"ENU:31.171431,117.209791", "0,0,0", 117.209791, 31.171431},
        {"EPSG:4548", "520000,3450000,30", 117.209790760, 31.171431076},
        {"EPSG:4548+5737", "3450000,520000,30", 117.209790760, 31.171431076},
        {"EPSG:4547", "520000,3450000,30", 114.209790760, 31.171431076, true},
        // The set has no place for it.
        {"EPSG:4526", "38520000,3450000,30", 114.209790760, 31.171431076},
        {"EPSG:32650", "520000,3450000,30", 117.209902174, 31.183882562, true},
    };
    for (const Case& each : cases)
        for (const QString& set : {QString(), fileOf(MakeCgcs2000Set())}) {
            const auto places = Indexes::findGlobePlaces(build(each.origin, set, each.srs).index);
            EXPECT_EQ(places.declared.has_value(), each.isAsked && !set.isEmpty()) << each.srs;
            const auto& place = places.declared.value_or(places.index).insert.translation;
            EXPECT_NEAR(place.x, each.longitude, 1e-7) << each.srs;
            EXPECT_NEAR(place.y, each.latitude, 1e-7) << each.srs;
        }

    const auto offset = Indexes::findGlobePlaces(build("5,6,7", {}, "ENU:31,117").index).index;
    EXPECT_THAT(offset.insert.matrix, ElementsAre(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1));
    for (const char* srs : {"", "unknown", "ENU:x,y", "EPSG:4978"}) {
        const auto index = build("520000,3450000,30", {}, srs).index;
        EXPECT_EQ(Indexes::findGlobePlaces(index).index, index) << srs;
    }
}

TEST_F(OsgbIndex, AVertexLiesOnTheGlobeWhereItsPlaneHasIt)
{
    // Nearly a degree from the meridian, where the plane's north is half a degree off the true one.
    T47ParameterSet plane = MakeCgcs2000Set();
    T47ParameterSet local =
        MakeFourParameterSet({.CX = 3450000, .CY = 590000, .Ra = 0.3, .Km = 1.0001});
    plane.centralMeridianText = local.centralMeridianText = "117:00:00.00000E";
    const UCoordinatePoint vertex{300, 400, 20};
    const struct {
        const char* origin;
        T47ParameterSet set;
        bool isDeclared;
        UCoordinatePoint point;
    } cases[] = {
        {"590000,3450000,30", plane, true, {3450300, 590400, 50}},
        {"590000,3450000,30", plane, false, {3450300, 590400, 50}},
        {"0,0,0", local, false, vertex},
    };
    for (const auto& [origin, set, isDeclared, point] : cases) {
        const auto index = build(origin, isDeclared ? QString() : fileOf(set)).index;
        const auto insert = Indexes::findGlobePlaces(index).index.insert;
        const auto& m = insert.matrix;
        const auto along = [&](int i) {
            return vertex.y * m[i] + vertex.x * m[4 + i] + vertex.z * m[8 + i];
        };
        using namespace JqAlgorithm::Gnss;
        const Triple centre =
            ToGeocentric({insert.translation.y, insert.translation.x, insert.translation.z}, {});
        const Triple shown = ToGeodetic(
            centre + LocalFrameAxes(centre, true, {}) * Triple{along(0), along(1), along(2)}, {});
        UCoordinatePoint place;
        ASSERT_TRUE(JqAlgorithm::ApplyT47Transform(set, CoordinateKind::Plane,
                                                   CoordinateKind::Geodetic, point, false, place));
        EXPECT_NEAR(shown[0], place.x, 5e-8) << origin << isDeclared;
        EXPECT_NEAR(shown[1], place.y, 5e-8) << origin << isDeclared;
        EXPECT_NEAR(shown[2], place.z, 0.05) << origin << isDeclared;
    }
}

TEST_F(OsgbIndex, ASavedIndexReadsBackAndSurvivesAFullDisk)
{
    const auto set = MakeSevenParameterSet({.CX = 10, .RX = 1e-6, .RZ = -3e-6, .Km = 2e-6});
    const auto index = build("520000.125,3450000.1,30", fileOf(set)).index;
    EXPECT_EQ(index.coordTransformMode, "seven_parameter");
    const QString path = Indexes::defaultIndexPath(folder.path("城区/"));
    EXPECT_EQ(path, folder.path("城区/城区.json"));
    ASSERT_TRUE(Indexes::saveIndex(index, path).success);
    {
        const JqTest::FullDisk full(100);
        EXPECT_THAT(Indexes::saveIndex(index, path).message, StartsWith("无法写入索引文件："));
    }
    EXPECT_EQ(Indexes::loadIndex(path).index, index);
}

TEST_F(OsgbIndex, ReadingForgivesAllButTheEssentials)
{
    const auto load = [&](const QByteArray& json) {
        return Indexes::loadIndex(folder.write("index.json", json));
    };
    const auto index = load(R"({"datasetName": " a ", "datasetRoot": "D:\\obl", "srs": "EPSG:4490",
        "rootFiles": ["Data\\a.osgb", 5], "origin": [1, 2], "insertMatrix": [2],
        "insertScale": [2, "x", 3]})")
                           .index;
    EXPECT_EQ(index, (ObliqueIndexData{.datasetName = "a",
                                       .datasetRoot = "D:/obl",
                                       .srs = "EPSG:4490",
                                       .epsgCode = 4490,
                                       .rootFiles = {"Data/a.osgb"},
                                       .insert = {.scale = {2, 1, 3}}}));
    EXPECT_EQ(load(R"({"datasetName": "a", "datasetRoot": "b", "rootFiles": []})").message,
              "索引文件缺少必要字段。");
    EXPECT_THAT(load("[]").message, StartsWith("索引文件不是有效的 JSON："));
}

} // namespace
