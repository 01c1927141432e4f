#include "Errors.h"
#include "gnss/store/ProcessingDirectory.h"
#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectSaveSteps.h"
#include "jobs/ParallelFor.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QRegularExpression>

#include <optional>

namespace JqIO::Gnss {

using JqDomain::Gnss::BaselineTask;

namespace {

enum class Pass { Solutions, Logs };

/// The name that the worker gave a file -> where that file lies now.
using Outputs = std::map<QString, QString>;

Outputs ListRunOutputs(const QString& directory)
{
    if (!QFileInfo(directory).isDir())
        ThrowRuntimeError("成果目录缺失：" + directory);
    Require(IsPlainDirectoryTree(directory), "成果目录包含链接，不能迁移");
    Outputs outputs;
    for (const QString& name : QDir(directory).entryList(QDir::Files, QDir::Unsorted)) {
        if (!name.startsWith('.') && name != u"cancel")
            outputs.emplace(name, directory + '/' + name);
    }
    return outputs;
}

/// What the worker has just written must be sound. What is `filed` may have been damaged since, and
/// then counts as missing.
std::optional<QJsonObject> ReadOutputIndex(const Outputs& outputs, const QString& name, bool filed)
{
    const auto found = outputs.find(name);
    if (found == outputs.end())
        return std::nullopt;
    QFile file(found->second);
    Require(file.open(QIODevice::ReadOnly) || filed, "无法读取最终成果索引");
    const auto document = QJsonDocument::fromJson(file.isOpen() ? file.readAll() : QByteArray());
    if (filed && !document.isObject())
        return std::nullopt;
    Require(document.isObject(), "最终成果索引损坏");
    return document.object();
}

void CheckResidualReference(const QString& name, const Outputs& outputs)
{
    static const QRegularExpression valid(
        QRegularExpression::anchoredPattern(R"(residual(-attempt-[0-9]+)?\.bin)"));
    Require(valid.match(name).hasMatch(), "最终残差文件引用无效");
    Require(outputs.contains(name) && QFile::exists(outputs.at(name)),
            "最终残差文件缺失，未替换已有成果");
}

QStringList FinalSolutionFiles(const QJsonObject& result)
{
    QStringList names = {"solution.pos", "trajectory.pos",   "effective.conf",
                         "result.json",  "ambiguities.json", "ppk-timing.json"};
    if (result["observationEditing"]["applied"].toBool())
        names << "observation-edits.json";
    if (result["automaticRepair"]["applied"].toBool())
        names << "repair-observation-edits.json";
    return names;
}

/// Files the outputs of one task: from the folder of a run, or from the project it was saved in.
class OutputMigration {
public:
    OutputMigration(SaveContext& save, const BaselineTask& task)
        : m_save(save), m_oldKey(ToQString(task.outputKey)),
          m_newKey(save.target.Prefix() + ".b-" + TaskDigest(task.id))
    {
    }

    const QString& NewKey() const { return m_newKey; }
    bool SolutionChanged() const { return m_solutionChanged; }

    void Migrate(const std::string& directoryText, Pass pass)
    {
        if (directoryText.empty())
            return;
        const QString directory =
            ResolveAgainstDirectory(m_save.source.Directory(), ToQString(directoryText));
        const bool filed = !m_oldKey.isEmpty() && (directory == m_save.source.Path("solutions") ||
                                                   directory == m_save.source.Path("logs"));
        if (filed && m_save.inPlace && m_oldKey == m_newKey) {
            // Checked when they were filed. Every edit is a save, so none of them is opened again.
            const std::lock_guard lock(m_save.keptMutex);
            (pass == Pass::Logs ? m_save.keptLogs : m_save.keptSolutions).insert(m_newKey);
            return;
        }
        const Outputs outputs = filed ? ListFiledOutputs() : ListRun(directory);
        if (pass == Pass::Solutions) {
            m_solutionChanged = !filed;
            FileSolution(outputs, filed);
        } else {
            for (const auto& [outputName, path] : outputs)
                if (ClassifyWorkerOutput(outputName) == u"logs")
                    FileAs(path, outputName);
        }
    }

private:
    /// Most tasks have their solution and their logs from one run, which is listed once.
    const Outputs& ListRun(const QString& directory)
    {
        if (std::exchange(m_runDirectory, directory) != directory)
            m_run = ListRunOutputs(directory);
        return m_run;
    }

    /// Without those that have got lost: what is left of the project can still be saved elsewhere.
    Outputs ListFiledOutputs() const
    {
        Outputs outputs;
        const auto& index = m_save.inPlace ? m_save.index : m_save.sourceIndex;
        for (const char* category : {"logs/", "residuals/", "solutions/"}) {
            const QString start = category + m_oldKey + '.';
            for (auto name = index.lower_bound(start);
                 name != index.end() && name->startsWith(start); ++name) {
                const QString outputName = name->sliced(start.size());
                const QString path = m_save.source.Path(*name);
                if (QFile::exists(path))
                    outputs.emplace(outputName, path);
            }
        }
        return outputs;
    }

    QString Keep(const QString& outputName)
    {
        const QString name = ClassifyWorkerOutput(outputName) + '/' + m_newKey + '.' + outputName;
        const std::lock_guard lock(m_save.keptMutex);
        m_save.kept.insert(name);
        return name;
    }

