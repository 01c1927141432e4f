#include "planar/OsgPlanarImageLayer.h"

#include <gmock/gmock.h>

#include <semaphore>
#include <thread>

using namespace Terrolan;

namespace {

/// 10 km of pixels of 1 m, whose reads last until they are let go.
class SlowSource : public PlanarRasterSource {
public:
    SlowSource() { m_levels = {{-1, 10000, 10000}}; }

    bool beginsCoarse() const override { return false; }
    std::optional<TexturePlan> planTexture(const MapViewport& view) const override
    {
        return PlanWindowTexture(m_levels, view);
    }
    std::optional<TexturePlan> planCoarseTexture(const MapViewport&) const override { return {}; }
    osg::ref_ptr<osg::Image> read(const TexturePlan& plan, int, const std::atomic<bool>&) override
    {
        letGo.acquire();
        return MakeTextureImage(plan.width, plan.height);
    }
    QString describeStart(const TexturePlan&) const override { return {}; }
    QString describeEnd(const TexturePlan&, qint64) const override { return {}; }
    QString describeFailure(const QString& message) const override { return message; }

    std::counting_semaphore<> letGo{0};
};

TEST(PlanarImageLayerTest, AViewThatMovedDuringAReadGetsItsOwnPicture)
{
    auto source = std::make_unique<SlowSource>();
    auto& letGo = source->letGo;
    OsgPlanarImageLayer layer("slow", std::move(source));
    const MapViewport overview{{0, 8000, -8000, 0}, 1000, 1000};
    const MapViewport closer{{1000, 6000, -6000, -1000}, 1000, 1000};
    layer.updateTextureForView(overview);
    layer.updateTextureForView(closer);
    letGo.release(2);
    while (layer.hasReadRequest() || layer.refillRequested()) {
        layer.updateTextureForView(closer);
        std::this_thread::yield();
    }
    EXPECT_LE(layer.quadExtent().Width() / layer.textureImage()->s(), 5);
}

} // namespace
