#pragma once

#include "GdalDataset.h"
#include "terrain/SourceHeightCache.h"
#include "terrain/TerrainPackageRecords.h"
#include "terrain/TerrainSourceProjection.h"

namespace DeVozIO {

/// Takes the heights of terrain tiles from an elevation raster. For one thread at a time; the
/// samplers of one conversion share their cache.
class TerrainSourceSampler {
public:
    /// Opens the request's source; a geographic one is never reprojected. Throws the sentence for
    /// the user.
    TerrainSourceSampler(const JqDomain::TifToJqtConversionRequest& request,
                         const JqDomain::TifSourceInspectionResult& inspection,
                         const TerrainSourceSampler* shareCacheWith = nullptr);

    const TerrainSourceProjection& Projection() const { return *m_projection; }

    /// Bilinear between pixel centres; beside a hole, the first neighbour that has a height.
    /// Outside the raster there is no data. Throws when the file can't be read.
    JqDomain::SampledTile SampleTile(const JqDomain::TileKey& key);

    /// Whether the tiles so far met holes that the file doesn't mark as such.
    bool HasUntaggedHoles() const { return m_cache->HasUntaggedHoles(); }

private:
    /// Columns and rows, counted from the raster's outer corner.
    struct Positions {
        std::vector<double> x;
        std::vector<double> y;
    };

    Positions MapExactly(const JqDomain::GeoBounds& tile, int step) const;
    void MapSamples(const JqDomain::GeoBounds& tile);
    bool IsInside(double x, double y, double margin) const;
    std::optional<JqDomain::PixelWindow> MoveToPixelCentres();

    JqGdal::Dataset m_dataset;
    GDALRasterBand* m_band = nullptr;
    int m_width = 0;
    int m_height = 0;
    int m_sampleCount;
    double m_sampleMargin = 1;
    JqDomain::GeoTransform m_toPixel{};
    std::optional<TerrainSourceProjection> m_projection;
    std::shared_ptr<SourceHeightCache> m_cache;
    Positions m_positions;
    std::vector<float> m_pixels;
};

} // namespace DeVozIO
