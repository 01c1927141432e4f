#include "VectorTest.h"
#include "Walk.h"
#include "coordinates/ProjReference.h"
#include "osgb/MadeUpModel.h"
#include "pointcloud/TestCloud.h"
#include "projected/ProjectedConstraintLines.h"

using namespace Terrolan;
using namespace JqTest;

namespace {

constexpr double Slope = 0.8, PointSpacing = 1.5;

/// One of the things that show the village, or a part of it.
struct Source {
    Command command;
    LayerKind kind;
    QString name;
    QRectF area;
    QRectF heap = {}; // of earth, which only this one has seen
    double heapHeight = 0;
    bool isLoaded = false, isShown = false;

    /// On a hillside.
    double heightAt(QPointF at) const
    {
        return 300 + Slope * at.x() + VillageHeight(at.x(), at.y()) +
               (heap.contains(at) ? heapHeight : 0);
    }
};

/// Metres east and south of the village's corner: in the open, one metre beside walls, on the heap
/// and on the model.
constexpr QPointF Places[] = {{5, 5},   {35, 5}, {8, 60},  {45, 70}, {49, 15}, {55, 31}, {61, 25},
                              {49, 25}, {60, 9}, {31, 15}, {51, 43}, {82, 50}, {95, 20}, {78, 70}};
/// Beside all ground.
constexpr QPointF FarPlaces[] = {{-30, 40}, {60, -25}, {130, 30}, {20, 110}};

/// A surface model, a thinned cloud and an oblique model of a village come and go in the projected
/// view. Drawn vertices and KML files must lie on what is there, close to walls, too, and a line
/// that leaves the ground must go on from where it does.
class GroundDay : public VectorTest, public Walk {
    using enum ViewKind;

public:
    explicit GroundDay(unsigned) : Walk(&answers)
    {
        SetUp();
        context().window.resize(900, 600);
        writeSources();
        load(sources[0]);
        run(Command::DualView);
        finishLayout(context().window);
        lookAtVillage();
        step("加载", 6, [this] { load(sources[pick(3)]); });
        step("显示或隐藏", 5, [this] { toggle(sources[pick(3)]); });
        step("删除", 2, [this] { remove(sources[pick(3)]); });
        step("加载 KML", 4, [this] { loadKml(); });
        step("画线", 5, [this] { draw(); });
    }
    ~GroundDay() override
    {
        window.reset();
        TearDown();
    }

private:
    struct Heights {
        double low = HUGE_VAL, high = -HUGE_VAL;

        void add(const Heights& more)
        {
            low = std::min(low, more.low);
            high = std::max(high, more.high);
        }
        bool isValid() const { return low <= high; }
    };
    struct Vertex {
        QPointF at;
        Heights truth; // from when there was ground for the first time
    };

    void TestBody() override {}

    // The ground

    void writeSources() const
    {
        const auto& [surface, cloud, model] = sources;
        TestRaster dsm = VillageDsm();
        dsm.width = int(surface.area.width() * 4);
        dsm.value = [&](int x, int y, int) {
            return surface.heightAt({(x + 0.5) / 4, (y + 0.5) / 4});
        };
        dsm.Write(home.utf8Path(surface.name));

        // One point in each square: beside a wall, the nearest may be on the roof.
        std::mt19937 random(7);
        std::uniform_real_distribution<double> inSquare(0, PointSpacing);
        CloudPoints points;
        for (double x = cloud.area.left(); x < cloud.area.right(); x += PointSpacing) {
            for (double y = cloud.area.top(); y < cloud.area.bottom(); y += PointSpacing) {
                const QPointF at(x + inSquare(random), y + inSquare(random));
                points.push_back(
                    {.x = 500000 + at.x(), .y = 4400000 - at.y(), .z = cloud.heightAt(at)});
            }
        }
        WriteCloud(home.utf8Path(cloud.name), points);

        MadeUpModel{.origin = {500000 + model.area.left(), 4400000 - model.area.bottom(), 0},
                    .blocksPerSide = 1,
                    .blockSize = model.area.width(),
                    .height =
                        [&](double x, double) {
                            return model.heightAt(model.area.bottomLeft() + QPointF(x, -0.01));
                        }}
            .WriteTo(home.utf8Path(model.name));
    }

