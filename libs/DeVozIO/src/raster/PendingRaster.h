#pragma once

#include "files/AtomicFile.h"
#include "raster/RasterTransformRun.h"

namespace DeVozIO {

/// An output raster under a temporary name. An earlier result, its sidecars included, stays as it
/// is until everything new is on the disk; without Commit nothing new remains.
class PendingRaster {
public:
    explicit PendingRaster(const QString& outputPath);
    ~PendingRaster();

    const QString& Path() const { return m_raster.Path(); }

    /// Writes the world file and the .prj and puts all in place; throws `writeFailure` when the
    /// raster itself can't be. Without a projection, an older .prj is deleted.
    void Commit(const RasterPlacement& placement, const char* writeFailure);
    /// For a raster that holds its own georeference.
    void Commit(const char* writeFailure);

private:
    void ReplaceGdalCompanions() const;

    QString m_outputPath;
    JqIO::PendingFile m_raster;
};

} // namespace DeVozIO
