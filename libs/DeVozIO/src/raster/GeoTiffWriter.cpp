#include "raster/GeoTiffWriter.h"

#include <cfloat>
#include <future>

namespace DeVozIO {
namespace {

constexpr int ChunkEdge = 4096;
/// Of all bands together. Even as doubles, a chunk then stays within 128 MiB.
constexpr std::size_t ChunkCells = ChunkEdge * ChunkEdge;
/// One chunk is made while the last is written; short ones leave little at either end that waits.
constexpr std::size_t MostChunkRows = 512;

int BlocksAlong(int cells)
{
    return (cells - 1) / ChunkEdge + 1;
}

} // namespace

RowSource DatasetRows(GDALDataset& dataset, int bands, GDALDataType type, const char* failure)
{
    return [=, &dataset](int top, int rows, void* cells) {
        const int width = dataset.GetRasterXSize();
        Require(dataset.RasterIO(GF_Read, 0, top, width, rows, cells, width, rows, type, bands,
                                 nullptr, 0, 0, 0, nullptr) == CE_None,
                failure);
    };
}

std::optional<double> StoredNoData(GDALRasterBand& band)
{
    int isSet = 0;
    const double value = band.GetNoDataValue(&isSet);
    if (!isSet)
        return {};
    if (band.GetRasterDataType() != GDT_Float32)
        return value;
    // The lowest float is often written with a last digit that lies just beyond it.
    if (std::abs(value) > FLT_MAX)
        return std::copysign(std::abs(value) < FLT_MAX * 1.00001 ? FLT_MAX : HUGE_VAL, value);
    return float(value);
}

int CountBlocks(GDALDataset& dataset, int rows)
{
    const int down = rows == dataset.GetRasterYSize() ? BlocksAlong(rows) : rows / ChunkEdge;
    return down * BlocksAlong(dataset.GetRasterXSize()) * dataset.GetRasterCount();
}

bool Georeference(GDALDataset& dataset, const RasterPlacement& placement)
{
    auto geoTransform = placement.output;
    return dataset.SetGeoTransform(geoTransform.data()) == CE_None &&
           (placement.projectionWkt.empty() ||
            dataset.SetProjection(placement.projectionWkt.c_str()) == CE_None);
}

GeoTiffWriter::GeoTiffWriter(const RasterTransformRun& run, const QString& path, int bands,
                             GDALDataType type, Failures failures, FilledBy filledBy)
    : m_run(run), m_failures(failures)
{
    const char* const options[] = {"COMPRESS=LZW", "BIGTIFF=YES",
                                   filledBy == Rows ? "NUM_THREADS=ALL_CPUS" : "NUM_THREADS=1",
                                   nullptr};
    int width = run.source->GetRasterXSize();
    CPLErrorReset();
    if (auto* driver = GetGDALDriverManager()->GetDriverByName("GTiff"))
        m_dataset.reset(driver->Create(qUtf8Printable(path), width, run.source->GetRasterYSize(),
                                       bands, type, const_cast<char**>(options)));
    Require(m_dataset, JqGdal::WithGdalReason(failures.create));
    Require(Georeference(*m_dataset, run.placement), failures.georeference);
    m_dataset->GetRasterBand(1)->GetBlockSize(&width, &m_stripRows);
    m_rowBytes = std::size_t(width) * GDALGetDataTypeSizeBytes(type);
}

bool GeoTiffWriter::CopyBandProperties()
{
    bool noDataKept = true;
    for (int number = 1; number <= m_dataset->GetRasterCount(); ++number) {
        GDALRasterBand& from = *m_run.source->GetRasterBand(number);
        GDALRasterBand& to = *m_dataset->GetRasterBand(number);
        // Left alone, GDAL takes any fourth band for alpha, an infrared one too.
        to.SetColorInterpretation(from.GetColorInterpretation());
        if (GDALColorTable* table = from.GetColorTable())
            to.SetColorTable(table);
        int hasNoData = 0;
        if (const double noData = from.GetNoDataValue(&hasNoData); hasNoData)
            noDataKept &= to.SetNoDataValue(noData) == CE_None;
        if (const double scale = from.GetScale(), offset = from.GetOffset();
            scale != 1 || offset != 0) {
            to.SetScale(scale);
            to.SetOffset(offset);
        }
    }
    return noDataKept;
}

void GeoTiffWriter::WriteRows(const RowSource& source,
                              const std::function<void(int rows)>& onRowsWritten)
{
    const int height = m_dataset->GetRasterYSize();
    const std::size_t bands = m_dataset->GetRasterCount();
    const int fitting =
        std::min<std::size_t>(ChunkCells / bands / m_dataset->GetRasterXSize(), MostChunkRows);
    const int chunkRows = std::min(std::max(fitting / m_stripRows, 1) * m_stripRows, height);
    const auto rowsFrom = [&](int top) { return std::min(chunkRows, height - top); };

    // GDAL takes a whole strip even where the image ends within it.
    std::vector<std::byte> written((chunkRows * bands + m_stripRows) * m_rowBytes);
    std::vector<std::byte> next(written.size());
    const auto make = [&](int top) {
        m_run.ThrowIfCanceled();
        return std::async(std::launch::async, std::cref(source), top, rowsFrom(top), next.data());
    };
    std::future<void> making = make(0);
    for (int top = 0, rows = 0; top < height; top += rows) {
        making.get();
        written.swap(next);
        rows = rowsFrom(top);
        if (top + rows < height)
            making = make(top + rows);
        WriteStrips(top, rows, written.data());
        onRowsWritten(top + rows);
    }
}

// Past GDAL's cache, which all runs share: so every failure shows on this thread.
void GeoTiffWriter::WriteStrips(int top, int rows, std::byte* cells)
{
    CPLErrorReset();
    for (int row = 0; row < rows; row += m_stripRows) {
        for (int band = 0; band < m_dataset->GetRasterCount(); ++band) {
            const CPLErr outcome = m_dataset->GetRasterBand(band + 1)->WriteBlock(
                0, (top + row) / m_stripRows,
                cells + (std::size_t(band) * rows + row) * m_rowBytes);
            Require(outcome == CE_None && CPLGetLastErrorType() < CE_Failure, m_failures.write);
        }
    }
}

void GeoTiffWriter::Close()
{
    Require(JqGdal::CloseWritten(std::move(m_dataset)), m_failures.write);
}

} // namespace DeVozIO
