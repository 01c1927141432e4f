#include "raster/DomCoordinateTransformer.h"

#include "GdalDataset.h"
#include "TestFiles.h"
#include "raster/RasterSidecars.h"
#include "raster/TestRaster.h"

#include <QDir>
#include <QMap>
#include <QRegularExpression>
#include <gmock/gmock.h>

#include <cfloat>

using namespace DeVozIO;
using namespace JqDomain;
using namespace JqTest;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

const PlaneFitParameters SiteFit{.CX = -3300000, .CY = -400000, .Ra = 0.002, .Km = 1.00003};

T47ParameterSet Site(const char* meridian, double projectionHeight = 0,
                     const PlaneFitParameters& fit = SiteFit)
{
    auto set = MakeFourParameterSet(fit);
    set.centralMeridianText = meridian;
    set.projectionHeight = projectionHeight;
    return set;
}

/// From one Gauss-Krüger plane to another, by PROJ.
RasterPoint Reproject(RasterPoint point, double from, double fromHeight, double to, double toHeight)
{
    const auto plane = [](double meridian, double height) {
        OGRSpatialReference system;
        system.importFromProj4(
            CPLSPrintf("+proj=tmerc +lon_0=%f +x_0=500000 +a=%f +rf=298.257222101", meridian,
                       6378137 + height));
        return system;
    };
    const auto source = plane(from, fromHeight), target = plane(to, toHeight);
    const std::unique_ptr<OGRCoordinateTransformation> proj(
        OGRCreateCoordinateTransformation(&source, &target));
    EXPECT_TRUE(proj->Transform(1, &point.x, &point.y));
    return point;
}

RasterPoint ToSite(RasterPoint point)
{
    const double c = SiteFit.Km * std::cos(SiteFit.Ra), s = SiteFit.Km * std::sin(SiteFit.Ra);
    return {SiteFit.CY + point.y * s + point.x * c, SiteFit.CX + point.y * c - point.x * s};
}

double Noise(int x, int y, int band)
{
    return (x * 2654435761u ^ (y + 977 * band) * 2246822519u) * 2654435761u >> 24;
}

struct Image {
    explicit Image(const std::string& path) : dataset(JqGdal::OpenRaster(path))
    {
        Require(dataset, "can't open " + path);
        Require(dataset->GetGeoTransform(grid.data()) == CE_None, "no georeference");
        width = dataset->GetRasterXSize();
    }

    std::vector<double> Cells(int band = 1) const
    {
        const int height = dataset->GetRasterYSize();
        std::vector<double> cells(std::size_t(width) * height);
        EXPECT_EQ(dataset->GetRasterBand(band)->RasterIO(GF_Read, 0, 0, width, height, cells.data(),
                                                         width, height, GDT_Float64, 0, 0),
                  CE_None);
        return cells;
    }
    RasterPoint Centre(std::size_t cell) const
    {
        return ApplyGeoTransform(grid, cell % width + 0.5, cell / width + 0.5);
    }

    JqGdal::Dataset dataset;
    GeoTransform grid{};
    int width = 0;
};

class RasterTransform : public testing::Test {
protected:
    DomCoordinateTransformResult Run(const QString& output, JqShared::CancelCallback canceled = {})
    {
        request.outputPath = output.isEmpty() ? "" : folder.utf8Path(output);
        reports.clear();
        return DomCoordinateTransformer::Transform(
            request, [this](const auto& report) { reports.push_back(report); }, canceled);
    }
    Image Convert(const QString& output)
    {
        const auto result = Run(output);
        Require(result.success, result.message);
        return Image(request.outputPath);
    }
    QMap<QString, QByteArray> Snapshot() const
    {
        QMap<QString, QByteArray> contents;
        for (const QString& name : folder.files())
            contents[name] = folder.read(name);
        return contents;
    }

