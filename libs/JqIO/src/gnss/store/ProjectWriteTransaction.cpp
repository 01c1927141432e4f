#include "gnss/store/ProjectWriteTransaction.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProcessingDirectory.h"
#include "gnss/store/ProjectLocks.h"
#include "gnss/store/TemporaryPaths.h"
#include "jobs/ParallelFor.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>
#include <unistd.h>
#include <utility>

namespace JqIO::Gnss {

namespace {

constexpr qint64 CopyChunkBytes = 4 << 20;

/// Copies to a file of the commit folder, so that a killed save leaves no fragment elsewhere.
/// `target` is the project file that messages name.
void CopyProjectFile(const QString& source, const QString& scratch, const QString& target,
                     const PercentCallback& progress)
{
    if (QFileInfo(source).isSymLink())
        ThrowRuntimeError("工程数据包含链接：" + target);
    QFile input(source);
    QFile output(scratch);
    if (!input.open(QIODevice::ReadOnly))
        ThrowRuntimeError("无法更新工程数据：" + target);
    if (!output.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        ThrowWriteFailure(target, "无法更新工程数据：" + target);

    if (progress)
        progress(0);
    const qint64 size = std::max<qint64>(input.size(), 1);
    QByteArray chunk(std::min(size, CopyChunkBytes), Qt::Uninitialized);
    while (const qint64 count = input.read(chunk.data(), chunk.size())) {
        if (count < 0 || output.write(chunk.constData(), count) != count)
            ThrowWriteFailure(target, "工程数据写入失败：" + target);
        if (progress)
            progress(int(std::min(input.pos(), size) * 99 / size));
    }
}

void EnsureWorkFolders(const ProjectFolder& folder)
{
    if (!QDir().mkpath(folder.Directory()))
        ThrowWriteFailure(folder.Directory(), "无法创建工程目录：" + folder.Directory());
    for (const char* category : JqDomain::Gnss::ProjectWorkSubfolders)
        EnsureProjectFolder(folder.Path(category));
}

} // namespace

ProjectWriteTransaction::ProjectWriteTransaction(const ProjectFolder& folder)
    : m_folder(folder), m_lock(ProjectLockPath(folder))
{
    const std::string path = folder.FilePath().toStdString();
    CheckSingleProjectInFolder(path);
    EnsureWorkFolders(folder);
    if (!TakeLock(m_lock, ProjectLockWaitMs)) {
        Require(m_lock.error() != QLockFile::LockFailedError, "工程数据正在更新，请稍后重试");
        ThrowWriteFailure(folder.Directory(), "无法更新工程数据：" + m_lock.fileName());
    }
    CheckSingleProjectInFolder(path); // another project may have been saved while we waited
    RecoverLeftovers(folder);
    ClearKilledWork(folder.Path("temp"));
    ClearKilledRuns(folder.Path("temp"));
    m_commitFolder =
        ToQString(*CreateProjectWorkDirectory(folder.Path("temp").toStdString(), "commit-", false));
}

ProjectWriteTransaction::~ProjectWriteTransaction()
{
    Rollback();
}

QString ProjectWriteTransaction::NewScratchPath()
{
    return m_commitFolder + "/new-" + QString::number(++m_scratchCount);
}

void ProjectWriteTransaction::WriteBytes(const QByteArray& bytes, const QString& name)
{
    const QString scratch = NewScratchPath();
    if (!WriteScratchFile(scratch, bytes))
        ThrowWriteFailure(m_folder.Path(name), "工程数据提交失败：" + name);
    MoveInto(scratch, name);
}

void ProjectWriteTransaction::CopyInto(const QString& source, const QString& name,
                                       const PercentCallback& progress)
{
    if (QFileInfo(source).absoluteFilePath() == m_folder.Path(name))
        return;
    QString file = source;
    // What a finished program has left in "temp" is never written again: it needs no second place.
    if (QFileInfo(source).isSymLink() || !source.startsWith(m_folder.Path("temp/"))) {
        file = NewScratchPath();
        CopyProjectFile(source, file, m_folder.Path(name), progress);
    }
    MoveInto(file, name);
    if (progress)
        progress(100);
}

void ProjectWriteTransaction::MoveInto(const QString& scratchPath, const QString& name)
{
    if (!m_folder.Owns(name))
        ThrowRuntimeError("工程文件操作越界：" + name);
    const std::lock_guard lock(m_mutex);
    m_prepared[name] = scratchPath;
}

void ProjectWriteTransaction::BackUp(const QString& name)
{
    const QString path = m_folder.Path(name);
    std::error_code missing;
    const auto present = std::filesystem::symlink_status(path.toStdString(), missing).type();
    if (present == std::filesystem::file_type::symlink ||
        present == std::filesystem::file_type::directory)
        ThrowRuntimeError("目标不是普通工程文件：" + path);

    QString backup;
    if (present != std::filesystem::file_type::not_found) {
        backup = QString::number(m_backups.size());
        const QString backupPath = m_commitFolder + '/' + backup;
        if (::link(QFile::encodeName(path), QFile::encodeName(backupPath)) != 0) {
            const QString copy = NewScratchPath();
            CopyProjectFile(path, copy, path, {});
            if (!ReplaceFile(copy, backupPath))
                ThrowWriteFailure(path, "工程数据提交失败：" + backupPath);
        }
    }
    AppendToJournal({{"file", name}, {"backup", backup}});
    m_backups.emplace(name, backup);
}

void ProjectWriteTransaction::AppendToJournal(const QJsonObject& line)
{
    if (!m_journal.isOpen()) {
        m_journal.setFileName(m_commitFolder + JournalName);
        if (!m_journal.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
            ThrowWriteFailure(m_folder.Directory(), "无法更新工程数据：" + m_journal.fileName());
        AppendToJournal({{"project", m_folder.FileName()}, {"prefix", m_folder.Prefix()}});
    }
    const QByteArray bytes = QJsonDocument(line).toJson(QJsonDocument::Compact) + '\n';
    if (m_journal.write(bytes) != bytes.size())
        ThrowWriteFailure(m_folder.Directory(), "工程数据写入失败：" + m_journal.fileName());
}

void ProjectWriteTransaction::FlushJournal()
{
    if (::fsync(m_journal.handle()) != 0)
        ThrowWriteFailure(m_folder.Directory(), "工程数据写入失败：" + m_journal.fileName());
}

void ProjectWriteTransaction::Place(QString file, const QString& name)
{
    const QString path = m_folder.Path(name);
    const auto flush = [&] {
        if (!FlushToDisk(file))
            ThrowWriteFailure(path, "工程数据写入失败：" + path);
    };
    flush();
    if (!file.startsWith(m_commitFolder)) { // it stays there as well
        if (m_backups.at(name).isEmpty() &&
            ::link(QFile::encodeName(file), QFile::encodeName(path)) == 0)
            return;
        const QString source = std::exchange(file, NewScratchPath());
        if (::link(QFile::encodeName(source), QFile::encodeName(file)) != 0) {
            CopyProjectFile(source, file, path, {});
            flush();
        }
    }
    if (!ReplaceUnflushed(file, path))
        ThrowWriteFailure(path, "工程数据提交失败：" + path);
}

void ProjectWriteTransaction::PutInPlace()
{
    std::set<QString> folders;
    for (const auto& [name, file] : m_prepared) {
        BackUp(name);
        folders.insert(QFileInfo(m_folder.Path(name)).path());
    }
    // If a power cut loses the line of a new file, the old project merely has a file too many.
    if (std::ranges::any_of(m_backups, [](const auto& entry) { return !entry.second.isEmpty(); }))
        FlushJournal();

    constexpr unsigned Together = 16; // one by one, thousands of small files take many seconds
    const std::vector<std::pair<QString, QString>> files(m_prepared.begin(), m_prepared.end());
    JqShared::ParallelFor(files.size(), Together, [&](std::size_t index, unsigned) {
        Place(files[index].second, files[index].first);
    });
    for (const QString& folder : folders)
        FlushToDisk(folder); // as ReplaceFile does
}

void ProjectWriteTransaction::KeepReplacedProject()
{
    SetProjectFileAside(m_folder, m_commitFolder + ReplacedName);
}

void ProjectWriteTransaction::Commit(const StoredProject& project, ProjectFileNames index,
                                     const ProjectFileNames& kept, const QStringList& stale)
{
    // Until the stale files are gone, the index names those of the old and of the new project.
    const std::size_t oldSize = index.size();
    index.insert(kept.begin(), kept.end());
    if (index.size() != oldSize || !QFile::exists(m_folder.Path(m_folder.IndexName())))
        WriteBytes(m_folder.IndexBytes(index), m_folder.IndexName());
    PutInPlace();
    if (!m_backups.empty() || !stale.isEmpty()) {
        AppendToJournal({{"document", QString::fromStdString(project.saveId)},
                         {"stale", QJsonArray::fromStringList(stale)}});
        FlushJournal();
    }

    WriteProjectContainer(m_folder, project);
    m_ended = true;
    m_journal.close();
    FinishSave(m_folder, m_commitFolder, std::move(index), stale);
}

QString ProjectWriteTransaction::Rollback()
{
    if (std::exchange(m_ended, true))
        return {};
    m_journal.close();
    return UndoChanges(m_folder, m_commitFolder, m_backups);
}

void ProjectWriteTransaction::RecoverInterruptedSaves(const ProjectFolder& folder)
{
    ClearKilledWork(folder.Path("temp"));
    ClearKilledRuns(folder.Path("temp"));
    if (!HasLeftovers(folder))
        return;
    try {
        EnsureWorkFolders(folder);
        if (QLockFile lock(ProjectLockPath(folder)); TakeLock(lock, 0))
            RecoverLeftovers(folder);
    } catch (const std::exception& error) {
        // The project can still be looked at; the next save tries again and tells the user.
        qWarning().noquote() << error.what();
    }
}

} // namespace JqIO::Gnss
