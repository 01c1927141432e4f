#include "gnss/import/ObservationCaches.h"

#include "ErrorText.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/import/CacheAssets.h"
#include "gnss/import/CacheImport.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/observations/ObservationFileReader.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QFileInfo>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using JqShared::Attempt;

namespace {

constexpr char UnknownErrorText[] = "工程缓存校验发生未知错误";

/// An observation file, or a navigation file that isn't one.
struct Source {
    std::string path;
    ObservationFile* file = nullptr; // null for a navigation file
    std::string presentId;           // of the path's cache before the check
    bool exists = false;
    std::string fingerprint;
    std::string id;    // of the cache that it needs
    std::string error; // why its cache stays as it was
    bool changed = false;
    bool needsNewStatus = false;
    bool takesGnsPosition = false;
};

/// What the project has of an asset before the check.
struct PresentCache {
    QJsonObject metadata; // empty when it can't be read
    bool isSound = false;
};

void EnsureWorkingCache(Project& project)
{
    Require(!project.projectFilePath.empty(), "请先创建或打开工程");
    if (project.workingCachePath.empty())
        AttachWorkingCache(project, project.projectFilePath);
}

/// One pass over all sources. What is slow, hashing them and verifying their caches, runs on
/// several threads; what changes the project runs in its order on the calling one.
class CacheUpdate {
public:
    CacheUpdate(Project& project, const ImportReporter& reporter)
        : m_project(project), m_reporter(reporter)
    {
    }

    SourceFailures Run(const Fingerprints& known)
    {
        ListSources();
        ForEachOnThreads(m_sources.size(), ImportThreads, UnknownErrorText, [&](std::size_t i) {
            Try(m_sources[i], [&] { Fingerprint(m_sources[i], known); });
        });
        for (Source& source : m_sources)
            Try(source, [&] { Identify(source); });
        VerifyPresentCaches();
        for (Source& source : m_sources)
            Try(source, [&] { AcceptOrOrderCache(source); });
        if (!m_jobs.isEmpty())
            BuildCaches();
        TakeCaches();
        UpdateFiles();
        OutdateTasks();

        SourceFailures failures;
        for (const Source& source : m_sources)
            if (!source.error.empty())
                failures[source.path] = source.error;
        return failures;
    }

private:
    /// A source that fails sits out all further steps.
    void Try(Source& source, const std::function<void()>& step) const
    {
        if (!source.error.empty())
            return;
        source.error = FileErrorOf(step);
        if (!source.error.empty())
            m_reporter.FileStageEnded(source.path);
    }

    void ListSources()
    {
        std::map<std::string, std::string> seen; // path -> fingerprint of its first record
        const auto add = [&](const std::string& path, ObservationFile* file) {
            const auto cached = m_project.cachedFiles.find(path);
            m_sources.push_back(
                {path, file, cached == m_project.cachedFiles.end() ? "" : cached->second});
        };
        for (ObservationFile& file : m_project.files) {
            // Two records of different content meet when one source was copied over the other.
            const auto [first, isFirst] = seen.emplace(file.path, file.fingerprint);
            if (isFirst || first->second != file.fingerprint)
                add(file.path, &file);
            else
                m_twins.push_back(&file);
        }
        for (const std::string& path : m_project.navigationFiles)
            if (seen.try_emplace(path).second)
                add(path, nullptr);
    }

    void Fingerprint(Source& source, const Fingerprints& known) const
    {
        m_reporter.ThrowIfCanceled();
        const std::string& path = source.path;
        m_reporter.FileStage(path, "正在核对源文件与缓存");
        source.exists = QFile::exists(ToQString(path));
        if (!source.exists) {
            source.fingerprint = source.file ? source.file->fingerprint
                                             : source.presentId.substr(0, FingerprintLength);
            Require(source.fingerprint.size() == FingerprintLength,
                    "源文件缺失且没有可识别缓存：" + path);
        } else if (known.contains(path)) {
            source.fingerprint = known.at(path);
        } else {
            Require(QFile(ToQString(path)).open(QIODevice::ReadOnly),
                    "无法核对源文件内容：" + path);
            source.fingerprint = ComputeFileFingerprint(
                path, m_reporter.Cancel(),
                m_reporter.FileStageCallback(path, JqDomain::Gnss::ImportStages::CheckingSource));
            Require(!source.fingerprint.empty(), "源文件读取失败：" + path);
        }
        m_reporter.FileStageEnded(path);
    }

