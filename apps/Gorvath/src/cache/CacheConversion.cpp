#include "cache/CacheConversion.h"

#include "Errors.h"
#include "cache/CacheAsset.h"
#include "jobs/ParallelFor.h"
#include "rinex/ObservationDecoder.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QJsonArray>
#include <QJsonDocument>

#include <atomic>
#include <map>
#include <mutex>

namespace Gorvath {
namespace {

constexpr unsigned FilesAtOnce = 4;

struct Job {
    QString id;
    QString path;
    QString kind;
    QJsonObject metadata;
    QString cachePath;

    QString SourcePath() const { return metadata[u"sourcePath"].toString(path); }
    QString FileName() const { return QFileInfo(SourcePath()).fileName(); }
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

    void Completed(const Job& job)
    {
        const std::scoped_lock lock(m_lock);
        m_active.erase(job.SourcePath());
        m_completed.append(job.SourcePath());
        Send();
    }

private:
    void Send()
    {
        QJsonArray active;
        for (const auto& entry : m_active)
            active.append(entry.second);
        const QJsonDocument snapshot({{"active", active}, {"completed", m_completed}});
        m_exchange.Report(int(std::size_t(m_completed.size()) * 100 / m_total),
                          "导入快照\t" + QString(snapshot.toJson(QJsonDocument::Compact)));
        m_sinceSent.start();
    }

    Exchange& m_exchange;
    std::size_t m_total;
    std::mutex m_lock;
    std::map<QString, QJsonObject> m_active;
    QJsonArray m_completed;
    QElapsedTimer m_sinceSent;
};

/// Refuses the whole import before any work is done.
std::vector<Job> ReadJobs(const QJsonArray& files, const QDir& assets)
{
    std::vector<Job> jobs;
    for (const QJsonValue file : files) {
        const Job job{file[u"id"].toString(), file[u"path"].toString(),
                      file[u"requiredKind"].toString(), file[u"metadata"].toObject(),
                      assets.absoluteFilePath(QString("%1.jqcache").arg(jobs.size()))};
        Require(job.id.endsWith("-rinex1") && file[u"legacyHcnDatabase"].isUndefined(),
                "当前解算程序不支持接收机原始文件，请先转换为 RINEX：" + job.FileName());
        Require(job.kind == ObservationKind || job.kind == NavigationKind, "不支持的解算请求");
        jobs.push_back(job);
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
    const bool observations = job.kind == ObservationKind;
    JqIO::Gnss::FileCursor file(job.path.toStdString(), "无法读取观测文件：");
    const auto tick = [&] {
        throwIfStopped();
        snapshots.Stage(job, observations ? "正在解码观测" : "正在解码星历", file.Percent());
    };
    tick();
    QFile::remove(job.cachePath);
    AssetWriter asset(job.cachePath.toStdString(), job.id.toStdString(), job.kind.toStdString(),
                      tick);
    if (observations)
        DecodeRinexObservations(file, [&](const ObservationEpoch& epoch) { asset.Add(epoch); });
    else
        asset.Add(DecodeRinexNavigation(file, tick));
    Require(IsSourceUnchanged(job), "导入期间文件已变化，请重新导入");
    asset.Commit(job.metadata);
    snapshots.Completed(job);
}

} // namespace

QJsonObject ConvertToCaches(const QJsonObject& request, Exchange& exchange)
{
    const QDir assets(request[u"assetDirectory"].toString(exchange.Path("assets")));
    const std::vector<Job> jobs = ReadJobs(request[u"files"].toArray(), assets);
    Require(QDir().mkpath(assets.absolutePath()), "无法创建缓存目录：" + assets.absolutePath());

    Snapshots snapshots(exchange, jobs.size());
    std::string firstError; // the other files then stop too
    std::atomic<bool> failed = false;
    const auto throwIfStopped = [&] {
        if (failed || exchange.IsCanceled())
            throw JqShared::Canceled();
    };
    JqShared::ParallelFor(jobs.size(), FilesAtOnce, [&](std::size_t i, unsigned) {
        std::string error;
        if (!JqShared::Attempt(&error, [&] { Convert(jobs[i], snapshots, throwIfStopped); }) &&
            !failed.exchange(true))
            firstError = jobs[i].FileName().toStdString() + "：" + error;
    });
    exchange.ThrowIfCanceled();
    Require(!failed, firstError);

    QJsonObject files;
    for (const Job& job : jobs)
        files[job.id] = job.cachePath;
    return {{"assetFiles", files}};
}

} // namespace Gorvath
