#include "PlaneDeclaration.h"

#include "GdalSpatialReference.h"
#include "coordinates/T47PointChain.h"

#include <gtest/gtest.h>

using namespace DeVozIO;
using namespace JqDomain;

namespace {

T47ParameterSet At117(const T47CoordinateSystemSettings& system = {}, double height = 0)
{
    auto set = MakeFourParameterSet({});
    set.centralMeridianText = "117:00:00.00000E";
    set.projectionHeight = height;
    set.coordinateSystem = system;
    return set;
}

constexpr char Esri117[] =
    R"(PROJCS["Site",GEOGCS["GCS_China_2000",DATUM["D_China_2000",SPHEROID["CGCS2000",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Gauss_Kruger"],PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],PARAMETER["Central_Meridian",117.0],PARAMETER["Scale_Factor",1.0],PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])";
constexpr char Shifted117[] =
    R"(PROJCS["WGS 84 / TM 117",GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563],TOWGS84[0,0,0,0,0,0,0]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",0],PARAMETER["central_meridian",117],PARAMETER["scale_factor",1],PARAMETER["false_easting",500000],PARAMETER["false_northing",0],UNIT["metre",1]])";

} // namespace

TEST(PlaneDeclaration, ContradictsAFileThatLiesElsewhere)
{
    const struct {
        const char* declared;
        bool contradicts;
    } cases[] = {
        {"EPSG:32650", true}, {"EPSG:4547", true},       {"EPSG:4490", true},
        {"EPSG:4527", true},  {"EPSG:4548", false},      {Esri117, false},
        {Shifted117, false},  {"EPSG:4548+5737", false}, {"EPSG:2436", false},
        {"", false},          {"no system", false},      {"LOCAL_CS[\"site\"]", false},
    };
    for (const auto& [declared, contradicts] : cases)
        EXPECT_EQ(!ContradictingSystem(declared, At117(), {117}).empty(), contradicts) << declared;
    // From another meridian the way leads through the ellipsoid of CGCS2000.
    auto next = At117();
    next.centralMeridianText = "114:00:00.00000E";
    EXPECT_EQ(ContradictingSystem("EPSG:4548", next, {117}), "");
    EXPECT_EQ(ContradictingSystem("EPSG:2436", next, {117}),
              "Beijing 1954 / 3-degree Gauss-Kruger CM 117E");
}

TEST(PlaneDeclaration, HeightsAboveTheSeaAreNotFittedOnceMore)
{
    auto set = MakeFourParameterSet({.a = -12});
    set.meridianSide = MeridianSide::Source;
    for (const char* declared : {"EPSG:4548+5773", "EPSG:4548+5737", "EPSG:4548+3855"})
        EXPECT_TRUE(HeightsAreFitted(declared, set)) << declared;
    for (const char* declared : {"EPSG:4548", "EPSG:4979", ""})
        EXPECT_FALSE(HeightsAreFitted(declared, set)) << declared;
    // As files with GeoTIFF keys do: from the ellipsoid, and no more than a unit
    for (const char* datum : {"Not specified (based on WGS 84 ellipsoid)", "unknown"})
        EXPECT_FALSE(HeightsAreFitted(std::string("COMPD_CS[\"site\",") + Shifted117 +
                                          ",VERT_CS[\"unknown\",VERT_DATUM[\"" + datum +
                                          "\",2005],UNIT[\"metre\",1]]]",
                                      set))
            << datum;

    EXPECT_FALSE(HeightsAreFitted("EPSG:4548+5773", WithoutHeightFit(set)));
    set.meridianSide = MeridianSide::Unknown; // fitted between two planes, perhaps
    EXPECT_FALSE(HeightsAreFitted("EPSG:4548+5773", set));
}

TEST(PlaneDeclaration, AnOrdinaryPlaneTellsItsMeridian)
{
    for (const auto& [declared, meridian] :
         {std::pair{"EPSG:4547", 114.}, {"EPSG:4548+5737", 117.}, {Esri117, 117.}})
        EXPECT_EQ(DeclaredMeridian(declared), meridian);
    // Another scale, a zone number, another datum, degrees and nothing
    for (const char* declared : {"EPSG:32650", "EPSG:4527", "EPSG:2436", "EPSG:4490", ""})
        EXPECT_EQ(DeclaredMeridian(declared), 0) << declared;
}