    void Identify(Source& source) const
    {
        m_reporter.ThrowIfCanceled();
        if (source.file && source.file->fingerprint != source.fingerprint) {
            ReplaceChangedObservation(*source.file, ReadAgain(source));
            source.changed = true;
        }
        source.id = CacheAssetId(source.file, source.fingerprint, source.presentId);
        source.changed |= !source.presentId.empty() && source.presentId != source.id;
    }

    ObservationFile ReadAgain(const Source& source) const
    {
        if (source.file->version == RtcmVersion)
            return GnssProcessingService::ReadRtcmObservation(
                m_project, source.path, m_reporter.Cancel(), source.file->startGps);
        ObservationFile fresh;
        Require(ReadObservationFile(source.path, fresh, m_reporter.Cancel(), source.fingerprint),
                "变化后的源文件不再是观测文件：" + source.path);
        return fresh;
    }

    void VerifyPresentCaches()
    {
        std::vector<const Source*> firstUsers;
        for (const Source& source : m_sources)
            if (source.error.empty() && m_presentCaches.try_emplace(source.id).second)
                firstUsers.push_back(&source);
        ForEachOnThreads(firstUsers.size(), ImportThreads, UnknownErrorText, [&](std::size_t i) {
            m_presentCaches.at(firstUsers[i]->id) = Inspect(*firstUsers[i]);
        });
    }

    PresentCache Inspect(const Source& source) const
    {
        PresentCache present;
        (void)Attempt(nullptr, [&] {
            const CacheDatabase cache(ResolveObservationCache(m_project, source.id), false);
            present.metadata = cache.ReadAssetMetadata(source.id);
            if (!IsUpToDateCache(present.metadata, source.file))
                return;
            m_reporter.FileStage(source.path, JqDomain::Gnss::ImportStages::CheckingCache);
            cache.VerifyAsset(source.id, RequiredBlockKind(source.file), Tick());
            present.isSound = true;
        });
        m_reporter.ThrowIfCanceled();
        m_reporter.FileStageEnded(source.path);
        return present;
    }

    void AcceptOrOrderCache(Source& source)
    {
        ObservationFile* file = source.file;
        const PresentCache& present = m_presentCaches.at(source.id);
        const bool isUpToDate = IsUpToDateCache(present.metadata, file);
        const bool usable = present.isSound && isUpToDate;
        source.needsNewStatus = file && (!usable || file->cacheId != source.id);
        if (source.needsNewStatus)
            source.takesGnsPosition = TakesPositionFromNewCache(m_project, *file, source.presentId);
        if (usable) {
            m_reporter.FileFinished(source.path);
        } else {
            // One that is lost or damaged comes back as it was, since its source is the same.
            if (!present.metadata.isEmpty() && !isUpToDate)
                source.changed |= !source.presentId.empty() || (file && !file->cacheId.empty());
            const QJsonObject job = MakeJob(source);
            if (m_jobIds.insert(source.id).second)
                m_jobs.append(job);
        }
    }

    void BuildCaches()
    {
        const AssetFailures failures = RunCacheImport(m_project, m_jobs, m_reporter);
        for (Source& source : m_sources)
            if (const auto failure = failures.find(source.id); failure != failures.end())
                source.error = failure->second;
    }

    void TakeCaches()
    {
        for (const Source& source : m_sources) {
            if (!source.error.empty())
                continue;
            m_project.cachedFiles[source.path] = source.id;
            if (source.file)
                source.file->cacheId = source.id;
        }
        for (ObservationFile* twin : m_twins)
            if (const auto cached = m_project.cachedFiles.find(twin->path);
                cached != m_project.cachedFiles.end())
                twin->cacheId = cached->second;
    }

