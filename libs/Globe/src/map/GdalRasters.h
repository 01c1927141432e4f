#pragma once

#include "map/Layer.h"

#include <memory>

// All that the globe asks of GDAL.
namespace Globe {

/// A GeoTIFF or PNG file in memory, of at most `largestSide` pixels a side. Null for any other.
QImage DecodeRasterImage(const QByteArray& bytes, int largestSide);
/// Its first band, row 0 in the south.
osg::ref_ptr<osg::HeightField> DecodeRasterHeights(const QByteArray& bytes, int largestSide);

/// Any georeferenced raster that GDAL opens, warped to degrees tile by tile. One that lies on a
/// server is opened by a loader.
class GDALImageLayer final : public ImageLayer {
public:
    explicit GDALImageLayer(const QString& url);
    ~GDALImageLayer() override;

    /// A dataset serves one thread at a time.
    int loaderCount() const override { return 1; }
    void findCoverage(TileRequest& request) override;
    QImage createImage(const TileKey& key, TileRequest& request) override;

private:
    struct Raster;

    Status openImplementation() override;
    Status openRaster();

    const QString m_url;
    std::mutex m_mutex;
    std::unique_ptr<Raster> m_raster;
};

} // namespace Globe
