#include "../LayerMoves.h"
#include "VectorTest.h"
#include "Walk.h"
#include "coordinates/ProjReference.h"
#include "osgb/MadeUpModel.h"

#include <QLineEdit>

using namespace Terrolan;
using namespace JqTest;

namespace {

/// Places are thousandths of a degree east and north of a corner.
constexpr double West = 103, South = 31, Unit = 0.001;
const QPointF Places[] = {{1, 1}, {3, 1}, {5, 1}, {1, 3}, {3, 3}, {5, 3}, {1, 5}, {3, 5}, {5, 5}};

/// A sloping piece of terrain, which may have a hole.
struct Package {
    QString name;
    QRectF area;
    double height = 0;
    QRectF hole;
    bool isAway = false; // with its disk

    double heightAt(QPointF at) const { return height + 8 * (at.x() - at.y()); }
    bool covers(QPointF at) const { return area.contains(at) && !hole.contains(at); }
};

/// What a KML file draws: each file has a row of the places, and a kind, to itself.
struct Mark {
    int place = 0;
    double height = 0;
    QString heightMode; // empty for a mark on the ground
};

struct KmlFile {
    QString name;
    int row;
    Mark mark;
};

/// The plane of the projected views, as PROJ has it.
const std::string ToPlane = "+step +proj=tmerc +lon_0=102 +x_0=500000 " + Reference::Cgcs2000;

osg::Vec3d InPlane(QPointF at)
{
    static const Reference toPlane(Reference::FromDegrees + ToPlane);
    const auto place = toPlane({South + at.y() * Unit, West + at.x() * Unit, 0});
    return {place.x, place.y, 0};
}

QPointF FromPlane(double east, double north)
{
    static const Reference fromPlane("+step +inv " + ToPlane.substr(6) +
                                     "+step +proj=unitconvert +xy_in=rad +xy_out=deg");
    const auto place = fromPlane({east, north, 0});
    return {(place.x - West) / Unit, (place.y - South) / Unit};
}

/// A level sheet in the air, above all terrain. The two lie side by side, and their places beside
/// them are nearer than their corners.
struct Model {
    QString name;
    double east; // of the middle place, in metres
    double height;
    bool isLoaded = false, isShown = false;

    static constexpr double Side = 294;

    osg::Vec3d corner() const
    {
        return InPlane(Places[4]) + osg::Vec3d(east - Side / 2, -Side / 2, height);
    }
    bool covers(QPointF at, double margin = 0) const
    {
        const osg::Vec3d inside = InPlane(at) - corner();
        return std::min(inside.x(), inside.y()) > -margin &&
               std::max(inside.x(), inside.y()) < Side + margin;
    }
};

struct TerrainLayer {
    Package* package;
    bool visible = true;
    bool isServed = true;
};

struct MarkLayer {
    KmlFile* file;
    LayerId id;
    Mark mark; // as the file had it when it was read
    bool visible = true;
};

/// Terrain is converted, loaded, stacked, hidden and converted again, and oblique models and KML
/// files come and go, over several starts of the program. The ground must have the height of the
/// model there, else of the highest package, and each mark must lie where its file says, on that
/// ground.
class GlobeDay : public VectorTest, public Walk {
    using enum ViewKind;

public:
    explicit GlobeDay(unsigned day) : Walk(&answers)
    {
        SetUp();
        context().window.resize(480, 400);
        for (Package& package : packages)
            convert(package);
        for (KmlFile& file : files) { // in the west, on the first model or beside it in the east
            file.mark.place = 3 * file.row + int(day % 3);
            write(file);
        }
        loadTerrain(packages[0]);
        loadModel(models[0]);
        for (KmlFile& file : files)
            loadMarks(file, Globe);
        step("加载地形", 5, [this] { loadTerrain(packages[pick(3)]); });
        step("重新转换地形", 3, [this] {
            if (Package& package = packages[pick(3)]; !package.isAway)
                convert(package);
        });
        step("加载 KML", 6, [this] {
            loadMarks(files[pick(3)], std::array{Planar, Projected, Globe, Globe}[pick(4)]);
        });
        step("改正 KML", 3, [this] { correct(files[pick(3)]); });
        step("重新加载 KML", 3, [this] { reload(); });
        step("显示或隐藏地形", 4, [this] { toggleTerrain(); });
        step("显示或隐藏 KML", 3, [this] { toggleMarks(); });
        step("调整地形顺序", 4, [this] { moveTerrain(); });
        step("删除地形", 2, [this] { removeTerrain(); });
        step("删除 KML", 2, [this] { removeMarks(); });
        step("整类操作", [this] { changeCategory(); });
        step("缩放至图层", [this] { zoom(); });
        step("看一眼平面", [this] { context().views.setCurrentView(Planar); });
        step("换个角度", 2, [this] {
            range = any(std::array{1200., 1800.});
            pitch = any(std::array{-90., -75.});
        });
        step("加载模型", 4, [this] { loadModel(models[pick(2)]); });
        step("显示或隐藏模型", 2, [this] { toggleModel(models[pick(2)]); });
        step("删除模型", [this] { removeModel(models[pick(2)]); });
        step("加载地表", 2, [this] { loadSurface(); });
        step("显示或隐藏地表", [this] { toggleSurface(); });
        step("拔下或接上磁盘", [this] { unplug(); });
        step("重新启动", 2, [this] { startAgain(); });
    }
    ~GlobeDay() override
    {
        window.reset();
        TearDown();
    }

private:
    void TestBody() override {}