    QTreeWidgetItem& item(const Source& source) const
    {
        const QString path = home.path(source.name);
        const bool isModel = source.kind == LayerKind::Osgb;
        return layerItem(
            {Projected, source.kind, isModel ? path + '/' + source.name + ".json" : path});
    }

    void load(Source& source)
    {
        note(source.name);
        answers.choose(home.path(source.name));
        run(source.command);
        EXPECT_TRUE(waitUntil([this] {
            return !window->findChild<QProgressDialog*>() &&
                   !window->controllers().pointClouds.isLoading();
        }));
        source.isLoaded = source.isShown = true;
    }
    void toggle(Source& source)
    {
        if (!source.isLoaded)
            return;
        note(source.name);
        source.isShown = !source.isShown;
        item(source).setCheckState(0, source.isShown ? Qt::Checked : Qt::Unchecked);
    }
    void remove(Source& source)
    {
        if (!source.isLoaded)
            return;
        note(source.name);
        chooseInMenus(item(source), {"删除"});
        source.isLoaded = source.isShown = false;
    }

    /// The highest that these sources have there, and all about it within the distance that they
    /// can tell apart: a pixel, or a few points where only the cloud counts.
    Heights groundAt(QPointF at, bool Source::*counts) const
    {
        const auto& [surface, cloud, model] = sources;
        const auto covers = [&](const Source& source, QPointF place) {
            return source.*counts && source.area.contains(place);
        };
        if (!covers(surface, at) && !covers(cloud, at) && !covers(model, at))
            return {};
        const auto isNear = [&](const QRectF& area) {
            return area.marginsAdded({3, 3, 3, 3}).contains(at);
        };
        const bool byCloud = covers(cloud, at) &&
                             ((!covers(surface, at) && !covers(model, at)) || isNear(cloud.heap));
        const double reach = byCloud ? 2 * PointSpacing : 0.4;
        Heights found;
        for (int i = 0; i < 13 * 13; ++i) {
            const QPointF place = at + QPointF(i % 13 - 6, i / 13 - 6) * reach / 6;
            double highest = -HUGE_VAL;
            for (const Source& source : sources)
                if (covers(source, place))
                    highest = std::max(highest, source.heightAt(place));
            if (std::isfinite(highest))
                found.add({highest, highest});
        }
        return found;
    }

    // What lies on it

    void draw()
    {
        std::vector<Vertex> line;
        run(Command::DrawLine);
        for (auto count = 2 + pick(4); count > 0; --count) {
            const QPointF at = Places[pick(std::size(Places))];
            if (!line.empty() && line.back().at == at)
                continue;
            note(QString("(%1, %2)").arg(at.x()).arg(at.y()));
            clickAt(at.x(), at.y());
            line.push_back({at, groundAt(at, &Source::isShown)});
            for (const auto& other : drawn) // it snaps to what is there
                for (const Vertex& vertex : other)
                    if (vertex.at == at && !line.back().truth.isValid())
                        line.back().truth = vertex.truth;
        }
        run(Command::FinishLine);
        if (line.size() > 1)
            drawn.push_back(line);
    }

