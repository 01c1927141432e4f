#include "geo/GeoTransform.h"
#include "map/Layer.h"
#include "tiles/TileBlend.h"
#include "tiles/TileHeights.h"

#include <gmock/gmock.h>
#include <ogr_spatialref.h>

using namespace Globe;

namespace {

QImage Plain(const QColor& color)
{
    QImage image(256, 256, ImageLayer::PixelFormat);
    image.fill(color);
    return image;
}

TEST(Geodesy, AgreesWithProjFromBelowTheSeaToOrbit)
{
    OGRSpatialReference degrees, metres;
    degrees.importFromEPSG(4979);
    metres.importFromEPSG(4978);
    const std::unique_ptr<OGRCoordinateTransformation> proj(
        OGRCreateCoordinateTransformation(&degrees, &metres));
    for (const GeoPoint point : {GeoPoint{116.397, 39.908, 45},
                                 {-70.5, -33.2, 1e7},
                                 {89, 42.7, -154},
                                 {10, 89.9999, 3000}}) {
        osg::Vec3d expected(point.latitude, point.longitude, point.height);
        ASSERT_TRUE(proj->Transform(1, &expected.x(), &expected.y(), &expected.z()));
        EXPECT_LT((*ToGeocentric(point) - expected).length(), 1e-6);
        const GeoPoint back = *ToGeographic(expected);
        EXPECT_NEAR(back.longitude, point.longitude, 1e-9);
        EXPECT_NEAR(back.latitude, point.latitude, 1e-11);
        EXPECT_NEAR(back.height, point.height, 1e-6);
    }
    EXPECT_FALSE(ToGeocentric({500000, 3400000, 0}));
    EXPECT_FALSE(ToGeocentric({NAN, 0, 0}));
    EXPECT_FALSE(ToGeographic({0, 0, 0}));
}

TEST(GeoTransform, PlacesChildrenEastNorthUpAndRefusesNonsense)
{
    const osg::ref_ptr node = new GeoTransform;
    ASSERT_TRUE(node->setPosition({120, 60, 10}));
    EXPECT_FALSE(node->setPosition({120, 91, 0}));
    // At 60° a degree is 55,800 m to the east and 111,412 m to the north.
    const GeoPoint moved = *ToGeographic(osg::Vec3d(5.58, 22.2824, 7) * node->getMatrix());
    EXPECT_NEAR(moved.longitude, 120.0001, 1e-8);
    EXPECT_NEAR(moved.latitude, 60.0002, 1e-8);
    EXPECT_NEAR(moved.height, 17, 1e-3);
}

TEST(TileHeights, AHoleFallsToTheLayerBelowThenToTheParentAndIsNeverInterpolated)
{
    const TileKey key{10, 1707, 295}; // the south-eastern quarter of its parent
    const auto upper = GeoHeightField::allocate(3, 100);
    upper->setHeight(2, 0, NoDataHeight);
    upper->setHeight(2, 2, NoDataHeight);
    const auto lower = GeoHeightField::allocate(3, 50);
    lower->setHeight(2, 0, NoDataHeight);
    const GeoHeightField fields[] = {{upper, key.extent()}, {lower, key.extent()}};
    HeightGrid parent;
    for (int i = 0; i < GridSize * GridSize; ++i)
        parent[i] = i % GridSize + 1000 * (i / GridSize);

    const HeightGrid grid = ComposeHeights(key, fields, &parent);
    const auto at = [&](int column, int row) { return grid[row * GridSize + column]; };
    EXPECT_EQ(at(16, 32), 100);
    EXPECT_EQ(at(17, 32), 50);
    EXPECT_EQ(at(30, 2), 31 + 1000);
    EXPECT_EQ(ComposeHeights(key, fields, nullptr)[32], 0);
}

TEST(TileBlend, MapsEveryMercatorRowExactly)
{
    // Each source pixel holds its own row, so the picture tells which one it was taken from.
    QImage rows(256, 256, ImageLayer::PixelFormat);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            rows.setPixelColor(x, y, QColor(y, x, 0));
    const TileKey key{3, 13, 2}; // 22.5° to 45° north
    LayerPieces layer{Profile::SphericalMercator};
    for (const TileKey& source : CoveringTiles(layer.profile, key))
        layer.pieces.push_back({source, source, rows});

    const QImage picture = BlendTile(key, {layer});
    for (const int line : {0, 40, 128, 200, 255}) {
        const double latitudeRad = osg::DegreesToRadians(45 - 22.5 * (line + 0.5) / 256);
        const double pixel = 2048 * (1 - std::log(std::tan(osg::PI_4 + latitudeRad / 2)) / osg::PI);
        EXPECT_NEAR(picture.pixelColor(77, line).red(), std::fmod(pixel, 256) - 0.5, 0.51) << line;
        EXPECT_EQ(picture.pixelColor(77, line).green(), 77);
    }
}

TEST(TileBlend, StacksLayersFillsFromAncestorsAndLeavesThePolesEmpty)
{
    QImage quarters = Plain(Qt::black);
    for (int y = 128; y < 256; ++y)
        for (int x = 0; x < 128; ++x)
            quarters.setPixelColor(x, y, Qt::blue);
    const TileKey key{5, 20, 9}; // the south-western quarter of its parent
    const QImage picture =
        BlendTile(key, {{Profile::GlobalGeodetic, 1, {{key, key.parent(), quarters}}},
                        {Profile::GlobalGeodetic, 0.4f, {{key, key, Plain(Qt::red)}}}});
    EXPECT_EQ(picture.pixelColor(128, 128), QColor(102, 0, 153));

    const QImage root =
        BlendTile({}, {{Profile::SphericalMercator, 1, {{{1, 0, 0}, {1, 0, 0}, Plain(Qt::red)}}}});
    EXPECT_EQ(root.pixelColor(9, 5).alpha(), 0);   // 86.1°
    EXPECT_EQ(root.pixelColor(9, 8).alpha(), 255); // 84.0°
}

} // namespace
