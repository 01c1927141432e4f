#include "vector/BuildingExtraction.h"

#include "vector/BuildingOutlines.h"
#include "vector/BuildingSegmentation.h"
#include "vector/GroundFilter.h"
#include "vector/Hilltops.h"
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
    const float threshold = request.heightThreshold;
    ReportProgress(progress, 5, "正在地面滤波生成 DTM...");
    LevelGround(
        block.heights, {.maxRadius = PixelCount(GroundReach / p, 3)}, p,
        [&](int firstRow, const HeightGrid& above) {
            if (firstRow + above.height == block.heights.height)
                ReportProgress(progress, 25, "正在计算 nDSM...");
            MarkSmoothRoofs(block, firstRow, above, threshold, canceled);
            MarkCrests(block, firstRow, above, canceled);
        },
        canceled);
    LowerHilltops(block.heights, p, canceled);

    ReportProgress(progress, 35, "正在二值化 nDSM...");
    MaskGrid mask(block.valid.width, block.valid.height, 0, canceled);
    mask.ForEach(canceled, [&](int, int, int i) {
        mask[i] = block.valid[i] && block.heights[i] > threshold;
    });

    ReportProgress(progress, 45, "正在形态学去噪...");
    BinaryOpen(mask, PixelCount(std::round(0.4 / p), 1), canceled);

    ReportProgress(progress, 55, "正在识别建筑主体并分栋...");
    const LabelRuns labels = SegmentBuildings(block, mask, request.minArea, canceled);
    mask = {};

    ReportProgress(progress, 70, "正在提取建筑物轮廓...");
    ExtractedObjects found;
    found.buildings = ExtractBuildingOutlines(block, labels, request.minArea,
                                              request.simplifyTolerance, canceled);

    ReportProgress(progress, 85, "正在提取围墙线段...");
    found.walls = ExtractWalls(std::move(block), labels, canceled);

    ReportProgress(progress, 100, "建筑物提取完成");
    return found;
}

} // namespace JqAlgorithm
