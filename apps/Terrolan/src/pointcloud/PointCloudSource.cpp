#include "pointcloud/PointCloudSource.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <algorithm>

namespace Terrolan {

void VisitAllPoints(const PointCloudSource& source, JqDomain::PointCloudPackageQueryRequest query,
                    const JqDomain::PointCloudVisitor& visit,
                    const JqDomain::PointCloudBoxFilter& mayMatter)
{
    if (source.store && source.store->IsLoaded()) {
        source.store->VisitPointsInRange(query.Range(), visit, mayMatter);
    } else if (!source.packagePath.isEmpty()) {
        query.packagePath = ToUtf8StdString(source.packagePath);
        query.finestLevelOnly = true;
        if (const auto result = DeVozWorkflow::PointCloudPackageWorkflow::Query(query);
            result.success)
            std::ranges::for_each(result.points, visit);
    }
}

} // namespace Terrolan
