#include "GdalDataset.h"

#include "GdalFailureListener.h"
#include "GdalSetup.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace JqGdal {
namespace {

/// Formats that hold their pixels themselves, whatever their file is called. The others may name
/// any file or address, which GDAL would then read.
constexpr const char* PictureFormats[] = {
    "GTiff", "PNG",     "PNM",     "JPEG", "BMP",  "GIF",  "WEBP",  "JP2OpenJPEG", "HFA",   "ENVI",
    "EHdr",  "AAIGrid", "USGSDEM", "DTED", "GSAG", "GSBG", "GS7BG", "SRTMHGT",     nullptr,
};

Dataset Open(const std::string& utf8Path, const char* const* formats)
{
    InitializeGdalOnce();
    CPLErrorReset();
    return Dataset(GDALDataset::Open(
        utf8Path.c_str(), GDAL_OF_RASTER | GDAL_OF_READONLY | GDAL_OF_VERBOSE_ERROR, formats));
}

/// True also for no file.
bool IsTiffOrImg(const QString& path)
{
    QFile file(path);
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(4) : QByteArray();
    return start.isEmpty() || start.startsWith("II") || start.startsWith("MM") || start == "EHFA";
}

/// A description may say where the smaller copies are: older programs name a file beside it.
bool NamesSafeCopies(GDALDataset* dataset, const QDir& folder)
{
    constexpr QLatin1String beside(":::BASE:::");
    const char* copies = dataset ? dataset->GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS") : nullptr;
    const QString name = QString::fromUtf8(copies);
    return !copies || (name.startsWith(beside) && !name.contains('/') && !name.contains('\\') &&
                       IsTiffOrImg(folder.filePath(name.sliced(beside.size()))));
}

/// The files that GDAL may take for a picture's smaller copies, its mask, or the mask's smaller
/// copies. In a folder of up to a thousand files it finds them whatever the case of their names, in
/// a larger one by these names alone.
QStringList CompanionsOf(const QString& picture, const QDir& folder)
{
    QStringList companions;
    for (const char* suffix :
         {".ovr", ".OVR", ".msk", ".MSK", ".msk.ovr", ".msk.OVR", ".MSK.ovr", ".MSK.OVR"})
        companions << picture + suffix;
    const CPLStringList files(VSIReadDirEx(folder.path().toUtf8(), 1000));
    for (int i = 0; i < files.size(); ++i) {
        const QString name = QString::fromUtf8(files[i]);
        if (name.startsWith(picture + '.', Qt::CaseInsensitive) &&
            (name.endsWith(".ovr", Qt::CaseInsensitive) ||
             name.endsWith(".msk", Qt::CaseInsensitive)))
            companions << name;
    }
    return companions;
}

/// GDAL opens these companions as any format, and wherever a description says that they are.
bool HasSafeCompanions(const std::string& utf8Path, GDALDataset& picture)
{
    const QFileInfo file(QString::fromStdString(utf8Path));
    const QDir folder = file.dir();
    const auto isSafe = [&](const QString& name) { return IsTiffOrImg(folder.filePath(name)); };
    if (!std::ranges::all_of(CompanionsOf(file.fileName(), folder), isSafe) ||
        !NamesSafeCopies(&picture, folder))
        return false;
    GDALRasterBand* band = picture.GetRasterBand(1);
    return !band || NamesSafeCopies(band->GetMaskBand()->GetDataset(), folder);
}

} // namespace

Dataset OpenRaster(const std::string& utf8Path)
{
    Dataset picture = Open(utf8Path, PictureFormats);
    if (picture && !HasSafeCompanions(utf8Path, *picture)) {
        CPLError(CE_Failure, CPLE_OpenFailed, "影像的金字塔或掩膜不是影像，或指向别处：%s",
                 utf8Path.c_str());
        picture.reset();
    }
    return picture;
}

Dataset OpenVirtualRaster(const std::string& utf8Path)
{
    const char* const formats[] = {"VRT", nullptr};
    return Open(utf8Path, formats);
}

std::string LastGdalError(const char* fallback)
{
    const std::string message = CPLGetLastErrorMsg();
    return message.empty() ? fallback : message;
}

std::string WithGdalReason(const std::string& sentence, const char* separator)
{
    const std::string reason = CPLGetLastErrorMsg();
    return reason.empty() ? sentence : sentence + separator + reason;
}

bool CloseWritten(Dataset dataset, std::string* error)
{
    if (!dataset)
        return false;
    GdalFailureListener listener;
    dataset->FlushCache();
    dataset.reset();
    const auto& failure = listener.Failure();
    if (failure && error)
        *error = *failure;
    return !failure;
}

int GdalProgressAdapter(double fraction, const char*, void* bridge)
{
    const auto* callbacks = static_cast<const GdalProgressBridge*>(bridge);
    if (!callbacks)
        return TRUE;
    if (callbacks->isCancelled && callbacks->isCancelled())
        return FALSE;
    if (callbacks->onProgress)
        callbacks->onProgress(std::clamp(fraction, 0.0, 1.0));
    return TRUE;
}

} // namespace JqGdal
