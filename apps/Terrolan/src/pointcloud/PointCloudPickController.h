#pragma once

#include "pointcloud/PointCloudSource.h"
#include "projected/PointHeightIndex.h"
#include "shell/InputRouter.h"

namespace Terrolan {

class PointCloudController;
struct WorkbenchContext;

/// Knows which clouds each view shows, and answers the input router's picks and snaps from them.
class PointCloudPickController : public QObject {
    Q_OBJECT

public:
    PointCloudPickController(WorkbenchContext& context, PointCloudController& clouds);

    /// The visible layers, by id. While no cloud is loaded into the planar view, its source is the
    /// merge's store.
    std::vector<PointCloudSource> sources(ViewKind view) const;
    /// The strips of a merge; null when they have gone.
    void setMergeStore(std::shared_ptr<const DeVozIO::DirectLasLodStore> store);

signals:
    void sourcesChanged();

private:
    std::optional<PointCloudHit> pickPointCloudAt(ViewKind view, QPointF position) const;
    std::optional<PointCloudHit> pickPlanar(QPointF position) const;
    std::optional<PointCloudHit> pickProjected(QPointF position) const;
    std::optional<PointCloudHit> seenIn3D(QPointF position) const;
    std::optional<JqDomain::CoordinatePoint> snap(ViewKind view, QPointF position);
    PointHeightIndex pointsNear(double east, double north) const;

    WorkbenchContext& m_context;
    PointCloudController& m_clouds;
    std::shared_ptr<const DeVozIO::DirectLasLodStore> m_mergeStore;
};

} // namespace Terrolan
