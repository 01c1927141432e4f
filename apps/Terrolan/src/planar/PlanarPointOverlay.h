#pragma once

#include "planar/OverlayGeometry.h"

namespace Terrolan {

/// The points of the planar view, flat on the map: the loaded point cloud, and above it a list of
/// points of several sources, such as the strips of a merge.
class PlanarPointOverlay {
public:
    /// Appends its nodes to the parent.
    explicit PlanarPointOverlay(osg::Group& parent);

    /// Colours or source ids that aren't one for each position are ignored.
    void setPlanarPointCloudOverlay(std::vector<osg::Vec3d> positions,
                                    std::vector<osg::Vec3f> colors, std::vector<int> sourceIds);
    /// That source turns yellow and the others dark; -1 for none.
    void setHighlightedPointCloudSource(int source);
    void clearPointCloudOverlay();

    /// Shows a node and an array of points, both as offsets from `origin`; each may be null. They
    /// are shared, not copied. Colours that aren't one for each point give grey.
    void setLoadedPointCloud(osg::Node* node, const osg::Vec3d& origin, osg::Vec3Array* vertices,
                             osg::Array* colors);
    void setLoadedPointCloudOverlayVisible(bool visible);
    /// In pixels, limited to 1 … 10.
    void setLoadedPointCloudPointSize(float size);
    /// The next cloud is visible.
    void clearLoadedPointCloudOverlay();

private:
    void rebuildPointCloudOverlay();
    osg::Vec4f colorOf(std::size_t index) const;

    std::vector<osg::Vec3d> m_positions;
    std::vector<osg::Vec3f> m_colors;
    std::vector<int> m_sourceIds;
    int m_highlightedSource = -1;

    LocalGeometry m_cloud{"PlanarLoadedPointCloudOverlay", "PlanarLoadedPointCloudPoints"};
    LocalGeometry m_points{"PlanarPointCloudOverlay", "PlanarPointCloudPoints"};
    osg::ref_ptr<osg::Node> m_cloudNode;
    osg::ref_ptr<osg::Array> m_cloudColors;
};

} // namespace Terrolan
