#include "planar/PlanarScene.h"

#include <osg/Depth>
#include <osg/LightSource>

#include <algorithm>

namespace Terrolan {

namespace {

constexpr int TopModelBin = -1000000;

osg::Group* MakeRoot()
{
    osg::ref_ptr source = new osg::LightSource;
    osg::Light& light = *source->getLight();
    light.setLightNum(1);
    light.setAmbient({0.55f, 0.55f, 0.55f, 1});
    light.setDiffuse({0.7f, 0.7f, 0.7f, 1});
    light.setPosition({0, 0, 1, 0});
    source->setLocalStateSetModes();

    auto* root = new osg::Group;
    root->setName("PlanarSceneRoot");
    root->addChild(source);
    return root;
}

osg::Group* AddGroup(osg::Group& parent, const char* name)
{
    auto* group = new osg::Group;
    group->setName(name);
    parent.addChild(group);
    return group;
}

} // namespace

void ApplyPlanarLayerDrawOrder(osg::Node* node, int index, int count)
{
    if (!node || count <= 0)
        return;
    osg::StateSet* state = node->getOrCreateStateSet();
    state->setNestRenderBins(false);
    state->setRenderBinDetails(TopModelBin - index, "RenderBin",
                               osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
    state->setAttributeAndModes(
        new osg::Depth(osg::Depth::LESS, double(index) / count, (index + 0.9) / count),
        osg::StateAttribute::ON | osg::StateAttribute::OVERRIDE);
}

std::optional<MapExtent> PlanarModelExtent(const osg::Node& node)
{
    const auto& placed = *node.asTransform()->asPositionAttitudeTransform();
    const osg::BoundingSphere bound = placed.getChild(0)->getBound();
    if (!bound.valid())
        return std::nullopt;
    const osg::Vec3d centre = placed.getPosition() + osg::Vec3d(bound.center());
    const double radius = bound.radius();
    return MapExtent{centre.x() - radius, centre.x() + radius, centre.y() - radius,
                     centre.y() + radius};
}

PlanarScene::PlanarScene()
    : m_root(MakeRoot()), m_osgbGroup(AddGroup(*m_root, "PlanarOsgbGroup")), m_grid(*m_root),
      m_imageGroup(AddGroup(*m_root, "PlanarImageGroup")), m_points(*m_root), m_merge(*m_root),
      m_vectors(*m_root)
{
}

OsgPlanarImageLayer* PlanarScene::addImageLayer(const std::string& path, std::string* error)
{
    auto layer = OsgPlanarImageLayer::loadFromFile(path, error);
    if (!layer)
        return nullptr;
    m_imageGroup->addChild(layer->node());
    return m_imageLayers.emplace_back(std::move(layer)).get();
}

bool PlanarScene::removeImageLayer(const OsgPlanarImageLayer* layer)
{
    const auto found =
        std::ranges::find_if(m_imageLayers, [&](const auto& own) { return own.get() == layer; });
    if (found == m_imageLayers.end())
        return false;
    m_imageGroup->removeChild(layer->node());
    m_imageLayers.erase(found);
    return true;
}

void PlanarScene::refreshImageLayers(const MapViewport& view)
{
    for (const auto& layer : m_imageLayers) {
        if (layer->isVisible())
            layer->updateTextureForView(view);
        else
            layer->cancelPendingReads();
    }
}

void PlanarScene::cancelPendingReads()
{
    for (const auto& layer : m_imageLayers)
        layer->cancelPendingReads();
}

bool PlanarScene::anyLayerReadReady() const
{
    return std::ranges::any_of(m_imageLayers, &OsgPlanarImageLayer::isReadResultReady);
}

bool PlanarScene::anyLayerReadPending() const
{
    return std::ranges::any_of(m_imageLayers, &OsgPlanarImageLayer::hasReadRequest);
}

bool PlanarScene::anyLayerWantsFollowUpRead() const
{
    return std::ranges::any_of(m_imageLayers, [](const auto& layer) {
        return layer->isVisible() && layer->refillRequested();
    });
}

osg::PositionAttitudeTransform* PlanarScene::addOsgbModel(osg::Node& model,
                                                          const osg::Vec3d& position)
{
    auto* placed = new osg::PositionAttitudeTransform;
    placed->setPosition(position);
    // Its own bound is in floats, metres off at map coordinates; the model's bound still culls.
    placed->setCullingActive(false);
    placed->addChild(&model);
    ApplyPlanarLayerDrawOrder(placed, 0, 1);
    m_osgbGroup->addChild(placed);
    return placed;
}

bool PlanarScene::removeOsgbModel(osg::PositionAttitudeTransform* model)
{
    return m_osgbGroup->removeChild(model);
}

std::optional<MapExtent> PlanarScene::dataExtent() const
{
    std::optional<MapExtent> all;
    const auto add = [&](const MapExtent& part) { all = all.value_or(part).United(part); };
    for (const auto& layer : m_imageLayers)
        add(layer->fullExtent());
    for (unsigned i = 0; i < m_osgbGroup->getNumChildren(); ++i)
        if (const auto part = PlanarModelExtent(*m_osgbGroup->getChild(i)))
            add(*part);
    return all;
}

} // namespace Terrolan
