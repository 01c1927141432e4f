#pragma once

#include "pointcloud/PointCloudVisibleSnapshot.h"

#include <QStringList>

namespace Terrolan {

/// An opened .jlas package: its summary, its overview and the latest answer for a view. One thread
/// at a time may use it. After a failed open, discard it.
class PointCloudData : public PointDisplayArrays {
public:
    /// Opens a single .jlas, or packs LAS and LAZ files into `outputPath` and opens that.
    /// `errorText` may be null.
    [[nodiscard]] bool openOrBuildPackage(const QStringList& sources, const QString& outputPath,
                                          const JqShared::ProgressCallback& progress,
                                          QString* errorText,
                                          const JqShared::CancelCallback& canceled = {});
    [[nodiscard]] bool loadPackageOverview(const JqDomain::PointCloudPackageInfo& info,
                                           QString* errorText,
                                           const JqShared::ProgressCallback& progress = {});

    /// These three replace the view arrays.
    [[nodiscard]] bool queryLevel(const JqDomain::MapExtent& box, int level, std::uint64_t budget,
                                  QString* errorText);
    /// Refuses a snapshot without vertices, and one of another package.
    bool applySnapshot(const PointCloudVisibleSnapshot& snapshot);
    /// At the finest level that gives the box about 1,200,000 points; failing that, the overview.
    osg::Vec3Array* queryView(const JqDomain::MapExtent& box);

    /// The package.
    const QString& sourcePath() const { return m_packagePath; }
    const QStringList& sourceFiles() const { return m_sourceFiles; }
    const JqDomain::PointCloudPackageInfo& info() const { return m_info; }
    /// The points of the overview, with all their fields.
    const std::vector<JqDomain::PointCloudPackagePoint>& rootPoints() const { return m_rootPoints; }
    /// The sources have colours, but all are black because nobody filled them in.
    bool isColourEmpty() const { return m_isColourEmpty; }

private:
    PointCloudVisibleSnapshot snapshotOf(const JqDomain::MapExtent& box, int level,
                                         std::uint64_t budget) const;
    int levelFor(const JqDomain::MapExtent& box) const;

    std::vector<JqDomain::PointCloudPackagePoint> m_rootPoints;
    QStringList m_sourceFiles;
    QString m_packagePath;
    JqDomain::PointCloudPackageInfo m_info;
    bool m_isColourEmpty = false;
    int m_viewLevel = -1;
    JqDomain::MapExtent m_viewBox;
};

} // namespace Terrolan
