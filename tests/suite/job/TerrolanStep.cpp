#include "CloudWorkbenchTest.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "Steps.h"
#include "planar/PlanarPictures.h"

namespace JqTest {
namespace {

using Terrolan::Command;

class TerrolanStep : public Step<CloudWorkbenchTest> {
public:
    explicit TerrolanStep(const DroneSite& site) : m_site(site) { SetUp(); }
    ~TerrolanStep() override { TearDown(); }

    /// Each layer alone, on a map of about 5 mm a pixel.
    void compareOnTheMap(const Products& products)
    {
        const Place corner = m_site.inLocalFrame({0, 0});
        for (const auto& [command, path] : {std::pair(Command::PlanarDom, products.photo),
                                            {Command::PlanarOsgb, products.model},
                                            {Command::LoadPointCloudToPlanar, products.cloud}}) {
            open(command, path, ViewKind::Planar);
            planar().zoomToExtent(
                {corner.east - 1.5, corner.east + 1.5, corner.north - 1.5, corner.north + 1.5});
            planar().refreshImageLayers();
            Place seen{};
            EXPECT_TRUE(waitUntil([&] { return Distance(seen = cornerOnTheMap(), corner) < 0.02; }))
                << path.toStdString() << " begins at " << seen << ", not at " << corner;
            removeLayers(ViewKind::Planar);
        }
    }

    /// Picks points of the cloud, then asks for the model's height there.
    void compareInSpace(const Products& products)
    {
        open(Command::LoadPointCloudToProjected, products.cloud, ViewKind::Projected);
        std::vector<Place> picked;
        for (const DroneSite::Spot spot : {DroneSite::Mark, {2, 2}, {38, 2}, {2, 38}, {38, 38}})
            picked.push_back(pickCloudPoint(m_site.inLocalFrame(spot)));
        removeLayers(ViewKind::Projected);

        open(Command::ProjectedOsgb, products.model, ViewKind::Projected);
        const auto& view = context().views.view<Terrolan::Projected3DWidget>();
        for (const Place& point : picked) {
            double height = 0;
            // The mark comes with the fine tiles.
            EXPECT_TRUE(waitUntil([&] {
                height = view.sampleSurfaceHeight(point.east, point.north).value_or(0);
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

    void open(Command command, const QString& path, ViewKind view)
    {
        m_answers.choose(path);
        run(command);
        const auto isShown = [&] {
            return !clouds().isLoading() && !layerIds(view).isEmpty() &&
                   context().views.window(view)->isExposed();
        };
        const bool shown = waitUntil(isShown);
        Require(shown, "Terrolan says: " + log());
    }

    void removeLayers(ViewKind view)
    {
        for (const QString& id : layerIds(view))
            context().layers.removeLayerById(id);
    }

    /// The blue pixel that lies farthest to the south-west; zeros when there is none.
    Place cornerOnTheMap() const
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
        return at ? Place{at->y(), at->x()} : Place{};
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

} // namespace JqTest
