#include "raster/T47Warp.h"

#include <gdal_alg.h>
#include <gdalwarper.h>

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr double MaxErrorPixels = 0.01;
constexpr char WarpFailed[] = "影像重投影重采样失败";

struct T47WarpTransformerArgs {
    GDALTransformerInfo info; // first: by it GDAL copies a transformer for each of its threads
    const RasterPlacement* placement;
    GeoTransform sourceInverse;
    GeoTransform outputInverse;
};

/// From the pixels of one grid to those of the other, at height 0.
int T47WarpTransform(void* arguments, int toSource, int count, double* xs, double* ys, double*,
                     int* success)
{
    const auto& args = *static_cast<const T47WarpTransformerArgs*>(arguments);
    const RasterPlacement& placement = *args.placement;
    const std::span x(xs, count), y(ys, count);
    std::vector<double> heights(count);
    ApplyGeoTransform(toSource ? placement.output : placement.source, x, y);
    if (toSource)
        placement.chain->TransformColumnsInverse(x, y, heights);
    else
        placement.chain->TransformColumnsForward(x, y, heights);
    ApplyGeoTransform(toSource ? args.sourceInverse : args.outputInverse, x, y);
    for (int i = 0; i < count; ++i)
        success[i] = std::isfinite(x[i]) && std::isfinite(y[i]);
    return TRUE;
}

GeoTransform Inverted(GeoTransform g)
{
    GeoTransform inverse{};
    Require(GDALInvGeoTransform(g.data(), inverse.data()), "源或目标仿射地理变换不可逆");
    return inverse;
}

T47WarpTransformerArgs MakeTransformerArgs(const RasterPlacement& placement)
{
    // The record never changes, so that every copy can be the record itself.
    const GDALTransformerInfo info{
        .abySignature = {'G', 'T', 'I', '2'},
        .pszClassName = "T47WarpTransformer",
        .pfnTransform = T47WarpTransform,
        .pfnCleanup = [](void*) {},
        .pfnSerialize = nullptr,
        .pfnCreateSimilar = [](void* self, double, double) { return self; }};
    return {info, &placement, Inverted(placement.source), Inverted(placement.output)};
}

class T47Warp {
public:
    T47Warp(GDALDataset& source, const RasterPlacement& placement, GDALDataType type)
        : m_args(MakeTransformerArgs(placement)),
          m_transformer(GDALCreateApproxTransformer(T47WarpTransform, &m_args, MaxErrorPixels),
                        GDALDestroyApproxTransformer),
          m_type(type), m_width(source.GetRasterXSize())
    {
        const std::unique_ptr<GDALWarpOptions, void (*)(GDALWarpOptions*)> options(
            GDALCreateWarpOptions(), GDALDestroyWarpOptions);
        options->hSrcDS = &source;
        options->eWorkingDataType = type;
        options->pfnTransformer = GDALApproxTransform;
        options->pTransformerArg = m_transformer.get();
        // The grids have one scale. GDAL would guess it for each chunk, and blur the thin ones.
        for (const char* option : {"NUM_THREADS=ALL_CPUS", "XSCALE=1", "YSCALE=1"})
            options->papszWarpOptions = CSLAddString(options->papszWarpOptions, option);
        DescribeBands(source, *options);
        Require(m_operation.Initialize(options.get()) == CE_None, WarpFailed);
    }

    void Read(int top, int rows, void* cells)
    {
        const int cellBytes = GDALGetDataTypeSizeBytes(m_type);
        const std::size_t bandCells = std::size_t(m_width) * rows;
        for (std::size_t band = 0; band < m_blanks.size(); ++band)
            GDALCopyWords64(&m_blanks[band], GDT_Float64, 0,
                            static_cast<std::byte*>(cells) + band * bandCells * cellBytes, m_type,
                            cellBytes, bandCells);
        Require(m_operation.WarpRegionToBuffer(0, top, m_width, rows, cells, m_type) == CE_None,
                WarpFailed);
    }

private:
    void DescribeBands(GDALDataset& source, GDALWarpOptions& options)
    {
        const int bands = source.GetRasterCount();
        GDALWarpInitDefaultBandMapping(&options, bands);
        options.eResampleAlg = GRA_Bilinear;
        for (GDALRasterBand* band : source.GetBands()) {
            if (band->GetColorTable())
                options.eResampleAlg = GRA_NearestNeighbour;
            if (const auto noData = StoredNoData(*band))
                m_blanks.push_back(*noData);
        }
        if (std::ssize(m_blanks) < bands) {
            m_blanks.assign(bands, 0);
            return;
        }
        GDALWarpInitSrcNoDataReal(&options, 0);
        GDALWarpInitDstNoDataReal(&options, 0);
        std::ranges::copy(m_blanks, options.padfSrcNoDataReal);
        std::ranges::copy(m_blanks, options.padfDstNoDataReal);
    }

    T47WarpTransformerArgs m_args;
    std::unique_ptr<void, void (*)(void*)> m_transformer;
    GDALWarpOperation m_operation;
    GDALDataType m_type;
    int m_width;
    std::vector<double> m_blanks; // for each band
};

} // namespace

RowSource WarpToTargetGrid(GDALDataset& source, const RasterPlacement& placement, GDALDataType type)
{
    const auto warp = std::make_shared<T47Warp>(source, placement, type);
    return [warp](int top, int rows, void* cells) { warp->Read(top, rows, cells); };
}

} // namespace DeVozIO
