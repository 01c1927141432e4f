#include "ColourCases.h"
#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "levelstore/OverviewCache.h"
#include "planar/PlanarPictures.h"
#include "raster/RasterPackageWorkflow.h"
#include "raster/TestRaster.h"
#include "workbench/Controllers.h"

#include <QDir>
#include <QSplitter>

using namespace Terrolan;
using namespace JqTest;
using testing::HasSubstr;

namespace {

/// The middle of a default TestRaster.
constexpr double East = 500016;
constexpr double North = 3399984;

class PlanarRasterTest : public WorkbenchTest {
protected:
    // A random name with "dem" in it would make every raster a surface model.
    PlanarRasterTest()
    {
        while (IsElevationRasterPath(folder->utf8Path()))
            folder = std::make_unique<TempFolder>();
    }

    OsgPlanarWidget& view() const { return context().views.view<OsgPlanarWidget>(); }
    PlanarRasterController& controller() const { return window->controllers().planarRasters; }

    QString write(const QString& name, const TestRaster& raster) const
    {
        raster.Write(folder->utf8Path(name));
        return folder->path(name);
    }

    /// In the pure colour of that band.
    QString writePlain(const QString& name, int band) const
    {
        return write(name, {.value = [=](int, int, int b) { return b == band ? 255 : 0; }});
    }

    static QString pack(const QString& tiff)
    {
        const QString package = tiff + ".jdom";
        EXPECT_TRUE(DeVozWorkflow::RasterPackageWorkflow()
                        .Build({tiff.toStdString(), package.toStdString()})
                        .success);
        return package;
    }

    LayerId load(const QString& path, LayerKind kind = LayerKind::Dom) const
    {
        EXPECT_TRUE(controller().loadPlanarImageLayer(path, kind, "test")) << log();
        return {ViewKind::Planar, kind, path};
    }

    void settle() const
    {
        ASSERT_TRUE(waitUntil([this] {
            return !view().scene().anyLayerReadPending() &&
                   !view().scene().anyLayerWantsFollowUpRead();
        }));
    }

    bool shows(QColor color, double east = East, double north = North) const
    {
        settle();
        return Shows(view(), east, north, color);
    }

