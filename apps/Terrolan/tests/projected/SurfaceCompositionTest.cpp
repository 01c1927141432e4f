#include "projected/SurfaceComposition.h"

#include "ColourCases.h"
#include "ErrorOf.h"
#include "TestGround.h"
#include "projected/DomTexture.h"

using namespace JqTest;
using namespace Terrolan;
using namespace testing;
using enum RasterRole;

namespace {

const MapExtent All{West, West + 200, North - 200, North};

class SurfaceComposition : public Test {
protected:
    void add(RasterRole role, const std::string& path)
    {
        layers.push_back(OpenImageLayer(path, role, layers));
        layers.back().order = int(layers.size());
    }

    void add(RasterRole role, const TestRaster& raster) { add(role, written(raster, newPath())); }
    std::string newPath() { return folder.utf8Path(QString("%1.tif").arg(++files)); }

    static std::vector<osg::Vec3d> nodes(const SurfaceBuildResult& result, const MapExtent& at)
    {
        std::vector<osg::Vec3d> found;
        for (const auto& vertex : *static_cast<osg::Vec3Array*>(result.geometry->getVertexArray()))
            found.push_back(CenterOf(at) + vertex);
        return found;
    }

    /// Metres east and south of the corner.
    static Rgba texel(const DomTexture& dom, double east, double south)
    {
        const osg::Image& image = *dom.texture->getImage();
        const MapExtent& e = dom.extent;
        const auto* p = image.data(int((West + east - e.minX) / (e.maxX - e.minX) * image.s()),
                                   int((North - south - e.minY) / (e.maxY - e.minY) * image.t()));
        return {p[0], p[1], p[2], p[3]};
    }

    DomTexture texture() const { return ComposeDomTexture(layers, All, 0.25); }

