#include "gnss/import/CacheImport.h"

#include "gnss/baselines/WorkerProcess.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/document/LenientJson.h"
#include "gnss/import/CacheAssets.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QFileInfo>
#include <QJsonDocument>

namespace JqService::Gnss {

using JqDomain::Gnss::Project;
using namespace JqIO::Gnss;

namespace {

/// Turns the worker's snapshots of all its files into lines for single files.
class SnapshotReader {
public:
    explicit SnapshotReader(const ImportReporter& reporter) : m_reporter(reporter) {}

    void Read(int percent, const std::string& phase)
    {
        if (percent < 0)
            return;
        const std::size_t payloadStart = phase.find('\t') + 1;
        const std::string_view title(phase.data(), payloadStart);
        const auto payload = QJsonDocument::fromJson(phase.c_str() + payloadStart);
        if (title == "导入快照\t") {
            if (std::exchange(m_lastSnapshot, phase) == phase)
                return;
            ReportActive(payload[u"active"].toArray());
            ReportCompleted(payload[u"completed"]);
        } else if (title == "缓存完成\t") {
            ReportCompleted(payload.array());
        } else {
            m_reporter({.text = phase, .percent = percent});
        }
    }

private:
    void ReportActive(const QJsonArray& entries)
    {
        std::set<std::string> active;
        for (const QJsonValue entry : entries)
            active.insert(entry[u"path"].toString().toStdString());
        for (const std::string& path : m_active)
            if (!active.contains(path))
                m_reporter.FileStageEnded(path);
        m_active = std::move(active);
        for (const QJsonValue entry : entries)
            m_reporter.FileStage(entry[u"path"].toString().toStdString(),
                                 entry[u"phase"].toString().toStdString(),
                                 entry[u"percent"].toInt(-1));
    }

    void ReportCompleted(const QJsonValue& paths)
    {
        for (const std::string& path : StringListFromJson(paths))
            if (m_completed.insert(path).second)
                m_reporter.FileFinished(path);
    }

    const ImportReporter& m_reporter;
    std::string m_lastSnapshot;
    std::set<std::string> m_active;
    std::set<std::string> m_completed;
};

WorkerAnswer BuildCaches(const Project& project, const QJsonArray& jobs,
                         const std::string& exchange, const ImportReporter& reporter)
{
    const QString folder = ToQString(exchange);
    QJsonObject request = NewWorkerRequest("cache-import");
    request["database"] = ProjectRelativePath(project, project.workingCachePath);
    request["independentFiles"] = true;
    request["assetDirectory"] = ProjectRelativePath(project, exchange + "/assets");
    request["files"] = jobs;
    WriteRequestFile(folder + "/request.json", request, "无法保存缓存导入请求",
                     "缓存导入请求保存失败");

    WorkerProgress last;
    SnapshotReader snapshots(reporter);
    return RunWorker({.folder = folder,
                      .projectFilePath = project.projectFilePath,
                      .errorLogName = "worker-errors.log",
                      .notStartedText = "无法启动观测缓存导入进程：",
                      .canceledText = ImportCanceledText,
                      .cancel = reporter.Cancel(),
                      .poll = [&] {
                          PollWorkerProgress(folder, last,
                                             std::bind_front(&SnapshotReader::Read, &snapshots));
                      }});
}

/// Returns the message, with the place of the log if it could be written.
std::string LogFailure(const Project& project, const std::string& message)
{
    const ProjectFolder home(project.projectFilePath);
    const std::string now = QDateTime::currentDateTime().toString(Qt::ISODateWithMs).toStdString();
    const std::string entry =
        now + "\n工程：" + project.projectFilePath + "\n操作：导入观测缓存\n" + message + "\n\n";
    QFile log(home.Path("logs/import-errors.log"));
    const bool written =
        JqShared::Attempt(nullptr, [&] { EnsureProjectFolder(home.Path("logs")); }) &&
        log.open(QIODevice::Append) &&
        log.write(entry.data(), std::ssize(entry)) == std::ssize(entry) && log.flush();
    return written ? message + "\n诊断日志：" + log.fileName().toStdString() : message;
}

AssetFailures ReadFailures(const Project& project, const QJsonArray& listed)
{
    AssetFailures failures;
    std::string log;
    for (const QJsonValue failure : listed) {
        const std::string reason = failure[u"message"].toString("未知错误").toStdString();
        failures[failure[u"id"].toString().toStdString()] = reason;
        log += DescribeFailure(failure[u"path"].toString().toStdString(), reason) + '\n';
    }
    if (!log.empty())
        LogFailure(project, log);
    return failures;
}

/// A save moves these files, so the worker must not be able to name any but its own.
std::string CheckedCacheFile(const Project& project, const std::string& exchange,
                             const std::string& asset, const QString& named)
{
    const QString home = ProjectFolder(project.projectFilePath).Directory();
    const QFileInfo file(ResolveAgainstDirectory(home, named));
    const QString inside = QFileInfo(ToQString(exchange)).canonicalFilePath() + '/';
    Require(!file.isSymLink() && file.canonicalFilePath().startsWith(inside),
            "独立缓存输出缺失或越界");

    const std::string path = file.canonicalFilePath().toStdString();
    const CacheDatabase cache(path, false);
    // With a cache of another codec the project could be saved, but never opened again.
    Require(cache.HasAsset(asset) && HasCurrentCodec(cache.ReadAssetMetadata(asset)),
            "独立缓存输出身份不匹配");
    return path;
}

} // namespace

AssetFailures RunCacheImport(Project& project, const QJsonArray& jobs,
                             const ImportReporter& reporter)
{
    const auto exchange = CreateProjectWorkDirectory(
        QFileInfo(ToQString(project.workingCachePath)).absolutePath().toStdString(), "import-",
        true);
    const WorkerAnswer answer = BuildCaches(project, jobs, *exchange, reporter);
    Require(answer.hasResult, "观测缓存导入未生成结果");
    if (!answer.Succeeded())
        ThrowRuntimeError(LogFailure(project, answer.MessageOr("观测缓存导入失败")));
    reporter.ThrowIfCanceled();
    const AssetFailures failures = ReadFailures(project, answer.result[u"failures"].toArray());

    const QJsonObject files = answer.result[u"assetFiles"].toObject();
    for (const QJsonValue job : jobs) {
        const QString id = job[u"id"].toString();
        if (!failures.contains(id.toStdString()))
            project.independentCaches[id.toStdString()] =
                CheckedCacheFile(project, *exchange, id.toStdString(), files[id].toString());
    }
    project.runtimeHandles.push_back(exchange);
    return failures;
}

} // namespace JqService::Gnss