    /// Marks and lines in any order, some of them beside the ground.
    void loadKml()
    {
        const Reference toDegrees("+step +inv +proj=tmerc +lon_0=117 +x_0=500000 " +
                                  Reference::Cgcs2000 +
                                  "+step +proj=unitconvert +xy_in=rad +xy_out=deg");
        QString text = "<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Document>";
        for (int feature = 0; feature < 4; ++feature) {
            const QString shape = oneIn(3) ? "Point" : "LineString";
            text += "<Placemark><" + shape + "><coordinates>";
            for (int vertex = shape == "Point"; vertex < 2; ++vertex) {
                const QPointF at = oneIn(3) ? FarPlaces[pick(std::size(FarPlaces))]
                                            : Places[pick(std::size(Places))];
                note(QString("(%1, %2)").arg(at.x()).arg(at.y()));
                const auto place = toDegrees({500000 + at.x(), 4400000 - at.y(), 0});
                text += QString("%1,%2 ").arg(place.x, 0, 'f', 9).arg(place.y, 0, 'f', 9);
            }
            text += "</coordinates></" + shape + "></Placemark>";
        }
        answers.choose(home.write("村.kml", (text + "</Document></kml>").toUtf8()));
        answers.inDialog([](QDialog& dialog) { press(dialog, "直接采用推荐坐标系"); });
        run(Command::LoadKmlToProjected);
        EXPECT_TRUE(waitForLoads());
        lookAtVillage();
    }

    // The checks

    void check() override
    {
        const auto& lines = window->controllers().drawing.lines();
        ASSERT_EQ(lines.size(), drawn.size());
        for (std::size_t i = 0; i < drawn.size(); ++i) {
            ASSERT_EQ(lines[i].points.size(), drawn[i].size());
            for (std::size_t k = 0; k < drawn[i].size(); ++k) {
                Vertex& vertex = drawn[i][k];
                if (!vertex.truth.isValid())
                    vertex.truth = groundAt(vertex.at, &Source::isShown);
                expectWithin("画的节点", vertex.at, lines[i].points[k].z,
                             vertex.truth.isValid() ? vertex.truth : Heights{0, 0}, 0.5);
            }
        }

        const auto& overlay = projected().lines().constraintOverlay();
        for (const osg::Vec3d& mark : overlay.points)
            checkKml({mark});
        for (std::size_t i = drawn.size(); i < overlay.polylines.size(); ++i)
            checkKml(overlay.polylines[i]);
    }

    /// What is hidden still counts while nothing else is shown.
    void checkKml(const Polyline& line)
    {
        const bool isAnyShown = std::ranges::any_of(sources, &Source::isShown);
        std::vector<Heights> ground;
        for (const osg::Vec3d& vertex : line)
            ground.push_back(
                groundAt(placeOf(vertex), isAnyShown ? &Source::isShown : &Source::isLoaded));
        for (std::size_t i = 0; i < line.size(); ++i) {
            Heights truth = ground[i];
            double tolerance = 0.5;
            if (!truth.isValid()) { // between where it leaves the ground and where it comes back
                tolerance = 10 * Slope;
                const auto after =
                    std::ranges::find_if(ground.begin() + long(i), ground.end(), &Heights::isValid);
                const auto before =
                    std::ranges::find_if(ground.rend() - long(i), ground.rend(), &Heights::isValid);
                if (after != ground.end())
                    truth.add(*after);
                if (before != ground.rend())
                    truth.add(*before);
            }
            if (!truth.isValid()) // near others, wherever those are
                truth = std::ranges::any_of(sources, &Source::isLoaded) ? Heights{300, 420}
                                                                        : Heights{0, 0};
            expectWithin("KML", placeOf(line[i]), line[i].z(), truth, tolerance);
        }
    }

    static QPointF placeOf(const osg::Vec3d& vertex)
    {
        return {vertex.x() - 500000, 4400000 - vertex.y()};
    }

    void expectWithin(const char* what, QPointF at, double height, const Heights& truth,
                      double tolerance)
    {
        expectNear(QString("%1 (%2, %3)").arg(what).arg(at.x()).arg(at.y()).toStdString(), height,
                   std::clamp(height, truth.low, truth.high), tolerance);
    }

