#include "GdalSpatialReference.h"

#include <gtest/gtest.h>

namespace {

const std::string EsriFile =
    R"(PROJCS["CGCS2000_3_Degree_GK_CM_117E",GEOGCS["GCS_China_Geodetic_Coordinate_System_2000",)"
    R"(DATUM["D_China_2000",SPHEROID["CGCS2000",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],)"
    R"(UNIT["Degree",0.0174532925199433]],PROJECTION["Gauss_Kruger"],)"
    R"(PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],)"
    R"(PARAMETER["Central_Meridian",117.0],PARAMETER["Scale_Factor",1.0],)"
    R"(PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])";

/// As the raster converter writes a plane: easting first, without a code.
std::string EastingFirst(double meridian)
{
    OGRSpatialReference geographic, plane;
    geographic.importFromEPSG(4490);
    plane.SetProjCS("CGCS2000 / Gauss-Kruger");
    plane.CopyGeogCSFrom(&geographic);
    plane.SetTM(0, meridian, 1, 500000, 0);
    return JqGdal::WktOf(plane);
}

} // namespace

TEST(AreaOfUse, TakesInNeighbouringZonesButNoLocalFrame)
{
    const struct {
        std::string system;
        double longitude, latitude;
        bool isUsed;
    } cases[] = {
        {"EPSG:4548", 117, 30, true},
        {"EPSG:4548", 114.3, 30, true},
        {"EPSG:4548", 117, 0.03, false}, // northings of a few kilometres
        {"EPSG:4548", 112, 30, false},
        {EastingFirst(117.5), 117.5, 30, true},
        {EastingFirst(117.5), 117.5, 0.03, false},
        {EsriFile, 117, 30, true},
        {EsriFile, 117, 0.03, false},
        {"+proj=tmerc +lon_0=110.667 +x_0=500000 +ellps=GRS80", 110.6, 0.4, true}, // who knows
        {"+proj=tmerc +lon_0=110.667 +x_0=500000 +ellps=GRS80", 106.3, 0.4, false},
        {"+proj=aea +lon_0=105 +lat_1=25 +lat_2=47 +datum=WGS84", 86, 40, true},
        {"EPSG:32660", 179.5, 50, true},
    };
    for (const auto& [text, longitude, latitude, isUsed] : cases) {
        OGRSpatialReference system;
        ASSERT_TRUE(JqGdal::ReadUntrustedSystem(text, system));
        EXPECT_EQ(JqGdal::IsUsedAt(system, longitude, latitude), isUsed) << text << longitude;
    }
}

TEST(HorizontalSystem, IsComparedWithoutHeightsTheOrderOfAxesAndTheDatumsName)
{
    const struct {
        const char* name;
        std::string other;
        bool same;
    } cases[] = {
        {"itself", "EPSG:4548", true},
        {"with heights of 1985", "EPSG:4548+5737", true},
        {"from an ESRI .prj", EsriFile, true},
        {"easting first", EastingFirst(117), true},
        {"with WGS 84", "+proj=tmerc +lon_0=117 +x_0=500000 +datum=WGS84", true},
        {"with an unnamed datum", "+proj=tmerc +lon_0=117 +x_0=500000 +ellps=GRS80", true},
        {"another meridian", EastingFirst(117.5), false},
        {"with the zone's number in its eastings", "EPSG:4527", false},
        {"another datum", "EPSG:2436", false},
        {"degrees", "EPSG:4490", false},
        {"nothing", "", false},
        {"damaged", "PROJCS[", false},
    };
    for (const auto& [name, other, same] : cases) {
        EXPECT_EQ(JqGdal::LieOnOnePlane("EPSG:4548", other), same) << name;
        EXPECT_EQ(JqGdal::LieOnOnePlane(other, "EPSG:4548"), same) << name;
    }
}
