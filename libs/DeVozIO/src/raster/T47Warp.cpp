#include "raster/T47Warp.h"

#include "jobs/ParallelFor.h"

#include <gdal_alg.h>
#include <gdalwarper.h>

#include <mutex>

namespace DeVozIO {

using namespace JqDomain;

namespace {

constexpr double MaxErrorPixels = 0.01;
constexpr int BlockEdge = 1024;
constexpr char WarpFailed[] = "影像重投影重采样失败";

struct T47WarpTransformerArgs {
    GDALTransformerInfo info; // first: by it GDAL tells what kind of transformer this is
    const RasterPlacement* placement;
    GeoTransform sourceInverse;
    GeoTransform outputInverse;
    RasterPoint sourceCorner{}; // of the part of the source that is at hand
};

/// From the pixels of one grid to those of the other, at height 0.
int T47WarpTransform(void* arguments, int toSource, int count, double* xs, double* ys, double*,
                     int* success)
{
    const auto& args = *static_cast<const T47WarpTransformerArgs*>(arguments);
    const RasterPlacement& placement = *args.placement;
    const std::span x(xs, count), y(ys, count);
    std::vector<double> heights(count);
    const auto shift = [&](double sign) {
        for (int i = 0; i < count; ++i) {
            x[i] += sign * args.sourceCorner.x;
            y[i] += sign * args.sourceCorner.y;
        }
    };
    if (!toSource)
        shift(1);
    ApplyGeoTransform(toSource ? placement.output : placement.source, x, y);
    if (toSource)
        placement.chain->TransformColumnsInverse(x, y, heights);
    else
        placement.chain->TransformColumnsForward(x, y, heights);
    ApplyGeoTransform(toSource ? args.sourceInverse : args.outputInverse, x, y);
    if (toSource)
        shift(-1);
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
    const GDALTransformerInfo info{.abySignature = {'G', 'T', 'I', '2'},
                                   .pszClassName = "T47WarpTransformer",
                                   .pfnTransform = T47WarpTransform,
                                   .pfnCleanup = [](void*) {},
                                   .pfnSerialize = nullptr,
                                   .pfnCreateSimilar = nullptr};
    return {info, &placement, Inverted(placement.source), Inverted(placement.output)};
}

/// A part of the source in memory, as a raster of its own.
class SourcePart {
public:
    /// The library wants one reader at a time; its cache unpacks every block once.
    SourcePart(GDALDataset& source, const PixelWindow& window, std::mutex& reading)
    {
        const auto [x, y, width, height] = window;
        const GDALDataType type = source.GetRasterBand(1)->GetRasterDataType();
        const int bands = source.GetRasterCount();
        auto* driver = GetGDALDriverManager()->GetDriverByName("MEM");
        m_dataset.reset(driver->Create("", width, height, bands, type, nullptr));
        Require(m_dataset, WarpFailed);
        const auto cells = std::make_unique_for_overwrite<std::byte[]>(
            std::size_t(width) * height * bands * GDALGetDataTypeSizeBytes(type));
        const auto copy = [&](auto& from, auto& to, auto... bandArguments) {
            {
                const std::lock_guard lock(reading);
                if (from.RasterIO(GF_Read, x, y, width, height, cells.get(), width, height, type,
                                  bandArguments...) != CE_None)
                    return false;
            }
            return to.RasterIO(GF_Write, 0, 0, width, height, cells.get(), width, height, type,
                               bandArguments...) == CE_None;
        };
        Require(copy(source, *m_dataset, bands, nullptr, 0, 0, 0, nullptr), WarpFailed);
        GDALRasterBand& first = *source.GetRasterBand(1);
        if (first.GetMaskFlags() == GMF_PER_DATASET)
            Require(m_dataset->CreateMaskBand(GMF_PER_DATASET) == CE_None &&
                        copy(*first.GetMaskBand(), *m_dataset->GetRasterBand(1)->GetMaskBand(), 0,
                             0, nullptr),
                    WarpFailed);
    }

    GDALDataset& dataset() const { return *m_dataset; }

private:
    JqGdal::Dataset m_dataset;
};

class T47Warp {
public:
    T47Warp(GDALDataset& source, const RasterPlacement& placement, GDALDataType type)
        : m_source(source), m_args(MakeTransformerArgs(placement)), m_type(type),
          m_width(source.GetRasterXSize())
    {
        const int bands = source.GetRasterCount();
        for (GDALRasterBand* band : source.GetBands()) {
            m_hasColourTable |= band->GetColorTable() != nullptr;
            if (const auto noData = StoredNoData(*band))
                m_blanks.push_back(band->GetColorInterpretation() == GCI_AlphaBand ? 0 : *noData);
        }
        m_hasNoData = std::ssize(m_blanks) == bands;
        if (!m_hasNoData)
            m_blanks.assign(bands, 0);
        m_hasAlpha = source.GetRasterBand(bands)->GetColorInterpretation() == GCI_AlphaBand;
    }

