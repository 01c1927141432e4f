#pragma once

#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/PointDisplayArrays.h"

namespace Terrolan {

/// How many of a resident block's `total` points to draw when it covers so many pixels. Small
/// changes keep the `current` count, so that the picture doesn't flicker.
int ResidentDrawCount(double pixels, int current, int total);

/// The display of LAS and LAZ files that are held in memory: an overview, and all points as
/// resident blocks, which thin out with their size on the screen. One thread at a time may use it.
class DirectLasPointCloudData : public PointDisplayArrays {
public:
    /// Of a built store, which may go afterwards. Throws, also when it is cancelled.
    explicit DirectLasPointCloudData(const DeVozIO::DirectLasLodStore& store,
                                     int colorMode = JqAlgorithm::TrueColor,
                                     const JqShared::ProgressCallback& progress = {},
                                     const JqShared::CancelCallback& canceled = {});

    /// One geode a block, with offsets from the display origin.
    osg::Group* residentRoot() const { return m_residentRoot; }
    std::uint64_t residentPointCount() const { return m_residentPointCount; }
    /// Blocks are drawn as densely as if they were so many times wider; at least 1.
    void setResidentDensityScale(double scale) { *m_densityScale = std::max(scale, 1.0); }

private:
    struct ResidentBlock {
        PointBlockNode node;
        DisplayPoints points;
    };

    void buildResidentDisplay(const DeVozIO::DirectLasLodStore& store,
                              const JqShared::ProgressCallback& progress,
                              const JqShared::CancelCallback& canceled);
    void addResidentBlock(std::span<const JqDomain::PointCloudPackagePoint> points);
    void paint(ResidentBlock& block) const;
    void rebuildColors() override;

    osg::ref_ptr<osg::Group> m_residentRoot = MakePointBlockRoot();
    std::vector<ResidentBlock> m_residentBlocks;
    std::uint64_t m_residentPointCount = 0;
    std::shared_ptr<double> m_densityScale = std::make_shared<double>(1); // read by the blocks
};

} // namespace Terrolan