    CPLErrorHandlerPusher quiet{CPLQuietErrorHandler};
    TempFolder folder;
    DomCoordinateTransformRequest request{.inputPath = folder.utf8Path("影像.tif"),
                                          .parameters = Site("117:00:00.00000E"),
                                          .parametersLoaded = true,
                                          .source = {117},
                                          .overwrite = true};
    std::vector<DomCoordinateTransformProgress> reports;
};

} // namespace

TEST_F(RasterTransform, AMarkLandsWhereProjAndTheFormulasPutIt)
{
    // 60 km wide, in pixels of 100 m: no affine grid alone can follow a change of meridian here.
    const TestRaster source{.width = 600,
                            .height = 500,
                            .geoTransform = {380000, 100, 0, 3400000, 0, -100},
                            .value = [](int x, int y, int) {
                                return std::abs(x - 570) <= 2 && std::abs(y - 470) <= 2 ? 250 : 0;
                            }};
    source.Write(request.inputPath);
    const RasterPoint mark = ApplyGeoTransform(source.geoTransform, 570.5, 470.5);

    const struct {
        const char* meridianText;
        double meridian, height;
        const char* output;
        std::optional<SourcePlane> plane;
    } cases[] = {
        {"117:00:00.00000E", 117, 0, "a.tif"},
        {"117", 117, 500, "b.GeoTIFF", SourcePlane::OfSet},
        {"117", 117, 500, "b2.tif", SourcePlane::Ordinary},
        {"114:00:00.00000E", 114, 0, "c.tif"},
        {"114:00:00.00000E", 114, 500, "d.tif"},
        {"114", 114, 500, "e.png"},
        {"114:00:00.00000E", 114, 500, "f.JPG"},
        {"117:00:00.00000E", 117, 0, "g/g.jpeg"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.output);
        request.parameters = Site(c.meridianText, c.height);
        request.source.plane = c.plane;
        const Image image = Convert(c.output);
        const GDALColorTable* palette = image.dataset->GetRasterBand(1)->GetColorTable();
        const auto cells = image.Cells();
        double weight = 0, east = 0, north = 0;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            const double red = palette ? palette->GetColorEntry(cells[i])->c1 : cells[i];
            if (red > 12) { // above the ringing of JPEG
                weight += red;
                east += red * image.Centre(i).x;
                north += red * image.Centre(i).y;
            }
        }
        const RasterPoint expected = ToSite(Reproject(
            mark, 117, c.plane == SourcePlane::OfSet ? c.height : 0, c.meridian, c.height));
        const bool isLossy = OutputDriverName(c.output) == "JPEG";
        EXPECT_LT(std::hypot(east / weight - expected.x, north / weight - expected.y),
                  isLossy ? 20 : 5);

        ASSERT_TRUE(image.dataset->GetSpatialRef());
        EXPECT_EQ(image.dataset->GetSpatialRef()->GetProjParm(SRS_PP_CENTRAL_MERIDIAN), c.meridian);
        const QStringList sidecars = OutputSidecarPaths(folder.path(c.output));
        EXPECT_THAT(ReadWorldFile(sidecars[0]).value(),
                    testing::Pointwise(testing::DoubleNear(1e-5), image.grid));
        EXPECT_TRUE(ReadBytes(sidecars[1]).contains("CGCS2000 / 3-degree Gauss-Kruger CM 11"));
    }
    EXPECT_EQ(folder.files().filter(QRegularExpression("tmp")), QStringList());
}

TEST_F(RasterTransform, ARasterOfSeveralChunksKeepsEveryPixel)
{
    // Strips of 81 rows; neither the chunks nor the image end on a block.
    TestRaster{.width = 25, .height = 9001, .bands = 4, .options = {"ALPHA=NO"}, .value = Noise}
        .Write(request.inputPath);
    const Image source(request.inputPath);
    // The second meridian is so near that resampling changes no pixel.
    for (const double meridian : {117.0, 117.000001}) {
        request.source.centralMeridian = meridian;
        request.source.isConfirmed = true;
        const Image image = Convert("out.tif");
        for (int band = 1; band <= 4; ++band)
            EXPECT_TRUE(image.Cells(band) == source.Cells(band)) << meridian << ' ' << band;
        EXPECT_NE(image.dataset->GetRasterBand(4)->GetColorInterpretation(), GCI_AlphaBand);
        EXPECT_TRUE(
            std::ranges::is_sorted(reports, {}, &DomCoordinateTransformProgress::percentage));
        EXPECT_EQ(reports[2].stage, meridian == 117 ? "finish" : "warp");
        EXPECT_EQ(reports.back().completed, 3 * 4);
    }
}