    std::unique_ptr<TempFolder> folder = std::make_unique<TempFolder>();
};

TEST_F(PlanarRasterTest, AMarkedPixelLiesUnderItsCoordinate)
{
    for (const double left : {500000.0, 39500001.37}) {
        // Too large for the coarse picture to show the pixel.
        const QString tiff =
            write(QString("mark%1.tif").arg(int(left)),
                  {.width = 2600,
                   .height = 1300,
                   .geoTransform = {left, 0.05, 0, 4400000.21, 0, -0.05},
                   .value = [](int x, int y, int) { return x == 1801 && y == 707 ? 255 : 0; }});
        const double east = left + 1801.5 * 0.05, north = 4400000.21 - 707.5 * 0.05;
        for (const QString& path : {tiff, pack(tiff)}) {
            SCOPED_TRACE(path.toStdString());
            const LayerId id = load(path);
            view().zoomToExtent({east - 0.7, east + 1.5, north - 1.1, north + 0.5});
            settle();
            const QRectF mark =
                AreaOf(capture(ViewKind::Planar), [](QColor c) { return c.red() > 127; });
            const QPointF expected = PixelOf(view(), east, north);
            EXPECT_LE(QLineF(mark.center(), expected).length(), 1);
            EXPECT_NEAR(mark.width(), PixelOf(view(), east + 0.05, north).x() - expected.x(), 3);
            context().layers.removeLayerById(id);
        }
    }
}

TEST_F(PlanarRasterTest, ATurnedRasterLiesInItsTruePlace)
{
    for (const double degrees : {2.3, 35.0, 90.0, 200.0}) {
        const QString path =
            write(QString("turned%1.tif").arg(degrees),
                  {.width = 2600,
                   .height = 1300,
                   .geoTransform = TurnedGrid(39500001.37, 4400000.21, 0.05, degrees),
                   .value = [](int x, int y, int) { return x == 1801 && y == 707 ? 255 : 0; }});
        const LayerId id = load(path);
        const auto [east, north] = JqDomain::ApplyGeoTransform(
            TurnedGrid(39500001.37, 4400000.21, 0.05, degrees), 1801.5, 707.5);
        view().zoomToExtent({east - 0.7, east + 1.5, north - 1.1, north + 0.5});
        settle();
        const QRectF mark =
            AreaOf(capture(ViewKind::Planar), [](QColor c) { return c.red() > 127; });
        EXPECT_LE(QLineF(mark.center(), PixelOf(view(), east, north)).length(), 1) << degrees;
        context().layers.removeLayerById(id);
    }
}

TEST_F(PlanarRasterTest, OfTwoDistantLayersTheNewOneIsShownAndTheMenuZoomsToTheOther)
{
    const LayerId id = load(writePlain("red.tif", 0));
    load(write("far.tif", {.geoTransform = {520000, 0.5, 0, 3450000, 0, -0.5}}));
    EXPECT_NEAR(view().visibleExtent().maxY, 3450001.6, 1e-6);
    EXPECT_THAT(log(), HasSubstr("视图只显示新图层：far"));
    chooseInMenus(layerItem(id), {"缩放至图层位置"});
    EXPECT_NEAR(view().visibleExtent().maxY, North + 17.6, 1e-6);
    EXPECT_TRUE(shows(Qt::red));
    EXPECT_THAT(log(), HasSubstr("已缩放至图层位置：red"));
}

TEST_F(PlanarRasterTest, TheCommandLoadsShowsAndReports)
{
    const QString path = writePlain("正射 影像.tif", 0);
    context().views.setCurrentView(ViewKind::Projected);
    ModalAnswers answers;
    answers.choose(path);
    run(Command::PlanarDom);
    EXPECT_THAT(log(), HasSubstr("已加载 DOM：" + path.toStdString()));
    EXPECT_TRUE(waitForLoads());
    EXPECT_EQ(layerItem({ViewKind::Planar, LayerKind::Dom, path}).text(0), "正射 影像");
    EXPECT_EQ(context().views.currentView(), ViewKind::Planar);
    EXPECT_TRUE(waitUntil([&] { return view().width() > view().height(); }));
    EXPECT_NEAR(view().visibleExtent().maxY, North + 17.6, 1e-6);
    EXPECT_TRUE(shows(Qt::red));
    mouse(ViewKind::Planar, QEvent::MouseMove, QPointF(view().width(), view().height()) / 2);
    EXPECT_EQ(context().messages.readout(), "东: 500016.00 m  北: 3399984.00 m  高: ---.-- m");
    EXPECT_EQ(answers.lastBox().title, "");
}

TEST_F(PlanarRasterTest, ARasterOfAnotherPlaneIsShownWithAWarning)
{
    load(write("a.tif", {.epsg = 4548}));
    const QString silent = write("silent.tif", {.epsg = 0}), same = write("b.tif", {.epsg = 4548}),
                  other = pack(write("c.tif", {.epsg = 4549}));
    // Many programs write the same plane with WGS 84 or a datum without a name.
    const QString likeIt = folder->path("d.tif");
    OGRSpatialReference system;
    system.importFromProj4("+proj=tmerc +lon_0=117 +x_0=500000 +ellps=GRS80");
    TestRaster{.epsg = 0}.Write(folder->utf8Path("d.tif"))->SetSpatialRef(&system);
    ModalAnswers answers;
    for (const QString& path : {silent, same, likeIt, other}) {
        answers.choose(path);
        run(Command::PlanarDom);
        EXPECT_EQ(answers.lastBox().title, path == other ? "坐标系不一致" : "");
    }
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::AllOf(HasSubstr("CM 117E"), HasSubstr("CM 120E")));
    EXPECT_THAT(layerIds(ViewKind::Planar), testing::SizeIs(5));

