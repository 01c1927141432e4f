#pragma once

#include <QByteArray>
#include <QString>
#include <QTemporaryDir>

#include <ostream>
#include <string>
#include <sys/resource.h>

/// Lets GoogleTest show Qt's texts.
void PrintTo(const QString& text, std::ostream* stream);
void PrintTo(const QByteArray& bytes, std::ostream* stream);

namespace JqTest {

/// A file in the folder `data` beside the running test's sources.
QString DataPath(const QString& name);

/// A file below the project's `samples`.
QString SamplePath(const QString& relativePath);

/// A built program, by its place in the installed tree: "Jq/Pelorin.exe".
QString ProgramPath(const QString& relativePath);

/// The file's bytes; fails the test when it can't be read.
QByteArray ReadBytes(const QString& path);

/// Writes the file and the folders above it; fails the test when it can't.
void WriteBytes(const QString& path, const QByteArray& bytes);

/// An empty folder that is deleted with the object.
class TempFolder {
public:
    QString path(const QString& name = {}) const;
    std::string utf8Path(const QString& name = {}) const { return path(name).toStdString(); }

    /// Returns the new file's path.
    QString write(const QString& name, const QByteArray& bytes) const;
    QByteArray read(const QString& name) const { return ReadBytes(path(name)); }

    /// All files at any depth, hidden ones too: relative and sorted.
    QStringList files() const;

private:
    QTemporaryDir m_folder;
};

/// While it lives, no file of this process or a new child grows beyond `bytes`: writes fail as
/// they do on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes);
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit m_before{};
    void (*m_handlerBefore)(int);
};

} // namespace JqTest
