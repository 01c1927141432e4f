#include "GdalDataset.h"

#include "GdalFailureListener.h"
#include "GdalSetup.h"

#include <QFile>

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

/// GDAL opens a picture's smaller copies and its mask as any format, and wherever they are.
bool HasSafeCompanions(const std::string& utf8Path, GDALDataset& picture)
{
    for (const char* suffix : {".ovr", ".msk"}) {
        QFile companion(QString::fromStdString(utf8Path) + suffix);
        if (!companion.open(QIODevice::ReadOnly))
            continue;
        const QByteArray start = companion.read(4);
        if (!start.isEmpty() && !start.startsWith("II") && !start.startsWith("MM") &&
            start != "EHFA")
            return false;
    }
    const char* copies = picture.GetMetadataItem("OVERVIEW_FILE", "OVERVIEWS");
    return !copies || QByteArrayView(copies).startsWith(":::BASE:::");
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