TEST_F(RasterTransform, HeightsFollowTheFitAtTheirOwnPlace)
{
    // A plane is interpolated between nodes. The saddle can't be, though it fits in their middle.
    PlaneFitParameters plane = SiteFit, saddle = SiteFit;
    plane.Type = 1, plane.a = 1e-3, plane.b = -2e-3, plane.c = 7;
    saddle.Type = 2, saddle.a = 1e-8, saddle.b = -1e-8, saddle.f = -110000;
    TestRaster{.width = 70,
               .height = 4200,
               .bands = 2,
               .type = GDT_Float64,
               .geoTransform = {400000, 10, 0, 3400000, 0, -10},
               .noData = -9999,
               .value = [](int, int, int band) { return 100.0 + 3000 * band; }}
        .Write(request.inputPath);
    request.elevationMode = true;
    request.source.plane = SourcePlane::OfSet;

    for (const PlaneFitParameters& fit : {plane, saddle}) {
        for (const char* meridian : {"117", "114"}) {
            request.parameters = Site(meridian, 300, fit);
            const Image image = Convert("out.tif");
            const auto low = image.Cells(1), high = image.Cells(2);
            for (std::size_t i = 0; i < low.size(); i += 997) {
                if (i % 70 < 2 || i % 70 > 67)
                    continue; // the warp may leave the rim empty
                const RasterPoint site = image.Centre(i);
                const double n = (site.y - fit.CX) / fit.Km, e = (site.x - fit.CY) / fit.Km;
                const double x = n * std::cos(fit.Ra) + e * std::sin(fit.Ra);
                const double y = e * std::cos(fit.Ra) - n * std::sin(fit.Ra);
                const double shift = fit.Type == 1 ? fit.a * x + fit.b * y + fit.c
                                                   : fit.a * x * x + fit.b * y * y + fit.f;
                ASSERT_NEAR(low[i], 100 + shift, 1e-4) << fit.Type << ' ' << meridian << ' ' << i;
                ASSERT_NEAR(high[i], 3100 + shift, 1e-4);
            }
            EXPECT_EQ(reports.rbegin()[1].message, "正在处理第 4 / 4 个数据块");
        }
    }
}

TEST_F(RasterTransform, NodataStaysNodata)
{
    PlaneFitParameters fit = SiteFit;
    fit.a = 3;
    request.elevationMode = true;
    const std::pair<GDALDataType, double> cases[] = {
        {GDT_Float32, -9999.9},   {GDT_Float32, NAN},        {GDT_Float32, -FLT_MAX},
        {GDT_Float64, -9999.9},   {GDT_Float64, -1.797e308}, {GDT_Float64, -3.40282346638529e38},
        {GDT_Int32, -2147483647}, {GDT_Int16, -32768},
    };
    for (const auto& [type, noData] : cases) {
        TestRaster{.bands = 1,
                   .type = type,
                   .noData = noData,
                   .value = [hole = noData](int x, int y,
                                            int) { return x / 10 == 2 && y / 10 == 3 ? hole : 50; }}
            .Write(request.inputPath);
        for (const char* meridian : {"117", "114"}) {
            SCOPED_TRACE(testing::Message() << type << ' ' << noData << ' ' << meridian);
            request.parameters = Site(meridian, 0, fit);
            const Image image = Convert("out.tif");
            const auto cells = image.Cells();
            EXPECT_THAT(cells[35 * 64 + 25], testing::NanSensitiveDoubleEq(
                                                 type == GDT_Float32 ? float(noData) : noData));
            EXPECT_EQ(
                std::ranges::count_if(cells, [](double h) { return std::abs(h - 53) < 1e-4; }),
                64 * 64 - 100);
            EXPECT_EQ(image.dataset->GetRasterBand(1)->GetMaskFlags(), GMF_NODATA);
        }
    }
}

