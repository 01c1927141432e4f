#include "gnss/baselines/WorkerProcess.h"

#include "app/ProgramFolders.h"
#include "files/TextFile.h"
#include "files/WriteFailure.h"
#include "gnss/store/ProjectFolder.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QProcess>

#include <unistd.h>

namespace JqIO::Gnss {
namespace {

constexpr int StartLimitMs = 5000;
constexpr int PollStepMs = 100;

QString ProgressPath(const QString& folder)
{
    return folder + "/progress.json";
}

/// The time that all threads of a process have computed; nothing when the system doesn't tell.
std::optional<qint64> ProcessorMilliseconds(qint64 processId)
{
    QFile file(QString("/proc/%1/stat").arg(processId));
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    // The program's name may hold blanks, so the fields are counted from its closing bracket.
    const QByteArray line = file.readAll();
    const QByteArrayList fields = line.mid(line.lastIndexOf(')') + 2).split(' ');
    const qint64 ticks = fields.value(11).toLongLong() + fields.value(12).toLongLong();
    return ticks * 1000 / sysconf(_SC_CLK_TCK);
}

/// Counts poll steps and not the clock, so that a machine that slept doesn't look like a hang.
class HangWatch {
public:
    HangWatch(const WorkerCall& call, qint64 processId) : m_call(call), m_processId(processId) {}

    bool HangsAfterThisStep()
    {
        m_waitedMs += PollStepMs;
        if (m_waitedMs < m_call.idleLimitMs)
            return false;
        const auto computedMs = ProcessorMilliseconds(m_processId);
        const QDateTime reported = QFileInfo(ProgressPath(m_call.folder)).lastModified();
        // A stuck worker may still look for the cancel file, which takes well below 1 %.
        const bool idle =
            computedMs && *computedMs - m_computedMs < m_waitedMs / 100 && reported == m_reported;
        m_waitedMs = 0;
        m_computedMs = computedMs.value_or(0);
        m_reported = reported;
        return idle;
    }

private:
    const WorkerCall& m_call;
    qint64 m_processId;
    qint64 m_waitedMs = 0;
    qint64 m_computedMs = 0;
    QDateTime m_reported;
};

class RunningWorker {
public:
    explicit RunningWorker(const WorkerCall& call) : m_folder(call.folder)
    {
        SetCommandLine(call);
        m_process.setStandardInputFile(QProcess::nullDevice());
        m_process.setStandardOutputFile(LogPath(call.outputLogName));
        m_process.setStandardErrorFile(LogPath(call.errorLogName));
        m_process.start();
        if (!m_process.waitForStarted(StartLimitMs)) {
            const bool withReason = call.notStartedText.ends_with("：");
            ThrowRuntimeError(call.notStartedText +
                              (withReason ? m_process.errorString().toStdString() : ""));
        }
    }

    ~RunningWorker()
    {
        if (m_process.state() != QProcess::NotRunning) {
            m_process.kill();
            m_process.waitForFinished(-1);
        }
    }

    qint64 Id() const { return m_process.processId(); }

    /// Goes by the state, since waitForFinished is false for a process that had already ended.
    bool EndsWithin(int milliseconds)
    {
        m_process.waitForFinished(milliseconds);
        return m_process.state() == QProcess::NotRunning;
    }

    void AskToStop(int graceMs)
    {
        if (QFile(m_folder.filePath("cancel")).open(QIODevice::WriteOnly))
            EndsWithin(graceMs);
    }

    bool ExitedCleanly() const
    {
        return m_process.exitStatus() == QProcess::NormalExit && m_process.exitCode() == 0;
    }

private:
    void SetCommandLine(const WorkerCall& call)
    {
        const QString request = m_folder.filePath("request.json");
        const QString result = m_folder.filePath(call.resultName);
        m_process.setProgram(QDir(JqShared::ProgramDirectory()).filePath(WorkerProgramName));
        if (call.projectFilePath.empty()) {
            m_process.setWorkingDirectory(call.folder);
            m_process.setArguments({request, result});
            return;
        }
        const QDir home(ProjectFolder(call.projectFilePath).Directory());
        m_process.setWorkingDirectory(home.path());
        m_process.setArguments({home.relativeFilePath(request), home.relativeFilePath(result),
                                "--project", ToQString(call.projectFilePath)});
    }

    QString LogPath(const QString& name) const
    {
        return name.isEmpty() ? QProcess::nullDevice() : m_folder.filePath(name);
    }

    QDir m_folder;
    QProcess m_process;
};

void CallIfGiven(const std::function<void()>& callback)
{
    if (callback)
        callback();
}

} // namespace

std::string WorkerAnswer::MessageOr(const std::string& fallback) const
{
    const QString message = result[u"message"].toString();
    return message.isEmpty() ? fallback : message.toStdString();
}

WorkerAnswer RunWorker(const WorkerCall& call)
{
    RunningWorker worker(call);
    CallIfGiven(call.started);
    HangWatch watch(call, worker.Id());
    while (!worker.EndsWithin(PollStepMs)) {
        CallIfGiven(call.poll);
        if (JqShared::IsCanceled(call.cancel)) {
            worker.AskToStop(call.cancelGraceMs);
            throw JqShared::Canceled(call.canceledText);
        }
        Require(!watch.HangsAfterThisStep(), "解算进程长时间无响应，已终止");
    }
    CallIfGiven(call.poll);

    WorkerAnswer answer = ReadWorkerAnswer(QDir(call.folder).filePath(call.resultName));
    answer.exitedCleanly = worker.ExitedCleanly();
    if (!answer.hasResult)
        RequireSpaceIn(call.folder);
    return answer;
}

WorkerAnswer ReadWorkerAnswer(const QString& path)
{
    const auto bytes = ReadFileBytes(path);
    if (!bytes)
        return {};
    return {.hasResult = true, .result = QJsonDocument::fromJson(*bytes).object()};
}

void PollWorkerProgress(const QString& folder, WorkerProgress& last,
                        const JqShared::ProgressCallback& progress)
{
    const QJsonObject state = ReadWorkerAnswer(ProgressPath(folder)).result;
    constexpr int NoPercent = -2;
    const WorkerProgress now{state[u"percent"].toInt(NoPercent), state[u"phase"].toString()};
    if (now.percent < -1 || now.percent > 100 || now.phase.isEmpty() || now == last)
        return;
    last = now;
    JqShared::ReportProgress(progress, now.percent, now.phase.toStdString());
}

} // namespace JqIO::Gnss
