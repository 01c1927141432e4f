#include "raster/PendingRaster.h"

#include "raster/RasterSidecars.h"

namespace DeVozIO {
namespace {

/// Where GDAL keeps what a format can't hold, such as the projection of a PNG.
constexpr char AuxiliarySuffix[] = ".aux.xml";
constexpr char WorldFileFailed[] = "无法写出世界文件";
constexpr char ProjectionFileFailed[] = "无法写出投影文件";

class PendingText {
public:
    PendingText(const QString& path, const QByteArray& text, const char* failure) : m_file(path)
    {
        Require(JqIO::CanReplace(path) &&
                    JqIO::SaveFile(m_file.Path(), text) == JqIO::SaveOutcome::Saved,
                failure);
    }
    bool Commit() { return m_file.Commit(); }

private:
    JqIO::PendingFile m_file;
};

} // namespace

PendingRaster::PendingRaster(const QString& outputPath)
    : m_outputPath(outputPath), m_raster(outputPath)
{
}

PendingRaster::~PendingRaster()
{
    QFile::remove(Path() + AuxiliarySuffix);
}

void PendingRaster::Commit(const RasterPlacement& placement, const char* writeFailure)
{
    const QStringList sidecars = OutputSidecarPaths(m_outputPath);
    PendingText world(sidecars[0], WorldFileText(placement.output), WorldFileFailed);
    std::optional<PendingText> projection;
    if (!placement.projectionWkt.empty())
        projection.emplace(sidecars[1], QByteArray::fromStdString(placement.projectionWkt) + '\n',
                           ProjectionFileFailed);

    Require(m_raster.Commit(), writeFailure);
    const bool hasWorldFile = world.Commit();
    if (!hasWorldFile || (projection && !projection->Commit())) {
        // Better no raster than one with the position of another.
        QFile::remove(m_outputPath);
        QFile::remove(sidecars[0]);
        ThrowRuntimeError(hasWorldFile ? ProjectionFileFailed : WorldFileFailed);
    }
    if (!projection)
        QFile::remove(sidecars[1]);
    ReplaceGdalCompanions();
}

void PendingRaster::Commit(const char* writeFailure)
{
    Require(m_raster.Commit(), writeFailure);
    ReplaceGdalCompanions();
}

// Those of an earlier result would lend the new one their georeference, overviews and mask.
void PendingRaster::ReplaceGdalCompanions() const
{
    for (const char* suffix : {AuxiliarySuffix, ".ovr", ".msk"})
        QFile::remove(m_outputPath + suffix);
    QFile::rename(Path() + AuxiliarySuffix, m_outputPath + AuxiliarySuffix);
}

} // namespace DeVozIO