TEST_F(RasterTransform, HolesThatAFileDoesNotMarkAreMarkedAndNeitherMovedNorMixed)
{
    PlaneFitParameters fit = SiteFit;
    fit.a = 3;
    request.elevationMode = true;
    const struct {
        GDALDataType type;
        double ground, lowest;
        bool isHole;
    } cases[] = {
        {GDT_Float32, 50, -9999, true},
        {GDT_Int16, 50, -32767, true},
        {GDT_Float32, 50, -FLT_MAX, true},
        {GDT_UInt16, 50, 0, false},
    };
    for (const auto& c : cases) {
        TestRaster{.bands = 1,
                   .type = c.type,
                   .value = [&](int x, int y,
                                int) { return x / 10 == 2 && y / 10 == 3 ? c.lowest : c.ground; }}
            .Write(request.inputPath);
        for (const char* meridian : {"117", "114"}) {
            SCOPED_TRACE(testing::Message() << c.lowest << ' ' << meridian);
            request.parameters = Site(meridian, 0, fit);
            const auto result = Run("out.tif");
            EXPECT_EQ(result.message.find("按无数据处理") != std::string::npos, c.isHole);
            const Image image(request.outputPath);
            const auto cells = image.Cells();
            EXPECT_EQ(std::ranges::count_if(
                          cells, [&](double h) { return std::abs(h - c.ground - 3) < 1e-3; }),
                      64 * 64 - 100);
            EXPECT_NEAR(cells[35 * 64 + 25], c.isHole ? c.lowest : c.lowest + 3, 1e-3);
            EXPECT_EQ(image.dataset->GetRasterBand(1)->GetMaskFlags() == GMF_NODATA,
                      c.isHole || meridian == std::string("114"));
        }
    }
}

TEST_F(RasterTransform, HolesThatASecondBandTellsAreNotMixedWithTheGround)
{
    request.elevationMode = true;
    request.parameters = Site("114");
    const std::pair<GDALDataType, std::optional<double>> cases[] = {
        {GDT_Float32, {}}, {GDT_Float32, -9999}, {GDT_Float32, 9999}, {GDT_UInt16, {}}};
    for (const auto& [type, noData] : cases) {
        SCOPED_TRACE(noData.value_or(0));
        TestRaster{.bands = 2,
                   .type = type,
                   .geoTransform = {500000, 200, 0, 3400000, 0, -200}, // moves cells by a part
                   .noData = noData,
                   .options = {"ALPHA=YES"},
                   .value =
                       [](int x, int y, int band) {
                           return x / 10 == 2 && y / 10 == 3 ? 0 : band ? 255 : 50;
                       }}
            .Write(request.inputPath);
        const Image image = Convert("out.tif");
        const auto heights = image.Cells(), seen = image.Cells(2);
        for (std::size_t i = 0; i < heights.size(); ++i)
            EXPECT_TRUE(seen[i] == 0 || (seen[i] == 255 && std::abs(heights[i] - 50) < 1e-3))
                << heights[i] << ' ' << seen[i];
        EXPECT_EQ(std::ranges::count(seen, 255), 64 * 64 - 100);
    }
}

