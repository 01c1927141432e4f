#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointDisplayArrays.h"

#include <QString>

namespace Terrolan {

struct PointCloudVisibleSnapshot;

/// An opened .jlas package: its summary and its overview. One thread at a time may use it.
class PointCloudData : public PointDisplayArrays {
public:
    /// Throws for a bad file, and when it is cancelled.
    explicit PointCloudData(const QString& path, int colorMode = JqAlgorithm::TrueColor,
                            const JqShared::ProgressCallback& progress = {},
                            const JqShared::CancelCallback& canceled = {});

    /// Fills the view arrays with the finest level of at most 1,200,000 points, if it can be read.
    /// Throws when it is cancelled.
    void loadWholeView(const JqShared::CancelCallback& canceled = {});

    /// The package.
    QString sourcePath() const;
    const JqDomain::PointCloudPackageInfo& info() const { return m_info; }
    /// The points of the overview, with all their fields.
    const std::vector<JqDomain::PointCloudPackagePoint>& rootPoints() const { return m_rootPoints; }
    /// The sources have colours, but all are black because nobody filled them in.
    bool isColourEmpty() const { return m_isColourEmpty; }

private:
    PointCloudVisibleSnapshot finestWithin(std::uint64_t budget,
                                           const JqShared::CancelCallback& canceled) const;

    JqDomain::PointCloudPackageInfo m_info;
    std::vector<JqDomain::PointCloudPackagePoint> m_rootPoints;
    bool m_isColourEmpty = false;
};

} // namespace Terrolan
