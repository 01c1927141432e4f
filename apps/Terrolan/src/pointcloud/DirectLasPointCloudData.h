#pragma once

#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/PointDisplayArrays.h"

#include <QString>

namespace Terrolan {

/// How many of a resident block's `total` points to draw when it covers so many pixels. Small
/// changes keep the `current` count, so that the picture doesn't flicker.
int ResidentDrawCount(double pixels, int current, int total);

/// The display of LAS and LAZ files that are held in memory: an overview, and all points as
/// resident blocks, which thin out with their size on the screen. One thread at a time may use it.
/// An `errorText` may be null.
class DirectLasPointCloudData : public PointDisplayArrays {
public:
    /// Empties the display. The store may be built afterwards.
    void setStore(std::shared_ptr<DeVozIO::DirectLasLodStore> store);
    const std::shared_ptr<DeVozIO::DirectLasLodStore>& store() const { return m_store; }
    /// The first source file.
    QString sourcePath() const;

    [[nodiscard]] bool loadOverview(QString* errorText);

    /// A failure or a cancel leaves no resident display.
    [[nodiscard]] bool buildResidentDisplay(const JqShared::ProgressCallback& progress,
                                            QString* errorText,
                                            const JqShared::CancelCallback& canceled = {});
    /// Null until it is built. One geode a block, with offsets from the display origin.
    osg::Group* residentRoot() const { return m_residentRoot; }
    std::uint64_t residentPointCount() const { return m_residentPointCount; }
    /// Blocks are drawn as densely as if they were so many times wider; at least 1.
    void setResidentDensityScale(double scale) { *m_densityScale = std::max(scale, 1.0); }

private:
    struct ResidentBlock {
        PointBlockNode node;
        DisplayPoints points;
    };

    bool isStoreBuilt() const { return m_store && m_store->IsLoaded(); }
    void describeStore();
    bool applyResultToView(const JqDomain::DirectLasQueryResult& result);
    void addResidentBlock(std::span<const JqDomain::PointCloudPackagePoint> points);
    void dropResidentDisplay();
    void paint(ResidentBlock& block) const;
    void rebuildColors() override;

    std::shared_ptr<DeVozIO::DirectLasLodStore> m_store;
    osg::ref_ptr<osg::Group> m_residentRoot;
    std::vector<ResidentBlock> m_residentBlocks;
    std::uint64_t m_residentPointCount = 0;
    std::shared_ptr<double> m_densityScale = std::make_shared<double>(1); // read by the blocks
};

} // namespace Terrolan