TEST_F(RasterTransform, DeepCellsThatMayBeGroundStayAsReadersKnowThem)
{
    PlaneFitParameters fit = SiteFit;
    fit.a = 3;
    request.elevationMode = true;
    const struct {
        const char* what;
        double deep, other;
    } cases[] = {
        {"the bottom of a sea", -5560, -5559},
        {"a hole that was mixed with the ground", -9999, -5000},
        {"a single low point", -1500, 50},
    };
    for (const auto& c : cases) {
        TestRaster{.bands = 1,
                   .type = GDT_Float32,
                   .value = [&](int x, int, int) { return x < 32 ? c.deep : c.other; }}
            .Write(request.inputPath);
        for (const char* meridian : {"117", "114"}) {
            SCOPED_TRACE(testing::Message() << c.what << ' ' << meridian);
            request.parameters = Site(meridian, 0, fit);
            EXPECT_EQ(Run("out.tif").message, "DOM 坐标转换完成");
            const Image image(request.outputPath);
            EXPECT_EQ(image.dataset->GetRasterBand(1)->GetMaskFlags(), GMF_ALL_VALID);
            const auto cells = image.Cells();
            EXPECT_NEAR(cells[32 * 64 + 10], c.deep + 3, 1e-3);
            EXPECT_NEAR(cells[32 * 64 + 50], c.other + 3, 1e-3);
        }
    }
}

TEST_F(RasterTransform, WhereTheWarpFindsNoGroundThereIsNoHeight)
{
    TestRaster{.width = 600,
               .height = 600,
               .bands = 1,
               .type = GDT_Float32,
               .geoTransform = {450000, 400, 0, 3500000, 0, -400},
               .value = [](int, int, int) { return 1500; }}
        .Write(request.inputPath);
    request.parameters = Site("120");
    for (const bool changesHeights : {true, false}) {
        request.elevationMode = changesHeights;
        const Image image = Convert("out.tif");
        int isSet = 0;
        const double noData = image.dataset->GetRasterBand(1)->GetNoDataValue(&isSet);
        const auto cells = image.Cells();
        EXPECT_TRUE(isSet);
        EXPECT_GT(std::ranges::count(cells, noData), 0);
        EXPECT_THAT(cells, testing::Each(testing::AnyOf(noData, testing::DoubleNear(1500, 1e-3))));
    }
}

TEST_F(RasterTransform, HeightsInCentimetresStayCentimetres)
{
    PlaneFitParameters fit = SiteFit;
    fit.a = -10.5;
    request.elevationMode = true;
    {
        const auto source = TestRaster{
            .bands = 1, .type = GDT_Int16, .noData = -32768, .value = [](int x, int, int) {
                return x ? 12345 : -32768;
            }}.Write(request.inputPath);
        source->GetRasterBand(1)->SetScale(0.01);
        source->GetRasterBand(1)->SetOffset(200);
    }
    for (const char* meridian : {"117", "114"}) {
        request.parameters = Site(meridian, 0, fit);
        const Image image = Convert("out.tif");
        GDALRasterBand& band = *image.dataset->GetRasterBand(1);
        EXPECT_EQ(band.GetScale(), 0.01);
        EXPECT_EQ(band.GetOffset(), 200);
        EXPECT_EQ(image.Cells()[64 * 32 + 32], 12345 - 1050);
        EXPECT_EQ(image.Cells()[64 * 32], -32768);
    }
}

TEST_F(RasterTransform, WholeHeightsAreNeitherCutOffNorRounded)
{
    request.elevationMode = true;
    const struct {
        GDALDataType type;
        std::optional<double> noData;
        double cell, shift, scale, offset, expected;
    } cases[] = {
        {GDT_UInt16, {}, 5, -10.5, 1, 0, -5.5},
        {GDT_UInt16, {}, 0, -10.5, 0.01, 100, -1050},
        {GDT_Int16, -32768, 32760, 10.25, 1, 0, 32770.25},
        {GDT_Int16, 0, 10, -10, 1, 0, 0}, // not a hole
        {GDT_Int32, {}, 123456789, 0.25, 0.001, 0, 123457039},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.type << ' ' << c.cell << ' ' << c.shift);
        {
            const auto source = TestRaster{
                .bands = 1, .type = c.type, .noData = c.noData, .value = [&](int x, int, int) {
                    return x ? c.cell : c.noData.value_or(c.cell);
                }}.Write(request.inputPath);
            source->GetRasterBand(1)->SetScale(c.scale);
            source->GetRasterBand(1)->SetOffset(c.offset);
        }
        PlaneFitParameters fit = SiteFit;
        fit.a = c.shift;
        request.parameters = Site("117", 0, fit);
        const auto cells = Convert("out.tif").Cells();
        EXPECT_NEAR(cells[64 * 32 + 32], c.expected, 0.0002);
        EXPECT_EQ(std::ranges::count(cells, c.noData.value_or(NAN)), c.noData ? 64 : 0);
    }
}

