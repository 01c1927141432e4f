#include "merge/MergePreparation.h"

#include "files/FolderListing.h"
#include "merge/PointCloudMergeWorkflow.h"
#include "merge/ReviewFileHeader.h"
#include "pointcloud/LasSources.h"

namespace DeVozWorkflow {
namespace {

void RebuildFromSwaths(MergePreparation& prepared, const JqShared::ProgressCallback& progress,
                       const JqShared::CancelCallback& canceled)
{
    try {
        prepared.model = PointCloudMergeWorkflow::RebuildCoverageWithScanWidth(
            prepared.model, *prepared.store,
            [&](const auto& report) { progress(80 + report.percent * 18 / 100, report.message); },
            canceled);
    } catch (const JqShared::Canceled&) {
        throw;
    } catch (...) {
        prepared.message +=
            " 真实扫描宽度重建失败，已保留初次分区。原因：" + JqShared::CurrentErrorText();
        progress(98, "真实扫描宽度重建失败，正在保留初次分区...");
    }
}

} // namespace

JqDomain::PointCloudMergeDiscoveryRequest FindFlightFiles(const QString& folder)
{
    JqDomain::PointCloudMergeDiscoveryRequest found;
    for (const QString& path : JqIO::ListFilesInTree(folder, Qt::CaseInsensitive)) {
        if (DeVozIO::IsLasPath(path.toStdString()))
            found.pointCloudPaths.push_back(path.toStdString());
        else if (path.endsWith("_sbet.out", Qt::CaseInsensitive))
            found.sbetPaths.push_back(path.toStdString());
    }
    return found;
}

MergePreparation PrepareMerge(JqDomain::PointCloudMergeDiscoveryRequest request,
                              const JqShared::ProgressCallback& progress,
                              const JqShared::CancelCallback& canceled)
{
    const auto reviewFiles = std::erase_if(request.pointCloudPaths, DeVozIO::IsReviewFile);
    const std::string passedOver =
        reviewFiles > 0 ? "目录中以前合并出的 " + std::to_string(reviewFiles) +
                              " 个复核文件不是架次，已略过。合并只用各架次的原始点云。"
                        : "";
    const auto discovery = PointCloudMergeWorkflow::DiscoverSources(request, canceled);
    JqShared::ThrowIfCanceled(canceled);
    if (!discovery.success)
        return {.message = discovery.message + passedOver};
    progress(20, "识别完成，正在生成分界多边形与航迹折线...");
    const auto model = PointCloudMergeWorkflow::ComputeBoundaryModel(discovery.sources, canceled);
    JqShared::ThrowIfCanceled(canceled);
    MergePreparation prepared{.success = model.success,
                              .message = model.message + passedOver,
                              .sources = discovery.sources,
                              .model = model};
    if (!model.success)
        return prepared;

    progress(50, "分界多边形已生成，正在建立俯视点云索引...");
    const auto store = std::make_shared<DeVozIO::DirectLasLodStore>(request.pointCloudPaths);
    const bool indexed = store->Build(
        [&](int percent, const std::string& text) { progress(50 + percent * 30 / 100, text); },
        canceled, &prepared.storeError);
    JqShared::ThrowIfCanceled(canceled);
    if (indexed) {
        prepared.store = store;
        RebuildFromSwaths(prepared, progress, canceled);
    }
    return prepared;
}

} // namespace DeVozWorkflow
