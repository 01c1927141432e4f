#include "VectorTest.h"
#include "Walk.h"
#include "raster/RasterFootprint.h"

#include <QDoubleSpinBox>

using namespace Terrolan;
using namespace JqTest;

namespace {

/// Metres along the district's two axes. What is narrower than a metre is a wall.
struct Thing {
    QRectF area;
    double height = 0;

    bool isWall() const { return std::min(area.width(), area.height()) < 1; }
    bool operator==(const Thing&) const = default;
};

/// Twelve lots, each with a house, a wall or nothing.
struct Site {
    QString name;
    double offset;
    std::vector<Thing> things;
    bool isLoaded = false;

    QRectF area() const { return {offset, 0, 100, 78}; }
    static constexpr double LotWidth = 25, LotDepth = 26;
};

/// Surface models are loaded, corrected and searched, whole or in part, with changing limits. The
/// result in the program, its layer and its DXF file must hold the houses and walls that the last
/// completed run had to find, and only an unsaved one is asked about.
class BuildingDay : public VectorTest, public Walk {
    using enum ViewKind;

public:
    explicit BuildingDay(unsigned day)
        : Walk(&answers),
          district(TurnedGrid(500000, 4400000, 1, std::array{0., 0., 35., 200.}[day % 4]))
    {
        SetUp();
        context().window.resize(900, 600);
        load(sites[0]);
        step("载入 DSM", 2, [this] { load(sites[pick(2)]); });
        step("改正后再次载入", 2, [this] {
            Site& site = sites[pick(2)];
            site.things.clear();
            load(site);
        });
        step("删除 DSM", [this] { removeSite(); });
        step("参数", 3, [this] { setLimits(); });
        step("整图提取", 6, [this] { extractAll(); });
        step("框选提取", 5, [this] { select(); });
        step("点一下", 8, [this] { addCorner(); });
        step("闭合", 4, [this] { close(); });
        step("取消提取", [this] { cancel(); });
        step("导出 DXF", 4, [this] { save(); });
        step("显示或隐藏结果", 2, [this] { toggle(); });
        step("删除结果", [this] { remove("删除"); });
        step("删除全部矢量", [this] { remove("删除全部"); });
        step("看一眼三维", [this] { glance(); });
        step("二三维同屏", [this] {
            run(Command::DualView);
            finishLayout(context().window);
        });
        step("重新启动", [this] { startAgain(); });
    }
    ~BuildingDay() override
    {
        window.reset();
        TearDown();
    }

private:
    void TestBody() override {}

    bool isUnsaved() const { return !found.empty() && !isSaved; }
    BuildingController& buildings() const { return window->controllers().buildings; }
    bool isEnabled(Command command) const { return context().commands.action(command).isEnabled(); }

    // Surface models

    LayerId idOf(const Site& site) const { return {Planar, LayerKind::Dsm, home.path(site.name)}; }

    void load(Site& site)
    {
        note(site.name);
        if (site.things.empty()) {
            build(site);
            const double ground = 50 + 10 * double(pick(10)), slope = 0.02 * double(pick(3));
            TestRaster raster = VillageDsm();
            raster.height = 312;
            const auto [east, north] = onMap({site.offset, 0});
            raster.geoTransform = {east,  district[1] / 4, district[2] / 4,
                                   north, district[4] / 4, district[5] / 4};
            raster.value = [&](int column, int row, int) {
                const QPointF at(site.offset + (column + 0.5) / 4, (row + 0.5) / 4);
                double height = ground + slope * (at.x() - site.offset);
                for (const Thing& thing : site.things)
                    if (thing.area.contains(at))
                        height += thing.height;
                return height;
            };
            const QString tif = QFileInfo(site.name).baseName() + ".tif";
            QFile::remove(home.path(tif));
            raster.Write(home.utf8Path(tif));
            if (tif != site.name)
                convert(home.path(tif), "平面 DSM 无损（二维 / 投影三维）", answers);
        }
        answers.choose(home.path(site.name));
        run(Command::PlanarDsm);
        EXPECT_TRUE(waitForLoads());
        site.isLoaded = true;
    }

    void build(Site& site)
    {
        for (int lot = 0; lot < 12; ++lot) {
            const QPointF corner(site.offset + Site::LotWidth * (lot % 4) + 5,
                                 Site::LotDepth * (lot / 4) + 6);
            constexpr QSizeF Sizes[] = {{7, 8}, {10, 10}, {14, 12}, {12, 14}};
            constexpr double Heights[] = {3, 5, 8, 11};
            const auto kind = pick(6);
            if (kind < 4)
                site.things.push_back({{corner, Sizes[kind]}, Heights[pick(4)]});
            else if (kind == 4)
                site.things.push_back(
                    {{corner, oneIn(2) ? QSizeF(14, 0.5) : QSizeF(0.5, 13)}, 1.75});
        }
    }

