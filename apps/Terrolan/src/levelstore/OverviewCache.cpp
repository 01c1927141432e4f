#include "levelstore/OverviewCache.h"

#include "GdalDataset.h"
#include "files/AtomicFile.h"
#include "jobs/Progress.h"
#include "levelstore/RasterLevelStore.h"
#include "levelstore/RasterMemory.h"
#include "raster/BandSamples.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopeGuard>
#include <QStandardPaths>

#include <deque>

namespace Terrolan {

namespace {

/// Half the size would add a quarter to the pixels, for views that the source can serve quickly.
constexpr int FirstFactor = 4;
/// A source whose own levels reach this far needs no others.
constexpr int UsableFactor = 16;
constexpr const char* BuildCanceled = "DOM 显示金字塔构建已取消";

using PercentCallback = std::function<void(int)>;

QJsonObject SidecarOf(const SourceFileSignature& source)
{
    return {{"schemaVersion", 2},
            {"sourceModifiedMs", QString::number(source.modifiedMs)},
            {"sourcePath", source.normalizedPath},
            {"sourceSize", QString::number(source.size)}};
}

/// Gives the source's overview factors.
std::vector<int> WriteVrtCopy(const QString& sourcePath, const QString& vrtPath,
                              const PercentCallback& progress)
{
    const auto source = JqGdal::OpenRaster(sourcePath.toStdString());
    Require(source && source->GetRasterCount() > 0,
            "无法只读打开源 TIFF：" + JqGdal::LastGdalError("GDALOpenEx failed"));
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName("VRT");
    Require(driver, "当前 GDAL 缺少 VRT 驱动");
    progress(2);
    JqGdal::Dataset copy(driver->CreateCopy(vrtPath.toUtf8().constData(), source.get(), FALSE,
                                            nullptr, nullptr, nullptr));
    std::string error = JqGdal::LastGdalError("CreateCopy failed");
    if (const auto hole = DeVozIO::FindUntaggedHole(*source->GetRasterBand(1)); copy && hole)
        copy->GetRasterBand(1)->SetNoDataValue(*hole); // else the levels would have its mixtures
    if (!JqGdal::CloseWritten(std::move(copy), &error))
        ThrowRuntimeError("无法创建缓存 VRT：" + error);
    return ComputeOverviewFactors(source->GetRasterXSize(), source->GetRasterYSize());
}

/// GDAL writes the overviews of a VRT that is open read-only into a file beside it.
void BuildOverviews(const QString& vrtPath, const std::vector<int>& factors,
                    const PercentCallback& progress, const JqShared::CancelCallback& canceled)
{
    auto vrt = JqGdal::OpenVirtualRaster(vrtPath.toStdString());
    Require(vrt, "无法重新打开缓存 VRT");

    std::deque<CPLConfigOptionSetter> options; // for this thread, until the function ends
    for (const auto& [name, value] : {std::pair{"COMPRESS_OVERVIEW", "DEFLATE"},
                                      {"PREDICTOR_OVERVIEW", "2"},
                                      {"BIGTIFF_OVERVIEW", "IF_SAFER"},
                                      {"GDAL_TIFF_OVR_BLOCKSIZE", "256"},
                                      {"SPARSE_OK_OVERVIEW", "ON"},
                                      {"GDAL_NUM_THREADS", "ALL_CPUS"}})
        options.emplace_back(name, value, false);

    JqGdal::GdalProgressBridge bridge{[&](double part) { progress(int(part * 100)); }, canceled};
    CPLErrorReset();
    const CPLErr built =
        GDALBuildOverviews(vrt.get(), "AVERAGE", int(factors.size()), std::vector(factors).data(),
                           0, nullptr, JqGdal::GdalProgressAdapter, &bridge);
    std::string error = JqGdal::LastGdalError("未生成外部概览");
    const bool closed = JqGdal::CloseWritten(std::move(vrt), &error);
    JqShared::ThrowIfCanceled(canceled, BuildCanceled);
    Require(built == CE_None && closed && QFile::exists(vrtPath + ".ovr"),
            "DOM 显示金字塔构建失败：" + error);
}

void ReplaceCacheFile(const QString& temporaryPath, const QString& targetPath)
{
    Require(!QFile::exists(targetPath) || QFile::remove(targetPath),
            QString("无法替换应用缓存文件：%1").arg(targetPath));
    Require(JqIO::ReplaceFile(temporaryPath, targetPath),
            QString("无法提交应用缓存文件：%1").arg(targetPath));
}

/// The sidecar goes first and comes last, so that half an entry is never trusted.
void CommitEntry(const QString& builtVrt, const SourceFileSignature& source,
                 const OverviewCachePaths& paths)
{
    QFile::remove(paths.sidecarPath);
    ReplaceCacheFile(builtVrt + ".ovr", paths.ovrPath);
    ReplaceCacheFile(builtVrt, paths.vrtPath);
    const QByteArray sidecar = QJsonDocument(SidecarOf(source)).toJson(QJsonDocument::Compact);
    if (JqIO::SaveFile(paths.sidecarPath, sidecar) != JqIO::SaveOutcome::Saved) {
        QFile::remove(paths.vrtPath);
        QFile::remove(paths.ovrPath);
        ThrowRuntimeError("无法写入 DOM 显示金字塔缓存标记");
    }
}

void BuildEntry(const SourceFileSignature& source, const PercentCallback& progress,
                const JqShared::CancelCallback& canceled)
{
    JqShared::ThrowIfCanceled(canceled, BuildCanceled);
    const OverviewCachePaths paths = ResolveOverviewCachePaths(source);
    Require(!paths.directory.isEmpty() && QDir().mkpath(paths.directory),
            "无法创建应用栅格缓存目录");

    const QString vrt = paths.vrtPath + "." + JqShared::NewUuid() + ".tmp.vrt";
    const auto cleanUp = qScopeGuard([&] {
        for (const char* ending : {"", ".ovr", ".aux.xml", ".ovr.aux.xml"})
            QFile::remove(vrt + ending);
    });
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const std::vector<int> factors = WriteVrtCopy(source.path, vrt, progress);
    JqShared::ThrowIfCanceled(canceled, BuildCanceled);
    BuildOverviews(vrt, factors, progress, canceled);
    Require(ReadSourceFileSignature(source.path.toStdString()) == source,
            "构建期间源 TIFF 已发生变化，缓存已放弃");
    // The other view may have built the same meanwhile, and have it open.
    if (!IsOverviewCacheValid(source, paths))
        CommitEntry(vrt, source, paths);
}

bool HasDisplayLevels(const SourceFileSignature& source)
{
    return !FindValidOverviewCache(source).isEmpty() || SourceHasUsableOverviews(source);
}

} // namespace

bool IsStoreSourcePath(const std::string& path)
{
    const QString suffix = QFileInfo(ToQString(path)).suffix().toLower();
    return suffix == "tif" || suffix == "tiff" || suffix == "jdem";
}

QString CanonicalSourcePath(const std::string& path)
{
    const QFileInfo file(ToQString(path));
    const QString canonical = file.canonicalFilePath();
    return QDir::cleanPath(canonical.isEmpty() ? file.absoluteFilePath() : canonical);
}

std::string NormalizedPathKey(const std::string& path)
{
    // Letter case stays: a.tif and A.tif are two files here.
    return CanonicalSourcePath(path).toStdString();
}

SourceFileSignature ReadSourceFileSignature(const std::string& path)
{
    const QFileInfo file(CanonicalSourcePath(path));
    if (!file.isFile())
        return {};
    return {file.filePath(), ToQString(NormalizedPathKey(path)), file.size(),
            file.lastModified().toMSecsSinceEpoch(), true};
}

OverviewCachePaths ResolveOverviewCachePaths(const SourceFileSignature& source)
{
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    if (cache.isEmpty() || source.normalizedPath.isEmpty())
        return {};
    const QString directory = QDir(cache).filePath("raster-overviews");
    const QByteArray hash =
        QCryptographicHash::hash(source.normalizedPath.toUtf8(), QCryptographicHash::Sha256);
    const QString stem = directory + "/" + QString::fromLatin1(hash.toHex().left(32));
    return {directory, stem + ".vrt", stem + ".vrt.ovr", stem + ".json"};
}

bool IsOverviewCacheValid(const SourceFileSignature& source, const OverviewCachePaths& paths)
{
    QFile sidecar(paths.sidecarPath);
    if (!source.valid || !QFile::exists(paths.vrtPath) || !QFile::exists(paths.ovrPath) ||
        !sidecar.open(QIODevice::ReadOnly))
        return false;
    const QJsonObject stored = QJsonDocument::fromJson(sidecar.readAll()).object();
    const QJsonObject expected = SidecarOf(source);
    return std::ranges::all_of(expected.keys(),
                               [&](const QString& key) { return stored[key] == expected[key]; });
}

QString FindValidOverviewCache(const SourceFileSignature& source)
{
    const OverviewCachePaths paths = ResolveOverviewCachePaths(source);
    return IsOverviewCacheValid(source, paths) ? paths.vrtPath : QString();
}

bool SourceHasUsableOverviews(const SourceFileSignature& source)
{
    EnsureGdalInitialized();
    const auto dataset = source.valid ? JqGdal::OpenRaster(source.path.toStdString()) : nullptr;
    if (!dataset)
        return false;
    const qint64 side = std::max(dataset->GetRasterXSize(), dataset->GetRasterYSize());
    for (int level = 0; GDALRasterBand* band = BandAtLevel(dataset.get(), 1, level); ++level)
        if (std::max(band->GetXSize(), band->GetYSize()) <=
            (side + UsableFactor - 1) / UsableFactor)
            return true;
    return side <= 8192;
}

std::vector<int> ComputeOverviewFactors(int width, int height)
{
    const qint64 side = std::max(width, height);
    std::vector<int> factors{FirstFactor};
    while ((side + factors.back() - 1) / factors.back() > 256)
        factors.push_back(factors.back() * 2);
    return factors;
}

bool IsDisplayPyramidReady(const std::string& path)
{
    return !IsStoreSourcePath(path) || HasDisplayLevels(ReadSourceFileSignature(path));
}

bool BuildDisplayPyramid(const std::string& path, const std::function<void(int)>& progress,
                         const std::function<bool()>& canceled, std::string* error)
{
    if (error)
        error->clear();
    const PercentCallback report = progress ? progress : [](int) {};
    return JqShared::Attempt(error, [&] {
        Require(IsStoreSourcePath(path), "不是 TIFF 文件");
        const SourceFileSignature source = ReadSourceFileSignature(path);
        Require(source.valid, "源 TIFF 不存在或不可读");
        if (!HasDisplayLevels(source))
            BuildEntry(source, report, canceled);
        report(100);
    });
}

} // namespace Terrolan