    /// In blocks, one a thread: the library's own threads share only the innermost loop.
    void Read(int top, int rows, void* cells)
    {
        const unsigned threads = JqShared::HardwareThreads();
        const int across = (m_width - 1) / BlockEdge + 1, down = (rows - 1) / BlockEdge + 1;
        JqShared::ParallelFor(across * down, threads, [&](std::size_t i, unsigned) {
            const int x = i % across * BlockEdge, y = i / across * BlockEdge;
            const PixelWindow block{x, top + y, std::min(BlockEdge, m_width - x),
                                    std::min(BlockEdge, rows - y)};
            CopyBlock(WarpBlock(block), block, top, rows, static_cast<std::byte*>(cells));
        });
    }

private:
    /// What the block may need of the source, from places all over it; empty when it lies outside.
    PixelWindow SourceWindowFor(const PixelWindow& block) const
    {
        constexpr int places = 5;
        constexpr double margin = 8; // for the kernel, and for the bend between the places
        std::vector<double> x, y;
        for (int i = 0; i < places * places; ++i) {
            x.push_back(block.x + i % places * block.width / (places - 1.0));
            y.push_back(block.y + i / places * block.height / (places - 1.0));
        }
        std::vector<int> success(x.size());
        auto args = m_args;
        T47WarpTransform(&args, TRUE, x.size(), x.data(), y.data(), nullptr, success.data());
        // Places beyond the projection's reach have no source.
        std::erase_if(x, [](double value) { return !std::isfinite(value); });
        std::erase_if(y, [](double value) { return !std::isfinite(value); });
        if (x.empty() || y.empty())
            return {};
        const auto range = [&](const std::vector<double>& values, int most) {
            const auto [low, high] = std::ranges::minmax(values);
            return std::pair(int(std::clamp(low - margin, 0.0, double(most))),
                             int(std::clamp(high + margin, 0.0, double(most))));
        };
        const auto [left, right] = range(x, m_source.GetRasterXSize());
        const auto [top, bottom] = range(y, m_source.GetRasterYSize());
        return {left, top, right - left, bottom - top};
    }

    void FillWithBlanks(void* cells, std::size_t bandCells) const
    {
        const int cellBytes = GDALGetDataTypeSizeBytes(m_type);
        for (std::size_t band = 0; band < m_blanks.size(); ++band)
            GDALCopyWords64(&m_blanks[band], GDT_Float64, 0,
                            static_cast<std::byte*>(cells) + band * bandCells * cellBytes, m_type,
                            cellBytes, bandCells);
    }

    std::unique_ptr<std::byte[]> WarpBlock(const PixelWindow& block)
    {
        const std::size_t bandCells = std::size_t(block.width) * block.height;
        auto cells = std::make_unique_for_overwrite<std::byte[]>(bandCells * m_blanks.size() *
                                                                 GDALGetDataTypeSizeBytes(m_type));
        FillWithBlanks(cells.get(), bandCells);
        const PixelWindow window = SourceWindowFor(block);
        if (window.width < 1 || window.height < 1)
            return cells;
        const SourcePart source(m_source, window, m_reading);

        auto args = m_args;
        args.sourceCorner = {double(window.x), double(window.y)};
        const std::unique_ptr<void, void (*)(void*)> transformer(
            GDALCreateApproxTransformer(T47WarpTransform, &args, MaxErrorPixels),
            GDALDestroyApproxTransformer);
        const std::unique_ptr<GDALWarpOptions, void (*)(GDALWarpOptions*)> options(
            GDALCreateWarpOptions(), GDALDestroyWarpOptions);
        options->hSrcDS = &source.dataset();
        options->eWorkingDataType = m_type;
        options->pfnTransformer = GDALApproxTransform;
        options->pTransformerArg = transformer.get();
        options->eResampleAlg = m_hasColourTable ? GRA_NearestNeighbour : GRA_Bilinear;
        // The grids have one scale. GDAL would guess it for each block, and blur the thin ones.
        // Any alpha above 0 counts in full: GDAL would mix the rest with what was there before.
        for (const char* option : {"NUM_THREADS=1", "XSCALE=1", "YSCALE=1", "SRC_ALPHA_MAX=1e-6"})
            options->papszWarpOptions = CSLAddString(options->papszWarpOptions, option);
        GDALWarpInitDefaultBandMapping(options.get(), m_blanks.size());
        options->nSrcAlphaBand = m_hasAlpha && m_blanks.size() == 2 ? 2 : 0; // beside heights
        if (m_hasNoData) {
            GDALWarpInitSrcNoDataReal(options.get(), 0);
            GDALWarpInitDstNoDataReal(options.get(), 0);
            for (double* noData : {options->padfSrcNoDataReal, options->padfDstNoDataReal}) {
                std::ranges::copy(m_blanks, noData);
                if (m_hasAlpha && m_blanks[0] != 0) // or a photo's edge would be dark and opaque
                    noData[m_blanks.size() - 1] = -1;
            }
        }

        GDALWarpOperation operation;
        Require(operation.Initialize(options.get()) == CE_None &&
                    operation.WarpRegionToBuffer(block.x, block.y, block.width, block.height,
                                                 cells.get(), m_type) == CE_None,
                WarpFailed);
        return cells;
    }

    void CopyBlock(const std::unique_ptr<std::byte[]>& from, const PixelWindow& block, int top,
                   int rows, std::byte* cells) const
    {
        const std::size_t cellBytes = GDALGetDataTypeSizeBytes(m_type);
        const std::size_t rowBytes = block.width * cellBytes;
        for (std::size_t band = 0, row = 0; band < m_blanks.size(); ++band)
            for (int y = 0; y < block.height; ++y, ++row)
                std::copy_n(&from[row * rowBytes], rowBytes,
                            cells + ((band * rows + block.y - top + y) * m_width + block.x) *
                                        cellBytes);
    }

    GDALDataset& m_source;
    std::mutex m_reading;
    T47WarpTransformerArgs m_args;
    GDALDataType m_type;
    int m_width;
    bool m_hasAlpha = false; // in the last band
    bool m_hasColourTable = false;
    bool m_hasNoData = false;
    std::vector<double> m_blanks; // for each band
};

} // namespace

RowSource WarpToTargetGrid(GDALDataset& source, const RasterPlacement& placement, GDALDataType type)
{
    const auto warp = std::make_shared<T47Warp>(source, placement, type);
    return [warp](int top, int rows, void* cells) { warp->Read(top, rows, cells); };
}

} // namespace DeVozIO
