#include "profile/ProfileExtractionTask.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/ProfileBand.h"
#include "text/Utf8.h"

namespace Terrolan {

using namespace JqDomain;

namespace {

void Append(PointCloudProfileResult& all, PointCloudProfileResult part)
{
    all.inspectedPoints += part.inspectedPoints;
    all.keptPoints += part.keptPoints;
    all.skippedBlocks += part.skippedBlocks;
    all.skippedSources += part.skippedSources;
    all.message = std::move(part.message);
    if (all.points.empty())
        all.points = std::move(part.points);
    else
        all.points.insert(all.points.end(), part.points.begin(), part.points.end());
}

} // namespace

PointCloudProfileResult ProfileExtractionTask(const std::vector<ProfileSource>& sources,
                                              const PointCloudPackageProgressCallback& progress,
                                              const JqShared::CancelCallback& canceled)
{
    auto all = JqAlgorithm::StartProfileResult(sources.at(0).request);
    for (const auto& [request, store, colorIndex] : sources) {
        auto part = store && store->IsLoaded()
                        ? store->ExtractProfile(request, progress, canceled)
                        : DeVozWorkflow::PointCloudPackageWorkflow::ExtractProfile(
                              request, progress, canceled);
        if (!part.success)
            return part;
        if (colorIndex)
            for (auto& point : part.points)
                point.sourceIndex = *colorIndex;
        Append(all, std::move(part));
    }
    if (sources.size() > 1)
        all.message = ToUtf8StdString(QString("已提取 %1 个可见图层，共 %2 个剖面点")
                                          .arg(sources.size())
                                          .arg(all.points.size()));
    all.success = true;
    return all;
}

} // namespace Terrolan
