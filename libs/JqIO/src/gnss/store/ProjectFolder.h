#pragma once

#include "gnss/Project.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <set>
#include <string>

namespace JqIO::Gnss {

/// Names relative to a project's folder, such as "logs/p-….log".
using ProjectFileNames = std::set<QString>;

/// Where the files of one project lie and what they are called; docs/formats/gnss-project.md has
/// the whole layout. Making one doesn't touch the disk.
class ProjectFolder {
public:
    /// An empty prefix follows the file's name.
    explicit ProjectFolder(const std::string& projectFilePath, const QString& prefix = {});
    explicit ProjectFolder(const JqDomain::Gnss::Project& project);
    /// That of a project file on disk. One that was renamed keeps the files of its former name.
    static ProjectFolder Find(const std::string& projectFilePath);

    /// Absolute and cleaned, like every path that this class gives.
    const QString& FilePath() const { return m_filePath; }
    const QString& Directory() const { return m_directory; }
    QString Path(const QString& name) const;
    QString FileName() const;

    /// Begins the name of every file of the project. It comes from the project file's first name,
    /// so the folder can be moved.
    const QString& Prefix() const { return m_prefix; }
    /// `category`/prefix.`rest`
    QString Name(const QString& category, const QString& rest) const;
    QString CacheName(const QString& category, const std::string& asset) const;
    QString IndexName() const;

    /// Whether the project may change or delete the file: check every name that came from a file.
    bool Owns(const QString& name) const;

    /// The files that the project has put into its folders. When the index has gone or is damaged,
    /// they are found by their names. Throws for an index that points outside.
    ProjectFileNames ReadIndex() const;
    QByteArray IndexBytes(const ProjectFileNames& names) const;

private:
    ProjectFileNames ListOwnFiles() const;

    QString m_filePath;
    QString m_directory;
    QString m_prefix;
};

/// "p-" and 16 hexadecimal digits.
bool IsFilePrefix(const QString& text);

/// The cleaned absolute form of a path; an empty one stays empty.
QString ResolveAgainstDirectory(const QString& directory, const QString& path);

/// For the folder of a project, which may be renamed or moved while that is open.
void RequirePresentFolder(const QString& path);

/// Creates a work folder. Throws when the project's folder has gone, and when the work folder is,
/// or is reached through, a link.
void EnsureProjectFolder(const QString& path);

/// Throws when the folder holds another project file.
void CheckSingleProjectInFolder(const std::string& projectFilePath);

} // namespace JqIO::Gnss
