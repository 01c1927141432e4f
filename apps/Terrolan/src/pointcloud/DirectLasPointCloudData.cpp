#include "pointcloud/DirectLasPointCloudData.h"

#include "jobs/ParallelFor.h"
#include "pointcloud/EvenOrder.h"
#include "view/FirstDraws.h"

#include <QString>

#include <osgUtil/CullVisitor>

#include <array>
#include <utility>

namespace Terrolan {

using namespace JqDomain;

namespace {

constexpr std::uint64_t ResidentOverviewBudget = 100'000;
constexpr std::uint32_t ShuffleSeed = 0x4A514C41; // "JQLA"

/// The area of the box on the screen, all of it as large as its nearest corner. The visitor's own
/// `pixelSize` also grows with the width of a perspective view, so that a cloud would thin out when
/// the view is split, and it takes a narrow strip for a square.
double PixelArea(osgUtil::CullVisitor& visitor, const osg::BoundingBox& box)
{
    const osg::Matrixd toClip = *visitor.getModelViewMatrix() * *visitor.getProjectionMatrix();
    const osg::Viewport& viewport = *visitor.getViewport();
    const osg::Vec4d center = osg::Vec4d(box.center(), 1) * toClip;
    double nearest = center.w();
    std::array<osg::Vec2d, 3> edges;
    for (int axis = 0; axis < 3; ++axis) {
        osg::Vec4d edge;
        edge[axis] = box._max[axis] - box._min[axis];
        edge = edge * toClip;
        nearest -= std::abs(edge.w()) / 2;
        edges[axis] = {(edge.x() - center.x() / center.w() * edge.w()) * viewport.width() / 2,
                       (edge.y() - center.y() / center.w() * edge.w()) * viewport.height() / 2};
    }
    if (nearest <= 0)
        return HUGE_VAL;
    double area = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const osg::Vec2d& one = edges[axis];
        const osg::Vec2d& other = edges[(axis + 1) % 3];
        area += std::abs(one.x() * other.y() - one.y() * other.x());
    }
    return area / (nearest * nearest);
}

/// Never culls, but draws only as many of a block's first points as its size calls for.
class ResidentPointCull : public osg::DrawableCullCallback {
public:
    ResidentPointCull(std::shared_ptr<const double> densityScale, double crowding)
        : m_densityScale(std::move(densityScale)), m_crowding(crowding)
    {
    }

    using osg::DrawableCullCallback::cull;
    bool cull(osg::NodeVisitor* visitor, osg::Drawable* drawable, osg::RenderInfo*) const override
    {
        osgUtil::CullVisitor* cullVisitor = visitor->asCullVisitor();
        osg::Geometry* geometry = drawable->asGeometry();
        if (!cullVisitor || !geometry || geometry->getNumPrimitiveSets() == 0)
            return false;
        const double pixels = PixelArea(*cullVisitor, geometry->getBoundingBox()) * m_crowding *
                              *m_densityScale * *m_densityScale;
        // The bound stays that of all points: a new count doesn't dirty it.
        auto& drawn = static_cast<osg::DrawArrays&>(*geometry->getPrimitiveSet(0));
        drawn.setCount(ResidentDrawCount(pixels, drawn.getCount(),
                                         int(geometry->getVertexArray()->getNumElements())));
        return false;
    }

private:
    std::shared_ptr<const double> m_densityScale;
    double m_crowding;
};

} // namespace

int ResidentDrawCount(double pixels, int current, int total)
{
    const double wanted = std::max(2 * pixels, 256.0);
    if (!(wanted < total))
        return total;
    const int target = int(wanted);
    return std::abs(target - current) > std::max(current / 10, 32) ? target : current;
}

DirectLasPointCloudData::DirectLasPointCloudData(const DeVozIO::DirectLasLodStore& store,
                                                 int colorMode,
                                                 const JqShared::ProgressCallback& progress,
                                                 const JqShared::CancelCallback& canceled)
    : PointDisplayArrays(colorMode)
{
    describeCloud(store.Bounds(), store.AllHaveColour());
    const DirectLasQueryResult overview = store.QueryOverview(ResidentOverviewBudget);
    Require(overview.success, overview.message);
    DisplayPoints display;
    display.reserve(overview.points.size());
    for (const PointCloudPackagePoint& point : overview.points)
        display.add(point, displayOrigin());
    setOverview(std::move(display));
    try {
        buildResidentDisplay(store, progress, canceled);
    } catch (...) {
        ThrowRuntimeError("准备内存点云失败：" + JqShared::CurrentErrorText());
    }
}

void DirectLasPointCloudData::buildResidentDisplay(const DeVozIO::DirectLasLodStore& store,
                                                   const JqShared::ProgressCallback& progress,
                                                   const JqShared::CancelCallback& canceled)
{
    int reported = -1;
    store.VisitPointBlocks([&](std::span<const PointCloudPackagePoint> points) {
        JqShared::ThrowIfCanceled(canceled);
        addResidentBlock(points);
        const int percent = 90 + int(m_residentPointCount * 8 / store.PointCount());
        if (std::exchange(reported, percent) != percent)
            JqShared::ReportProgress(progress, percent,
                                     QString("正在准备完整内存点云：%1 / %2 点")
                                         .arg(m_residentPointCount)
                                         .arg(store.PointCount())
                                         .toStdString());
    });
    m_residentRoot->getBound();
    rebuildColors();
}

void DirectLasPointCloudData::addResidentBlock(std::span<const PointCloudPackagePoint> points)
{
    const osg::Vec3d origin = displayOrigin();
    DisplayPoints display;
    display.reserve(points.size());
    const std::vector<std::uint32_t> order =
        JqAlgorithm::EvenOrder(points, ShuffleSeed + std::uint32_t(m_residentBlocks.size()));
    for (const std::uint32_t index : order)
        display.add(points[index], origin);

    const PointBlockNode node(display.positions);
    DrawInPortions(*node.node());
    node.geometry().setCullCallback(
        new ResidentPointCull(m_densityScale, JqAlgorithm::CrowdingFromAbove(points, order)));
    m_residentBlocks.push_back({node, std::move(display)});
    m_residentRoot->addChild(node.node());
    m_residentPointCount += points.size();
}

void DirectLasPointCloudData::paint(ResidentBlock& block) const
{
    block.node.paint([&points = block.points, style = coloring(),
                      originZ = displayOrigin().z()](std::size_t i) {
        return PointDisplayColor(style, points.attributes[i], (*points.positions)[i].z() + originZ);
    });
}

void DirectLasPointCloudData::rebuildColors()
{
    PointDisplayArrays::rebuildColors();
    JqShared::ParallelFor(m_residentBlocks.size(), JqShared::HardwareThreads(),
                          [this](std::size_t i, unsigned) { paint(m_residentBlocks[i]); });
}

} // namespace Terrolan
