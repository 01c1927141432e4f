#include "../LayerMoves.h"
#include "../planar/PlanarPictures.h"
#include "ModalAnswers.h"
#include "Walk.h"
#include "WorkbenchTest.h"
#include "pointcloud/TestCloud.h"
#include "projected/Projected3DWidget.h"
#include "raster/TestRaster.h"
#include "workbench/Controllers.h"

#include <QProgressDialog>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;

namespace {

constexpr double West = 500000, North = 3400000, Side = 200;
const QColor Sky(59, 59, 115);
const QColor LowGround(0, 85, 58), HighGround(174, 182, 121);
/// Far enough from all edges for soft seams, and for a slanting look at them.
const QPoint Places[] = {{30, 40},   {100, 40}, {170, 40},  {30, 100}, {100, 100},
                         {170, 100}, {30, 160}, {100, 160}, {170, 160}};

enum Kind { Cloud, Photo, Surface }; // as the tree has them, from the top down
constexpr LayerKind Kinds[] = {LayerKind::Las, LayerKind::Dom, LayerKind::Dsm};

/// A file of one colour; a surface is flat, and has that colour in the plane.
struct Source {
    Kind kind;
    QString name;
    QRect area; // metres east and south of the corner
    QColor colour;
    double height = 0;
};

struct Layer {
    Source* source;
    bool visible = true;
};

/// Overlapping orthophotos, surfaces and clouds are loaded, hidden, moved, removed, corrected and
/// loaded again, in the plane and in 3D. The trees must list them as they lie, and each view must
/// show what is on top, or nothing where there is nothing.
class LayerDay : public WorkbenchTest, public Walk {
public:
    explicit LayerDay(unsigned) : Walk(&answers)
    {
        SetUp();
        context().window.resize(700, 500);
        for (const Source& source : sources)
            write(source);
        for (const ViewKind into : {Projected, Planar})
            for (const int i : {3, 4, 0, 1, 2, 5, 6}) // photos need ground in 3D
                load(sources[i], into);
        step("载入", 5, [this] { loadAny(); });
        step("改正后再次载入", 5, [this] { correct(); });
        step("显示或隐藏", 4, [this] { toggle(); });
        step("调整顺序", 8, [this] { move(); });
        step("删除", 3, [this] {
            if (const Layer* layer = anyLayer()) {
                chooseInMenus(item(*layer), {"删除"});
                layers().erase(layers().begin() + (layer - layers().data()));
            }
        });
        step("整类操作", [this] { changeCategory(); });
        step("换视图", 2, [this] {
            view = anyView();
            context().views.setCurrentView(view);
            note(view == Planar ? "平面" : "三维");
        });
    }
    ~LayerDay() override { TearDown(); }

private:
    void TestBody() override {}

    std::vector<Layer>& layers() { return shown[view]; }
    /// More can go wrong in 3D.
    ViewKind anyView() { return oneIn(3) ? Planar : Projected; }
    auto layersOf(Kind kind)
    {
        return std::ranges::equal_range(layers(), kind, {},
                                        [](const Layer& layer) { return layer.source->kind; });
    }

    /// Each kind as often as the others.
    Layer* anyLayer()
    {
        if (layers().empty())
            return nullptr;
        auto alike = layersOf(Kind(pick(3)));
        while (alike.empty())
            alike = layersOf(Kind(pick(3)));
        Layer& layer = alike[pick(alike.size())];
        note(layer.source->name);
        return &layer;
    }
    LayerId idOf(const Source& source) const
    {
        return {view, Kinds[source.kind], home.path(source.name)};
    }
    QTreeWidgetItem& item(const Layer& layer) const { return layerItem(idOf(*layer.source)); }

    // Files