    // Files

    void convert(Package& package)
    {
        package.height = 100 + 20 * double(pick(8));
        note(package.name + ' ' + QString::number(package.height));
        const osg::Vec3d corner = InPlane(package.area.bottomLeft());
        const double left = corner.x() - 10, top = corner.y() + 10, pixel = 2.5;
        TestRaster{.width = int(package.area.width() * 42),
                   .height = int(package.area.height() * 50),
                   .bands = 1,
                   .type = GDT_Float32,
                   .geoTransform = {left, pixel, 0, top, 0, -pixel},
                   .epsg = 4543,
                   .noData = -1,
                   .value =
                       [&](int column, int row, int) {
                           const QPointF at =
                               FromPlane(left + pixel * (column + 0.5), top - pixel * (row + 0.5));
                           return package.covers(at) ? package.heightAt(at) : -1;
                       }}
            .Write(home.utf8Path(package.name + ".tif"));
        VectorTest::convert(home.path(package.name + ".tif"), "三维地球地形（经纬度分层）",
                            answers);
        const auto shown = std::ranges::find(terrain, &package, &TerrainLayer::package);
        const bool isShown = shown != terrain.end() && shown->visible;
        EXPECT_TRUE(waitUntil(
            [&] { return !isShown || !globe().scene().isLocalJqtOutdated(pathOf(package)); }));
    }

    void correct(KmlFile& file)
    {
        file.mark.place = 3 * file.row + int(pick(3));
        file.mark.heightMode = QStringList{"", "absolute", "relativeToGround"}[pick(3)];
        file.mark.height = std::map<QString, double>{
            {"absolute", 450}, {"relativeToGround", 60}}[file.mark.heightMode];
        note(file.name + QString(" (%1) %2").arg(file.mark.place).arg(file.mark.heightMode));
        write(file);
    }

    void write(const KmlFile& file)
    {
        const QString geometry = QStringList{
            "<Point>%1<coordinates>%2</coordinates></Point>",
            "<LineString>%1<coordinates>%2 %3</coordinates></LineString>",
            "<Polygon>%1<outerBoundaryIs><LinearRing><coordinates>%2 %3 %4 %2</coordinates>"
            "</LinearRing></outerBoundaryIs></Polygon>"}[file.row];
        QString text = "<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Document><Placemark>" +
                       geometry + "</Placemark></Document></kml>";
        text = text.arg(file.mark.heightMode.isEmpty()
                            ? ""
                            : "<altitudeMode>" + file.mark.heightMode + "</altitudeMode>");
        for (const QPointF vertex : verticesOf(file, file.mark))
            text = text.arg(QString("%1,%2,%3")
                                .arg(West + vertex.x() * Unit, 0, 'f', 9)
                                .arg(South + vertex.y() * Unit, 0, 'f', 9)
                                .arg(file.mark.height));
        home.write(file.name + ".kml", text.toUtf8());
    }
    /// The first one is the mark's place.
    static std::vector<QPointF> verticesOf(const KmlFile& file, const Mark& mark)
    {
        const QPointF at = Places[mark.place];
        std::vector vertices{at, at + QPointF(0.4, 0), at + QPointF(0.4, -0.3)};
        vertices.resize(file.row + 1);
        return vertices;
    }