TEST_F(RasterTransform, TheCollarOfAMosaicStaysMasked)
{
    const auto isCollar = [](int x, int y) { return x < 20 && y < 300; };
    {
        const auto source = TestRaster{
            .width = 400, .height = 400, .value = [&](int x, int y, int) {
                return isCollar(x, y) ? 0 : 200;
            }}.Write(request.inputPath);
        const CPLConfigOptionSetter inside("GDAL_TIFF_INTERNAL_MASK", "YES", false);
        ASSERT_EQ(source->CreateMaskBand(GMF_PER_DATASET), CE_None);
        std::vector<std::uint8_t> mask(400 * 400);
        for (int i = 0; i < 400 * 400; ++i)
            mask[i] = isCollar(i % 400, i / 400) ? 0 : 255;
        ASSERT_EQ(source->GetRasterBand(1)->GetMaskBand()->RasterIO(
                      GF_Write, 0, 0, 400, 400, mask.data(), 400, 400, GDT_Byte, 0, 0),
                  CE_None);
    }
    for (const char* meridian : {"117", "114"}) {
        SCOPED_TRACE(meridian);
        request.parameters = Site(meridian);
        const Image image = Convert("out.tif");
        GDALRasterBand& band = *image.dataset->GetRasterBand(1);
        ASSERT_EQ(band.GetMaskFlags(), GMF_PER_DATASET);
        std::vector<std::uint8_t> mask(400 * 400);
        ASSERT_EQ(band.GetMaskBand()->RasterIO(GF_Read, 0, 0, 400, 400, mask.data(), 400, 400,
                                               GDT_Byte, 0, 0),
                  CE_None);
        for (int y = 10; y < 390; y += 10)
            for (const int x : {5, 17, 23, 390})
                EXPECT_TRUE(std::abs(y - 300) <= 5 || (mask[y * 400 + x] == 0) == isCollar(x, y))
                    << x << ' ' << y;
        for (std::size_t i = 0; const double grey : image.Cells())
            EXPECT_TRUE(mask[i++] == 0 || grey == 200) << "a black edge at " << i;
    }
    EXPECT_EQ(folder.files().filter(".msk"), QStringList());
}

TEST_F(RasterTransform, CancelAndAFullDiskKeepTheEarlierResult)
{
    TestRaster{.width = 300, .height = 300, .value = Noise}.Write(request.inputPath);
    const std::tuple<const char*, bool, const char*> outputs[] = {
        {"out.tif", false, "写入 DOM 数据失败"},
        {"out.tif", true, "写入 DEM 数据失败"},
        {"out.png", false, ""},
        {"out.jpg", false, ""}};
    for (const char* meridian : {"117", "114"}) {
        for (const auto& [output, elevation, writeFailure] : outputs) {
            SCOPED_TRACE(testing::Message() << output << ' ' << meridian << ' ' << elevation);
            request.parameters = Site(meridian);
            request.elevationMode = elevation;
            int questions = 0;
            ASSERT_TRUE(Run(output, [&] { return ++questions < 0; }).success);
            const auto before = Snapshot();

            for (const int stopAt : {1, 2, questions / 2, questions - 1, questions}) {
                int asked = 0;
                const auto result = Run(output, [&] { return ++asked >= stopAt; });
                EXPECT_TRUE(result.canceled && !result.success) << stopAt;
                EXPECT_EQ(result.message, "处理已取消");
                EXPECT_TRUE(Snapshot() == before) << stopAt;
            }
            for (const auto room : {qsizetype(3000), before[output].size() - 5}) {
                const FullDisk disk(room);
                const auto result = Run(output);
                EXPECT_FALSE(result.success || result.canceled) << room;
                EXPECT_THAT(result.message, StartsWith(writeFailure));
                EXPECT_TRUE(Snapshot() == before) << room;
            }
        }
    }
}