TEST(PlaneDeclaration, OnTheSetsPlaneBothLabelsAreInUse)
{
    const auto raised = At117({.includeZone = true}, 500);
    for (const char* declared : {"EPSG:4548", "EPSG:4527"}) {
        EXPECT_EQ(ContradictingSystem(declared, raised, {117, SourcePlane::OfSet}), "");
        EXPECT_EQ(DeclarationAfter(declared, raised, {117, SourcePlane::OfSet}), declared);
    }
    EXPECT_NE(ContradictingSystem("EPSG:4547", raised, {117, SourcePlane::OfSet}), "");
    EXPECT_EQ(ContradictingSystem("EPSG:4548", raised, {117, SourcePlane::Ordinary}), "");
    EXPECT_NE(ContradictingSystem("EPSG:4527", raised, {117, SourcePlane::Ordinary}), "");
    EXPECT_EQ(
        ShortestDeclaration(DeclarationAfter("EPSG:4548", raised, {117, SourcePlane::Ordinary})),
        "EPSG:4527");
}

TEST(PlaneDeclaration, WhatMovedDeclaresWhereItLies)
{
    constexpr UCoordinatePoint site{30.7, 117.3, 0};
    const struct {
        const char* name;
        T47CoordinateSystemSettings system;
        const char* code;
        const char* meridian = "117:00:00.00000E";
    } cases[] = {
        {"ordinary", {}, "EPSG:4548"},
        {"zone number", {.includeZone = true}, "EPSG:4527"},
        {"wide zone", {.zoneWidth = 6, .includeZone = true}, "EPSG:4498"},
        {"false easting", {.falseEasting = 300000}, nullptr},
        {"false northing", {.falseNorthing = -3000000}, nullptr},
        {"scale", {.scaleFactor = 0.9996}, nullptr},
        {"between the zones", {}, nullptr, "116:15:00.00000E"},
    };
    for (const auto& [name, system, code, meridian] : cases) {
        SCOPED_TRACE(name);
        auto set = At117(system);
        set.centralMeridianText = meridian;
        const std::string declared = DeclarationAfter("EPSG:4547", set, {114});
        EXPECT_EQ(ShortestDeclaration(declared), code ? code : declared);

        OGRSpatialReference plane, geographic;
        ASSERT_TRUE(JqGdal::ReadUntrustedSystem(declared, plane));
        geographic.importFromEPSG(4490);
        plane.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        geographic.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        const std::unique_ptr<OGRCoordinateTransformation> proj(
            OGRCreateCoordinateTransformation(&plane, &geographic));
        auto [north, east, height] =
            JqAlgorithm::GaussKrugerForward(site, JqAlgorithm::T47ProjectionSettings(set));
        ASSERT_TRUE(proj->Transform(1, &east, &north));
        EXPECT_NEAR(north, site.x, 1e-9);
        EXPECT_NEAR(east, site.y, 1e-9);
    }
    EXPECT_EQ(DeclarationAfter("", At117(), {117}), "");
    EXPECT_EQ(DeclarationAfter(Esri117, At117(), {117}), Esri117);
    EXPECT_EQ(ShortestDeclaration(DeclarationAfter("EPSG:32650", At117(), {117})), "EPSG:4548");
}

TEST(PlaneDeclaration, AFitToPointsWithAZoneNumberDeclaresIt)
{
    auto adds = At117(), removes = At117({.falseEasting = 39500000});
    adds.forward.CY = 39e6;
    removes.forward.CY = -39e6;
    const struct {
        const T47ParameterSet& set;
        SourcePlane plane;
        const char *declared, *code;
    } cases[] = {
        {adds, SourcePlane::Ordinary, "EPSG:4548", "EPSG:4527"},
        {removes, SourcePlane::OfSet, "EPSG:4527", "EPSG:4548"},
        {removes, SourcePlane::Ordinary, "EPSG:4548", "EPSG:4548"},
    };
    for (const auto& [set, plane, declared, code] : cases) {
        EXPECT_EQ(ShortestDeclaration(DeclaredPlane(JqAlgorithm::TargetPlane(set, {}))), code);
        EXPECT_EQ(ShortestDeclaration(DeclarationAfter(declared, set, {117, plane})), code);
    }
}
