#include "projected/ProjectedPicking.h"

#include "view/MapBounds.h"

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

// The camera's own planes hug whatever the last frame drew; queries must see beyond that.
constexpr double NearDepth = 1;
constexpr double FarDepth = 1e8;
constexpr double AboveAllGround = 1e6;
constexpr int MostSteps = 20;
constexpr double CloseToCloud = 0.1;

} // namespace

ProjectedPicking::ProjectedPicking(const Projected3DManipulator& manipulator, QSizeF size,
                                   osg::Node& models, ProjectedImageLayers& images,
                                   ProjectedPointClouds& clouds)
    : m_manipulator(manipulator), m_size(size.expandedTo({1, 1})), m_models(models),
      m_images(images), m_clouds(clouds), m_view(manipulator.getInverseMatrix()),
      m_projection(osg::Matrixd::perspective(Projected3DManipulator::FieldOfView,
                                             m_size.width() / m_size.height(), NearDepth, FarDepth))
{
}

ViewRay ProjectedPicking::rayThrough(QPointF position) const
{
    return ViewRay::through(m_view, m_projection, 2 * position.x() / m_size.width() - 1,
                            1 - 2 * position.y() / m_size.height());
}

std::vector<ViewRay> ProjectedPicking::raysOverView() const
{
    constexpr int intervals = 8;
    std::vector<ViewRay> rays;
    for (int y = 0; y <= intervals; ++y)
        for (int x = 0; x <= intervals; ++x)
            rays.push_back(
                rayThrough({m_size.width() * x / intervals, m_size.height() * y / intervals}));
    return rays;
}

/// The nearer of a model and the ground. The ground on the screen is only as fine as the view
/// needs, so its heights come from the surface models themselves.
std::optional<osg::Vec3d> ProjectedPicking::firstHit(QPointF position) const
{
    const ViewRay ray = rayThrough(position);
    const auto model = ray.firstHit(m_models);
    auto ground = ray.firstHit(*m_images.node());
    if (!ground || (model && (*model - ray.origin).length2() < (*ground - ray.origin).length2()))
        return model;
    ground->z() = m_images.heightAt(ground->x(), ground->y()).value_or(ground->z());
    return ground;
}

std::optional<osg::Vec3d> ProjectedPicking::atHeight(QPointF position, double height) const
{
    return rayThrough(position).atHeight(height);
}

std::optional<PickedPoint> ProjectedPicking::onCenterLevel(QPointF position,
                                                           bool snapToClouds) const
{
    const ViewRay ray = rayThrough(position);
    auto point = ray.atHeight(m_manipulator.center().z());
    if (!point)
        return {};
    if (!snapToClouds || !m_clouds.isVisible())
        return PickedPoint{*point};
    // At a slant the ray meets the cloud elsewhere than on that level. Each step comes closer; on
    // a slope that is steeper than the ray, smaller ones do.
    const double radius = std::max(0.02 * m_manipulator.distance(), 0.5);
    double share = 1, gap = HUGE_VAL;
    for (int step = 0; gap > 0.01 && step < MostSteps; ++step) {
        const auto height = m_clouds.pointCloudHeightNear(point->x(), point->y(), radius);
        if (!height)
            return PickedPoint{*point};
        if (std::abs(*height - point->z()) > gap)
            share /= 2;
        gap = std::abs(*height - point->z());
        const auto next = ray.atHeight(std::lerp(point->z(), *height, share));
        if (!next)
            break;
        point = next;
    }
    return PickedPoint{*point, gap < CloseToCloud};
}

std::optional<PickedPoint> ProjectedPicking::pick(QPointF position, bool dragging) const
{
    if (const auto hit = firstHit(position))
        return PickedPoint{*hit, true};
    return onCenterLevel(position, !dragging || m_clouds.isIndexed());
}

double ProjectedPicking::pivotHeightAt(QPointF position) const
{
    const auto point = onCenterLevel(position, true);
    return point ? point->z() : m_manipulator.center().z();
}

std::optional<double> ProjectedPicking::groundHeight(double east, double north, Ground ground) const
{
    return m_clouds.heightOver(east, north, surfaceHeight(east, north, ground), ground);
}

std::optional<double> ProjectedPicking::surfaceHeight(double east, double north,
                                                      Ground ground) const
{
    const ViewRay down{{east, north, AboveAllGround}, {0, 0, -1}};
    std::optional<double> height = m_images.heightAt(east, north, ground);
    if (!height) // perhaps of a file whose pixels can't be had one by one
        if (const auto surface = down.firstHit(*m_images.node()))
            height = surface->z();
    if (const auto model = down.firstHit(m_models, ground))
        height = std::max(height, std::optional(model->z()));
    return height;
}

std::optional<JqDomain::MapExtent> ProjectedPicking::squareGroundBounds(QPointF center,
                                                                        double halfSize,
                                                                        double minHeight,
                                                                        double maxHeight) const
{
    // The corners of the square's viewing frustum: one bit of the index for each direction.
    osg::Vec3d corners[8];
    for (int i = 0; i < 8; ++i)
        corners[i] = rayThrough(center + QPointF(i & 1 ? 1 : -1, i & 2 ? 1 : -1) * halfSize)
                         .at(i & 4 ? FarDepth : NearDepth);

    const double low = minHeight - 1e-6, high = maxHeight + 1e-6;
    osg::BoundingBoxd box;
    for (int i = 0; i < 8; ++i) {
        const osg::Vec3d& from = corners[i];
        if (from.z() >= low && from.z() <= high)
            box.expandBy(from);
        for (const int direction : {1, 2, 4}) {
            const osg::Vec3d edge = corners[i | direction] - from;
            for (const double level : {low, high})
                if (const auto cut = ViewRay{from, edge}.atHeight(level);
                    cut && std::abs(level - from.z()) <= std::abs(edge.z()))
                    box.expandBy(*cut);
        }
    }
    if (!box.valid())
        return {};
    return PlanOf(box);
}

std::optional<JqDomain::MapExtent> ProjectedPicking::footprint(double height1, double height2) const
{
    const osg::ref_ptr camera = new osg::Camera;
    camera->setViewMatrix(m_view);
    camera->setProjectionMatrix(m_projection);
    return m_manipulator.computeGroundFootprint(*camera, height1, height2);
}

} // namespace Terrolan
