#include "Marks.h"
#include "Steps.h"
#include "TestFiles.h"

#include <QMap>
#include <gmock/gmock.h>

using namespace JqTest;

namespace {

MATCHER_P2(IsWithin, metres, place, "")
{
    *result_listener << "which is " << DistanceInSpace(arg, place) << " m away";
    return DistanceInSpace(arg, place) <= metres;
}

/// By name; the last three columns of a table with a header, but for those that `follow`.
QMap<QByteArray, Place> ReadPlaces(const QString& table, int follow = 0)
{
    QMap<QByteArray, Place> places;
    for (const QByteArray& line : ReadBytes(table).trimmed().split('\n').mid(1)) {
        const auto cells = line.trimmed().split(',');
        const auto fromEnd = [&](int i) {
            return cells.value(cells.size() - follow - i).toDouble();
        };
        places[cells.first()] = {fromEnd(3), fromEnd(2), fromEnd(1)};
    }
    return places;
}

/// A control network and one site's drone products, from the field to the client's local frame.
class OneJob : public testing::Test {
protected:
    void adjustAndCompareWithPelorin(const ProjectPlane& plane) const
    {
        const QString stationTable = folder.path("站点坐标.csv");
        AdjustInBastolin(plane, t47, stationTable);
        const auto adjusted = ReadPlaces(stationTable, 1); // the source of the coordinates
        ASSERT_EQ(adjusted.size(), 5);
        // The new point is as good as the observations; all that follows is only arithmetic.
        EXPECT_THAT(adjusted["GP05"], IsWithin(0.005, InLocalFrame({30.509, 114.321, 39.750})));

        const auto converted = convertInPelorin(stationTable);
        ASSERT_EQ(converted.keys(), adjusted.keys());
        for (const QByteArray& name : adjusted.keys())
            EXPECT_THAT(converted[name], IsWithin(0.0002, adjusted[name])) << name.constData();
    }

    QMap<QByteArray, Place> convertInPelorin(const QString& points) const
    {
        const TempFolder results;
        ConvertInPelorin(t47, points, results.path("成果.csv"));
        return ReadPlaces(results.path("成果.csv"));
    }

    Place markInPelorin(const DroneSite& site) const
    {
        const auto [latitude, longitude, height] = site.geodetic(DroneSite::Mark);
        const QString line = QString::asprintf("M,%.11f,%.11f,%.4f", latitude, longitude, height);
        return convertInPelorin(folder.write("标志点.csv", line.toUtf8())).value("M");
    }

    Products convertProducts(const DroneSite& site, const TempFolder& into,
                             const QString& sourcePlane = {}) const
    {
        const TempFolder delivered;
        site.writePhoto(delivered.path("正射.tif"));
        site.writeSurface(delivered.path("地表.tif"));
        site.writeCloud(delivered.path("点云.laz"));
        site.writeModel(delivered.path("模型"));

        const auto to = [&](const QString& name) {
            return Conversion{t47, site.meridianText(), into.path(name), sourcePlane};
        };
        ConvertInDrusket(delivered.path("正射.tif"), RasterKind::Photo, to({}));
        ConvertInDrusket(delivered.path("地表.tif"), RasterKind::Surface, to({}));
        ConvertInLumivex(delivered.path("点云.laz"), to({}));
        ConvertInSarvelt(delivered.path("模型"), to("模型"));
        return {into.path("正射.tif"), into.path("地表.tif"), into.path("点云_T.las"),
                into.path("模型")};
    }

    const TempFolder folder;
    const QString t47 = folder.path("测区 参数.t47");
};

TEST_F(OneJob, AllProgramsAgreeOnBastolinsT47File)
{
    ASSERT_NO_FATAL_FAILURE(adjustAndCompareWithPelorin({}));

    // Delivered on the meridian of the T47 file, and on the next, from which all is reprojected.
    for (const int meridian : {114, 117}) {
        SCOPED_TRACE(meridian);
        const DroneSite site(meridian);
        const Place mark = markInPelorin(site);
        EXPECT_THAT(mark, IsWithin(0.0002, site.inLocalFrame(DroneSite::Mark)));

        const TempFolder results;
        const Products products = convertProducts(site, results);
        EXPECT_THAT(MarkInRasters(products.photo, products.surface), IsWithin(0.0005, mark));
        EXPECT_THAT(MarkInModel(products.model), IsWithin(0.0002, mark));
        EXPECT_THAT(MarkInCloud(products.cloud), IsWithin(0.001, mark)); // stored in millimetres
        ASSERT_FALSE(HasFailure()) << "Terrolan would wait in vain for each layer";
        InspectInTerrolan(products, site);

        constexpr double SiteDegrees = 0.0005;
        const Geodetic terrain = TerrainInTerrolan(products.surface, t47);
        const Geodetic truth = site.geodetic({DroneSite::Side / 2, DroneSite::Side / 2});
        EXPECT_NEAR(terrain.latitude, truth.latitude, SiteDegrees);
        EXPECT_NEAR(terrain.longitude, truth.longitude, SiteDegrees);
    }
}

TEST_F(OneJob, OnARaisedPlaneTheConvertersAskWhereTheDataLie)
{
    ASSERT_NO_FATAL_FAILURE(
        adjustAndCompareWithPelorin({.projectionHeight = "850", .falseEasting = "300000"}));
    const DroneSite site(114);

    const TempFolder results;
    const Products products = convertProducts(site, results, "标准高斯投影（投影面高 0）");
    const auto isAtTheMark = IsWithin(0.001, site.inLocalFrame(DroneSite::Mark));
    EXPECT_THAT(MarkInRasters(products.photo, products.surface), isAtTheMark);
    EXPECT_THAT(MarkInModel(products.model), isAtTheMark);
    EXPECT_THAT(MarkInCloud(products.cloud), isAtTheMark);
}

} // namespace
