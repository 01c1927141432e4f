#include "LasExtraBytes.h"
#include "LasPointConverter.h"
#include "LasSpatialReference.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace Las;

namespace {

/// Fields of type 1 take one byte, those of type 3 two.
Header WithExtraFields(int format, const std::vector<std::pair<std::string, int>>& fields)
{
    Header header{.layout = {{format}}};
    Bytes descriptors(192 * fields.size());
    for (size_t i = 0; i < fields.size(); ++i) {
        descriptors[192 * i + 2] = uint8_t(fields[i].second);
        StoreText(&descriptors[192 * i + 4], 32, fields[i].first);
        header.layout.extraBytes += fields[i].second == 1 ? 1 : 2;
    }
    header.records = {{"LASF_Spec", 4, "", descriptors}};
    return header;
}

const char* const EsriZone114 =
    R"(PROJCS["CGCS2000_3_Degree_GK_CM_114E",GEOGCS["GCS_China_Geodetic_Coordinate_System_2000",)"
    R"(DATUM["D_China_2000",SPHEROID["CGCS2000",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],)"
    R"(UNIT["Degree",0.0174532925199433]],PROJECTION["Gauss_Kruger"],)"
    R"(PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],)"
    R"(PARAMETER["Central_Meridian",114.0],PARAMETER["Scale_Factor",1.0],)"
    R"(PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])";

} // namespace

TEST(LasPointBlock, RefusesWhatARecordCannotHold)
{
    PointBlock block({{1}}, 1);
    block.SetPosition(0, {2147483.647, -2147483.648, 0});
    EXPECT_EQ(block.StoredCoordinate(0, 0), INT32_MAX);
    EXPECT_EQ(block.StoredCoordinate(0, 1), INT32_MIN);
    EXPECT_THROW(block.SetPosition(0, {2147483.648, 0, 0}), Error);
    EXPECT_THROW(block.SetPosition(0, {0, 0, NAN}), Error);
    EXPECT_THROW(block.SetClassification(0, 32), Error);

    const Xyz withZone[] = {{38500000.123, 3400000, 5}};
    block.SetPositions(withZone, block.Layout().scale, {38000000, 3000000, 0});
    EXPECT_DOUBLE_EQ(block.X(0), 38500000.123);
}

TEST(LasPointConverter, WidensAnOldFormatAndRescales)
{
    const Header source{.layout = {{3}, 0, {0.01, 0.01, 0.01}}};
    const Header target{.layout = {{7}, 0, {0.001, 0.001, 0.001}, {1, 0, 0}}};
    PointBlock old(source.layout, 1);
    // Intensity; return 2 of 3, edge of the line; class 5, key point; -30°; user data; source.
    std::ranges::copy(Bytes{9, 0, 0x9A, 0x45, 0xE2, 77, 1, 2}, old.Record(0) + 12);
    old.SetPosition(0, {1.23, -4.56, 7.89});
    old.SetGpsTime(0, 1000.25);
    old.SetColor(0, {1, 2, 3});

    PointBlock wide;
    PointConverter(source, target).Convert(old, wide);
    EXPECT_EQ(Bytes(wide.Record(0) + 12, wide.Record(0) + 22),
              (Bytes{9, 0, 0x32, 0x82, 5, 77, 0x78, 0xEC, 1, 2})); // 0xEC78 is -5000
    EXPECT_EQ(wide.StoredCoordinate(0, 0), 230);
    EXPECT_EQ(wide.StoredCoordinate(0, 1), -4560);
    EXPECT_EQ(wide.GpsTime(0), 1000.25);
    EXPECT_EQ(wide.Color(0), (Rgb{1, 2, 3}));
    EXPECT_THROW(PointConverter(target, source), Error);
}

