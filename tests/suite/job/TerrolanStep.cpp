#include "CloudWorkbenchTest.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "Steps.h"
#include "files/SiblingPath.h"
#include "planar/PlanarPictures.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "terrain/TifToJqtConverterDialog.h"

namespace JqTest {
namespace {

using Terrolan::Command;

class TerrolanStep : public Step<CloudWorkbenchTest> {
public:
    explicit TerrolanStep(const DroneSite& site) : m_site(site) { SetUp(); }
    ~TerrolanStep() override { TearDown(); }

    /// All three on one map of about 5 mm a pixel, shown one at a time.
    void compareOnTheMap(const Products& products)
    {
        constexpr ViewKind View = ViewKind::Planar;
        const QString layers[] = {open(Command::PlanarDom, products.photo, View),
                                  open(Command::PlanarOsgb, products.model, View),
                                  open(Command::LoadPointCloudToPlanar, products.cloud, View)};
        const Place corner = m_site.inLocalFrame({0, 0});
        planar().zoomToExtent(
            {corner.east - 1.5, corner.east + 1.5, corner.north - 1.5, corner.north + 1.5});
        for (const QString& layer : layers) {
            // From an empty map, so that no layer is taken for another.
            for (const QString& each : layers)
                layerItem(View, each).setCheckState(0, Qt::Unchecked);
            ASSERT_TRUE(waitUntil([&] { return !cornerOnTheMap(); }));
            layerItem(View, layer).setCheckState(0, Qt::Checked);
            planar().refreshImageLayers();
            Place seen{};
            EXPECT_TRUE(waitUntil([&] {
                seen = cornerOnTheMap().value_or(Place{});
                return Distance(seen, corner) < 0.02;
            })) << layer.toStdString()
                << " begins at " << seen << ", not at " << corner;
        }
    }

    /// With both in one scene, picks points of the cloud and asks for the model's height there.
    void compareInSpace(const Products& products)
    {
        constexpr ViewKind View = ViewKind::Projected;
        const QString cloud = open(Command::LoadPointCloudToProjected, products.cloud, View);
        open(Command::ProjectedOsgb, products.model, View);
        std::vector<Place> picked;
        for (const DroneSite::Spot spot : {DroneSite::Mark, {2, 2}, {38, 2}, {2, 38}, {38, 38}})
            picked.push_back(pickCloudPoint(m_site.inLocalFrame(spot)));

        layerItem(View, cloud).setCheckState(0, Qt::Unchecked); // else it would answer itself
        const auto& view = context().views.view<Terrolan::Projected3DWidget>();
        for (const Place& point : picked) {
            double height = 0;
            // The mark comes with the fine tiles.
            EXPECT_TRUE(waitUntil([&] {
                height = view.groundHeight(point.east, point.north).value_or(0);
                return std::abs(height - point.height) < 0.002;
            })) << "the model is at "
                << height << " under the cloud's point " << point;
        }
    }

private:
    Terrolan::OsgPlanarWidget& planar() const
    {
        return context().views.view<Terrolan::OsgPlanarWidget>();
    }

    /// Gives the new layer's id.
    QString open(Command command, const QString& path, ViewKind view)
    {
        const QStringList earlier = layerIds(view);
        m_answers.choose(path);
        run(command);
        QStringList added;
        const bool shown = waitUntil([&] {
            added = layerIds(view);
            added.removeIf([&](const QString& id) { return earlier.contains(id); });
            return !clouds().isLoading() && added.size() == 1 &&
                   context().views.window(view)->isExposed();
        });
        Require(shown, "Terrolan says: " + log());
        return added.first();
    }

    /// The blue pixel that lies farthest to the south-west.
    std::optional<Place> cornerOnTheMap() const
    {
        const QImage image = capture(ViewKind::Planar);
        std::optional<QPoint> corner;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) {
                if ((!corner || x - y < corner->x() - corner->y()) &&
                    Resembles(image.pixelColor(x, y), {20, DroneSite::GroundGreen, 200}))
                    corner = {x, y};
            }
        }
        const auto at = corner ? planar().screenToMap(*corner + QPointF(0.5, 0.5)) : std::nullopt;
        return at ? std::optional(Place{at->y(), at->x()}) : std::nullopt;
    }

    Place pickCloudPoint(const Place& truth) const
    {
        constexpr ViewKind View = ViewKind::Projected;
        Place picked{};
        EXPECT_TRUE(waitUntil([&] {
            const QPointF mouse = toPixels(View)({truth.east, truth.north, truth.height});
            if (const auto hit = context().input.pickPointCloudAt(View, mouse))
                picked = {hit->y, hit->x, hit->z};
            return DistanceInSpace(picked, truth) < 0.001;
        })) << "picked "
            << picked << " for " << truth;
        return picked;
    }

    const DroneSite& m_site;
    ModalAnswers m_answers;
};

} // namespace

void InspectInTerrolan(const Products& products, const DroneSite& site)
{
    TerrolanStep terrolan(site);
    terrolan.compareOnTheMap(products);
    terrolan.compareInSpace(products);
}

Geodetic TerrainInTerrolan(const QString& surface, const QString& t47)
{
    Terrolan::TifToJqtConverterDialog window;
    ModalAnswers answers;
    answers.choose(surface);
    pressBeside(window, "源 tif：");
    selectEntry(window, "输出用途：", "三维地球地形（经纬度分层）");
    answers.answer(QMessageBox::No); // the model still declares the plane from which it came
    press(window, "开始转换");
    press(window, "非标准投影坐标系");
    answers.choose(t47);
    pressBeside(window, "T47 参数文件：");
    press(window, "开始转换");
    Require(waitUntil([&] { return button(window, "关闭")->isEnabled(); }), "it never ends");
    const auto terrain = DeVozWorkflow::LocalTerrainConversionWorkflow::InspectJqt(
        JqIO::SiblingPath(surface, ".jdem").toStdString());
    Require(terrain.valid, terrain.message);
    return {std::midpoint(terrain.minY, terrain.maxY), std::midpoint(terrain.minX, terrain.maxX)};
}

} // namespace JqTest
