#include "TestFiles.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QSettings>
#include <gtest/gtest.h>

#include <csignal>

void PrintTo(const QString& text, std::ostream* stream)
{
    *stream << '"' << text.toStdString() << '"';
}

void PrintTo(const QByteArray& bytes, std::ostream* stream)
{
    *stream << testing::PrintToString(bytes.left(2000).toStdString());
}

namespace JqTest {
namespace {

/// The build writes these folders into a file beside each test program.
QString PathBelow(const char* folderKey, const QString& relativePath)
{
    const QSettings folders(QCoreApplication::applicationDirPath() + "/folders.ini",
                            QSettings::IniFormat);
    return QDir::cleanPath(folders.value(folderKey).toString() + '/' + relativePath);
}

} // namespace

QString DataPath(const QString& name)
{
    return PathBelow("data", name);
}

QString SamplePath(const QString& relativePath)
{
    return PathBelow("source", "samples/" + relativePath);
}

QString ProgramPath(const QString& relativePath)
{
    return PathBelow("suite", relativePath);
}

QByteArray ReadBytes(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

void WriteBytes(const QString& path, const QByteArray& bytes)
{
    QFileInfo(path).dir().mkpath(".");
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() &&
                file.flush())
        << path.toStdString();
}

QString TempFolder::path(const QString& name) const
{
    return name.isEmpty() ? m_folder.path() : m_folder.filePath(name);
}

QString TempFolder::write(const QString& name, const QByteArray& bytes) const
{
    WriteBytes(path(name), bytes);
    return path(name);
}

QStringList TempFolder::files() const
{
    QStringList names;
    QDirIterator entries(path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (entries.hasNext())
        names << QDir(path()).relativeFilePath(entries.next());
    names.sort();
    return names;
}

FullDisk::FullDisk(rlim_t bytes) : m_handlerBefore(std::signal(SIGXFSZ, SIG_IGN))
{
    getrlimit(RLIMIT_FSIZE, &m_before);
    const rlimit limit{bytes, m_before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
}

FullDisk::~FullDisk()
{
    setrlimit(RLIMIT_FSIZE, &m_before);
    std::signal(SIGXFSZ, m_handlerBefore);
}

} // namespace JqTest
