#include "vector/BuildingExtractionService.h"

#include "raster/ElevationCoding.h"
#include "vector/BuildingDxfWriter.h"
#include "vector/BuildingExtraction.h"
#include "vector/GroundFilter.h"
#include "vector/PolylineGeometry.h"
#include "vector/SurfaceModelReader.h"

namespace DeVozService {
namespace {

using namespace JqDomain;
using JqShared::CancelCallback;

constexpr const char* ExtractionFailed = "建筑物提取算法执行失败";

void RestrictToPolygon(JqAlgorithm::SurfaceBlock& block, JqAlgorithm::PolylineView polygon,
                       const CancelCallback& canceled)
{
    block.valid.ForEach(canceled, [&](int, int, int i) {
        block.valid[i] = block.valid[i] && JqAlgorithm::PolygonContains(polygon, block.Centre(i));
    });
    Require(std::ranges::find(block.valid.cells, 1) != block.valid.cells.end(),
            "提取多边形内没有可处理的 DSM 像元");
}

BuildingExtractionResult Run(const BuildingExtractionRequest& request,
                             const JqShared::ProgressCallback& progress,
                             const CancelCallback& canceled)
{
    JqShared::ThrowIfCanceled(canceled);
    Require(request.sourceKind == DsmRasterSource, "当前仅支持 DSM 栅格输入源");
    auto [block, textureNote, hasUntaggedHoles] =
        DeVozIO::ReadSurfaceWindow(request, progress, canceled);
    Require(JqAlgorithm::FillDsmGaps(block.heights, block.valid, canceled),
            "提取范围内没有有效 DSM 像元");
    if (!request.polygon.empty())
        RestrictToPolygon(block, request.polygon, canceled);

    BuildingExtractionResult result{.pixelSize = block.pixelSize,
                                    .windowWidth = block.heights.width,
                                    .windowHeight = block.heights.height,
                                    .dxfPath = request.outputDxfPath,
                                    .heightsNote =
                                        hasUntaggedHoles ? DeVozIO::UntaggedHolesNote : ""};
    auto found =
        JqAlgorithm::ExtractBuildingsFromDsm(std::move(block), request, progress, canceled);
    JqShared::ThrowIfCanceled(canceled);
    result.buildings = std::move(found.buildings);
    result.walls = std::move(found.walls);
    result.buildingCount = result.buildings.size();
    result.wallCount = result.walls.size();

    if (!result.dxfPath.empty() && result.buildingCount + result.wallCount > 0)
        Require(DeVozIO::WriteBuildingDxf(result.buildings, result.walls, result.dxfPath),
                "DXF 文件写入失败：" + result.dxfPath);
    result.message = "建筑物提取完成，共检测到 " + std::to_string(result.buildingCount) +
                     " 栋建筑物、" + std::to_string(result.wallCount) + " 段围墙；" + textureNote;
    result.success = true;
    return result;
}

} // namespace

BuildingExtractionResult
BuildingExtractionService::Extract(const BuildingExtractionRequest& request,
                                   BuildingProgressCallback progress, CancelCallback canceled)
{
    const auto report = [&](int percent, const std::string& text) {
        if (progress)
            progress({percent, text});
    };
    return Guarded<BuildingExtractionResult>([&] {
        try {
            return Run(request, report, canceled);
        } catch (const JqShared::Canceled&) {
            throw JqShared::Canceled("建筑物提取已取消");
        } catch (const std::bad_alloc&) {
            ThrowRuntimeError(ExtractionFailed);
        }
    });
}

} // namespace DeVozService
