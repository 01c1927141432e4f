#include "raster/UntaggedHoles.h"

#include "raster/ElevationCoding.h"
#include "raster/GeoTiffWriter.h"
#include "text/NumberText.h"

namespace DeVozIO {
namespace {

/// Two different values; infinity stands for one that there isn't.
std::pair<double, double> LowestCells(const RasterTransformRun& run)
{
    constexpr int step = 256;
    const int width = run.source->GetRasterXSize(), height = run.source->GetRasterYSize();
    const RowSource read = DatasetRows(*run.source, 1, GDT_Float64, "读取 DEM 数据失败");
    std::vector<double> cells(std::size_t(width) * step);
    double lowest = HUGE_VAL, next = HUGE_VAL;
    for (int top = 0; top < height; top += step) {
        run.ThrowIfCanceled();
        const int rows = std::min(step, height - top);
        read(top, rows, cells.data());
        for (const double cell : std::span(cells).first(std::size_t(width) * rows)) {
            if (cell < lowest)
                next = std::exchange(lowest, cell);
            else if (cell > lowest && cell < next)
                next = cell;
        }
    }
    return {lowest, next};
}

} // namespace

void TagHoles(RasterTransformRun& run, GDALDataType outputType)
{
    GDALRasterBand& band = *run.source->GetRasterBand(1);
    if (band.GetMaskFlags() != GMF_ALL_VALID)
        return;
    constexpr double belowAnyGround = -9999;
    const ElevationCoding coding = ReadElevationCoding(band);
    auto [tag, next] = LowestCells(run);
    if (coding.isUntaggedHole(next))
        return;
    if (coding.height(tag) <= belowAnyGround) {
        run.remark =
            "文件没有标明无数据值，" + JqShared::FormatShortestNumber(tag) + " 按无数据处理";
    } else if (run.placement.NeedsWarp() && !coding.isUntaggedHole(tag)) {
        tag =
            GDALAdjustValueToDataType(outputType, coding.stored(belowAnyGround), nullptr, nullptr);
    } else {
        return;
    }
    JqGdal::Dataset tagged(GetGDALDriverManager()->GetDriverByName("VRT")->CreateCopy(
        "", run.source.get(), false, nullptr, nullptr, nullptr));
    Require(tagged, "无法保留 DEM 无效值标记");
    for (GDALRasterBand* each : tagged->GetBands())
        each->SetNoDataValue(tag);
    run.file = std::exchange(run.source, std::move(tagged));
}

} // namespace DeVozIO