    void write(const Source& source) const
    {
        const auto& [kind, name, area, colour, height] = source;
        QFile::remove(home.path(name));
        const double west = West + area.x(), north = North - area.y();
        if (kind == Cloud) {
            constexpr int AcrossMetre = 3;
            const int columns = area.width() * AcrossMetre;
            const auto pointAt = [&](std::uint64_t i) {
                return JqDomain::PointCloudPackagePoint{
                    .x = west + double(i % columns) / AcrossMetre,
                    .y = north - double(i / columns) / AcrossMetre,
                    .z = height,
                    .red = std::uint16_t(colour.red() * 257),
                    .green = std::uint16_t(colour.green() * 257),
                    .blue = std::uint16_t(colour.blue() * 257),
                    .hasRgb = true};
            };
            WriteCloudPoints(home.utf8Path(name), columns * area.height() * AcrossMetre, pointAt);
            return;
        }
        TestRaster raster{.width = area.width(),
                          .height = area.height(),
                          .geoTransform{west, 1, 0, north, 0, -1}};
        if (kind == Photo) {
            raster.value = [&](int, int, int band) {
                return std::array{colour.red(), colour.green(), colour.blue()}[band];
            };
        } else { // the strip at the northern edge gives the others' colour its place in the ramp
            raster.bands = 1;
            raster.type = GDT_Float32;
            raster.value = [&](int, int y, int) { return y < 20 ? 50 - height : height; };
        }
        raster.Write(home.utf8Path(name));
    }

    // What the user does

    bool isListed(const Source& source, ViewKind in)
    {
        return std::ranges::count(shown[in], &source, &Layer::source) > 0;
    }
    bool hasGround(const Source& photo)
    {
        return std::ranges::any_of(shown[Projected], [&](const Layer& layer) {
            return layer.source->kind == Surface && layer.source->area.intersects(photo.area);
        });
    }

    void load(Source& source, ViewKind into)
    {
        view = into;
        note(source.name + (view == Planar ? " 平面" : " 三维"));
        const bool fits = view == Planar || source.kind != Photo || hasGround(source);
        constexpr Command Commands[][3] = {
            {Command::LoadPointCloudToPlanar, Command::PlanarDom, Command::PlanarDsm},
            {Command::LoadPointCloudToProjected, Command::ProjectedDom, Command::ProjectedDsm}};
        const auto boxes = answers.boxes().size();
        answers.choose(home.path(source.name));
        run(Commands[view == Projected][source.kind]);
        EXPECT_TRUE(waitUntil([this] {
            return !window->findChild<QProgressDialog*>() &&
                   !window->controllers().pointClouds.isLoading();
        }));
        EXPECT_EQ(answers.boxes().size() - boxes, fits ? 0 : 1)
            << answers.lastBox().text.toStdString();
        if (!fits)
            return context().views.setCurrentView(view);
        EXPECT_EQ(context().views.currentView(), view);

        if (view == Planar && source.kind == Cloud) // it has room for one
            layers().erase(layersOf(Cloud).begin(), layersOf(Cloud).end());
        auto known = std::ranges::find(layers(), &source, &Layer::source);
        if (known == layers().end())
            known = layers().insert(layersOf(source.kind).end(), {&source});
        known->visible = true;
    }

    /// Mostly what isn't there.
    void loadAny()
    {
        view = anyView();
        Source* source = nullptr;
        do
            source = &sources[pick(std::size(sources))];
        while (isListed(*source, view) && !oneIn(4));
        load(*source, view);
    }

    /// Wherever it is shown.
    void correct()
    {
        Source& source = sources[pick(std::size(sources))];
        if (source.kind == Photo && !hasGround(source))
            return;
        if (source.kind == Surface) {
            source.height = 50 - source.height;
            source.colour = source.height < 25 ? LowGround : HighGround;
        } else {
            source.colour = QColor::fromHsv((source.colour.hsvHue() + 60) % 360, 255, 255);
        }
        write(source);
        const ViewKind present = view, other = present == Planar ? Projected : Planar;
        if (isListed(source, other))
            load(source, other);
        load(source, present);
    }

    void toggle()
    {
        if (Layer* layer = anyLayer()) {
            layer->visible = !layer->visible;
            item(*layer).setCheckState(0, layer->visible ? Qt::Checked : Qt::Unchecked);
        }
    }

    void move()
    {
        Layer* layer = anyLayer();
        if (!layer)
            return;
        const QTreeWidgetItem& moved = item(*layer);
        const QString command =
            MoveInCategory<Layer>(layersOf(layer->source->kind), layer, oneIn(2), oneIn(2));
        note(command);
        if (!command.isEmpty())
            chooseInMenus(moved, {command});
    }

    void changeCategory()
    {
        const Layer* layer = anyLayer();
        if (!layer)
            return;
        const auto category = layersOf(layer->source->kind);
        const QString command = any(std::array<QString, 3>{"显示全部", "隐藏全部", "删除全部"});
        chooseInMenus(*item(*layer).parent(), {command});
        if (command == "删除全部")
            layers().erase(category.begin(), category.end());
        else
            for (Layer& each : category)
                each.visible = command == "显示全部";
    }

