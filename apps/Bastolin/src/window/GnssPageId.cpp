#include "window/GnssPageId.h"

#include <algorithm>

namespace DuVazuVa {

std::span<const GnssPageInfo> GnssPages()
{
    using enum GnssPageId;
    static constexpr GnssPageInfo pages[] = {
        {Network, "网图", "fit", nullptr},
        {Observations, "观测文件", "nav-observation", "工程数据"},
        {Stations, "站点", "nav-station", "工程数据"},
        {Controls, "控制点", "control", "工程数据"},
        {Baselines, "基线", "baseline", "工程数据"},
        {Residuals, "残差序列图", "residual", "工程数据"},
        {RepeatedBaselines, "重复基线", "nav-repeated", "质量检核"},
        {SynchronousLoops, "同步环", "nav-synchronous", "质量检核"},
        {AsynchronousLoops, "异步环", "nav-asynchronous", "质量检核"},
        {Precision, "精度评定", "nav-precision", "质量检核"},
        {Points, "点位成果", "nav-station", "平差成果"},
        {QualitySummary, "质量汇总", "quality", "平差成果"},
        {Report, "平差报告", "report", "平差成果"},
        {Comparison, "前后对比", "compare", "平差成果"},
        {Planes, "一点一方向", "planes", "平差成果"},
        {DronePhotos, "照片POS成果", "photo-results", nullptr},
    };
    return pages;
}

const GnssPageInfo& PageInfo(GnssPageId id)
{
    return *std::ranges::find(GnssPages(), id, &GnssPageInfo::id);
}

} // namespace DuVazuVa