    ModalAnswers answers;
    Source sources[3] = {
        {Command::ProjectedDsm, LayerKind::Dsm, "地表.tif", {0, 0, 70, 80}},
        {Command::LoadPointCloudToProjected,
         LayerKind::Las,
         "点云.las",
         {40, 0, 60, 80},
         {44, 36, 14, 14},
         5},
        {Command::ProjectedOsgb, LayerKind::Osgb, "模型", {72, 40, 20, 20}, {72, 40, 20, 20}, 3}};
    std::vector<std::vector<Vertex>> drawn;
};

TEST(GroundWalk, LinesAndMarksLieOnWhatIsThere)
{
    TakeWalks<GroundDay>({.walks = 3, .steps = 15});
}

/// A hillside with a knoll and a pond is seen at a slant. Vertices are clicked and dragged on it,
/// past its edges and into the pond. Those beside the ground must say so wherever it matters, the
/// others have its height and no remark.
class SlantedDay : public VectorTest, public Walk {
    using enum ViewKind;

public:
    explicit SlantedDay(unsigned day) : Walk(&answers), rise(0.4 * (int(day % 3) - 1))
    {
        SetUp();
        context().window.resize(900, 600);
        context().views.setCurrentView(Projected);
        TestRaster dsm = VillageDsm();
        dsm.noData = -9999;
        dsm.width = int(area.width() * 4);
        dsm.height = int(area.height() * 4);
        dsm.value = [this](int x, int y, int) {
            const QPointF at((x + 0.5) / 4, (y + 0.5) / 4);
            return pond.contains(at) ? -9999 : heightAt(at);
        };
        dsm.Write(home.utf8Path("山坡.tif"));
        answers.choose(home.path("山坡.tif"));
        run(Command::ProjectedDsm);
        EXPECT_TRUE(waitForLoads());
        finishLayout(context().window);
        turn(-200);
        step("转动", 2, [this] { turn(double(pick(300)) - 150); });
        step("画线", 8, [this] { draw(); });
        step("拖动节点", 5, [this] { drag(); });
        step("保存 DXF", 3, [this] { save(); });
    }
    ~SlantedDay() override
    {
        window.reset();
        TearDown();
    }

private:
    struct Aim {
        QPointF pixel;
        bool isOnGround;
    };

    void TestBody() override {}

    double heightAt(QPointF at) const
    {
        const QPointF aside = at - QPointF(30, 40);
        return 300 - rise * at.y() + 12 * std::exp(-QPointF::dotProduct(aside, aside) / 150);
    }
    QPointF pixelOf(QPointF at) const
    {
        return pixelIn3D({500000 + at.x(), 4400000 - at.y(), heightAt(at)});
    }

    void turn(double pixels)
    {
        note(QString::number(pixels));
        tilt(pixels);
        EXPECT_TRUE(waitUntil([this] { return !projected().requestSurfaceRefinement(); }));
    }

    /// Clearly on the ground or clearly beside it.
    std::optional<Aim> aim()
    {
        const QRectF around = oneIn(3) ? pond : area.marginsAdded({20, 40, 20, 20});
        const QPointF at = around.topLeft() + QPointF(double(pick(std::size_t(around.width()))),
                                                      double(pick(std::size_t(around.height()))));
        const QPointF pixel = pixelOf(at);
        if (!QRectF({}, projected().size()).contains(pixel))
            return {};
        const bool isOnGround = area.marginsRemoved({2, 2, 2, 2}).contains(at) &&
                                !pond.marginsAdded({2, 2, 2, 2}).contains(at);
        for (double x = 0; x <= area.width() && !isOnGround; ++x)
            for (double y = 0; y <= area.height(); ++y)
                if (!pond.contains(QPointF(x, y)) && QLineF(pixelOf({x, y}), pixel).length() < 8)
                    return {};
        note(QString(isOnGround ? "(%1, %2)" : "beside (%1, %2)").arg(at.x()).arg(at.y()));
        return Aim{pixel, isOnGround};
    }

    // What is done

