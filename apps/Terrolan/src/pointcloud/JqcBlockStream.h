#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

#include <QString>
#include <osg/Group>
#include <osg/Matrixd>

#include <memory>
#include <span>

namespace Terrolan {

/// Streams a package into a scene, block by block, each at the level that its size on the screen
/// deserves (`JlasBlockPlan`). Blocks load on another thread, and an old level stays until the new
/// one is there. GUI thread only.
class JqcBlockStream {
public:
    /// The sample is the plan's.
    explicit JqcBlockStream(const JqDomain::PointCloudPackageInfo& info,
                            std::uint16_t whiteIntensity = UINT16_MAX,
                            std::span<const JqDomain::PointCloudPackagePoint> sample = {});
    /// Waits for a running load. Take the root out of the scene first.
    ~JqcBlockStream();

    /// The camera has changed. The matrix takes map coordinates; `densityScale` is at least 1.
    void update(const osg::Matrixd& viewProjection, int width, int height, double densityScale);
    void setColorMode(int mode);
    /// Called when the picture has changed or a load has failed.
    void setChangedCallback(std::function<void()> callback);
    /// Stops loading until the next `update`. What is there stays.
    void cancel();

    /// The points that are shown. `mayMatter` is asked once a block, with its box.
    void visitCachedPointsInRange(const JqDomain::MapExtent& range,
                                  const JqDomain::PointCloudVisitor& visitor,
                                  const JqDomain::PointCloudBoxFilter& mayMatter = {}) const;

    /// One geode a shown block, with offsets from the centre of the package's bounds.
    osg::Group* rootNode() const;
    bool isIdle() const;
    /// Of the last block that could not be loaded. Such a block isn't tried again.
    QString lastError() const;
    std::uint64_t cacheBytes() const;
    /// How many blocks have been read, put into the scene, and put there not for the first time.
    std::uint64_t queryCount() const;
    std::uint64_t switchCount() const;
    std::uint64_t reshowCount() const;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Terrolan