TEST_F(RasterTransform, RefusalsWriteNothing)
{
    TestRaster{}.Write(request.inputPath);
    TestRaster{.type = GDT_UInt16}.Write(folder.utf8Path("deep.tif"));
    TestRaster{.type = GDT_Float32, .value = [](int, int, int) { return NAN; }}.Write(
        folder.utf8Path("nan.tif"));
    TestRaster{.geoTransform = {9e6, 1, 0, 3e6, 0, -1}}.Write(folder.utf8Path("far.tif"));
    TestRaster{.geoTransform = {5e5, 1, 0, 3e6, 0, 0}}.Write(folder.utf8Path("flat.tif"));
    TestRaster{.geoTransform = {114.25, 1e-6, 0, 30.5, 0, -1e-6}}.Write(
        folder.utf8Path("degrees.tif"));
    folder.write("bare.pgm", "P5 1 1 255 x");
    folder.write("影像.prj", "x");
    folder.write("taken.tfw", "x");
    QDir(folder.path()).mkdir("blocked.prj");
    const auto before = Snapshot();

    const struct {
        const char *input, *output, *message;
        const char* meridian = "114";
        bool elevation = false, overwrite = false;
    } cases[] = {
        {"影像.tif", "", "输出文件路径为空"},
        {"none.tif", "o.tif", "输入文件不存在"},
        {"影像.tif", "x/../影像.TIF", "输出文件不能与输入文件相同"},
        {"影像.tif", "影像.png", "输出旁路文件不能覆盖输入旁路文件"},
        {"影像.tif", "o.bmp", "当前仅支持输出为 tif、tiff、png、jpg 或 jpeg"},
        {"影像.tif", "deep.tif/o.tif", "无法创建输出目录"},
        {"影像.tif", "taken.tif", "输出文件或旁路文件已存在"},
        {"taken.tfw", "o.tif", "无法打开输入文件"},
        {"bare.pgm", "o.tif", "输入文件缺少地理变换信息"},
        {"影像.tif", "o.tif", "T47 中央子午线格式无效", "east"},
        {"far.tif", "o.tif", "T47 参数转换失败：原坐标反算经纬度失败"},
        {"degrees.tif", "o.tif",
         "文件里的坐标是经纬度，不是平面坐标，不能转换。请先投影到高斯平面，再转换投影后的文件"},
        {"flat.tif", "o.tif", "源或目标仿射地理变换不可逆"},
        {"deep.tif", "o.png", "PNG 8 位输出当前仅支持 8 位源影像"},
        {"deep.tif", "o.jpg", "无法创建 JPEG 输出文件"},
        {"deep.tif", "o.png", "DEM/DSM 输出当前仅支持 tif 或 tiff", "117", true},
        {"nan.tif", "o.tif",
         "DEM 高程点转换失败：文件里有 NaN，却没有标明 NaN 是无数据值。请先标明，再转换", "117",
         true},
        {"影像.tif", "blocked.tif", "无法写出投影文件", "117", false, true},
    };
    for (const auto& c : cases) {
        request.inputPath = folder.utf8Path(c.input);
        request.parameters = Site(c.meridian);
        request.elevationMode = c.elevation;
        request.overwrite = c.overwrite;
        const auto result = Run(c.output);
        EXPECT_FALSE(result.success);
        EXPECT_EQ(result.message, c.message);
        EXPECT_EQ(Snapshot().keys(), before.keys()) << c.message;
    }
}

TEST_F(RasterTransform, ASetWithoutAMeridianLeavesNoProjectionBehind)
{
    TestRaster{}.Write(request.inputPath);
    for (const char* output : {"a.tif", "b.png", "c.jpg"}) {
        request.parameters = Site("117");
        Convert(output);
        request.parameters = Site(UnsetCentralMeridianText);
        const Image image = Convert(output);
        EXPECT_NEAR(image.grid[0], ToSite({500000, 3400000}).x, 1e-5);
        EXPECT_FALSE(image.dataset->GetSpatialRef()) << output;
    }
    EXPECT_EQ(folder.files().filter(".prj"), QStringList());
}

