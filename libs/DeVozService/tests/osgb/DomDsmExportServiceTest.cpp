#include "osgb/DomDsmExportService.h"

#include "LasSpatialReference.h"
#include "PlaneDeclaration.h"
#include "TestFiles.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"

#include <gdal_priv.h>
#include <gmock/gmock.h>

using namespace JqDomain;

namespace {

class DomDsmExport : public testing::Test {
protected:
    DomDsmExport() { model.WriteTo(folder.utf8Path("model")); }

    DomDsmExportResult Export(JqShared::CancelCallback canceled = {})
    {
        request.dataset = DeVozIO::ScanOsgbDataset(folder.path("model"));
        return DeVozService::DomDsmExportService::Export(
            request, {[&](const std::string& line) { log.push_back(line); }}, canceled);
    }

    /// At metres east and north of the model's origin.
    float ValueAt(const std::string& path, double x, double y, int band = 1) const
    {
        const GDALDatasetUniquePtr raster(GDALDataset::Open(path.c_str()));
        double grid[6];
        raster->GetGeoTransform(grid);
        const int column = (model.origin.x() + x - grid[0]) / grid[1];
        const int row = (model.origin.y() + y - grid[3]) / grid[5];
        float value = 0;
        EXPECT_EQ(raster->GetRasterBand(band)->RasterIO(GF_Read, column, row, 1, 1, &value, 1, 1,
                                                        GDT_Float32, 0, 0),
                  CE_None);
        return value;
    }

    JqTest::TempFolder folder;
    JqTest::MadeUpModel model;
    DomDsmExportRequest request{.outputDirectory = folder.utf8Path("成果"), .resolution = 0.5};
    std::vector<std::string> log;
};

} // namespace

TEST_F(DomDsmExport, ASlopeGivesItsHeightsColoursAndVertices)
{
    const auto result = Export();
    ASSERT_TRUE(result.success) << result.message;
    // The highest quarter point of a cell is its south-eastern one here.
    for (const auto& [x, y] : {std::pair{0.25, 0.25}, {19.75, 20.25}, {39.75, 0.25}, {7.25, 39.75}})
        EXPECT_NEAR(ValueAt(result.dsmPath, x, y), 30 + model.height(x + 0.125, y - 0.125), 1e-4)
            << x << ' ' << y;
    EXPECT_EQ(ValueAt(result.domPath, 5, 36), 200);
    EXPECT_EQ(ValueAt(result.domPath, 5, 4), 20);
    EXPECT_EQ(ValueAt(result.domPath, 5, 4, 3), 200);
    const Las::Header cloud = Las::ReadHeader(result.lasPath);
    EXPECT_EQ(result.lasPointCount, 21 * 21u);
    EXPECT_EQ(cloud.minimum, (Las::Xyz{520000, 3450000, 28}));
    EXPECT_EQ(cloud.maximum, (Las::Xyz{520040, 3450040, 34}));
}

TEST_F(DomDsmExport, OnlyTheFinestLevelCounts)
{
    model.height = [](double x, double) {
        return std::fmod(x, 20) == 0 ? 0 : -5;
    }; // pits that the coarse tiles span
    model.WriteTo(folder.utf8Path("model"));
    request.outputKind = OutputKind::Dsm;
    EXPECT_EQ(ValueAt(Export().dsmPath, 10, 10), 25);
    EXPECT_EQ(folder.files().filter("成果/"), (QStringList{"成果/dsm.prj", "成果/dsm.tif"}));
}

TEST_F(DomDsmExport, AnEarlierProductLendsNeitherItsPlaceNorItsOverviews)
{
    folder.write("成果/dsm.tif.aux.xml",
                 "<PAMDataset><GeoTransform>0,1,0,0,0,-1</GeoTransform></PAMDataset>");
    folder.write("成果/dsm.tif.ovr", "earlier");
    request.outputKind = OutputKind::Dsm;
    ASSERT_TRUE(Export().success);
    EXPECT_EQ(folder.files().filter("成果/"), (QStringList{"成果/dsm.prj", "成果/dsm.tif"}));
}

TEST_F(DomDsmExport, TheCloudNamesItsMeridian)
{
    const QByteArray metadata = folder.read("model/metadata.xml");
    request.outputKind = OutputKind::Points;
    const std::pair<std::string, double> cases[] = {
        {"EPSG:4548", 117},
        {"EPSG:4548+5737", 117},
        {DeVozIO::DeclaredPlane({.centralMeridian = 116.25}), 116.25},
    };
    for (const auto& [srs, meridian] : cases) {
        folder.write("model/metadata.xml",
                     QByteArray(metadata).replace("EPSG:4548", QByteArray::fromStdString(srs)));
        const auto cloud = Las::ReadHeader(Export().lasPath);
        EXPECT_EQ(Las::ReadSpatialReference(cloud).CentralMeridian(), meridian) << srs;
    }
}

TEST_F(DomDsmExport, SpacedPointsFillTheirOwnGrid)
{
    request.outputKind = OutputKind::Points;
    request.pointMode = PointMode::Spaced;
    request.pointSpacing = 4;
    EXPECT_EQ(Export().lasPointCount, 100u);
}

TEST_F(DomDsmExport, ADamagedTileLeavesAHoleAndSaysSo)
{
    folder.write("model/Data/Tile_1_1/Tile_1_1_L1.osgb", "no tile");
    const auto result = Export();
    EXPECT_EQ(ValueAt(result.dsmPath, 30, 30), -99999);
    EXPECT_EQ(result.lostTileCount, 1u);
}

TEST_F(DomDsmExport, ATileMissingFromAnIncompleteCopyIsNamed)
{
    const osg::ref_ptr coarse = new osg::PagedLOD;
    coarse->setFileName(0, "Tile_0_0_L1.osgb");
    coarse->setFileName(1, "Tile_0_0_L1a.osgb");
    const std::string data = folder.utf8Path("model/Data/Tile_0_0/");
    ASSERT_TRUE(osgDB::writeNodeFile(*coarse, data + "Tile_0_0.osgb"));
    EXPECT_EQ(Export().lostTileCount, 1u);
    EXPECT_THAT(log,
                testing::Contains("瓦片缺失，成果在该处有空洞：" + data + "Tile_0_0_L1a.osgb"));

    log.clear(); // a model that ends at a coarser level is whole
    std::filesystem::remove(data + "Tile_0_0_L1.osgb");
    EXPECT_EQ(Export().lostTileCount, 0u);
    EXPECT_THAT(log, testing::Not(testing::Contains(testing::StartsWith("瓦片缺失"))));
    EXPECT_THAT(log, testing::Contains("有 1 个瓦片的下一级全部不在，这些位置采用较粗的一级"));
}

TEST_F(DomDsmExport, ACancelOrAFullDiskKeepsTheEarlierProduct)
{
    folder.write("成果/dsm.tif", "earlier");
    int asked = 0;
    EXPECT_TRUE(Export([&] { return ++asked > 10; }).canceled);
    {
        const JqTest::FullDisk full(600);
        EXPECT_EQ(Export().message, "写出失败");
    }
    EXPECT_EQ(folder.files().filter("成果/"), QStringList{"成果/dsm.tif"});
    EXPECT_EQ(folder.read("成果/dsm.tif"), "earlier");
}