    // Once is enough for each pair, and one box for all pairs of a file.
    for (int number = 0; const auto& [epsg, others] : {std::pair(4549, 0), {4547, 2}, {4547, 0}}) {
        ModalAnswers further;
        further.choose(write(QString("e%1.tif").arg(number++), {.epsg = epsg}));
        run(Command::PlanarDom);
        EXPECT_EQ(further.lastBox().text.count(" 的是 "), others);
    }
}

TEST_F(PlanarRasterTest, LayersFollowTheTree)
{
    load(writePlain("red.tif", 0));
    load(pack(writePlain("blue.tif", 2)));
    load(write("z.tif", {.bands = 1,
                         .type = GDT_Float32,
                         .value = [](int x, int, int) { return 9 + x * 0.01; }}),
         LayerKind::Dsm);
    QStringList pictures = layerIds(ViewKind::Planar).filter("planar_dom:");
    const auto colorOf = [](const QString& id) {
        return id.contains("red.tif") ? Qt::red : Qt::blue;
    };
    EXPECT_TRUE(shows(colorOf(pictures[0])));
    chooseInMenus(layerItem(ViewKind::Planar, pictures[1]), {"置顶"});
    EXPECT_TRUE(shows(colorOf(pictures[1])));
    layerItem(ViewKind::Planar, pictures[1]).setCheckState(0, Qt::Unchecked);
    EXPECT_TRUE(shows(colorOf(pictures[0])));
    chooseInMenus(layerItem(ViewKind::Planar, pictures[0]), {"删除"});
    EXPECT_TRUE(shows({15, 165, 55}));
    EXPECT_THAT(log(), HasSubstr("已删除二维图层"));
}

TEST_F(PlanarRasterTest, UntaggedHolesOfASurfaceStayEmpty)
{
    load(write("z.tif", {.bands = 1,
                         .type = GDT_Float32,
                         .value = [](int x, int, int) { return x < 40 ? -9999 : 100 + x * 0.1; }}),
         LayerKind::Dsm);
    EXPECT_TRUE(shows(Qt::black));
    EXPECT_THAT(log(), HasSubstr("低于 -1000 m 的高程按无数据处理"));
    EXPECT_TRUE(waitUntil([this] { return status().contains("低于 -1000 m 的高程按无数据处理"); }));
}

TEST_F(PlanarRasterTest, ASurfaceLooksTheSameWhetherItsHolesAreTaggedOrNot)
{
    TestRaster dsm{.width = 1500, .height = 1500, .bands = 1, .type = GDT_Float32};
    dsm.value = [](int x, int y, int) {
        return std::hypot(x - 750, y - 750) > 600 ? -9999 : 100 + x % 7 + 0.01 * y;
    };
    const auto picture = [&](const QString& name) {
        const auto source = OpenGdalSource(write(name, dsm).toStdString());
        const std::atomic<bool> cancel = false;
        const auto image = source->read(*source->planCoarseTexture({}), 0, cancel);
        return std::vector(image->data(), image->data() + image->getTotalSizeInBytes());
    };
    const auto untagged = picture("untagged.tif");
    dsm.noData = -9999;
    EXPECT_TRUE(picture("tagged.tif") == untagged);
}

TEST_F(PlanarRasterTest, APictureWithoutAPlaceAsksForItsTfw)
{
    const QString path = home.write("bare.pgm", "P5 2 2 255 abcd");
    QString reason;
    EXPECT_FALSE(controller().loadPlanarImageLayer(path, LayerKind::Dom, "test", &reason));
    EXPECT_THAT(reason.toStdString(), HasSubstr(".tfw"));
}

TEST_F(PlanarRasterTest, ASecondLoadLeavesNoCopy)
{
    load(writePlain("a.tif", 0));
    settle();
    const LayerId id = load(folder->path("a.tif"));
    EXPECT_TRUE(shows(Qt::red));
    context().layers.removeLayerById(id);
    EXPECT_TRUE(shows(Qt::black));
}

