#include "osgb/SurfaceProductFiles.h"

#include "Errors.h"
#include "GdalDataset.h"
#include "GdalSetup.h"
#include "GdalSpatialReference.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "files/AtomicFile.h"
#include "files/SiblingPath.h"
#include "files/WriteFailure.h"
#include "raster/PendingRaster.h"
#include "raster/RasterSidecars.h"
#include "text/Utf8.h"

#include <QDate>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;

constexpr int TileRows = 256;

/// Empty when it isn't understood.
std::string WktOf(const std::string& srs)
{
    OGRSpatialReference system;
    return JqGdal::ReadUntrustedSystem(srs, system) ? JqGdal::WktOf(system) : "";
}

void WriteSideFile(const QString& raster, const ExportGrid& grid, const std::string& wkt)
{
    const QString projection = JqIO::SiblingPath(raster, ".prj"),
                  world = JqIO::SiblingPath(raster, ".tfw");
    const QString placement =
        QString::asprintf("%.10f\n0.0\n0.0\n%.10f\n%.10f\n%.10f\n", grid.cellSize, -grid.cellSize,
                          grid.CentreX(0), grid.CentreY(0));
    if (!wkt.empty() && JqIO::SaveFile(projection, wkt) == JqIO::SaveOutcome::Saved)
        QFile::remove(world);
    else if (JqIO::SaveFile(world, placement.toUtf8()) == JqIO::SaveOutcome::Saved)
        QFile::remove(projection);
}

constexpr std::uint16_t UserDefined = 32767;

/// A projected system on CGCS2000.
Las::VariableRecord GeoKeyRecord(std::uint16_t code)
{
    const std::array<std::uint16_t, 20> keys{1, 1, 0,    4, 1024, 0,    1,    1, 1025, 0,
                                             1, 1, 2048, 0, 1,    4490, 3072, 0, 1,    code};
    Las::VariableRecord record{
        .userId = "LASF_Projection", .recordId = 34735, .data = Las::Bytes(sizeof keys)};
    Las::Store(record.data.data(), keys);
    return record;
}

void WritePoints(Las::Writer& writer, const Las::PointLayout& layout,
                 const std::vector<DedupedVertex>& points)
{
    for (std::size_t first = 0; first < points.size(); first += 10000) {
        Las::PointBlock block(layout, std::min<std::size_t>(10000, points.size() - first));
        for (std::size_t i = 0; i < block.Size(); ++i) {
            const DedupedVertex& point = points[first + i];
            const auto wide = [&](int channel) {
                return std::uint16_t(point.colour[channel] * 256);
            };
            block.SetPosition(i, {point.x, point.y, point.z});
            block.SetReturn(i, 1, 1);
            block.SetColor(i, {wide(0), wide(1), wide(2)});
        }
        writer.Write(block);
    }
}

} // namespace

struct SurfaceRasterFile::Impl {
    QString path;
    Kind kind;
    ExportGrid grid;
    std::string wkt;
    PendingRaster pending{path};
    JqGdal::Dataset dataset{};

    int bands() const { return kind == Heights ? 1 : 3; }
    GDALDataType type() const { return kind == Heights ? GDT_Float32 : GDT_Byte; }
    [[noreturn]] void ThrowUnwritten(const std::string& reason) const
    {
        JqIO::RequireSpaceIn(QFileInfo(path).absolutePath());
        ThrowRuntimeError(reason);
    }
};

SurfaceRasterFile::SurfaceRasterFile(const std::string& path, Kind kind, const ExportGrid& grid,
                                     const std::string& srs)
{
    JqGdal::InitializeGdalOnce();
    m.reset(new Impl{ToQString(path), kind, grid, WktOf(srs)});
    const char* options[] = {kind == Heights ? "COMPRESS=DEFLATE" : "COMPRESS=LZW", "TILED=YES",
                             "BIGTIFF=IF_SAFER", kind == Colours ? "PHOTOMETRIC=RGB" : nullptr,
                             nullptr};
    m->dataset.reset(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        m->pending.Path().toUtf8().constData(), grid.columns, grid.rows, m->bands(), m->type(),
        const_cast<char**>(options)));
    if (!m->dataset)
        ThrowRuntimeError(CPLGetLastErrorMsg());
    JqDomain::GeoTransform placement{grid.westX, grid.cellSize, 0, grid.northY, 0, -grid.cellSize};
    m->dataset->SetGeoTransform(placement.data());
    m->dataset->SetProjection(m->wkt.c_str());
    if (kind == Heights)
        m->dataset->GetRasterBand(1)->SetNoDataValue(NoSurface);
}

SurfaceRasterFile::~SurfaceRasterFile() = default;

void SurfaceRasterFile::Write(const GridStrip& strip, const void* cells)
{
    // All bands of one row of tiles at once, so that each tile is packed only once.
    const GSpacing valueBytes = GDALGetDataTypeSizeBytes(m->type()),
                   cellBytes = valueBytes * m->bands();
    const int columns = m->grid.columns;
    for (int row = strip.rowBegin; row < strip.rowEnd; row += TileRows) {
        const int rows = std::min(TileRows, strip.rowEnd - row);
        auto* first = static_cast<char*>(const_cast<void*>(cells)) +
                      (row - strip.rowBegin) * cellBytes * columns;
        if (m->dataset->RasterIO(GF_Write, 0, row, columns, rows, first, columns, rows, m->type(),
                                 m->bands(), nullptr, cellBytes, cellBytes * columns, valueBytes,
                                 nullptr) != CE_None)
            m->ThrowUnwritten(CPLGetLastErrorMsg());
    }
}

void SurfaceRasterFile::Commit()
{
    if (std::string error; !JqGdal::CloseWritten(std::move(m->dataset), &error))
        m->ThrowUnwritten(error);
    m->pending.Commit(qUtf8Printable("无法保存 " + m->path));
    WriteSideFile(m->path, m->grid, m->wkt);
}

void WriteLas12File(const std::string& path, const std::vector<DedupedVertex>& points,
                    const std::string& srs)
{
    JqGdal::InitializeGdalOnce();
    const Las::SpatialReference system(WktOf(srs));
    const int code = system.HorizontalEpsgCode().value_or(UserDefined);
    const QDate today = QDate::currentDate();
    Las::Header header{.layout{.format{2}, .offset{INFINITY, INFINITY, INFINITY}},
                       .systemIdentifier = "Terrolan",
                       .generatingSoftware = "Terrolan LAS Writer",
                       .creationDay = std::uint16_t(today.dayOfYear()),
                       .creationYear = std::uint16_t(today.year()),
                       .records = {GeoKeyRecord(std::min<int>(code, UserDefined))}};
    if (code >= UserDefined && system.IsProjected())
        Las::SetSpatialReference(header, system);
    Las::Xyz& low = header.layout.offset;
    for (const DedupedVertex& point : points)
        low = {std::min(low[0], point.x), std::min(low[1], point.y), std::min(low[2], point.z)};

    JqIO::PendingFile file(ToQString(path));
    Las::Writer writer(file.Path().toStdString(), header);
    JqIO::WriteTo(file.Path(), [&] {
        WritePoints(writer, header.layout, points);
        writer.Close();
    });
    Require(file.Commit(), "无法保存 " + path);
}

} // namespace DeVozIO
