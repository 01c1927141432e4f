#include "cache/CacheConversion.h"

#include "Errors.h"
#include "cache/SourceDecoding.h"
#include "gnss/ImportStages.h"
#include "jobs/ParallelFor.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QJsonArray>
#include <QJsonDocument>

#include <map>
#include <mutex>

namespace Gorvath {
namespace {

namespace Stages = JqDomain::Gnss::ImportStages;

constexpr unsigned FilesAtOnce = 4;

struct Job : AssetSource {
    QString cachePath;
    bool sourceIsLegacyCache = false;

    QString SourcePath() const { return metadata[u"sourcePath"].toString(path); }
};

/// Tells Bastolin of all files at once. Any thread may report.
class Snapshots {
public:
    Snapshots(Exchange& exchange, std::size_t total) : m_exchange(exchange), m_total(total) {}

    void Stage(const Job& job, const QString& phase, int percent)
    {
        const std::scoped_lock lock(m_lock);
        m_active[job.SourcePath()] = {
            {"path", job.SourcePath()}, {"phase", phase}, {"percent", percent}};
        if (!m_sinceSent.isValid() || m_sinceSent.hasExpired(50))
            Send();
    }

    void Ended(const Job& job, bool succeeded)
    {
        const std::scoped_lock lock(m_lock);
        m_active.erase(job.SourcePath());
        if (succeeded)
            m_completed.append(job.SourcePath());
        ++m_ended;
        Send();
    }

private:
    void Send()
    {
        QJsonArray active;
        for (const auto& entry : m_active)
            active.append(entry.second);
        const QJsonDocument snapshot({{"active", active}, {"completed", m_completed}});
        m_exchange.Report(int(m_ended * 100 / m_total),
                          "导入快照\t" + QString(snapshot.toJson(QJsonDocument::Compact)));
        m_sinceSent.start();
    }

    Exchange& m_exchange;
    std::size_t m_total;
    std::size_t m_ended = 0;
    std::mutex m_lock;
    std::map<QString, QJsonObject> m_active;
    QJsonArray m_completed;
    QElapsedTimer m_sinceSent;
};

std::vector<Job> ReadJobs(const QJsonArray& files, const QDir& assets)
{
    std::vector<Job> jobs;
    for (const QJsonValue file : files) {
        jobs.push_back({{file[u"id"].toString(), file[u"path"].toString(),
                         file[u"requiredKind"].toString(), file[u"metadata"].toObject()},
                        assets.absoluteFilePath(QString("%1.jqcache").arg(jobs.size())),
                        !file[u"legacyHcnDatabase"].isUndefined()});
    }
    return jobs;
}

/// An asset is known by the hash of its source, which was taken before this process started.
bool IsSourceUnchanged(const Job& job)
{
    const QFileInfo source(job.path);
    const QJsonValue size = job.metadata[u"sourceSize"];
    const auto modified =
        QDateTime::fromString(job.metadata[u"sourceModifiedUtc"].toString(), Qt::ISODateWithMs);
    return (size.isUndefined() || size.toInteger() == source.size()) &&
           (!modified.isValid() || modified == source.lastModified());
}

void Convert(const Job& job, Snapshots& snapshots, const std::function<void()>& throwIfStopped)
{
    Require(job.kind == ObservationKind || job.kind == NavigationKind, "不支持的解算请求");
    Require(!job.sourceIsLegacyCache, "早期 HCN 缓存无法转换，请恢复源文件后重新导入");
    const QString stage =
        job.kind == ObservationKind ? Stages::DecodingObservations : Stages::DecodingNavigation;
    const auto tick = [&](int percent) {
        throwIfStopped();
        snapshots.Stage(job, stage, percent);
    };
    QFile::remove(job.cachePath);
    AssetWriter asset(job.cachePath.toStdString(), job.id.toStdString(), BlockKinds(job),
                      throwIfStopped);
    const QJsonObject metadata =
        DecodeSource(job, QFileInfo(job.cachePath).absolutePath(), asset, tick);
    Require(IsSourceUnchanged(job), "导入期间文件已变化，请重新导入");
    asset.Commit(metadata);
}

} // namespace

QJsonObject ConvertToCaches(const QJsonObject& request, Exchange& exchange)
{
    const QDir assets(request[u"assetDirectory"].toString(exchange.Path("assets")));
    const std::vector<Job> jobs = ReadJobs(request[u"files"].toArray(), assets);
    Require(QDir().mkpath(assets.absolutePath()), "无法创建缓存目录：" + assets.absolutePath());

    Snapshots snapshots(exchange, jobs.size());
    const auto throwIfCanceled = [&] { exchange.ThrowIfCanceled(); };
    std::vector<std::string> errors(jobs.size());
    JqShared::ParallelFor(jobs.size(), FilesAtOnce, [&](std::size_t i, unsigned) {
        throwIfCanceled();
        const bool built =
            JqShared::Attempt(&errors[i], [&] { Convert(jobs[i], snapshots, throwIfCanceled); });
        if (!built)
            QFile::remove(jobs[i].cachePath);
        snapshots.Ended(jobs[i], built);
    });
    throwIfCanceled();

    QJsonObject files;
    QJsonArray failures;
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        const Job& job = jobs[i];
        if (errors[i].empty())
            files[job.id] = job.cachePath;
        else
            failures.append(QJsonObject{
                {"id", job.id}, {"path", job.SourcePath()}, {"message", ToQString(errors[i])}});
    }
    return {{"assetFiles", files}, {"failures", failures}};
}

} // namespace Gorvath