    /// The one that is searched next, as the user sees it.
    Site* chosenSite()
    {
        std::vector<Site*> loaded;
        for (Site& site : sites)
            if (site.isLoaded)
                loaded.push_back(&site);
        if (loaded.empty())
            return nullptr;
        Site* site = loaded[pick(loaded.size())];
        if (loaded.size() > 1 || oneIn(2))
            context().layers.tree(Planar).setCurrentItem(&layerItem(idOf(*site)));
        note(site->name);
        return site;
    }

    void removeSite()
    {
        if (Site* site = chosenSite()) {
            chooseInMenus(layerItem(idOf(*site)), {"删除"});
            site->isLoaded = false;
        }
    }

    // Extraction

    void setLimits()
    {
        const auto& [height, area, tolerance] = context().commands.buildingBoxes();
        EXPECT_EQ(height->isEnabled(), !selected);
        if (selected)
            return;
        height->setValue(any(std::array{2., 4., 7.}));
        area->setValue(any(std::array{10., 70., 130.}));
        tolerance->setValue(any(std::array{0.3, 0.5, 1.}));
    }

    std::vector<Thing> truth(const Site& site, const QRectF& area) const
    {
        const auto& boxes = context().commands.buildingBoxes();
        std::vector<Thing> things;
        for (const Thing& thing : site.things)
            if (area.contains(thing.area) &&
                (thing.isWall() ||
                 (thing.height > boxes.minimumHeight->value() &&
                  thing.area.width() * thing.area.height() > boxes.minimumArea->value())))
                things.push_back(thing);
        return things;
    }

    void extractAll()
    {
        EXPECT_EQ(isEnabled(Command::BuildingExtract), !selected);
        if (selected)
            return;
        const Site* site = chosenSite();
        run(Command::BuildingExtract);
        const bool isPossible = site && !context().views.isDualView();
        EXPECT_EQ(buildings().isRunning(), isPossible);
        if (isPossible)
            finish(truth(*site, site->area()));
    }

    void finish(std::vector<Thing> expected)
    {
        const auto meanwhile = pick(12);
        if (meanwhile == 0)
            load(sites[pick(2)]);
        else if (meanwhile == 1)
            removeSite();
        else if (meanwhile == 2)
            glance();
        else if (meanwhile == 3 && startAgain())
            return;
        else if (meanwhile == 4 && buildings().isRunning()) {
            note("（取消）");
            run(Command::BuildingCancel);
        }
        EXPECT_TRUE(waitUntil([&] { return !buildings().isRunning(); }));
        if (meanwhile == 4)
            return;
        found = std::move(expected);
        isVisible = true;
        isSaved = false;
    }

    void select()
    {
        EXPECT_EQ(isEnabled(Command::BuildingSelect), !selected);
        if (selected)
            return;
        selected = chosenSite();
        run(Command::BuildingSelect);
        if (context().views.isDualView())
            selected = nullptr;
        corners = 0;
        const auto west = int(pick(4)), north = int(pick(3));
        const auto columns = 1 + int(pick(4 - west)), rows = 1 + int(pick(3 - north));
        frame = {west * Site::LotWidth, north * Site::LotDepth, columns * Site::LotWidth,
                 rows * Site::LotDepth};
        if (!selected)
            return;
        frame.translate(selected->offset, 0);
        note(QString("%1 列 %2 行起 %3×%4").arg(west).arg(north).arg(columns).arg(rows));
        for (auto count = pick(6); count > 0; --count)
            addCorner();
        if (oneIn(2)) // the others are interrupted
            close();
    }

    void addCorner()
    {
        if (!selected || corners == 4)
            return;
        look();
        const QPointF places[] = {frame.topLeft(), frame.topRight(), frame.bottomRight(),
                                  frame.bottomLeft()};
        const QPointF at = places[corners++];
        mouse(Planar, QEvent::MouseMove, pixelOf(at));
        click(Planar, pixelOf(at));
    }

    void close()
    {
        if (!selected || corners == 3)
            return;
        look();
        click(Planar, pixelOf(frame.center()), Qt::RightButton);
        EXPECT_EQ(buildings().isRunning(), corners == 4);
        if (corners == 4)
            finish(truth(*std::exchange(selected, nullptr), frame.adjusted(-1, -1, 1, 1)));
    }

    void cancel()
    {
        EXPECT_EQ(isEnabled(Command::BuildingCancel), bool(selected));
        if (std::exchange(selected, nullptr))
            run(Command::BuildingCancel);
    }

    // The result

    QTreeWidgetItem& item() const { return layerItem(BuildingExtractionLayerId); }

    void save()
    {
        EXPECT_EQ(isEnabled(Command::BuildingExportDxf), !found.empty() && !selected);
        if (found.empty() || selected)
            return;
        answers.choose(home.path("村.dxf"));
        run(Command::BuildingExportDxf);
        isSaved = true;
        LineSet outlines, walls;
        for (const auto& line : ReadLines(home.path("村.dxf")))
            (line.size() > 2 ? outlines : walls).push_back(line);
        expectFound("DXF", outlines, walls);
        for (const Thing& thing : found)
            for (const auto& line : outlines)
                if (!thing.isWall() && thing.area.contains(placeOf(line[0])))
                    expectNear("DXF 中的房高", line[0].z, thing.height, 0.3);
    }