    QJsonObject MakeJob(const Source& source) const
    {
        const QFileInfo info(ToQString(source.path));
        const QString relativePath = ProjectRelativePath(m_project, source.path);
        QJsonObject metadata = source.file ? ObservationFileToJson(*source.file) : QJsonObject();
        metadata["path"] = relativePath;
        metadata["sourcePath"] = info.absoluteFilePath();
        metadata["sourceFingerprint"] = ToQString(source.fingerprint);
        if (source.exists) {
            metadata["sourceSize"] = info.size();
            metadata["sourceModifiedUtc"] = info.lastModified().toUTC().toString(Qt::ISODateWithMs);
        }
        QJsonObject job{{"id", ToQString(source.id)},
                        {"path", relativePath},
                        {"metadata", metadata},
                        {"replaceCache", true},
                        {"requiredKind", RequiredBlockKind(source.file)}};
        if (!source.exists) {
            const std::string frames = FindLegacyHcnFrames(source);
            Require(!frames.empty(), "源文件缺失且缓存无效，无法重新缓存：" + source.path);
            job["legacyHcnDatabase"] = ToQString(frames);
            job["legacyHcnId"] = ToQString(source.presentId);
        }
        return job;
    }

    /// Early HCN caches hold the raw frames, and can stand in for their source.
    std::string FindLegacyHcnFrames(const Source& source) const
    {
        if (!source.file || !IsHcnFile(*source.file) || source.presentId.empty())
            return {};
        std::string found;
        (void)Attempt(nullptr, [&] {
            const std::string database = ResolveObservationCache(m_project, source.presentId);
            const CacheDatabase cache(database, false);
            const QJsonObject metadata = cache.ReadAssetMetadata(source.presentId);
            if (HasCurrentCodec(metadata) && metadata[u"sourceCodec"] == "hcn-frames-v1" &&
                metadata[u"hcnImportVersion"].toInt() < 2) {
                cache.VerifyAsset(source.presentId, "hcn-frames-v1", Tick());
                found = database;
            }
        });
        m_reporter.ThrowIfCanceled();
        return found;
    }

    void UpdateFiles() const
    {
        for (const Source& source : m_sources) {
            ObservationFile* file = source.file;
            if (!file || !source.error.empty())
                continue;
            const bool wasMissing = file->status.ends_with(MissingSourceNote);
            if (!m_jobs.isEmpty() || source.needsNewStatus || (wasMissing && source.exists))
                ApplyCacheMetadata(*file, ReadCacheMetadata(m_project, source.id),
                                   source.takesGnsPosition);
            if (!source.exists)
                file->status =
                    (m_jobs.isEmpty() ? "已缓存" : file->status) + std::string(MissingSourceNote);
        }
    }

    void OutdateTasks() const
    {
        std::set<std::string> changedFileIds;
        for (const Source& source : m_sources) {
            if (!source.changed || !source.error.empty())
                continue;
            if (source.file)
                changedFileIds.insert(source.file->id);
            else
                std::ranges::for_each(m_project.tasks, MarkTaskOutdated);
        }
        MarkTasksOfFilesOutdated(m_project, changedFileIds);
    }

    VerifyTick Tick() const
    {
        return [this] { m_reporter.ThrowIfCanceled(); };
    }

    Project& m_project;
    const ImportReporter& m_reporter;
    std::vector<Source> m_sources;
    std::vector<ObservationFile*> m_twins;               // further records of one source
    std::map<std::string, PresentCache> m_presentCaches; // by asset id
    std::set<std::string> m_jobIds;
    QJsonArray m_jobs;
};

} // namespace

SourceFailures UpdateObservationCaches(Project& project, const Fingerprints& known,
                                       const ImportReporter& reporter)
{
    EnsureWorkingCache(project);
    return CacheUpdate(project, reporter).Run(known);
}

} // namespace JqService::Gnss

std::string JqService::GnssProcessingService::EnsureCache(JqDomain::Gnss::Project& project,
                                                          const JqShared::CancelCallback& cancel,
                                                          const ImportProgressCallback& progress,
                                                          bool verify)
{
    return JqShared::ErrorTextOf([&] {
        JqDomain::Gnss::Project working = project;
        const Gnss::ImportReporter reporter(cancel, progress);
        if (verify) {
            Gnss::EnsureWorkingCache(working);
            Gnss::VerifyObservationCaches(working, reporter);
        } else {
            for (const auto& [path, reason] : Gnss::UpdateObservationCaches(working, {}, reporter))
                ThrowRuntimeError(Gnss::DescribeFailure(path, reason));
        }
        project = std::move(working);
    });
}