    QString pathOf(const Package& package) const { return home.path(package.name + ".jdem"); }
    LayerId idOf(const Package& package) const
    {
        return {Globe, LayerKind::Terrain, pathOf(package)};
    }
    QTreeWidgetItem& item(const TerrainLayer& layer) const
    {
        return layerItem(idOf(*layer.package));
    }
    QTreeWidgetItem& item(const MarkLayer& layer) const { return layerItem(layer.id); }

    // Terrain

    void loadTerrain(Package& package)
    {
        if (package.isAway)
            return;
        note(package.name);
        answers.choose(pathOf(package));
        run(Command::LoadTerrain);
        EXPECT_EQ(context().views.currentView(), Globe);
        serveSaved();
        auto known = std::ranges::find(terrain, &package, &TerrainLayer::package);
        if (known == terrain.end())
            known = terrain.insert(terrain.begin(), {&package});
        known->visible = known->isServed = true;
    }
    /// As the globe does when it is built.
    void serveSaved()
    {
        if (std::exchange(isGlobeBuilt, true))
            return;
        for (TerrainLayer& layer : terrain)
            layer.isServed = !layer.package->isAway;
    }

    TerrainLayer* anyTerrain()
    {
        if (terrain.empty())
            return nullptr;
        TerrainLayer& layer = terrain[pick(terrain.size())];
        note(layer.package->name);
        return &layer;
    }

    void toggleTerrain()
    {
        TerrainLayer* layer = anyTerrain();
        if (!layer)
            return;
        const bool shows = !layer->visible;
        item(*layer).setCheckState(0, shows ? Qt::Checked : Qt::Unchecked);
        if (shows && !isGlobeBuilt)
            serveSaved();
        if (shows && !layer->package->isAway)
            layer->isServed = true;
        layer->visible = shows && layer->isServed;
    }

    void moveTerrain()
    {
        TerrainLayer* layer = anyTerrain();
        if (!layer)
            return;
        const QTreeWidgetItem& moved = item(*layer);
        const QString command = MoveInCategory<TerrainLayer>(terrain, layer, oneIn(2), oneIn(2));
        note(command);
        if (!command.isEmpty())
            chooseInMenus(moved, {command});
    }

    void removeTerrain()
    {
        if (const TerrainLayer* layer = anyTerrain()) {
            chooseInMenus(item(*layer), {"删除"});
            terrain.erase(terrain.begin() + (layer - terrain.data()));
        }
    }

    void unplug()
    {
        Package& package = packages[pick(3)];
        const QString path = pathOf(package), away = path + ".away";
        note(package.name);
        EXPECT_TRUE(QFile::rename(package.isAway ? away : path, package.isAway ? path : away));
        package.isAway = !package.isAway;
    }

    // Oblique models

    QTreeWidgetItem& item(const Model& model) const
    {
        return layerItem(
            {Globe, LayerKind::Osgb, home.path(model.name + '/' + model.name + ".json")});
    }

    void loadModel(Model& model)
    {
        note(model.name);
        if (!QFile::exists(home.path(model.name)))
            MadeUpModel{.origin = model.corner(),
                        .epsg = 4543,
                        .blocksPerSide = 1,
                        .blockSize = Model::Side,
                        .mixedWinding = false,
                        .height = [](double, double) { return 0; }}
                .WriteTo(home.utf8Path(model.name));
        answers.choose(home.path(model.name));
        run(Command::GlobeOsgbFolder);
        EXPECT_TRUE(waitForLoads());
        EXPECT_EQ(context().views.currentView(), Globe);
        serveSaved();
        model.isLoaded = model.isShown = true;
    }

