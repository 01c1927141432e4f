#include "gnss/import/CacheAssets.h"

#include "Errors.h"
#include "gnss/AntennaHeights.h"
#include "gnss/GpsTime.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"

#include <QJsonArray>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

std::optional<Triple> CachedPosition(const QJsonObject& metadata)
{
    const QJsonArray xyz = metadata[u"position"].toArray();
    if (xyz.size() != 3)
        return std::nullopt;
    return Triple{xyz[0].toDouble(), xyz[1].toDouble(), xyz[2].toDouble()};
}

void TakeCachedPosition(ObservationFile& file, const QJsonObject& metadata, bool computed)
{
    const auto position = CachedPosition(metadata);
    if (!position)
        return;
    file.position = *position;
    file.hasPosition = metadata[u"hasPosition"].toBool();
    std::erase(file.importWarnings, ComputedPositionNote);
    if (computed)
        file.importWarnings.push_back(ComputedPositionNote);
}

bool HasComputedPosition(const ObservationFile& file)
{
    const auto& notes = file.importWarnings;
    return std::ranges::find(notes, ComputedPositionNote) <
           std::ranges::find(notes, EditedPositionNote);
}

std::string CachedStatus(const ObservationFile& file)
{
    std::string status = "已缓存";
    if (IsReceiverFile(file) && !file.hasAntennaDelta)
        status += UnconfirmedHeightNote;
    if (!file.hasPosition)
        status += "；缺少近似坐标";
    else if (HasComputedPosition(file))
        status += "；近似坐标由单点定位推算";
    if (file.originalHeader.find("GNS 末尾不完整帧已忽略") != std::string::npos)
        status += "；末尾不完整帧已忽略";
    return status;
}

} // namespace

const char* RequiredBlockKind(const ObservationFile* file)
{
    return file ? "observations" : "navigation";
}

std::string CacheAssetId(const ObservationFile* file, const std::string& fingerprint,
                         const std::string& presentId)
{
    if (!file)
        return presentId.starts_with(fingerprint) ? presentId : fingerprint + "-rinex1";
    if (IsGnsFile(*file))
        return fingerprint + "-gns2";
    if (IsHcnFile(*file))
        return fingerprint + "-hcn2";
    if (file->version == RtcmVersion) // the same bytes decode differently on another day
        return fingerprint + "-rtcm2-" + GpsSecondsToUtcText(file->startGps).substr(0, 10);
    return fingerprint + "-rinex1";
}

QJsonObject ReadCacheMetadata(const Project& project, const std::string& asset)
{
    using namespace JqIO::Gnss;
    return CacheDatabase(ResolveObservationCache(project, asset), false).ReadAssetMetadata(asset);
}

bool HasCurrentCodec(const QJsonObject& metadata)
{
    return metadata[u"codec"].toString() == ObservationCacheCodec;
}

bool HasDamagedCache(const ObservationFile& file)
{
    return file.status.find(DamagedCacheText) != std::string::npos;
}

bool IsReadableCache(const QJsonObject& metadata, const ObservationFile* file)
{
    if (!HasCurrentCodec(metadata) || (file && metadata[u"navigationOnly"].toBool()))
        return false;
    if (file && IsHcnFile(*file))
        return metadata[u"hcnImportVersion"].toInt() == 2;
    const int gnsVersion = metadata[u"gnsImportVersion"].toInt();
    return !file || !IsGnsFile(*file) || gnsVersion == 1 || gnsVersion == 2;
}

bool IsUpToDateCache(const QJsonObject& metadata, const ObservationFile* file)
{
    if (!IsReadableCache(metadata, file))
        return false;
    if (file && IsHcnFile(*file))
        return file->hasPosition || metadata[u"hcnPositionAttempted"].toBool();
    return !file || !IsGnsFile(*file) || metadata[u"gnsImportVersion"].toInt() == 2;
}

bool TakesPositionFromNewCache(const Project& project, const ObservationFile& file,
                               const std::string& presentId)
{
    if (!IsGnsFile(file) || std::ranges::count(file.importWarnings, EditedPositionNote) > 0)
        return false;
    if (!file.hasPosition || presentId.empty())
        return true;
    // Older projects have no note of an edit: it shows only against the old cache.
    QJsonObject old;
    (void)JqShared::Attempt(nullptr, [&] { old = ReadCacheMetadata(project, presentId); });
    return CachedPosition(old) == file.position;
}

void ApplyCacheMetadata(ObservationFile& file, const QJsonObject& metadata, bool takesGnsPosition)
{
    if (takesGnsPosition)
        TakeCachedPosition(file, metadata, metadata.contains(u"gnsPositionSource"));
    if (IsHcnFile(file) && !file.hasPosition && metadata.contains(u"hcnPositionSource") &&
        metadata[u"hasPosition"].toBool())
        TakeCachedPosition(file, metadata, true);

    file.satelliteCounts.clear();
    const QJsonObject counts = metadata[u"satelliteCounts"].toObject();
    for (auto count = counts.begin(); count != counts.end(); ++count)
        file.satelliteCounts[count.key().toStdString()] = count->toInt();
    file.status = CachedStatus(file);
}

} // namespace JqService::Gnss
