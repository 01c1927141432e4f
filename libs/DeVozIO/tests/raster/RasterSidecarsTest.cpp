#include "raster/RasterSidecars.h"

#include "GdalDataset.h"
#include "TestFiles.h"
#include "raster/TestRaster.h"

#include <gtest/gtest.h>

using namespace JqTest;

TEST(RasterSidecars, APrjCountsWhenItIsASystemInTheUnitOfTheRastersNumbers)
{
    using Place = std::array<double, 6>;
    constexpr Place metres{500000, 0.5, 0, 3400000, 0, -0.5}, site{0, 0.5, 0, 60, 0, -0.5},
        degrees{117, 1e-6, 0, 31, 0, -1e-6}, globe{0, 5.625, 0, 91, 0, -2.84375};
    const char inGbk[] = "LOCAL_CS[\"\xB9\xA4\xB5\xD8\",UNIT[\"metre\",1]]";
    const struct {
        const char* name;
        Place place;
        QByteArray prj;
        int own = 0;
        bool counts = true;
    } cases[] = {
        {"its own", metres, "EPSG:4548\r\n"},
        {"its own, in degrees", degrees, "EPSG:4490"},
        {"a map of the world", globe, "EPSG:4326"},
        {"a site near its origin", site, "EPSG:4548"},
        {"a site's system", metres, inGbk},
        {"a shape file's, in degrees", metres, "EPSG:4490", 0, false},
        {"a shape file's, in metres", degrees, "EPSG:4548", 0, false},
        {"a road project", metres, "101=.\\PM.pm\n", 0, false},
        {"an empty file", metres, "", 0, false},
        {"better than a wrong one in the raster", metres, "EPSG:4548", 4490},
        {"less than the raster says", metres, "EPSG:4547", 4548, false},
    };
    for (const auto& [name, place, prj, own, counts] : cases) {
        const TempFolder folder;
        const std::string path = folder.utf8Path("a.tif");
        TestRaster{.geoTransform = place, .epsg = own}.Write(path);
        folder.write("a.prj", prj);
        const auto dataset = JqGdal::OpenRaster(path);
        EXPECT_EQ(DeVozIO::DeclaredRasterSystem(*dataset, folder.path("a.tif")) !=
                      dataset->GetProjectionRef(),
                  counts)
            << name;
    }
}