TEST_F(PlanarRasterTest, LayersCanBeHiddenRemovedAndClosedWhileTheyLoad)
{
    const LayerId hidden = load(writePlain("a.tif", 0));
    context().layers.setLayerVisible(hidden, false);
    context().layers.removeLayerById(load(writePlain("b.tif", 2)));
    EXPECT_TRUE(waitForLoads());
    EXPECT_TRUE(shows(Qt::black));
    context().layers.setLayerVisible(hidden, true);
    EXPECT_TRUE(shows(Qt::red));

    // Empty and huge: reading all of it would outlast the test's time limit.
    const char* options[] = {"TILED=YES", "SPARSE_OK=YES", "BIGTIFF=YES", nullptr};
    GDALDatasetUniquePtr(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
                             folder->utf8Path("huge.tif").c_str(), 400000, 400000, 3, GDT_Byte,
                             const_cast<char**>(options)))
        ->SetGeoTransform(TestRaster().geoTransform.data());
    EXPECT_TRUE(controller().layer(load(folder->path("huge.tif")))->hasReadRequest());
    restart();
}

TEST_F(PlanarRasterTest, PanningReadsWhatComesIntoView)
{
    const QString tiff =
        write("a.tif", {.width = 4000, .height = 100, .value = [](int x, int, int) {
                            return x > 3000 && x / 2 % 2 ? 255 : 0;
                        }});
    for (const QString& path : {tiff, pack(tiff)}) {
        const LayerId id = load(path);
        view().zoomToExtent({500000, 500020, North - 5, North + 5});
        settle();
        const double target = 500000 + 3503 * 0.5;
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, PixelOf(view(), target, North),
              Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseMove, {200, 200}, Qt::LeftButton);
        EXPECT_TRUE(waitUntil([&] { return Shows(view(), target, North, Qt::white); }));
        context().layers.removeLayerById(id);
    }
}

TEST_F(PlanarRasterTest, AMovingViewNeverRunsOutOfGround)
{
    const QString tiff =
        write("a.tif", {.width = 6000, .height = 300, .value = [](int, int, int) { return 200; }});
    const auto holes = [&] {
        return AreaOf(view().captureImage(), [](QColor c) { return c.red() < 190; });
    };
    const QSize size = view().size();
    for (const QString& path : {tiff, pack(tiff)}) {
        const LayerId id = load(path);
        view().zoomToExtent({501400, 501440, 3399920, 3399930});
        settle();
        EXPECT_TRUE(holes().isEmpty());
        // No events run meanwhile, so nothing is read.
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, {10, 90}, Qt::LeftButton);
        for (int x = 10; x < 20 * size.width(); x += size.width() / 2) {
            mouse(ViewKind::Planar, QEvent::MouseMove, QPointF(x, 90), Qt::LeftButton);
            ASSERT_TRUE(holes().isEmpty()) << path.toStdString() << x;
        }
        mouse(ViewKind::Planar, QEvent::MouseButtonRelease, {10, 90}, Qt::LeftButton);
        view().zoomToExtent({501400, 501520, 3399900, 3399950});
        EXPECT_TRUE(holes().isEmpty()) << path.toStdString();
        context().layers.removeLayerById(id);
    }
}

TEST_F(PlanarRasterTest, APictureHasItsOwnColoursHoweverItIsStored)
{
    for (const ColourCase& file : ColourCases()) {
        file.write({}, folder->utf8Path("a.tif"));
        const LayerId id = load(folder->path("a.tif"));
        settle();
        const auto* texel = controller().layer(id)->textureImage()->data(30, 30);
        EXPECT_THAT(std::span(texel, 4),
                    testing::ElementsAre(file.colour[0], file.colour[1], file.colour[2], 255))
            << file.name;
        context().layers.removeLayerById(id);
    }
}

