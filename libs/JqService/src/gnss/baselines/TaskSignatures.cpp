#include "gnss/baselines/TaskSignatures.h"

#include "gnss/AntennaHeights.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"

#include <QJsonDocument>

#include <set>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

// The names of the processing models.
constexpr char WorkerModel[] = "Gorvath/processing-9-local-repair-duration-validation";
constexpr char AmbiguityModel[] =
    "lc-seed-all-band-prescreen-dual-enhanced-ar-v8-default10-all-modes-min4";
constexpr char IntervalFloorModel[] = "native-interval-floor-v1";
constexpr char StaticModel[] = "static-core-contract-2-health-band-pco-galileo";
constexpr char PpkBaseModel[] = "ppk-station-base-v2/chc-2.0.8641.32877-bridge-v1";
constexpr char PpkBatchModel[] =
    "jq-ppk-batch-1/conditional-success-temporal-review-4/full-or-training-partial/ratio-diagnostic";
constexpr char PpkLibraryModel[] = "hbc-ppk-3.1.0.0/native-abi-1/full-covariance";

QByteArray Compact(const auto& json)
{
    return QJsonDocument(json).toJson(QJsonDocument::Compact);
}

QByteArray ExactText(double number)
{
    return QByteArray::number(number, 'g', 17);
}

bool HasOption(const ProcessingSettings& settings, const char* key, const char* value)
{
    const auto option = settings.options.find(key);
    return option != settings.options.end() && option->second == value;
}

const ObservationSignatureCache::FilePair&
DigestFilePair(const Project& project, const ObservationFile& base, const ObservationFile& rover,
               double intervalFloor, ObservationSignatureCache& cache)
{
    const std::tuple key(&base, &rover, intervalFloor);
    if (const auto known = cache.pairs.find(key); known != cache.pairs.end())
        return known->second;

    ObservationSignatureCache::FilePair pair;
    pair.digest.Add(WorkerModel);
    pair.digest.Add(AmbiguityModel);
    for (const ObservationFile* file : {&base, &rover}) {
        if (std::isfinite(file->interval) && file->interval > intervalFloor)
            pair.digest.Add(IntervalFloorModel);
        pair.digest.Add(ObservationSignatureJson(cache, *file));
    }
    if (IsStaticObservation(rover))
        pair.digest.Add(StaticModel);
    if (IsKinematicObservation(rover)) {
        std::string source;
        const ObservationFile placed = ResolveStationCoordinate(project, base, &source);
        if (source.starts_with(ControlPointSourcePrefix))
            pair.digest.Add(source);
        pair.digest.Add(PpkBaseModel);
        if (!placed.hasPosition)
            pair.digest.Add("invalid-base");
        pair.basePosition = placed.position;
    }
    return cache.pairs.emplace(key, std::move(pair)).first->second;
}

/// Attachments count by their content, so their names are left out.
std::string SignatureWithoutAttachments(ProcessingSettings settings)
{
    settings.receiverAntennaFile.clear();
    settings.satelliteAntennaFile.clear();
    settings.preciseFiles.clear();
    return ProcessingSettingsSignature(settings);
}

/// Of all navigation files and attachments; nothing when one of them isn't cached.
std::optional<std::set<std::string_view>> ReferencedAssets(const Project& project,
                                                           const ObservationFile& base,
                                                           const ObservationFile& rover,
                                                           const ProcessingSettings& settings)
{
    std::set<std::string_view> assets;
    const auto add = [&](const std::string& key) {
        const auto cached = project.cachedFiles.find(key);
        if (cached != project.cachedFiles.end())
            assets.insert(cached->second);
        return cached != project.cachedFiles.end();
    };
    const auto addAll = [&](const auto& keys) { return std::ranges::all_of(keys, add); };
    const auto addIfSet = [&](const std::string& key) { return key.empty() || add(key); };
    if (addAll(base.navigation) && addAll(rover.navigation) && addAll(settings.preciseFiles) &&
        addIfSet(settings.receiverAntennaFile) && addIfSet(settings.satelliteAntennaFile))
        return assets;
    return std::nullopt;
}

} // namespace

std::string ProcessingSettingsSignature(const ProcessingSettings& settings)
{
    if (!HasOption(settings, "static-frequency", "auto"))
        return Compact(ProcessingSettingsToJson(settings)).toStdString();
    ProcessingSettings plain = settings;
    plain.options.erase("static-frequency");
    return ProcessingSettingsSignature(plain);
}

const QByteArray& ObservationSignatureJson(ObservationSignatureCache& cache,
                                           const ObservationFile& file)
{
    if (const auto known = cache.fileJson.find(&file); known != cache.fileJson.end())
        return known->second;

    ObservationFile used = file;
    if (IsStaticObservation(file)) {
        if (!cache.antennaLibrary)
            cache.antennaLibrary = LoadAntennaLibrary();
        used.antennaSnapshot = RefreshAntennaSnapshot(file, *cache.antennaLibrary);
    }
    QJsonObject json = ObservationFileToJson(used);
    for (const char* key :
         {"path", "name", "navigation", "status", "satelliteCounts", "importWarnings"})
        json.remove(QLatin1String(key));
    return cache.fileJson[&file] = Compact(json);
}

std::string TaskInputSignature(const Project& project, const BaselineTask& task,
                               ObservationSignatureCache& cache)
{
    const ObservationFile* base = FindObservationFile(project, task.fromFile);
    const ObservationFile* rover = FindObservationFile(project, task.toFile);
    if (!base || !rover || base->cacheId.empty() || rover->cacheId.empty())
        return {};
    const ProcessingSettings& settings = EffectiveProcessingSettings(project, task);
    const auto assets = ReferencedAssets(project, *base, *rover, settings);
    if (!assets)
        return {};

    auto [digest, basePosition] =
        DigestFilePair(project, *base, *rover, IntervalFloor(settings), cache);
    if (IsKinematicObservation(*rover)) {
        const bool batch = task.recordIndex > 0 && HasOption(settings, "ppk-engine", "native");
        digest.Add(batch ? PpkBatchModel : PpkLibraryModel);
        for (const double coordinate : basePosition)
            digest.Add(ExactText(coordinate));
    }
    digest.Add(SignatureWithoutAttachments(settings));
    digest.Add(IsStaticObservation(*rover) ? std::string("auto") : task.solutionMode);
    if (task.recordIndex != 0)
        digest.Add(QByteArray::number(task.recordIndex) + ExactText(task.startGps) +
                   ExactText(task.endGps));
    if (!task.observationSelections.empty())
        digest.Add(Compact(ObservationSelectionsToJson(task.observationSelections)));
    for (const std::string_view asset : *assets)
        digest.Add(asset);
    return digest.HexDigest();
}

std::string TaskInputSignature(const Project& project, const BaselineTask& task)
{
    ObservationSignatureCache cache;
    return TaskInputSignature(project, task, cache);
}

} // namespace JqService::Gnss
