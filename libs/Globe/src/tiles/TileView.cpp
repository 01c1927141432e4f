#include "tiles/TileView.h"

#include <osg/BoundingBox>

namespace Globe {

namespace {

/// The angle at the earth's centre between a place and its horizon.
double HorizonAngleRad(double height)
{
    constexpr double SmallestCurvatureRadius = 6.3e6;
    return std::atan(HorizonDistance(height) / SmallestCurvatureRadius);
}

} // namespace

double TileLength(int level)
{
    return std::ldexp(osg::PI * EquatorRadius, -level);
}

TileBox::TileBox(const TileKey& key, const HeightRange& range) : heights(range)
{
    const GeoExtent extent = key.extent();
    const osg::Matrixd frame =
        EastNorthUp({extent.west + extent.width() / 2, extent.south + extent.height() / 2});
    // A tile bulges most at its corners, the middles of its edges and its centre.
    osg::BoundingBoxd box;
    for (const double across : {0.0, 0.5, 1.0}) {
        for (const double north : {0.0, 0.5, 1.0}) {
            const osg::Vec3d up =
                UpAt(extent.west + across * extent.width(), extent.south + north * extent.height());
            for (const float height : {range.low, range.high})
                box.expandBy(
                    osg::Matrixd::transform3x3(frame, AlongNormal(up, height) - frame.getTrans()));
        }
    }
    centre = box.center() * frame;
    for (int axis = 0; axis < 3; ++axis)
        halfAxes[axis] = osg::Vec3d(frame(axis, 0), frame(axis, 1), frame(axis, 2)) *
                         ((box._max[axis] - box._min[axis]) / 2 + 0.01 * TileLength(key.level));
}

TileView::TileView(const osg::Matrixd& view, const osg::Matrixd& projection, double viewportHeight)
    : m_eye(osg::Matrixd::inverse(view).getTrans()), m_ahead(-view(0, 2), -view(1, 2), -view(2, 2)),
      m_place(ToGeographic(m_eye).value_or(GeoPoint())),
      m_focalLengthPixels(projection(1, 1) * viewportHeight / 2)
{
    m_sides.setToUnitFrustum(false, false);
    m_sides.transformProvidingInverse(view * projection);
}

bool TileView::sees(const TileKey& key, const TileBox& box) const
{
    const double cosine =
        upAtNearestPoint(key.extent()) * UpAt(m_place.longitude, m_place.latitude);
    if (std::acos(std::clamp(cosine, -1.0, 1.0)) >
        HorizonAngleRad(m_place.height) + HorizonAngleRad(box.heights.high))
        return false;
    return std::ranges::all_of(m_sides.getPlaneList(), [&](const osg::Plane& side) {
        double inside = side.distance(box.centre);
        for (const osg::Vec3d& halfAxis : box.halfAxes)
            inside += std::abs(side.dotProductNormal(halfAxis));
        return inside >= 0;
    });
}

bool TileView::isAbove(const TileKey& key) const
{
    return key.extent().contains(m_place.longitude, m_place.latitude);
}

GeoPoint TileView::middle(double groundHeight) const
{
    // In these units the ground is a sphere of radius 1.
    const double equator = EquatorRadius + groundHeight;
    const double pole = EquatorRadius * std::sqrt(1 - EccentricitySquared) + groundHeight;
    const osg::Vec3d scale(1 / equator, 1 / equator, 1 / pole);
    const osg::Vec3d eye = osg::componentMultiply(m_eye, scale);
    const osg::Vec3d ahead = osg::componentMultiply(m_ahead, scale);
    const double nearest = -(eye * ahead) / ahead.length2();
    const double square = nearest * nearest - (eye.length2() - 1) / ahead.length2();
    const double distance = std::max(nearest - std::sqrt(std::max(square, 0.0)), 0.0);
    return ToGeographic(m_eye + m_ahead * distance).value_or(m_place);
}

TileView::Size TileView::sizeOf(const TileKey& key, const HeightRange& heights) const
{
    const GeoExtent extent = key.extent();
    const osg::Vec3d up = upAtNearestPoint(extent);
    const osg::Vec3d toEye =
        m_eye - AlongNormal(up, std::clamp<double>(m_place.height, heights.low, heights.high));
    const double distance = std::max(toEye.length(), 1.0);
    // Tiles narrow towards the poles and shorten when seen at a slant. The side of a square of
    // the same area counts, but a slope may face the eye, so the slant counts only so far.
    const double narrowing =
        std::cos(osg::DegreesToRadians(std::clamp(0.0, extent.south, extent.north)));
    const double slant = std::max(toEye * up / distance, 0.25);
    return {distance,
            TileLength(key.level) * std::sqrt(narrowing * slant) * m_focalLengthPixels / distance};
}

osg::Vec3d TileView::upAtNearestPoint(const GeoExtent& extent) const
{
    const double middle = extent.west + extent.width() / 2;
    const double offset = std::remainder(m_place.longitude - middle, 360);
    const double inside = std::clamp(offset, -extent.width() / 2, extent.width() / 2);
    // The nearest point of a meridian lies nearer to the pole than the eye does.
    const double latitudeRad = osg::DegreesToRadians(m_place.latitude);
    const double nearestRad =
        std::atan2(std::sin(latitudeRad),
                   std::cos(latitudeRad) * std::cos(osg::DegreesToRadians(offset - inside)));
    return UpAt(middle + inside,
                std::clamp(osg::RadiansToDegrees(nearestRad), extent.south, extent.north));
}

} // namespace Globe
