#include "terrain/TerrainSourceSampler.h"

#include "Errors.h"
#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "raster/RasterSidecars.h"
#include "terrain/TerrainTileGrid.h"
#include "terrain/TifSourceInspection.h"
#include "text/Utf8.h"

#include <algorithm>

namespace DeVozIO {

using namespace JqDomain;

namespace {

/// Every so many samples a position is transformed; those between are interpolated.
constexpr int NodeStep = 8;

double Blend(double from, double to, double share)
{
    return from + (to - from) * share;
}

/// `x` and `y` count pixel centres of the window and lie inside it.
float Interpolate(const std::vector<float>& pixels, const PixelWindow& window, double x, double y)
{
    const int column = int(x), row = int(y);
    const float* topLeft = &pixels[std::size_t(row) * window.width + column];
    const int east = column + 1 < window.width ? 1 : 0;
    const int south = row + 1 < window.height ? window.width : 0;
    const float around[] = {topLeft[0], topLeft[east], topLeft[south], topLeft[south + east]};
    const double height = Blend(Blend(around[0], around[1], x - column),
                                Blend(around[2], around[3], x - column), y - row);
    if (std::isfinite(height))
        return float(height);
    const float* usable = std::ranges::find_if(around, IsValidHeight);
    return usable == std::end(around) ? NoDataHeight : *usable;
}

} // namespace

TerrainSourceSampler::TerrainSourceSampler(const TifToJqtConversionRequest& request,
                                           const TifSourceInspectionResult& inspection,
                                           const TerrainSourceSampler* shareCacheWith)
    : m_sampleCount(request.tileSampleCount)
{
    Require(m_sampleCount > 1 && (m_sampleCount - 1) % NodeStep == 0, "瓦片采样参数无效");
    JqGdal::EnsureGdalReady();
    m_dataset = JqGdal::OpenRaster(request.sourceTifPath);
    if (!m_dataset)
        ThrowRuntimeError(SourceOpenFailureText());
    Require(m_dataset->GetRasterCount() > 0, "GeoIO 处理失败");
    m_band = m_dataset->GetRasterBand(1);
    GeoTransform toMap;
    Require(m_dataset->GetGeoTransform(toMap.data()) == CE_None, "源 tif 缺少有效 GeoTransform");
    Require(GDALInvGeoTransform(toMap.data(), m_toPixel.data()), "GeoIO 处理失败");
    m_width = m_dataset->GetRasterXSize();
    m_height = m_dataset->GetRasterYSize();
    Require(m_width > 0 && m_height > 0, "源 tif 尺寸无效");

    const bool isGeographic = inspection.coordinateKind == GeographicSource;
    OGRSpatialReference system;
    const bool isDeclared = JqGdal::ReadUntrustedSystem(
        DeclaredRasterSystem(*m_dataset, ToQString(request.sourceTifPath)), system);
    m_projection.emplace(isGeographic ? ProjectionTransformMode::None
                                      : request.projectionTransformMode,
                         isDeclared ? &system : nullptr, request.t47ParameterFilePath);
    m_cache =
        shareCacheWith ? shareCacheWith->m_cache : std::make_shared<SourceHeightCache>(*m_band);

    // Small unrotated rasters in degrees end a pixel earlier, as their packages always have.
    if (isGeographic && sizeof(float) * m_width * m_height <= SourceHeightCache::MaxBytes &&
        std::abs(m_toPixel[2]) <= 1e-12 && std::abs(m_toPixel[4]) <= 1e-12)
        m_sampleMargin = 0;
}

bool TerrainSourceSampler::IsInside(double x, double y, double margin) const
{
    return x >= -margin && x <= m_width - 1 + margin && y >= -margin && y <= m_height - 1 + margin;
}

TerrainSourceSampler::Positions TerrainSourceSampler::MapExactly(const GeoBounds& tile,
                                                                 int step) const
{
    const double last = m_sampleCount - 1;
    Positions positions;
    for (int row = 0; row <= last; row += step) {
        for (int column = 0; column <= last; column += step) {
            positions.x.push_back(Blend(tile.minX, tile.maxX, column / last));
            positions.y.push_back(Blend(tile.maxY, tile.minY, row / last));
        }
    }
    m_projection->GeographicToSource(positions.x, positions.y);
    ApplyGeoTransform(m_toPixel, positions.x, positions.y);
    return positions;
}

/// Fills m_positions.
void TerrainSourceSampler::MapSamples(const GeoBounds& tile)
{
    const int n = m_sampleCount, side = (n - 1) / NodeStep + 1;
    const Positions nodes = MapExactly(tile, NodeStep);
    if (!std::ranges::all_of(nodes.x, [](double x) { return std::isfinite(x); })) {
        m_positions = MapExactly(tile, 1);
        return;
    }

    const auto spread = [&](const std::vector<double>& coarse, std::vector<double>& fine) {
        fine.resize(n * n);
        for (int row = 0; row < n; ++row) {
            const int cellRow = std::min(side - 2, row / NodeStep);
            const double down = double(row) / NodeStep - cellRow;
            for (int cell = 0; cell < side - 1; ++cell) {
                const double* node = &coarse[cellRow * side + cell];
                const double west = Blend(node[0], node[side], down);
                const double east = Blend(node[1], node[side + 1], down);
                for (int i = 0; i <= NodeStep; ++i)
                    fine[row * n + cell * NodeStep + i] = Blend(west, east, double(i) / NodeStep);
            }
        }
    };
    spread(nodes.x, m_positions.x);
    spread(nodes.y, m_positions.y);
}

/// Makes m_positions count pixel centres, NaN outside the raster. Returns the pixels they need.
std::optional<PixelWindow> TerrainSourceSampler::MoveToPixelCentres()
{
    double left = m_width, right = -1, top = m_height, bottom = -1;
    for (std::size_t i = 0; i < m_positions.x.size(); ++i) {
        double &x = m_positions.x[i], &y = m_positions.y[i];
        if (!IsInside(x, y, m_sampleMargin)) {
            x = NAN;
            continue;
        }
        x = std::clamp(x - 0.5, 0.0, m_width - 1.0);
        y = std::clamp(y - 0.5, 0.0, m_height - 1.0);
        left = std::min(left, x);
        right = std::max(right, x);
        top = std::min(top, y);
        bottom = std::max(bottom, y);
    }
    if (right < left)
        return {};
    return PixelWindow{int(left), int(top), std::min(int(right) + 2, m_width) - int(left),
                       std::min(int(bottom) + 2, m_height) - int(top)};
}

SampledTile TerrainSourceSampler::SampleTile(const TileKey& key)
{
    SampledTile tile{.key = key,
                     .samples = std::vector(m_sampleCount * m_sampleCount, NoDataHeight)};
    MapSamples(JqAlgorithm::TileGeographicBounds(key));
    const auto window = MoveToPixelCentres();
    if (!window)
        return tile;
    m_cache->Read(*m_band, *window, m_pixels);
    for (std::size_t i = 0; i < tile.samples.size(); ++i)
        if (!std::isnan(m_positions.x[i]))
            tile.samples[i] = Interpolate(m_pixels, *window, m_positions.x[i] - window->x,
                                          m_positions.y[i] - window->y);
    tile.Measure();
    return tile;
}

} // namespace DeVozIO