    void toggleModel(Model& model)
    {
        if (!model.isLoaded)
            return;
        note(model.name);
        model.isShown = !model.isShown;
        item(model).setCheckState(0, model.isShown ? Qt::Checked : Qt::Unchecked);
    }

    void removeModel(Model& model)
    {
        if (!std::exchange(model.isLoaded, false))
            return;
        note(model.name);
        chooseInMenus(item(model), {"删除"});
        model.isShown = false;
    }

    /// From the eye. At its edges it may be.
    bool isBehindModel(QPointF at, double height) const
    {
        const osg::Camera& camera = *globe().window().viewer()->getCamera();
        const auto eye = *::Globe::ToGeographic(camera.getInverseViewMatrix().getTrans());
        const QPointF from((eye.longitude - West) / Unit, (eye.latitude - South) / Unit);
        return std::ranges::any_of(models, [&](const Model& model) {
            const double share = (eye.height - model.height) / (eye.height - height);
            return model.isShown && model.height > height + 5 &&
                   model.covers(from + (at - from) * share, 5);
        });
    }

    // KML

    void loadMarks(KmlFile& file, ViewKind view)
    {
        note(file.name + QStringList{" 平面", " 投影三维", " 地球"}[int(view)]);
        answers.choose(home.path(file.name + ".kml"));
        if (view != Globe)
            answers.inDialog([](QDialog& dialog) { press(dialog, "直接采用推荐坐标系"); });
        run(std::array{Command::LoadKmlToPlanar, Command::LoadKmlToProjected,
                       Command::LoadKmlToGlobe}[int(view)]);
        EXPECT_TRUE(waitForLoads());
        EXPECT_EQ(context().views.currentView(), view);
        if (view == Globe)
            serveSaved();
        marks.push_back({&file, {view, LayerKind::Kml, QString::number(++lastNumber)}, file.mark});
    }

    MarkLayer* anyMarks()
    {
        if (marks.empty())
            return nullptr;
        MarkLayer& layer = marks[pick(marks.size())];
        note(layer.id.toText());
        return &layer;
    }

    void reload()
    {
        if (MarkLayer* layer = anyMarks()) {
            chooseInMenus(item(*layer), {"重新加载"});
            EXPECT_TRUE(waitForLoads());
            layer->mark = layer->file->mark;
        }
    }

    void toggleMarks()
    {
        if (MarkLayer* layer = anyMarks()) {
            layer->visible = !layer->visible;
            item(*layer).setCheckState(0, layer->visible ? Qt::Checked : Qt::Unchecked);
        }
    }

    void removeMarks()
    {
        if (const MarkLayer* layer = anyMarks()) {
            chooseInMenus(item(*layer), {"删除"});
            marks.erase(marks.begin() + (layer - marks.data()));
        }
    }

    /// The globe's KML layers.
    void changeCategory()
    {
        const auto isHere = [](const MarkLayer& layer) { return layer.id.view == Globe; };
        const auto first = std::ranges::find_if(marks, isHere);
        if (first == marks.end())
            return;
        const QString command = any(std::array<QString, 3>{"显示全部", "隐藏全部", "删除全部"});
        chooseInMenus(*item(*first).parent(), {command});
        if (command == "删除全部")
            std::erase_if(marks, isHere);
        for (MarkLayer& layer : marks)
            if (isHere(layer))
                layer.visible = command == "显示全部";
    }

    // The surface in the projected view

    void loadSurface()
    {
        surfaceHeight = 100 + 20 * double(pick(8));
        note(QString::number(surfaceHeight));
        const osg::Vec3d corner = InPlane({0, 6});
        QFile::remove(home.path("地表.tif"));
        TestRaster{.width = 160,
                   .height = 180,
                   .bands = 1,
                   .type = GDT_Float32,
                   .geoTransform = {corner.x() - 50, 5, 0, corner.y() + 50, 0, -5},
                   .epsg = 4543,
                   .value = [this](int, int, int) { return surfaceHeight; }}
            .Write(home.utf8Path("地表.tif"));
        answers.choose(home.path("地表.tif"));
        run(Command::ProjectedDsm);
        EXPECT_TRUE(waitForLoads());
        hasSurface = showsSurface = true;
    }