TEST_F(RasterTransform, APlainCopyTakesItsPlaceFromTheSidecars)
{
    request.parametersLoaded = false;
    request.elevationMode = true;
    TestRaster{.epsg = 4547}.Write(request.inputPath);
    Convert("in.png");
    QFile::remove(folder.path("in.png.aux.xml"));
    request.inputPath = folder.utf8Path("in.png");
    // GDAL finds the first name itself, but not the second.
    for (const char* worldFile : {"in.pgw", "in.tfw"}) {
        folder.write("in.pgw", "2\n0\n0\n-2\n1\n"); // a line short
        folder.write(worldFile, "2\r\n0.5\r\n0.25\r\n-2\r\n500000.123456789\r\n3400000\r\n");
        const auto result = Run("out.tif");
        EXPECT_EQ(result.message, "DOM 文件复制完成（未应用 T47 坐标转换）");
        EXPECT_TRUE(result.geoTransformFromWorldFile && result.projectionFromPrjFile);
        EXPECT_FALSE(result.geoTransformFromDataset || result.t47Applied);
        EXPECT_EQ(folder.read("out.tfw"), "2\n0.5\n0.25\n-2\n500000.123457\n3400000\n");
        const Image image(request.outputPath);
        EXPECT_NEAR(image.grid[3], 3400000.75, 1e-9);
        EXPECT_THAT(image.dataset->GetProjectionRef(), HasSubstr("114E"));
    }
}

TEST_F(RasterTransform, PalettesAndAlphaKeepTheirColours)
{
    GDALColorTable table;
    const GDALColorEntry red{200, 30, 30, 255}, blue{30, 30, 200, 255};
    table.SetColorEntry(0, &red);
    table.SetColorEntry(9, &blue);
    TestRaster{.bands = 1,
               .geoTransform = {400000, 1000, 0, 3400000, 0, -1000},
               .value = [](int x, int, int) { return x < 32 ? 0 : 9; }}
        .Write(folder.utf8Path("plain.tif"));
    const Image plain(folder.utf8Path("plain.tif"));
    plain.dataset->GetRasterBand(1)->SetColorTable(&table);
    GDALClose(plain.dataset->GetDriver()->CreateCopy(request.inputPath.c_str(), plain.dataset.get(),
                                                     FALSE, nullptr, nullptr, nullptr));
    request.parameters = Site("114");
    for (const char* output : {"a.tif", "b.png"}) {
        const Image image = Convert(output);
        EXPECT_THAT(image.Cells(), testing::Each(testing::AnyOf(0, 9)));
        EXPECT_EQ(image.dataset->GetRasterBand(1)->GetColorTable()->GetColorEntry(9)->c3, 200);
    }
    EXPECT_NEAR(Convert("c.jpg").Cells(3)[32 * 64 + 55], 200, 3);

    TestRaster{.bands = 4, .value = [](int, int, int band) { return 255 - 60 * (3 - band); }}.Write(
        request.inputPath);
    const Image fromAlpha = Convert("d.jpg");
    EXPECT_NEAR(fromAlpha.Cells(1)[100], 75, 3);
    EXPECT_NEAR(fromAlpha.Cells(3)[100], 195, 3);

    TestRaster{.bands = 4,
               .geoTransform = {400000, 1000, 0, 3400000, 0, -1000},
               .noData = -10000,
               .value = [](int x, int, int) { return x < 32 ? 0 : 255; }}
        .Write(request.inputPath);
    const Image edged = Convert("e.tif");
    const auto seen = edged.Cells(4);
    EXPECT_TRUE(edged.Cells(1) == seen); // no dark edge that is opaque
    EXPECT_THAT(seen, testing::Contains(testing::AllOf(testing::Gt(0), testing::Lt(255))));
}
