#pragma once

#include "raster/RasterTransformRun.h"

namespace DeVozIO {

/// Fills `cells` with whole rows of all bands, one band after the other, or throws. Called from
/// top to bottom, on any thread, one call at a time.
using RowSource = std::function<void(int top, int rows, void* cells)>;

/// The first bands of a dataset, as `type`. A failed read throws `failure`.
RowSource DatasetRows(GDALDataset& dataset, int bands, GDALDataType type, const char* failure);

/// The band's nodata value as its cells hold it: a Float32 band holds -9999.9 as -9999.900390625.
std::optional<double> StoredNoData(GDALRasterBand& band);

/// Work is counted in blocks of 4096 x 4096 cells of one band: those that the first rows complete.
int CountBlocks(GDALDataset& dataset, int rows);

/// Sets the output's georeference and projection.
[[nodiscard]] bool Georeference(GDALDataset& dataset, const RasterPlacement& placement);

/// A GeoTIFF in the run's output grid. The caller deletes the file after a failure.
class GeoTiffWriter {
public:
    /// What the user reads when a step fails.
    struct Failures {
        const char* create;
        const char* georeference;
        const char* write;
    };
    /// GDAL's own algorithms write through its cache, from which any thread may pack a block.
    /// A failure there gets lost while the packing is spread over threads.
    enum FilledBy { Rows, GdalAlgorithm };

    GeoTiffWriter(const RasterTransformRun& run, const QString& path, int bands, GDALDataType type,
                  Failures failures, FilledBy filledBy = Rows);

    GDALDataset& dataset() { return *m_dataset; }

    /// Colours, colour tables, units and nodata values of the source; before any row is written.
    /// False when a nodata value was refused.
    bool CopyBandProperties();

    /// Writes all rows in chunks of full width, so that no strip is packed twice, while the next
    /// chunk is being made. Before each it asks for cancel, after each it calls `onRowsWritten`.
    void WriteRows(const RowSource& source, const std::function<void(int rows)>& onRowsWritten);

    /// Only now is a full disk certain to show.
    void Close();

private:
    void WriteStrips(int top, int rows, std::byte* cells);

    const RasterTransformRun& m_run;
    Failures m_failures;
    JqGdal::Dataset m_dataset;
    int m_stripRows = 1;
    std::size_t m_rowBytes = 0; // of one band
};

} // namespace DeVozIO