    void toggleSurface()
    {
        if (!hasSurface)
            return;
        showsSurface = !showsSurface;
        layerItem({Projected, LayerKind::Dsm, home.path("地表.tif")})
            .setCheckState(0, showsSurface ? Qt::Checked : Qt::Unchecked);
    }

    // The program

    void zoom()
    {
        if (const MarkLayer* layer = anyMarks()) {
            chooseInMenus(item(*layer), {"缩放至图层位置"});
            EXPECT_EQ(context().views.currentView(), layer->id.view);
            if (layer->id.view == Globe)
                serveSaved();
        }
    }

    void startAgain()
    {
        restart();
        context().window.resize(480, 400);
        marks.clear();
        lastNumber = 0;
        isGlobeBuilt = hasSurface = showsSurface = false;
        if (oneIn(2))
            return note("停在平面");
        context().views.setCurrentView(Globe);
        EXPECT_TRUE(waitUntil([&] { return globe().isInitialized(); }));
        serveSaved();
    }

    // The checks

    void check() override
    {
        QStringList listed;
        for (const TerrainLayer& layer : terrain) {
            listed << idOf(*layer.package).toText();
            EXPECT_EQ(item(layer).checkState(0) == Qt::Checked, layer.visible)
                << layer.package->name.toStdString();
        }
        EXPECT_EQ(layerIds(Globe).filter("jqt:"), listed);
        for (const ViewKind view : AllViews)
            EXPECT_EQ(
                layerIds(view).filter("kml").size(),
                std::ranges::count(marks, view, [](const auto& each) { return each.id.view; }));
        for (const MarkLayer& layer : marks)
            EXPECT_EQ(item(layer).checkState(0) == Qt::Checked, layer.visible);
        const ViewKind view = context().views.currentView();
        checkMarks(view, look(view));
        if (view == Globe)
            checkHeights();
    }

    QImage look(ViewKind view)
    {
        const osg::Vec3d low = InPlane({0, 0}), high = InPlane({6, 6});
        if (view == Globe) {
            EXPECT_TRUE(waitUntil([this] { // they come back after the start
                return globe().window().modelRoot().getNumChildren() ==
                       std::ranges::count(models, true, &Model::isLoaded);
            }));
            globe().window().manipulator()->setViewpoint(
                {.focalPoint = {West + 3 * Unit, South + 3 * Unit},
                 .pitch = pitch,
                 .range = range});
            return settledGlobe();
        }
        if (view == Planar) {
            planar().zoomToExtent({low.x(), high.x(), low.y(), high.y()});
        } else {
            projected().zoomToBounds({low.x(), low.y(), 0, high.x(), high.y(), 400});
            tilt(-60);
        }
        return capture(view);
    }

    void checkMarks(ViewKind view, const QImage& image)
    {
        for (int i = 0; i < 9; ++i) {
            const QPointF at = Places[i];
            const double ground = view == Globe ? drawnGroundAt(at)
                                  : hasSurface  ? surfaceHeight
                                                : 0; // also while it is hidden
            const QColor colour =
                view == Globe
                    ? std::array<QColor, 3>{{{0, 217, 255}, {255, 0, 0}, {64, 217, 140}}}[i / 3]
                    : LineRed;
            if (view == Globe && isBehindModel(at, ground))
                continue;
            const auto shows = [&](double height) {
                const QPoint pixel = pixelOf(view, at, height).toPoint();
                return !PixelsOf(image.copy({pixel - QPoint(3, 3), QSize(7, 7)}), colour, 40)
                            .isEmpty();
            };
            const std::string mark = "标记 " + std::to_string(i);
            bool isFree = true;
            for (const MarkLayer& layer : marks) {
                const auto& [place, height, mode] = layer.mark;
                if (layer.id.view != view || !layer.visible || place != i)
                    continue;
                isFree = false;
                if (mode != "absolute")
                    expectNear(mark, shows(ground + height), 1, 0);
                else if (view == Globe) // which needs ground to compare it with
                    expectNear(mark, shows(ground == 0 ? 0 : std::max(height, ground)), 1, 0);
                else
                    expectNear(mark, shows(height), 1, 0);
            }
            if (isFree)
                expectNear(mark, shows(ground), 0, 0);
        }
    }