    void draw()
    {
        run(Command::DrawLine);
        const auto& controller = window->controllers().drawing;
        for (auto clicks = 2 + pick(8); clicks > 0; --clicks) {
            const auto at = aim();
            if (!at)
                continue;
            const auto count = controller.unfinishedLine()->points.size();
            click(Projected, at->pixel);
            const auto& points = controller.unfinishedLine()->points;
            if (points.size() > count)
                expectPlaced(points.back(), *at);
            else // the same vertex again, or on the horizon or above it
                EXPECT_TRUE(!at->isOnGround || status().startsWith("已添加点"));
        }
        const auto count = controller.unfinishedLine()->points.size();
        if (count < 2)
            return run(Command::FinishLine);
        run(count > 2 && oneIn(2) ? Command::ClosePolygon : Command::FinishLine);
        const auto beside = countBeside(controller.lines().back().points);
        EXPECT_EQ(status().contains(QString("其中 %1 个没有点到地表").arg(beside)), beside > 0)
            << status().toStdString();
        EXPECT_EQ(status().contains("没有点到地表"), beside > 0) << status().toStdString();
    }

    void drag()
    {
        const auto at = aim();
        const auto& lines = window->controllers().drawing.lines();
        if (!at || lines.empty())
            return;
        const auto before = lines;
        const JqDomain::CoordinatePoint from = any(before.back().points);
        mouse(Projected, QEvent::MouseButtonPress, pixelIn3D({from.x, from.y, from.z}),
              Qt::LeftButton);
        mouse(Projected, QEvent::MouseMove, at->pixel, Qt::LeftButton);
        for (std::size_t i = 0; i < before.size(); ++i) { // another line's may be nearer
            const auto& after = lines[i].points;
            const auto moved = std::ranges::mismatch(after, before[i].points).in1;
            if (moved != after.end())
                expectPlaced(*moved, *at);
        }
        mouse(Projected, QEvent::MouseButtonRelease, at->pixel, Qt::LeftButton);
    }

    void save()
    {
        const auto& lines = window->controllers().drawing.lines();
        if (lines.empty())
            return;
        qsizetype beside = 0;
        for (const auto& line : lines)
            beside += countBeside(line.points);
        answers.choose(home.path("lines.dxf"));
        goesOn(beside > 0, [&] { chooseInMenus(layerItem(lines[0].id), {"保存DXF"}); });
        if (beside > 0) {
            const auto count = QString("有 %1 个节点没有点到地表").arg(beside);
            EXPECT_TRUE(answers.lastBox().text.contains(count)) << beside;
        }
    }

    // The checks

    void expectPlaced(const JqDomain::CoordinatePoint& vertex, const Aim& at)
    {
        const bool isSnapped = std::ranges::count(known, vertex) > 0;
        if (!isSnapped) {
            known.push_back(vertex);
            if (!at.isOnGround)
                besideGround.push_back(vertex);
            const QPointF seen = pixelIn3D({vertex.x, vertex.y, vertex.z});
            expectNear("像素", QLineF(seen, at.pixel).length(), 0, 3);
        }
        EXPECT_EQ(status().contains("没有点到地表"), isBeside(vertex)) << status().toStdString();
    }

    bool isBeside(const JqDomain::CoordinatePoint& vertex) const
    {
        return std::ranges::count(besideGround, vertex) > 0;
    }
    /// A ring's first vertex, which is also its last, counts once.
    qsizetype countBeside(const JqAlgorithm::Polyline& line) const
    {
        return std::ranges::count_if(line, std::bind_front(&SlantedDay::isBeside, this)) -
               (line.front() == line.back() && isBeside(line.front()));
    }

    void check() override
    {
        for (const auto& line : window->controllers().drawing.lines())
            for (const auto& vertex : line.points)
                if (!isBeside(vertex))
                    expectNear("高程", vertex.z, heightAt({vertex.x - 500000, 4400000 - vertex.y}),
                               0.05);
    }

    ModalAnswers answers;
    const QRectF area{0, 0, 100, 80}, pond{55, 25, 22, 22};
    const double rise; // to the north, away from the eye
    std::vector<JqDomain::CoordinatePoint> known, besideGround;
};

TEST(GroundWalk, VerticesBesideTheGroundSaySo)
{
    TakeWalks<SlantedDay>({.walks = 3, .steps = 12});
}

} // namespace
