#include "GdalDataset.h"
#include "GdalSetup.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"

#include <QDir>
#include <QFileInfo>
#include <gmock/gmock.h>
#include <ogr_srs_api.h>

using namespace JqGdal;

namespace {

/// The set-up happens once in a process, so this runs in one of its own.
bool FindsDataFolders()
{
    const JqTest::TempFolder root;
    for (const char* name : {"named/proj.db", "Jq/proj/proj.db", "Jq/gdal-data/a"})
        root.write(name, "");
    JqShared::SetProgramDirectory(root.path("Jq"));
    qputenv("PROJ_DATA", root.path("missing").toUtf8());
    qputenv("PROJ_LIB", root.path("named").toUtf8());
    qunsetenv("GDAL_DATA");
    qunsetenv("GTIFF_SRS_SOURCE");
    const auto option = [](const char* name) { return QString(CPLGetConfigOption(name, "")); };

    InitializeGdalOnce();
    const bool found = option("PROJ_DATA") == root.path("named") &&
                       CPLStringList(OSRGetPROJSearchPaths())[0] == root.path("named") &&
                       option("GDAL_DATA") == root.path("Jq/gdal-data") &&
                       option("GTIFF_SRS_SOURCE").isEmpty();
    EnsureGdalReady();
    return found && option("GTIFF_SRS_SOURCE") == "GEOKEYS";
}

Dataset WriteRaster(const std::string& path)
{
    InitializeGdalOnce();
    constexpr int side = 200;
    Dataset dataset(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        path.c_str(), side, side, 1, GDT_Byte, nullptr));
    EXPECT_EQ(dataset->GetRasterBand(1)->Fill(7), CE_None);
    return dataset;
}

} // namespace

TEST(GdalSetupDeathTest, TakesTheFirstDataFolderThatExists)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(std::exit(FindsDataFolders() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(GdalDataset, ClosingReportsADiskThatFillsAtAnyPoint)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("正射.tif");
    ASSERT_TRUE(CloseWritten(WriteRaster(path)));
    ASSERT_TRUE(OpenRaster(path));
    const qint64 size = QFileInfo(folder.path("正射.tif")).size();

    for (const qint64 room : {qint64(1000), size / 2, size - 1}) {
        Dataset dataset = WriteRaster(path);
        const JqTest::FullDisk full(room);
        std::string error;
        EXPECT_FALSE(CloseWritten(std::move(dataset), &error)) << room;
        EXPECT_NE(error, "");
    }
}

TEST(GdalDataset, APictureLeadsToNoOtherFile)
{
    const JqTest::TempFolder folder;
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const Dataset source = WriteRaster(folder.utf8Path("a.tif"));
    const auto write = [&](const char* name, const char* format) {
        return Dataset(GetGDALDriverManager()->GetDriverByName(format)->CreateCopy(
            folder.utf8Path(name).c_str(), source.get(), FALSE, nullptr, nullptr, nullptr));
    };
    const std::pair<const char*, const char*> sound[] = {
        {"b.tif", "GTiff"}, {"b.jpg", "JPEG"}, {"b.png", "PNG"}, {"b.img", "HFA"}};
    for (const auto& [name, format] : sound) {
        ASSERT_TRUE(write(name, format));
        EXPECT_TRUE(OpenRaster(folder.utf8Path(name))) << name;
    }

    write("own.vrt", "VRT");
    const QByteArray description = folder.read("own.vrt");
    EXPECT_TRUE(OpenVirtualRaster(folder.utf8Path("own.vrt")));
    for (const char* name : {"c.tif", "c.jpg", "c.png", "c.img"}) {
        folder.write(name, description);
        EXPECT_FALSE(OpenRaster(folder.utf8Path(name))) << name;
    }

    const auto linkTo = [](const QByteArray& copies) {
        return "<PAMDataset><Metadata domain='OVERVIEWS'><MDI key='OVERVIEW_FILE'>" + copies +
               "</MDI></Metadata></PAMDataset>";
    };
    const struct {
        const char* companion;
        QByteArray content;
        bool isSafe;
    } cases[] = {
        {"b.tif.ovr", folder.read("b.tif"), true},
        {"b.tif.ovr", description, false},
        {"B.tif.Ovr", description, false},
        {"b.tif.msk.ovr", description, false},
        {"b.tif.aux.xml", linkTo(":::BASE:::b.img"), true},
        {"b.tif.aux.xml", linkTo(":::BASE:::own.vrt"), false},
        {"b.tif.aux.xml", linkTo("/elsewhere.tif"), false},
        {"b.tif.msk.aux.xml", linkTo("/elsewhere.tif"), false},
    };
    source->SetMetadataItem("INTERNAL_MASK_FLAGS_1", "2"); // of the whole picture
    ASSERT_TRUE(write("b.tif.msk", "GTiff"));
    for (const auto& c : cases) {
        folder.write(c.companion, c.content);
        EXPECT_EQ(OpenRaster(folder.utf8Path("b.tif")) != nullptr, c.isSafe)
            << c.companion << c.content.toStdString();
        QFile::remove(folder.path(c.companion));
    }
}

TEST(GdalDataset, CancellingStopsACopy)
{
    const JqTest::TempFolder folder;
    const Dataset source = WriteRaster(folder.utf8Path("a.tif"));
    double reached = -1;
    GdalProgressBridge bridge{[&](double fraction) { reached = fraction; },
                              [&] { return reached >= 0; }};
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    EXPECT_FALSE(
        Dataset(source->GetDriver()->CreateCopy(folder.utf8Path("b.tif").c_str(), source.get(),
                                                FALSE, nullptr, GdalProgressAdapter, &bridge)));
    EXPECT_THAT(reached, testing::AllOf(testing::Ge(0), testing::Lt(1)));
}