TEST_F(PlanarRasterTest, ALargePictureWithoutLevelsGetsThemForTheNextStart)
{
    const QString wide = write(
        "wide.tif",
        {.width = 8400, .height = 60, .value = [](int, int, int band) { return band ? 0 : 255; }});
    load(wide);
    EXPECT_TRUE(waitUntil([&] { return IsDisplayPyramidReady(wide.toStdString()); }));
    runQueuedCalls();
    EXPECT_TRUE(shows(Qt::red, 500100, 3399990));
    restart(); // while another may be on its way
    load(wide);
    EXPECT_TRUE(shows(Qt::red, 500100, 3399990));
}

TEST_F(PlanarRasterTest, TwoSheetsThatTouchJoinWithoutATrace)
{
    for (const double left : {500000.0, 500100.0})
        load(write(QString("sheet%1.tif").arg(left),
                   {.width = 200,
                    .height = 200,
                    .bands = 1,
                    .type = GDT_Float32,
                    .geoTransform = {left, 0.5, 0, North, 0, -0.5},
                    .value = [](int, int y, int) { return 50 + y; }}),
             LayerKind::Dsm);
    view().zoomToExtent({500080, 500120, North - 60, North - 40});
    settle();
    const QImage image = view().captureImage();
    const int row = image.height() / 2;
    for (int x = 0; x < image.width(); ++x)
        ASSERT_TRUE(Resembles(image.pixelColor(x, row), image.pixelColor(0, row))) << x;
}

TEST_F(PlanarRasterTest, TransparentPixelsShowTheLayerBelow)
{
    const LayerId below = load(writePlain("below.tif", 2));
    const auto redAtRight = [](int x, int, int band) { return x >= 32 && band % 3 == 0 ? 255 : 0; };
    for (const QString& path :
         {write("alpha.tif",
                {.bands = 4, .options = {"PHOTOMETRIC=RGB", "ALPHA=YES"}, .value = redAtRight}),
          write("nodata.tif", {.noData = 0, .value = redAtRight})}) {
        const LayerId id = load(path);
        context().layers.tree(ViewKind::Planar).moveLayerToBottom(below);
        EXPECT_TRUE(shows(Qt::blue, East - 8) && shows(Qt::red, East + 8)) << path.toStdString();
        context().layers.removeLayerById(id);
    }
}

TEST_F(PlanarRasterTest, NoDarkLineRunsAroundAHole)
{
    const auto white = [](int, int, int) { return 255; };
    const LayerId below = load(write("below.tif", {.value = white}));
    load(write("hole.tif",
               {.noData = 0, .value = [](int x, int, int) { return x < 30 ? 0 : 255; }}));
    context().layers.tree(ViewKind::Planar).moveLayerToBottom(below);
    view().zoomToExtent({East - 3, East + 3, North - 2, North + 2});
    settle();
    const QImage image = view().captureImage();
    EXPECT_TRUE(AreaOf(image, [](QColor c) { return c.red() < 250; }).isEmpty());
}

TEST_F(PlanarRasterTest, AScaledSurfaceLooksLikeItsHeightsAndTwoAreFeathered)
{
    const LayerId plain =
        load(write("plain.tif", {.bands = 1,
                                 .type = GDT_Float32,
                                 .value = [](int x, int, int) { return 80 + (x - 32) * 0.25; }}),
             LayerKind::Dsm);
    const auto texels = [&](const LayerId& id) {
        settle();
        const osg::Image* image = controller().layer(id)->textureImage();
        return QByteArray(reinterpret_cast<const char*>(image->data()),
                          image->getTotalSizeInBytes());
    };
    const QByteArray alone = texels(plain);
    {
        const auto dataset = TestRaster{
            .bands = 1, .type = GDT_Int16, .noData = -32768, .value = [](int x, int, int) {
                return (x - 32) * 25;
            }}.Write(folder->utf8Path("a.jdem"));
        dataset->GetRasterBand(1)->SetScale(0.01);
        dataset->GetRasterBand(1)->SetOffset(80);
    }
    const LayerId scaled = load(folder->path("a.jdem"), LayerKind::Dsm);
    EXPECT_EQ(texels(scaled), texels(plain));
    EXPECT_EQ(texels(plain)[3], 5); // the corner's alpha
    context().layers.setLayerVisible(scaled, false);
    EXPECT_EQ(texels(plain), alone);
}

