#pragma once

#include <osg/Geode>

namespace Terrolan {

/// 1, 2 or 5 times a power of ten, so that about 28 cells span the view.
double GridStepForViewWidth(double viewWidth);

/// Grid lines and axes around the map's (0, 0), under all layers. Hidden at first.
class CoordinateGrid {
public:
    /// Appends its node to the parent.
    explicit CoordinateGrid(osg::Group& parent);

    void setCoordinateGridVisible(bool visible);
    /// Rebuilds the grid when its step changes.
    void updateGridForViewWidth(double viewWidth);

private:
    void rebuildCoordinateGrid(double viewWidth);

    osg::ref_ptr<osg::Geode> m_node = new osg::Geode;
    double m_step = 100;
};

} // namespace Terrolan