    // The checks

    void check() override
    {
        QStringList listed;
        for (const Layer& layer : layers()) {
            listed << idOf(*layer.source).toText();
            EXPECT_EQ(item(layer).checkState(0) == Qt::Checked, layer.visible);
        }
        EXPECT_EQ(layerIds(view), listed);

        if (view == Planar)
            planar().zoomToExtent({West, West + Side, North - Side, North});
        else
            projected().zoomToBounds({West, North - Side, 0, West + Side, North, 50});
        QImage image;
        const auto isRight = [&](QPoint at) { return shows(image, at, highestAt(at)); };
        const bool settled = waitUntil(
            [&] {
                image = capture(view);
                return std::ranges::all_of(Places, isRight);
            },
            std::chrono::seconds(10));
        for (const QPoint at : Places) {
            const std::string place = QString("(%1, %2) ").arg(at.x()).arg(at.y()).toStdString();
            const Layer* highest = highestAt(at);
            expectNear(place + (highest ? highest->source->name.toStdString() : "nothing") +
                           " is on top",
                       isRight(at), 1, 0);
            if (const Layer* surface = top(Surface, at); surface && view == Projected) {
                const Layer* cloud = top(Cloud, at); // which lies above
                expectNear(place + "height",
                           projected().groundHeight(West + at.x(), North - at.y()).value_or(-1),
                           (cloud ? cloud : surface)->source->height, 0.01);
            }
        }
        EXPECT_TRUE(settled);
    }

    const Layer* top(Kind kind, QPoint at)
    {
        for (const Layer& layer : layersOf(kind))
            if (layer.visible && layer.source->area.contains(at))
                return &layer;
        return nullptr;
    }
    /// A photo needs ground in 3D.
    const Layer* highestAt(QPoint at)
    {
        const Layer* surface = top(Surface, at);
        const Layer* photo = view == Planar || surface ? top(Photo, at) : nullptr;
        const Layer* cloud = top(Cloud, at);
        return cloud ? cloud : photo ? photo : surface;
    }

    bool shows(const QImage& image, QPoint at, const Layer* highest)
    {
        const double east = West + at.x(), north = North - at.y();
        if (view == Planar)
            return Resembles(image.pixelColor(PixelOf(planar(), east, north).toPoint()),
                             highest ? highest->source->colour : Qt::black);

        const Layer* ground =
            highest && highest->source->kind == Photo ? top(Surface, at) : highest;
        const osg::Vec3d place = osg::Vec3d(east, north, ground ? ground->source->height : 0) *
                                 projected().viewProjectionMatrix();
        const QColor seen = image.pixelColor(int(image.width() * (1 + place.x()) / 2),
                                             int(image.height() * (1 - place.y()) / 2));
        if (!highest)
            return Resembles(seen, Sky) || Resembles(seen, Qt::black); // the latter around clouds
        return highest->source->kind == Surface ? seen.hsvSaturation() < 20
                                                : Resembles(seen, highest->source->colour);
    }

    OsgPlanarWidget& planar() const { return context().views.view<OsgPlanarWidget>(); }
    Projected3DWidget& projected() const { return context().views.view<Projected3DWidget>(); }

    ModalAnswers answers;
    Source sources[7] = {{Photo, "甲.tif", {0, 0, 130, 200}, Qt::red},
                         {Photo, "乙.tif", {70, 0, 130, 200}, Qt::blue},
                         {Photo, "丙.tif", {0, 70, 200, 60}, Qt::yellow},
                         {Surface, "低.tif", {0, 0, 200, 130}, LowGround, 10},
                         {Surface, "高.tif", {0, 70, 200, 130}, HighGround, 40},
                         {Cloud, "晨.las", {70, 10, 60, 60}, Qt::cyan, 45},
                         {Cloud, "暮.las", {70, 70, 60, 60}, Qt::magenta, 45}};
    std::map<ViewKind, std::vector<Layer>> shown; // from the top of the tree down
    ViewKind view = Planar;
};

TEST(LayerWalk, EachViewShowsWhatIsOnTop)
{
    TakeWalks<LayerDay>({.walks = 1, .steps = 40});
}

} // namespace
