#include "gnss/store/ProjectFolder.h"

#include "Errors.h"
#include "files/Sha256Digest.h"
#include "files/WriteFailure.h"
#include "text/Utf8.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <algorithm>
#include <filesystem>

namespace JqIO::Gnss {

namespace {

constexpr int IndexVersion = 2;

bool IsStorageCategory(QStringView name)
{
    return name != u"temp" &&
           std::ranges::any_of(JqDomain::Gnss::ProjectWorkSubfolders, [&](const char* category) {
               return name == QLatin1String(category);
           });
}

/// Names that differ in case are one file on a memory stick, but two on most disks; and two
/// projects of such names would share a prefix and delete each other's files.
bool IsSameEntry(const QFileInfo& one, const QFileInfo& other)
{
    std::error_code missing;
    return one.fileName() == other.fileName() ||
           (one.fileName().compare(other.fileName(), Qt::CaseInsensitive) == 0 &&
            std::filesystem::equivalent(one.filesystemFilePath(), other.filesystemFilePath(),
                                        missing));
}

QJsonObject ReadIndexFile(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object()
                                          : QJsonObject();
}

} // namespace

ProjectFolder::ProjectFolder(const std::string& projectFilePath, const QString& prefix)
    : m_filePath(QDir::cleanPath(QDir::current().absoluteFilePath(ToQString(projectFilePath)))),
      m_directory(QFileInfo(m_filePath).path()),
      m_prefix(prefix.isEmpty() ? "p-" + ShortDigest(FileName().toLower(), 16) : prefix)
{
}

ProjectFolder::ProjectFolder(const JqDomain::Gnss::Project& project)
    : ProjectFolder(project.projectFilePath, ToQString(project.filePrefix))
{
}

ProjectFolder ProjectFolder::Find(const std::string& projectFilePath)
{
    ProjectFolder own(projectFilePath);
    if (!QFile::exists(own.FilePath()) || QFile::exists(own.Path(own.IndexName())) ||
        !own.ListOwnFiles().empty())
        return own;
    QStringList prefixes; // of this file under its former name, or of one that is gone
    for (const QString& name :
         QDir(own.Path("solutions")).entryList({"*.files.json"}, QDir::Files)) {
        const QString writer = ReadIndexFile(own.Path("solutions/" + name))["project"].toString();
        const QString prefix = name.section('.', 0, 0);
        if (IsFilePrefix(prefix) &&
            (writer == own.FileName() || !QFileInfo(own.Path(writer)).isFile()))
            prefixes << prefix;
    }
    return prefixes.size() == 1 ? ProjectFolder(projectFilePath, prefixes.front()) : own;
}

QString ProjectFolder::Path(const QString& name) const
{
    return m_directory.endsWith('/') ? m_directory + name : m_directory + '/' + name;
}

QString ProjectFolder::FileName() const
{
    return m_filePath.section('/', -1);
}

QString ProjectFolder::Name(const QString& category, const QString& rest) const
{
    return category + '/' + m_prefix + '.' + rest;
}

QString ProjectFolder::CacheName(const QString& category, const std::string& asset) const
{
    return Name(category, ToQString(asset) + ".jqcache");
}

QString ProjectFolder::IndexName() const
{
    return Name("solutions", "files.json");
}

bool ProjectFolder::Owns(const QString& name) const
{
    const qsizetype slash = name.indexOf('/');
    if (slash < 0 || !IsStorageCategory(QStringView(name).first(slash)))
        return false;
    const QStringView file = QStringView(name).sliced(slash + 1);
    return file.startsWith(m_prefix) && file.sliced(m_prefix.size()).startsWith('.') &&
           !file.contains('/') && !file.contains('\\') && !file.contains(QChar::Null);
}

ProjectFileNames ProjectFolder::ReadIndex() const
{
    const QJsonObject index = ReadIndexFile(Path(IndexName()));
    if (index["version"].toInt() != IndexVersion || !index["files"].isArray())
        return ListOwnFiles();

    ProjectFileNames names;
    const QJsonArray files = index["files"].toArray();
    for (const auto entry : files) {
        QString name = entry.toString();
        if (!Owns(name))
            ThrowRuntimeError("工程文件索引越界，停止修改磁盘数据");
        names.insert(names.end(), std::move(name));
    }
    return names;
}

ProjectFileNames ProjectFolder::ListOwnFiles() const
{
    ProjectFileNames names;
    for (const QString category : JqDomain::Gnss::ProjectWorkSubfolders) {
        for (const QString& file : QDir(Path(category)).entryList(QDir::Files | QDir::NoSymLinks)) {
            if (const QString name = category + '/' + file; Owns(name))
                names.insert(name);
        }
    }
    return names;
}

QByteArray ProjectFolder::IndexBytes(const ProjectFileNames& names) const
{
    QJsonArray files;
    for (const QString& name : names)
        files.append(name);
    const QJsonObject index{{"files", files}, {"project", FileName()}, {"version", IndexVersion}};
    return QJsonDocument(index).toJson(QJsonDocument::Compact);
}

bool IsFilePrefix(const QString& text)
{
    static const QRegularExpression prefix(QRegularExpression::anchoredPattern("p-[0-9a-f]{16}"));
    return prefix.match(text).hasMatch();
}

QString ResolveAgainstDirectory(const QString& directory, const QString& path)
{
    if (path.isEmpty())
        return {};
    return QDir::cleanPath(path.startsWith('/') ? path : directory + '/' + path);
}

void RequirePresentFolder(const QString& path)
{
    if (!QDir(path).exists())
        ThrowRuntimeError(
            "找不到工程文件夹：" + path +
            "。它可能已改名、移动，或所在磁盘已断开。请改回原名或重新连接磁盘后重试。");
}

void EnsureProjectFolder(const QString& path)
{
    RequirePresentFolder(QFileInfo(path).path());
    if (!QDir().mkdir(path) && !QDir(path).exists())
        ThrowWriteFailure(path, "无法创建工程分类目录：" + path);
    const QFileInfo folder(path);
    if (folder.isSymLink() ||
        folder.canonicalFilePath().compare(folder.absoluteFilePath(), Qt::CaseInsensitive) != 0)
        ThrowRuntimeError("工程目录包含链接，不能修改：" + path);
}

void CheckSingleProjectInFolder(const std::string& projectFilePath)
{
    const ProjectFolder folder(projectFilePath);
    const QFileInfo own(folder.FilePath());
    QDirIterator files(folder.Directory(), {"*.vezevo"}, QDir::Files | QDir::Hidden);
    while (files.hasNext()) {
        const QFileInfo file = files.nextFileInfo();
        if (IsSameEntry(file, own))
            continue;
        if (own.exists())
            ThrowRuntimeError("工程文件夹中还有另一个工程文件：" + file.fileName() +
                              "。同一文件夹只允许一个工程，请把它移到其他文件夹后重试。");
        ThrowRuntimeError("同一文件夹只允许一个 VeZevo 工程，已存在：" + file.fileName() +
                          "。请选择独立文件夹。");
    }
}

} // namespace JqIO::Gnss