TEST_F(PlanarRasterTest, AFileThatCannotBeShownGetsAMessage)
{
    const std::pair<QString, const char*> cases[] = {
        {folder->write("a.JQF", "x"), "旧后缀不再支持"},
        {folder->write("b.tif", "no picture"), "GDALOpen 失败"},
        {folder->write("c.jdom", "no package"), "JDOM 打开失败"},
        {write("d.tif", {.geoTransform = {0, 1, 1, 0, 1, 1}}), "影像尺寸无效"},
        {write("e.tif", {.geoTransform = {117, 1e-4, 0, 31, 0, -1e-4}, .epsg = 4326}),
         "影像以经纬度（度）为坐标"},
        {write("f.tif", {.geoTransform = {117, 1e-4, 0, 31, 0, -1e-4}, .epsg = 0}),
         "影像以经纬度（度）为坐标"},
    };
    for (const auto& [path, reason] : cases) {
        ModalAnswers answers;
        answers.choose(path);
        run(Command::PlanarDom);
        EXPECT_EQ(answers.lastBox().title, "DOM 加载失败");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr(reason));
        EXPECT_THAT(log(), HasSubstr(reason));
    }
    EXPECT_FALSE(
        controller().loadPlanarImageLayer(folder->path("none.tif"), LayerKind::Dom, "test"));
    EXPECT_THAT(log(), HasSubstr("加载失败：文件不存在"));
    EXPECT_THAT(layerIds(ViewKind::Planar), testing::IsEmpty());
}

TEST_F(PlanarRasterTest, ADeclarationInDegreesHidesNoPictureInMetres)
{
    load(write("declared.tif", {.epsg = 4326}));
    const QString silent = write("silent.tif", {.epsg = 0});
    folder->write("silent.prj", "EPSG:4326");
    load(silent);
    load(pack(silent));
    EXPECT_THAT(layerIds(ViewKind::Planar), testing::SizeIs(3));
}

TEST_F(PlanarRasterTest, DamagedPixelsAreReportedAndNotReadForEver)
{
    const QString tiff = write("a.tif", {.width = 600,
                                         .height = 600,
                                         .options = {"COMPRESS=DEFLATE"},
                                         .value = [](int x, int y, int) { return x * y % 251; }});
    for (const QString& path : {pack(tiff), tiff}) {
        QByteArray bytes = ReadBytes(path);
        std::fill_n(bytes.begin() + bytes.size() / 3, bytes.size() / 3, '\x55');
        WriteBytes(path, bytes);
        load(path);
    }
    settle();
    EXPECT_TRUE(waitForLoads());
    EXPECT_THAT(log(),
                testing::AllOf(HasSubstr("二维 JDOM 后台读取失败"),
                               HasSubstr("二维 TIFF 后台读取失败"), HasSubstr("影像加载失败")));
}

TEST_F(PlanarRasterTest, TwoViewsThatLeadInTurnKeepTheirScale)
{
    ViewArea& views = context().views;
    views.enterDualView();
    views.dualViewSplitter().setSizes({200, 400});
    runQueuedCalls();
    const auto follow = [&](ViewKind leader, ViewKind follower) {
        const auto seen = views.hooks(leader).visibleExtent().value();
        views.hooks(follower).followExtent(seen, views.window(leader)->width());
        return seen.Width();
    };
    const double width = follow(ViewKind::Planar, ViewKind::Projected);
    follow(ViewKind::Projected, ViewKind::Planar);
    EXPECT_NEAR(follow(ViewKind::Planar, ViewKind::Projected), width, width * 1e-6);
}

} // namespace
