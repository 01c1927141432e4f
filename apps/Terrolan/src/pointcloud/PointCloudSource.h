#pragma once

#include "layers/LayerId.h"
#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/PointCloudPackageRecords.h"

namespace Terrolan {

/// A cloud that a view shows, as picks and profiles see it: either a store or a package.
struct PointCloudSource {
    using Visit = std::function<void(const JqDomain::MapExtent&, const JqDomain::PointCloudVisitor&,
                                     const JqDomain::PointCloudBoxFilter&)>;

    LayerId id;
    QString name;
    std::uint16_t colorIndex = 0;
    JqDomain::PointCloudBounds bounds;
    bool hasRgb = false;

    std::shared_ptr<const DeVozIO::DirectLasLodStore> store;
    QString packagePath;
    /// Those of a package's points that are on the screen; GUI thread only. When it is empty, a
    /// pick reads the file.
    Visit visitShownPoints;
};

/// All points of the query, however few of them are on the screen.
void VisitAllPoints(const PointCloudSource& source, JqDomain::PointCloudPackageQueryRequest query,
                    const JqDomain::PointCloudVisitor& visit,
                    const JqDomain::PointCloudBoxFilter& mayMatter = {});

} // namespace Terrolan