    void FileAs(const QString& path, const QString& outputName)
    {
        m_save.transaction.CopyInto(path, Keep(outputName));
    }

    void FileSolution(const Outputs& outputs, bool filed)
    {
        const QJsonObject result =
            ReadOutputIndex(outputs, "result.json", filed).value_or(QJsonObject());
        if (auto plot = ReadOutputIndex(outputs, "residual-plot.json", filed))
            FileResiduals(*plot, outputs, filed);
        for (const QString& name : FinalSolutionFiles(result)) {
            if (outputs.contains(name))
                FileAs(outputs.at(name), name);
        }
    }

    /// Of all attempts, only the one that the plot names is filed.
    void FileResiduals(QJsonObject plot, const Outputs& outputs, bool filed)
    {
        QString reference = plot.value("residualFile").toString();
        if (filed && reference.startsWith(m_oldKey + '.'))
            reference.remove(0, m_oldKey.size() + 1);
        if (filed && !outputs.contains(reference))
            reference.clear();
        if (!reference.isEmpty()) {
            CheckResidualReference(reference, outputs);
            FileAs(outputs.at(reference), "residual.bin");
        }
        plot["residualFile"] = reference.isEmpty() ? QString("") : m_newKey + ".residual.bin";
        m_save.transaction.WriteBytes(QJsonDocument(plot).toJson(QJsonDocument::Compact),
                                      Keep("residual-plot.json"));
        m_solutionChanged = true;
    }

    SaveContext& m_save;
    QString m_oldKey;
    QString m_newKey;
    QString m_runDirectory;
    Outputs m_run;
    bool m_solutionChanged = false;
};

void MigrateOutputsOf(BaselineTask& task, SaveContext& save)
{
    OutputMigration migration(save, task);
    if (task.hasResult)
        migration.Migrate(task.outputDirectory, Pass::Solutions);
    migration.Migrate(task.lastAttemptDirectory.empty() ? task.outputDirectory
                                                        : task.lastAttemptDirectory,
                      Pass::Logs);

    if (!task.outputDirectory.empty())
        task.outputDirectory = save.target.Path("solutions").toStdString();
    if (!task.lastAttemptDirectory.empty())
        task.lastAttemptDirectory = save.target.Path("logs").toStdString();
    task.outputKey = migration.NewKey().toStdString();
    // Photo positions are outdated by a new version, so the logs of a failed run don't make one.
    if (migration.SolutionChanged())
        task.outputVersion = JqShared::NewUuid().toStdString();
}

/// The outputs of each task when the file holds another save than this one. Nothing is known of a
/// damaged file, and that must not keep the project from being saved elsewhere.
std::optional<std::map<std::string, std::string>> ReadVersionsOfOtherSave(const QString& file,
                                                                          const std::string& saveId)
{
    std::optional<std::map<std::string, std::string>> versions;
    if (saveId.empty() || !QFile::exists(file))
        return versions;
    (void)JqShared::Attempt(nullptr, [&] {
        const std::string path = file.toStdString();
        if (ReadSaveId(path) == saveId)
            return;
        const auto tasks = ProjectFromDocument(ReadProjectContainer(path).document).tasks;
        versions.emplace();
        for (const BaselineTask& task : tasks)
            versions->emplace(task.id, task.outputVersion);
    });
    return versions;
}

} // namespace

QString ClassifyWorkerOutput(const QString& fileName)
{
    if (fileName.startsWith(u"residual"))
        return QStringLiteral("residuals");
    if (fileName.startsWith(u"diagnostics-") || fileName.endsWith(u".log") ||
        fileName.startsWith(u"worker") || fileName == u"request.json" ||
        fileName == u"progress.json" || fileName == u"cancel")
        return QStringLiteral("logs");
    return QStringLiteral("solutions");
}

void LeaveOutputsOfOtherRuns(const SaveContext& save, JqDomain::Gnss::Project& project)
{
    auto versions = ReadVersionsOfOtherSave(save.source.FilePath(), project.saveId);
    if (!versions)
        return;
    for (BaselineTask& task : project.tasks) {
        if (!task.outputDirectoryHandle && (*versions)[task.id] != task.outputVersion) {
            task.outputDirectory.clear();
            task.lastAttemptDirectory.clear();
        }
    }
}

void MigrateTaskOutputs(SaveContext& save, std::vector<BaselineTask>& tasks)
{
    JqShared::ParallelFor(
        tasks.size(), JqShared::HardwareThreads(),
        [&](std::size_t index, unsigned) { MigrateOutputsOf(tasks[index], save); });
}

QStringList FindStaleFiles(const SaveContext& save)
{
    const auto isKeptOutput = [&](const QString& name) { // "category/PREFIX.b-TASK.…"
        const qsizetype start = name.indexOf('/') + 1;
        const qsizetype end = name.indexOf('.', start + save.target.Prefix().size() + 1);
        const auto& keys = name.startsWith(u"logs/") ? save.keptLogs : save.keptSolutions;
        return keys.contains(name.mid(start, end - start));
    };
    QStringList stale;
    for (const QString& name : save.index) {
        if (!isKeptOutput(name) && !save.kept.contains(name))
            stale << name;
    }
    return stale;
}

} // namespace JqIO::Gnss
