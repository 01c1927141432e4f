#pragma once

#include "coordinates/T47Transformer.h"
#include "raster/RasterGeometry.h"
#include "terrain/TerrainConversionRecords.h"

#include <memory>

class OGRCoordinateTransformation;
class OGRSpatialReference;

namespace DeVozIO {

/// Between WGS 84 degrees and the coordinates of an elevation raster; x is east on both sides.
/// For one thread at a time.
class TerrainSourceProjection {
public:
    /// `system` is the raster's own and may be null. Throws the sentence for the user.
    TerrainSourceProjection(JqDomain::ProjectionTransformMode mode,
                            const OGRSpatialReference* system, const std::string& t47Path);
    ~TerrainSourceProjection();

    /// In place; a point that fails becomes NaN.
    void GeographicToSource(std::span<double> x, std::span<double> y) const;
    std::optional<JqDomain::RasterPoint> SourceToGeographic(JqDomain::RasterPoint point) const;

    /// The box around the corners that can be mapped. Throws when there is none.
    JqDomain::GeoBounds ComputeGeographicExtent(const JqDomain::GeoBounds& extent) const;

    /// The points of the extent's border that can be mapped, clockwise from the north-west.
    std::vector<JqDomain::RasterPoint> BuildFootprintRing(const JqDomain::GeoBounds& extent,
                                                          int pointsPerEdge) const;

private:
    struct Direction {
        std::unique_ptr<OGRCoordinateTransformation> standard;
        std::optional<JqAlgorithm::T47Transformer> t47;

        void Apply(std::span<double> x, std::span<double> y) const;
    };

    Direction m_toSource;
    Direction m_toGeographic;
};

} // namespace DeVozIO
