#include "Marks.h"

#include "Errors.h"
#include "LasReader.h"
#include "TestFiles.h"

#include <QRegularExpression>
#include <gdal_priv.h>
#include <osg/Geode>
#include <osg/Geometry>
#include <osgDB/ReadFile>

namespace JqTest {
namespace {

struct RasterBand {
    RasterBand(const QString& path, int band)
    {
        const GDALDatasetUniquePtr raster(GDALDataset::Open(qUtf8Printable(path)));
        Require(raster && raster->GetGeoTransform(toMap) == CE_None, "can't open " + path);
        width = raster->GetRasterXSize();
        const int height = raster->GetRasterYSize();
        cells.resize(width * height);
        Require(raster->GetRasterBand(band)->RasterIO(GF_Read, 0, 0, width, height, cells.data(),
                                                      width, height, GDT_Float64, 0, 0) == CE_None,
                "can't read " + path);
    }

    double at(Place place)
    {
        double toPixels[6], column = 0, row = 0;
        Require(GDALInvGeoTransform(toMap, toPixels), "a grid without area");
        GDALApplyGeoTransform(toPixels, place.east, place.north, &column, &row);
        return cells.at(int(row) * width + int(column));
    }

    double toMap[6];
    int width;
    std::vector<double> cells;
};

Place Highest(const std::vector<Place>& places)
{
    Require(!places.empty(), "no points");
    return std::ranges::max(places, {}, &Place::height);
}

Place OriginOf(const QString& model)
{
    const auto origin = QRegularExpression("<SRSOrigin>(.*),(.*),(.*)</SRSOrigin>")
                            .match(QString::fromUtf8(ReadBytes(model + "/metadata.xml")));
    return {origin.captured(2).toDouble(), origin.captured(1).toDouble(),
            origin.captured(3).toDouble()};
}

} // namespace

Place MarkInRasters(const QString& photo, const QString& surface)
{
    RasterBand green(photo, 2);
    double weights = 0, columns = 0, rows = 0;
    for (int i = 0; i < std::ssize(green.cells); ++i) {
        const double weight = std::max(0.0, green.cells[i] - DroneSite::GroundGreen);
        weights += weight;
        columns += weight * (i % green.width + 0.5);
        rows += weight * (i / green.width + 0.5);
    }
    Require(weights > 0, "the photo has lost its mark");
    Place mark{};
    GDALApplyGeoTransform(green.toMap, columns / weights, rows / weights, &mark.east, &mark.north);
    mark.height = RasterBand(surface, 1).at(mark);
    return mark;
}

Place MarkInCloud(const QString& cloud)
{
    std::vector<Place> points;
    Las::Reader reader(cloud.toStdString());
    for (Las::PointBlock block; reader.Read(block);) {
        for (std::size_t i = 0; i < block.Size(); ++i)
            points.push_back({block.Y(i), block.X(i), block.Z(i)});
    }
    return Highest(points);
}

Place MarkInModel(const QString& model)
{
    const Place origin = OriginOf(model);
    const auto tile =
        osgDB::readRefFile<osg::Geode>((model + "/Data/Tile_1_0/Tile_1_0_L1.osgb").toStdString());
    Require(tile.valid(), "can't read the mark's tile");
    const osg::Array& array = *tile->getDrawable(0)->asGeometry()->getVertexArray();
    std::vector<Place> vertices;
    for (const osg::Vec3& at : dynamic_cast<const osg::Vec3Array&>(array))
        vertices.push_back({origin.north + at.y(), origin.east + at.x(), origin.height + at.z()});
    return Highest(vertices);
}

} // namespace JqTest
