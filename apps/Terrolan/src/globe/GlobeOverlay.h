#pragma once

#include "globe/GlobeGround.h"
#include "view/ConstraintOverlayData.h"

#include <QDeadlineTimer>
#include <osg/MatrixTransform>

namespace Terrolan {

/// The vector features on the globe. Positions are longitude, latitude and height; those that
/// aren't on the earth are left out.
struct GlobeFeatures {
    std::vector<osg::Vec3d> points;
    std::vector<Polyline> polylines;
    /// The last vertex is joined to the first.
    std::vector<Polyline> rings;
    std::vector<ConstraintLabel> labels;

    bool operator==(const GlobeFeatures&) const = default;
};

struct GlobeOverlayData {
    GlobeFeatures features;
    /// Their heights count from the ground or model below them.
    GlobeFeatures aboveGround;
    Polyline drawingPath;
};

/// Draws them 2 m above their own height or the ground, whichever is higher, with the lines
/// following the ground. Where the globe is bare, absolute heights count for nothing: a flight over
/// a plateau would else be seen far beside its place. Features, labels, drawing path and cursor are
/// each rebuilt only when they have changed, or, at most twice a second, when the ground has. Picks
/// don't see the overlay.
class GlobeOverlay : public osg::Group {
public:
    GlobeOverlay();

    void setTerrain(const Globe::Terrain* terrain);
    /// Call it again whenever one has come, gone, been shown or hidden, or got finer tiles.
    void setModels(osg::Group* models);
    void setData(GlobeOverlayData data);
    void setCursor(const OverlayCursor& cursor);

    /// The ground has changed since the overlay was put onto it.
    bool isBehindTerrain() const;
    /// The next frame would draw something else than the last one.
    bool isFrameDue() const;
    void traverse(osg::NodeVisitor& visitor) override;

private:
    void buildFeatures();
    void buildDrawingPath();
    void buildCursor();
    void buildLabels();
    void placeLabels();
    void followTerrain();
    void hideLabelsBehindHorizon(const osg::Vec3d& eye);

    GlobeOverlayData m_data;
    OverlayCursor m_cursor;
    GlobeGround m_ground;
    std::optional<unsigned> m_terrainChange;
    bool m_isDrawn = false;
    QDeadlineTimer m_nextRebuild;

    // Each has an origin of its own, so that floats are exact enough.
    osg::ref_ptr<osg::MatrixTransform> m_featureRoot = new osg::MatrixTransform;
    osg::ref_ptr<osg::MatrixTransform> m_pathRoot = new osg::MatrixTransform;
    osg::ref_ptr<osg::MatrixTransform> m_cursorRoot = new osg::MatrixTransform;
    osg::ref_ptr<osg::MatrixTransform> m_labelRoot = new osg::MatrixTransform;
    struct LabelPlace {
        osg::Vec3d position;
        bool isAboveGround;
    };
    /// For each child of the label root.
    std::vector<LabelPlace> m_labelPlaces;
};

} // namespace Terrolan