    QPointF pixelOf(ViewKind view, QPointF at, double height) const
    {
        const osg::Vec3d place = InPlane(at);
        if (view == Planar)
            return PixelOf(planar(), place.x(), place.y());
        if (view == Projected)
            return pixelIn3D({place.x(), place.y(), height});
        const osg::Camera& camera = *globe().window().viewer()->getCamera();
        const osg::Vec3d seen =
            *::Globe::ToGeocentric({West + at.x() * Unit, South + at.y() * Unit, height}) *
            camera.getViewMatrix() * camera.getProjectionMatrix();
        return {globe().window().width() * (1 + seen.x()) / 2,
                globe().window().height() * (1 - seen.y()) / 2};
    }

    /// Nothing beside models and terrain, where the ground falls to 0 over some distance.
    std::optional<double> groundAt(QPointF at) const
    {
        for (const Model& model : models)
            if (model.isShown && model.covers(at))
                return model.height;
        bool isBare = true;
        for (const TerrainLayer& layer : terrain) {
            if (!layer.visible || !layer.isServed)
                continue;
            if (layer.package->covers(at))
                return layer.package->heightAt(at);
            isBare = false;
        }
        return isBare ? std::optional(0.0) : std::nullopt;
    }

    double drawnGroundAt(QPointF at) const
    {
        return groundAt(at).value_or(globe().scene().mapNode()->terrain().heightAt(
            West + at.x() * Unit, South + at.y() * Unit));
    }

    void checkHeights()
    {
        for (const QPointF at : Places) {
            const std::string place = QString("(%1, %2) ").arg(at.x()).arg(at.y()).toStdString();
            if (isBehindModel(at, drawnGroundAt(at)))
                continue;
            const QPointF pixel = pixelOf(Globe, at, drawnGroundAt(at));
            const auto hit = globe().window().pickGeoPoint(pixel).value_or(::Globe::GeoPoint());
            const QPointF seen((hit.longitude - West) / Unit, (hit.latitude - South) / Unit);
            expectNear(place + "位置", QLineF(seen, at).length(), 0, 0.03);
            if (groundAt(at))
                expectNear(place + "高程", hit.height, groundAt(seen).value_or(-1), 0.1);
            mouse(Globe, QEvent::MouseMove, pixel);
            const QString readout = context().messages.readout().section("高程: ", 1);
            expectNear(place + "状态栏", readout.section(' ', 0, 0).toDouble(), hit.height, 0.01);
        }
    }

    ModalAnswers answers;
    Package packages[3] = {
        {"甲", {0, 0, 4, 6}}, {"乙", {2, 0, 4, 6}}, {"丙", {0, 2, 6, 2}, 0, {2.5, 2.5, 1, 1}}};
    KmlFile files[3] = {{"桩", 0, {}}, {"路", 1, {}}, {"田", 2, {}}};
    Model models[2] = {{"西区", 0, 350}, {"东区", Model::Side, 330}};
    std::vector<TerrainLayer> terrain; // from the top of the tree down
    std::vector<MarkLayer> marks;      // in the order of their loading
    int lastNumber = 0;
    bool isGlobeBuilt = false;
    double surfaceHeight = 0;
    bool hasSurface = false, showsSurface = false;
    double range = 1800, pitch = -90;
};

TEST(GlobeWalk, GroundAndMarksAreWhereTheirFilesSay)
{
    TakeWalks<GlobeDay>({.walks = 1, .steps = 15, .firstDay = 6});
}

} // namespace