    void toggle()
    {
        if (!found.empty()) {
            isVisible = !isVisible;
            item().setCheckState(0, isVisible ? Qt::Checked : Qt::Unchecked);
        }
    }

    void remove(const QString& command)
    {
        if (found.empty())
            return;
        const QTreeWidgetItem& chosen = command == "删除" ? item() : *item().parent();
        if (goesOn(isUnsaved(), [&] { chooseInMenus(chosen, {command}); }))
            found.clear();
    }

    bool startAgain()
    {
        note("（重新启动）");
        if (!goesOn(isUnsaved(), [this] { context().window.close(); })) {
            EXPECT_TRUE(context().window.isVisible());
            return false;
        }
        restart();
        context().window.resize(900, 600);
        found.clear();
        selected = nullptr;
        for (Site& site : sites)
            site.isLoaded = false;
        return true;
    }

    void glance()
    {
        context().views.setCurrentView(Projected);
        runQueuedCalls();
        context().views.setCurrentView(Planar);
        finishLayout(context().window);
    }

    // The checks

    QPointF placeOf(const JqDomain::CoordinatePoint& vertex) const
    {
        const auto [along, across] = JqAlgorithm::PixelAt(district, vertex.x, vertex.y);
        return {along, across};
    }
    JqDomain::RasterPoint onMap(QPointF place) const
    {
        return JqDomain::ApplyGeoTransform(district, place.x(), place.y());
    }
    QPointF pixelOf(QPointF place) const
    {
        const auto [east, north] = onMap(place);
        return PixelOf(planar(), east, north);
    }

    void expectFound(const std::string& what, const LineSet& outlines, const LineSet& walls)
    {
        const auto wallCount = std::ranges::count_if(found, &Thing::isWall);
        expectNear(what + "中的建筑物", double(outlines.size()), double(found.size() - wallCount),
                   0);
        expectNear(what + "中的围墙", double(walls.size()), double(wallCount), 0);
        for (const Thing& thing : found) {
            const std::string at =
                what +
                QString("中 (%1, %2) 处的").arg(thing.area.x()).arg(thing.area.y()).toStdString();
            double off = 1e9; // the farthest that one of its sides is from an outline's
            for (const auto& line : thing.isWall() ? walls : outlines) {
                QPolygonF places;
                for (const auto& vertex : line)
                    places << placeOf(vertex);
                const QRectF seen = places.boundingRect();
                off = std::min(off, std::max({std::abs(seen.left() - thing.area.left()),
                                              std::abs(seen.top() - thing.area.top()),
                                              std::abs(seen.right() - thing.area.right()),
                                              std::abs(seen.bottom() - thing.area.bottom())}));
            }
            expectNear(at + (thing.isWall() ? "围墙" : "轮廓"), off, 0, thing.isWall() ? 1 : 0.4);
        }
    }

    void look() const
    {
        const auto [east, north] = onMap({100, 40});
        planar().zoomToExtent({east - 110, east + 110, north - 110, north + 110});
    }

    void check() override
    {
        const auto& result = buildings().result();
        LineSet outlines, walls;
        for (const auto& building : result.buildings)
            outlines.push_back(building.outline);
        for (const auto& wall : result.walls)
            walls.push_back({wall.start, wall.end});
        expectFound("结果", outlines, walls);

        ASSERT_EQ(layerIds(Planar).contains(BuildingExtractionLayerId.toText()), !found.empty());
        if (found.empty())
            return;
        EXPECT_EQ(
            item().text(0),
            QString("建筑物提取结果（%1 栋，%2 段围墙）").arg(outlines.size()).arg(walls.size()));
        EXPECT_EQ(item().checkState(0) == Qt::Checked, isVisible);
        const auto house = std::ranges::find_if_not(found, &Thing::isWall);
        if (house == found.end())
            return;
        look();
        const QPoint corner = pixelOf(house->area.topLeft()).toPoint();
        const QImage around = capture(Planar).copy({corner - QPoint(3, 3), QSize(7, 7)});
        expectNear("图上的轮廓", !PixelsOf(around, {0, 242, 255}).isEmpty(), isVisible, 0);
    }

    ModalAnswers answers;
    const JqDomain::GeoTransform district; // from its axes to the map
    Site sites[2] = {{"西村.tif", 0, {}}, {"东村.jdem", 100, {}}};
    std::vector<Thing> found;
    bool isVisible = true, isSaved = false;
    Site* selected = nullptr; // whose frame is being clicked
    QRectF frame;
    int corners = 0;
};

TEST(BuildingWalk, WhatStandsThereIsFoundAndSaved)
{
    TakeWalks<BuildingDay>({.walks = 2, .steps = 25});
}

} // namespace