    TempFolder folder;
    int files = 0;
    ImageLayers layers;
};

TEST_F(SurfaceComposition, EveryNodeHasTheScaledHeightOfItsOwnPlace)
{
    TestRaster centimetres = surfaceModel([](double e, double s) { return 100 * e - 50 * s; });
    {
        const auto dataset = centimetres.Write(folder.utf8Path("cm.tif"));
        dataset->GetRasterBand(1)->SetScale(0.01);
        dataset->GetRasterBand(1)->SetOffset(300);
    }
    add(Dsm, folder.utf8Path("cm.tif"));

    const MapExtent part{West + 10.3, West + 47.9, North - 80.6, North - 55.2};
    const auto result = ComposeElevationSurface(layers, {part, {1000, 800}, 0.05});
    ASSERT_TRUE(result.geometry);
    for (const osg::Vec3d& node : nodes(result, part))
        ASSERT_NEAR(node.z(), 300 + (node.x() - West) - 0.5 * (North - node.y()), 1e-3);
}

TEST_F(SurfaceComposition, TurnedRastersLieInTheirTruePlace)
{
    const auto heightAt = [](double east, double north) {
        return 300 + (east - West) - 0.5 * (North - north);
    };
    for (const double degrees : {2.3, 35.0, 90.0, 200.0}) {
        SCOPED_TRACE(degrees);
        layers.clear();
        const JqDomain::GeoTransform grid = TurnedGrid(West, North, 1, degrees);
        TestRaster model = surfaceModel([&](double column, double row) {
            const auto [east, north] = JqDomain::ApplyGeoTransform(grid, column, row);
            return heightAt(east, north);
        });
        model.geoTransform = grid;
        add(Dsm, model);
        const auto centre = JqDomain::ApplyGeoTransform(grid, 150, 120);
        const MapExtent part{centre.x - 18.3, centre.x + 18.9, centre.y - 12.6, centre.y + 12.2};
        const auto result = ComposeElevationSurface(layers, {part, {1000, 800}, 0.05});
        ASSERT_TRUE(result.geometry);
        for (const osg::Vec3d& node : nodes(result, part))
            ASSERT_NEAR(node.z(), heightAt(node.x(), node.y()), 1e-3);

        TestRaster photo =
            orthophoto([](int x, int y) { return Rgba{x == 300 && y == 240 ? 255 : 0}; });
        photo.geoTransform = TurnedGrid(West, North, 0.5, degrees);
        add(Dom, photo);
        const DomTexture close = ComposeDomTexture(layers, part, 0.015);
        const auto redAt = [&](double column, double row) {
            const auto [east, north] = JqDomain::ApplyGeoTransform(photo.geoTransform, column, row);
            return texel(close, east - West, North - north)[0];
        };
        for (const double off : {-0.3, 0.3}) {
            EXPECT_EQ(redAt(300.5 + off, 240.5 + off), 255);
            EXPECT_EQ(redAt(300.5 + 2.4 * off, 240.5), 0);
            EXPECT_EQ(redAt(300.5, 240.5 + 2.4 * off), 0);
        }
        if (const MapExtent& all = layers[0].extent; degrees < 90) {
            EXPECT_EQ(texel(ComposeDomTexture(layers, all, 0.25), all.minX + 1 - West,
                            North - all.minY - 1)[3],
                      0)
                << "beside the turned edge";
            EXPECT_FALSE(ComposeElevationSurface(
                             layers, {{all.minX, all.minX + 2, all.minY, all.minY + 2}, {9, 9}, 1})
                             .geometry);
        }
    }
}

TEST_F(SurfaceComposition, TheGridFollowsScreenAndSource)
{
    TestRaster fine = flatModel(0);
    fine.geoTransform = {West, 0.5, 0, North, 0, -0.5};
    add(Dsm, fine);
    const struct {
        double width, height, unitsPerPixel;
        bool preview;
        QSize grid;
        const char* mode;
    } cases[] = {
        {2000, 2000, 2, false, {384, 384}, "模式=常规"},
        {2000, 2000, 1, false, {640, 640}, "模式=极近距离"},
        {50, 30, 1, false, {101, 61}, "有效率=100.00% 三角形数=12000 DOM图层=0 DOM纹理=0x0"},
        {2000, 2000, 1, true, {192, 192}, "模式=首屏预览"},
    };
    for (const auto& c : cases) {
        const auto result =
            ComposeElevationSurface(layers, {{West, West + c.width, North - c.height, North},
                                             {1000, 800},
                                             c.unitsPerPixel,
                                             0,
                                             c.preview});
        EXPECT_EQ(QSize(result.heights->columns, result.heights->rows), c.grid) << c.mode;
        EXPECT_THAT(result.logText.toStdString(), HasSubstr(c.mode));
    }
}

TEST_F(SurfaceComposition, AnUpperModelCoversOrFadesIntoTheLowerAndCommonHolesStay)
{
    add(Dsm, surfaceModel([](double e, double) { return e < 20 ? NAN : 10; }));
    add(Dsm, surfaceModel([](double e, double) { return e < 100 ? -9999 : 30; }));

    const auto strict = ComposeElevationSurface(layers, {All, {1000, 800}, 1});
    EXPECT_EQ(TriangleCount(*strict.geometry), 180 * 200 * 2);
    EXPECT_EQ(nodes(strict, All)[99].z(), 10);
    EXPECT_EQ(nodes(strict, All)[100].z(), 30);

    const auto soft = nodes(ComposeElevationSurface(layers, {All, {1000, 800}, 1, 12}), All);
    EXPECT_EQ(soft[99].z(), 10);
    EXPECT_NEAR(soft[105].z(), 20, 1e-4);
    EXPECT_EQ(soft[111].z(), 30);
    EXPECT_EQ(soft[200].z(), 30) << "the grid's border is no seam";
}

TEST_F(SurfaceComposition, SaysWhyThereIsNoSurface)
{
    add(Dsm, flatModel(-9999));
    const auto empty = ComposeElevationSurface(layers, {All, {800, 600}, 1});
    EXPECT_FALSE(empty.geometry);
    EXPECT_THAT(empty.problems.join("").toStdString(), HasSubstr("没有有效高程"));

    add(Dsm, flatModel(5));
    const std::atomic cancel = true;
    EXPECT_FALSE(ComposeElevationSurface(layers, {All, {800, 600}, 1}, &cancel).geometry);
    EXPECT_TRUE(ComposeElevationSurface(layers, {All, {800, 600}, 1}).geometry);
}

TEST_F(SurfaceComposition, RefusesLayersThatCannotBeShown)
{
    const auto refusal = [&](RasterRole role, const std::string& path) {
        return ErrorOf([&] { OpenImageLayer(path, role, layers); });
    };
    const auto changed = [&](auto change) {
        TestRaster raster = plainPhoto({});
        change(raster);
        return refusal(Dom, written(raster, newPath()));
    };
    EXPECT_THAT(changed([](auto&) {}), HasSubstr("请先加载与其范围重叠的 DSM"));
    TestRaster otherZone = flatModel(5);
    otherZone.epsg = 4526;
    otherZone.geoTransform[0] -= 1e6;
    add(Dsm, otherZone);
    add(Dsm, flatModel(5));
    EXPECT_NO_THROW(OpenImageLayer(written(plainPhoto({}), newPath()), Dom, layers));
    EXPECT_THAT(changed([](auto& r) { r.geoTransform[0] += 200; }), HasSubstr("范围重叠"));
    EXPECT_THAT(changed([](auto& r) { r.epsg = 4526; }), HasSubstr("投影坐标系不一致"));
    EXPECT_THAT(changed([](auto& r) { r.geoTransform = {West, 1, 1, North, 1, 1}; }),
                HasSubstr("范围无效"));
    TestRaster inDegrees = flatModel(5);
    inDegrees.geoTransform = {117, 1e-5, 0, 31, 0, -1e-5};
    inDegrees.epsg = 4326;
    EXPECT_THAT(refusal(Dsm, written(inDegrees, newPath())), HasSubstr("经纬度（度）"));
    for (const auto& [name, role, text] : {std::tuple{"a.jdom", Dsm, "JDOM 只能作为 DOM"},
                                           {"b.jdom", Dom, "JDOM 打开失败"},
                                           {"c.tif", Dsm, "数据源打开失败"},
                                           {"d.img", Dsm, "GDALOpen 失败"}})
        EXPECT_THAT(refusal(role, folder.write(name, "rubbish").toStdString()), HasSubstr(text));
}

TEST_F(SurfaceComposition, PhotoAndSurfaceMustBothDeclareTheirSystemOrNeither)
{
    const auto write = [&](TestRaster raster, const QString& name, int epsg) {
        raster.epsg = epsg;
        return written(raster, folder.utf8Path(name));
    };
    const std::string surface = write(flatModel(5), "surface.tif", 4527);
    const std::string silentSurface = write(flatModel(5), "silent surface.tif", 0);
    const std::string photo = write(plainPhoto({}), "photo.tif", 4527);
    const std::string silentPhoto = write(plainPhoto({}), "silent photo.tif", 0);
    const auto refusal = [&](const std::string& dom, const std::string& dsm) {
        layers.clear();
        add(Dsm, dsm);
        return ErrorOf([&] { OpenImageLayer(dom, Dom, layers); });
    };
    EXPECT_THAT(refusal(silentPhoto, surface), HasSubstr("silent photo.tif 没有写明坐标系"));
    EXPECT_THAT(refusal(photo, silentSurface), HasSubstr("silent surface.tif 没有写明坐标系"));
    const std::string likeIt = folder.utf8Path("wgs 84.tif");
    OGRSpatialReference system;
    system.importFromProj4("+proj=tmerc +lon_0=117 +x_0=39500000 +datum=WGS84");
    plainPhoto({}).Write(likeIt)->SetSpatialRef(&system);
    EXPECT_EQ(refusal(likeIt, surface), "");
    layers.clear();
    add(Dsm, silentSurface);
    add(Dom, silentPhoto);
    EXPECT_EQ(layers.size(), 2);
    folder.write("silent photo.prj", "EPSG:4527");
    EXPECT_EQ(refusal(silentPhoto, surface), "") << "the file beside it says so";
    EXPECT_EQ(refusal(silentPhoto, silentSurface), "") << "which harms no one";
}

TEST_F(SurfaceComposition, PhotosBlendByAlphaMaskAndSeam)
{
    add(Dsm, flatModel(5));
    TestRaster lower = orthophoto([](int, int y) { return y < 200 ? Rgba{200, 1, 1} : Rgba{}; });
    lower.noData = 0;
    add(Dom, lower);
    EXPECT_EQ(texel(texture(), 50, 99.9), (Rgba{200, 1, 1, 255}));
    EXPECT_EQ(texel(texture(), 50, 100.1), (Rgba{200, 1, 1, 0})) << "black would darken the edge";

    TestRaster upper = orthophoto([](int x, int) {
        return Rgba{0, 1, 201, x < 200 ? 0 : x < 300 ? 255 : 51};
    });
    upper.bands = 4;
    upper.options = {"PHOTOMETRIC=RGB", "ALPHA=YES"};
    add(Dom, upper);
    const DomTexture both = texture();
    EXPECT_EQ(texel(both, 99.9, 50), (Rgba{200, 1, 1, 255}));
    EXPECT_EQ(texel(both, 102.7, 50), (Rgba{100, 1, 101, 255})) << "half way through the seam";
    EXPECT_EQ(texel(both, 120, 50), (Rgba{0, 1, 201, 255}));
    EXPECT_EQ(texel(both, 180, 50), (Rgba{160, 1, 41, 255}));
    EXPECT_EQ(texel(both, 100.1, 150), (Rgba{0, 1, 201, 255})) << "nothing below to fade into";
}

TEST_F(SurfaceComposition, APictureHasItsOwnColoursHoweverItIsStored)
{
    add(Dsm, flatModel(5));
    for (const ColourCase& file : ColourCases()) {
        const std::string path = newPath();
        file.write(plainPhoto({}), path);
        add(Dom, path);
        const auto [red, green, blue] = file.colour;
        EXPECT_EQ(texel(texture(), 50, 50), (Rgba{red, green, blue, 255})) << file.name;
        layers.pop_back();
    }
}

TEST_F(SurfaceComposition, TheTextureHasEveryPixelThatTheScreenCanShow)
{
    add(Dsm, flatModel(5));
    add(Dom, orthophoto([](int x, int) { return Rgba{x % 2 ? 255 : 0}; }));
    for (const double unitsPerPixel : {0.1, 0.5, 0.45, 0.32}) {
        const DomTexture dom = ComposeDomTexture(layers, All, unitsPerPixel);
        EXPECT_EQ(dom.texture->getImage()->s(), 400);
        EXPECT_EQ(texel(dom, 100.25, 50)[0], 0) << unitsPerPixel;
        EXPECT_EQ(texel(dom, 100.75, 50)[0], 255) << unitsPerPixel;
    }
    EXPECT_EQ(ComposeDomTexture(layers, All, 0.8).texture->getImage()->s(), 200);
}

TEST_F(SurfaceComposition, APackageIsReadAnewAfterARebuildAndLeftOutWhenDamaged)
{
    add(Dsm, flatModel(5));
    add(Dom, plainPhoto({0, 0, 255}));
    const std::string path = packed(plainPhoto({255, 0, 0}), folder.utf8Path("a.jdom"));
    add(Dom, path);
    EXPECT_GT(texel(texture(), 150, 150)[0], 250);

    TestRaster lastTileGreen = orthophoto([](int x, int y) {
        return x >= 512 && y >= 512 ? Rgba{0, 255, 0} : Rgba{};
    });
    lastTileGreen.width = lastTileGreen.height = 800;
    lastTileGreen.geoTransform = {West, 0.25, 0, North, 0, -0.25};
    packed(lastTileGreen, path);
    EXPECT_LT(texel(texture(), 50, 50)[0], 5);
    EXPECT_GT(texel(texture(), 150, 150)[1], 250);
    const DomTexture coarse = ComposeDomTexture(layers, All, 2);
    EXPECT_GT(texel(coarse, 150, 150)[1], 240);
    EXPECT_LT(texel(coarse, 150, 110)[1], 15);

    QByteArray bytes = folder.read("a.jdom");
    bytes.replace("JFIF", "JUNK");
    folder.write("a.jdom", bytes);
    const DomTexture damaged = texture();
    EXPECT_EQ(texel(damaged, 150, 150), (Rgba{0, 0, 255, 255}));
    EXPECT_THAT(damaged.problems.join("").toStdString(), HasSubstr("图块读取失败 L1/0/0"));
}

} // namespace
