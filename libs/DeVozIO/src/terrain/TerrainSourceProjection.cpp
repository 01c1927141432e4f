#include "terrain/TerrainSourceProjection.h"

#include "Errors.h"
#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "terrain/TerrainTileGrid.h"

#include <ogr_spatialref.h>

namespace DeVozIO {

using namespace JqDomain;

TerrainSourceProjection::TerrainSourceProjection(ProjectionTransformMode mode,
                                                 const OGRSpatialReference* system,
                                                 const std::string& t47Path)
{
    if (mode == ProjectionTransformMode::T47Parameters) {
        const auto file = JqIO::MemoryT47ParameterFileRepository::Load(t47Path);
        Require(file.success && file.parameters.IsUsable(),
                file.success || file.message.empty() ? "T47 参数文件无法加载" : file.message);
        using enum CoordinateKind;
        m_toSource.t47.emplace(file.parameters, Geodetic, Plane, false);
        m_toGeographic.t47.emplace(file.parameters, Plane, Geodetic, true);
    } else if (mode != ProjectionTransformMode::None) {
        Require(system, "源 tif 缺少空间参考，无法执行标准投影转换");
        OGRSpatialReference source(*system), wgs84;
        wgs84.importFromEPSG(4326);
        source.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        wgs84.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        m_toSource.standard.reset(OGRCreateCoordinateTransformation(&wgs84, &source));
        m_toGeographic.standard.reset(OGRCreateCoordinateTransformation(&source, &wgs84));
        Require(m_toSource.standard && m_toGeographic.standard, "GeoIO 处理失败");
    }
}

TerrainSourceProjection::~TerrainSourceProjection() = default;

void TerrainSourceProjection::Direction::Apply(std::span<double> x, std::span<double> y) const
{
    std::vector<double> heights(x.size());
    if (t47) {
        t47->TransformColumns({y, x, heights}); // north comes first there
    } else if (standard) {
        std::vector<int> mapped(x.size());
        standard->Transform(int(x.size()), x.data(), y.data(), heights.data(), mapped.data());
        for (std::size_t i = 0; i < x.size(); ++i)
            if (!mapped[i])
                x[i] = y[i] = NAN;
    }
}

void TerrainSourceProjection::GeographicToSource(std::span<double> x, std::span<double> y) const
{
    m_toSource.Apply(x, y);
}

std::optional<RasterPoint> TerrainSourceProjection::SourceToGeographic(RasterPoint point) const
{
    m_toGeographic.Apply({&point.x, 1}, {&point.y, 1});
    if (!JqAlgorithm::IsValidLonLat(point.x, point.y))
        return {};
    return point;
}

GeoBounds TerrainSourceProjection::ComputeGeographicExtent(const GeoBounds& extent) const
{
    GeoBounds box{180, -180, 90, -90};
    for (const RasterPoint corner : BuildFootprintRing(extent, 2))
        box = {std::min(box.minX, corner.x), std::max(box.maxX, corner.x),
               std::min(box.minY, corner.y), std::max(box.maxY, corner.y)};
    Require(box.isValid(), "源范围无法转换为地理坐标范围");
    return box;
}

std::vector<RasterPoint> TerrainSourceProjection::BuildFootprintRing(const GeoBounds& extent,
                                                                     int pointsPerEdge) const
{
    const RasterPoint corners[] = {{extent.minX, extent.maxY},
                                   {extent.maxX, extent.maxY},
                                   {extent.maxX, extent.minY},
                                   {extent.minX, extent.minY}};
    std::vector<RasterPoint> ring;
    for (int edge = 0; edge < 4; ++edge) {
        const RasterPoint from = corners[edge], to = corners[(edge + 1) % 4];
        for (int i = 0; i < pointsPerEdge - 1; ++i) {
            const double share = double(i) / (pointsPerEdge - 1);
            if (const auto point = SourceToGeographic(
                    {std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)}))
                ring.push_back(*point);
        }
    }
    return ring;
}

} // namespace DeVozIO