TEST(LasPointConverter, ExtraBytesFollowTheirNames)
{
    Header target = WithExtraFields(0, {{"width", 1}, {"range", 3}});
    Header source = WithExtraFields(0, {{"range", 3}, {"echo", 1}});
    ++source.layout.extraBytes; // one that nothing describes
    AddExtraFields(target, source);

    PointBlock from(source.layout, 1);
    std::ranges::copy(Bytes{1, 2, 3, 4}, from.Record(0) + 20);
    PointBlock to(target.layout, 1);
    std::ranges::fill(to.RawBytes(), 0xFF);
    PointConverter(source, target).Convert(from, to);
    EXPECT_EQ(Bytes(to.RawBytes().begin() + 20, to.RawBytes().end()), (Bytes{0, 1, 2, 3, 4}));
    EXPECT_THROW(AddExtraFields(target, WithExtraFields(0, {{"range", 1}})), Error);
}

TEST(LasSpatialReference, ComparesByMeaning)
{
    const SpatialReference esri(EsriZone114);
    EXPECT_TRUE(esri.IsSame(SpatialReference::FromEpsg(4547)));
    EXPECT_FALSE(esri.IsSame(SpatialReference::FromEpsg(4548)));
    EXPECT_FALSE(esri.IsSame({}));
    const SpatialReference plane = SpatialReference::FromEpsg(5048);
    const SpatialReference height1960 = SpatialReference::FromEpsg(3902);
    EXPECT_TRUE(plane.IsSame(height1960));
    EXPECT_FALSE(height1960.IsSame(SpatialReference::FromEpsg(3903))) << "heights of 2000";
    EXPECT_EQ(esri.Description(), "EPSG:4547");
    EXPECT_EQ(esri.CentralMeridian(), 114);
    EXPECT_EQ(SpatialReference::FromEpsg(4490).CentralMeridian(), std::nullopt);
    EXPECT_FALSE(SpatialReference("PROJCS[").IsValid());
    EXPECT_EQ(SpatialReference::FromEpsg(7415).HorizontalEpsgCode(), 28992); // with heights
}

TEST(LasSpatialReference, ReadsKeysAndPrefersTheWktRecord)
{
    const uint16_t keys[] = {1, 1, 0, 3, 1024, 0, 1, 1, 3072, 0, 1, 4548, 0, 0, 0, 0};
    const auto* bytes = reinterpret_cast<const uint8_t*>(keys);
    Header header;
    EXPECT_TRUE(ReadSpatialReference(header).IsEmpty());
    header.records = {{"LASF_Projection", 34735, "", Bytes(bytes, bytes + sizeof keys)}};
    EXPECT_EQ(ReadSpatialReference(header).ProjectedName(),
              "CGCS2000 / 3-degree Gauss-Kruger CM 117E");

    header.records.push_back(
        {"LASF_Projection", 2112, "", Bytes(EsriZone114, EsriZone114 + strlen(EsriZone114))});
    EXPECT_EQ(ReadSpatialReference(header).HorizontalEpsgCode(), 4547);
    EXPECT_EQ(DeclaredSpatialReference(header).HorizontalEpsgCode(), 4548);
    header.globalEncoding = Header::WktBit;
    EXPECT_EQ(DeclaredSpatialReference(header).HorizontalEpsgCode(), 4547);
}

TEST(LasSpatialReference, ALocalMeridianSurvivesKeysAndWkt)
{
    std::string wkt = EsriZone114;
    wkt.replace(wkt.find("114.0"), 5, "114.25");
    wkt.replace(wkt.find("CGCS2000_3"), 28, "Site");
    const SpatialReference site(wkt);
    EXPECT_EQ(site.HorizontalEpsgCode(), std::nullopt);
    for (const int format : {1, 6}) {
        Header header{.layout = {{format}}};
        SetSpatialReference(header, SpatialReference::FromEpsg(4548));
        SetSpatialReference(header, site);
        EXPECT_TRUE(DeclaredSpatialReference(header).IsSame(site)) << format;
        EXPECT_EQ(header.FindRecord("LASF_Projection", 34735) != nullptr, format == 1);
    }
}
