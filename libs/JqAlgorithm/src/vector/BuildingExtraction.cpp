#include "vector/BuildingExtraction.h"

#include "vector/BuildingOutlines.h"
#include "vector/BuildingSegmentation.h"
#include "vector/GroundFilter.h"
#include "vector/RasterMorphology.h"
#include "vector/WallExtraction.h"

namespace JqAlgorithm {

using JqShared::ReportProgress;

ExtractedObjects ExtractBuildingsFromDsm(SurfaceBlock block,
                                         const JqDomain::BuildingExtractionRequest& request,
                                         const JqShared::ProgressCallback& progress,
                                         const JqShared::CancelCallback& canceled)
{
    const double p = block.pixelSize;
    ReportProgress(progress, 5, "正在地面滤波生成 DTM...");
    HeightGrid ground = ProgressiveMorphologicalFilter(
        {.maxRadius = PixelCount(GroundReach / p, 3)}, block.heights, p, canceled);

    ReportProgress(progress, 25, "正在计算 nDSM...");
    ground.ForEach(canceled, [&](int, int, int i) {
        ground[i] = std::max(0.f, block.heights[i] - ground[i]);
    });
    const HeightGrid aboveGround = std::move(ground);

    ReportProgress(progress, 35, "正在二值化 nDSM...");
    MaskGrid mask = block.valid;
    mask.ForEach(canceled, [&](int, int, int i) {
        mask[i] &= aboveGround[i] > float(request.heightThreshold);
    });

    ReportProgress(progress, 45, "正在形态学去噪...");
    BinaryOpen(mask, PixelCount(std::round(0.4 / p), 1), canceled);

    ReportProgress(progress, 55, "正在识别建筑主体并分栋...");
    const LabelGrid labels = SegmentBuildings(block, mask, request.minArea, canceled);

    ReportProgress(progress, 70, "正在提取建筑物轮廓...");
    ExtractedObjects found;
    found.buildings = ExtractBuildingOutlines(block, labels, aboveGround, request.minArea,
                                              request.simplifyTolerance, canceled);

    ReportProgress(progress, 85, "正在提取围墙线段...");
    found.walls = ExtractWalls(block, labels, aboveGround, canceled);

    ReportProgress(progress, 100, "建筑物提取完成");
    return found;
}

} // namespace JqAlgorithm
