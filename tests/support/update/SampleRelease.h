#pragma once

#include "TestFiles.h"

#include <QCryptographicHash>
#include <QDir>
#include <QDirIterator>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <gtest/gtest.h>

namespace JqTest {

/// Path below the install root -> content.
using FileTree = QMap<QString, QByteArray>;

inline QString Sha256Hex(const QByteArray& bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex();
}

/// Programs become executable.
inline void WriteTree(const QString& root, const FileTree& files)
{
    for (const auto& [name, content] : files.asKeyValueRange()) {
        const QString path = root + '/' + name;
        WriteBytes(path, content);
        if (name.endsWith(".exe"))
            QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
    }
}

/// Everything but the updater's backups.
inline FileTree ReadTree(const QString& root)
{
    FileTree files;
    for (QDirIterator it(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         it.hasNext();) {
        const QString name = QDir(root).relativeFilePath(it.next());
        if (!name.startsWith(".jq-update-backup/"))
            files[name] = ReadBytes(it.filePath());
    }
    return files;
}

/// A self-signed certificate: it signs releases, and serves HTTPS on loopback.
class SampleSigner {
public:
    SampleSigner()
    {
        openssl("req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=sample "
                "-addext subjectAltName=IP:127.0.0.1 -keyout key.pem -out certificate.pem");
    }

    QString certificatePath() const { return m_folder.path("certificate.pem"); }
    QString keyPath() const { return m_folder.path("key.pem"); }
    QByteArray pin() const
    {
        return Sha256Hex(openssl("x509 -in certificate.pem -outform DER")).toLatin1();
    }

    QByteArray sign(const QByteArray& content, const QString& options = {}) const
    {
        m_folder.write("content", content);
        return openssl("cms -sign -binary -in content -signer certificate.pem -inkey key.pem "
                       "-outform DER " +
                       options);
    }

private:
    QByteArray openssl(const QString& arguments) const
    {
        QProcess process;
        process.setWorkingDirectory(m_folder.path());
        process.start("openssl", arguments.split(' ', Qt::SkipEmptyParts));
        EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0)
            << process.readAllStandardError().toStdString();
        return process.readAllStandardOutput();
    }

    TempFolder m_folder;
};

/// A release made of a few files; those ending in ".T47" are the user's to change.
struct SampleRelease {
    QString version;
    FileTree files;
    QString fileBaseUrl = "https://sample.invalid/files/";
    QString watchedProgram = "JqSampleProgram.exe";

    QByteArray manifest() const
    {
        QJsonArray entries;
        for (const auto& [name, content] : files.asKeyValueRange()) {
            const bool isAtRoot = !name.contains('/');
            entries.append(QJsonObject{{"edition", isAtRoot ? "Suite" : name.section('/', 0, 0)},
                                       {"path", isAtRoot ? name : name.section('/', 1)},
                                       {"size", content.size()},
                                       {"sha256", Sha256Hex(content)},
                                       {"mutable", name.endsWith(".T47")}});
        }
        const QJsonObject object{{"schemaVersion", 1},
                                 {"version", version},
                                 {"releaseNotes", "改进了 <b>%1</b> 平差"},
                                 {"fileBaseUrl", fileBaseUrl},
                                 {"processes", QJsonObject{{"Jq", QJsonArray{watchedProgram}}}},
                                 {"files", entries}};
        return QJsonDocument(object).toJson();
    }

    /// The install root after this release was installed.
    FileTree installed() const
    {
        FileTree tree = files;
        tree["Updater/installed-manifest.json"] = manifest();
        return tree;
    }

    /// As it lies on a server or in a staging folder.
    FileTree published(const SampleSigner& signer) const
    {
        FileTree tree{{"manifest.json", manifest()}, {"manifest.p7s", signer.sign(manifest())}};
        for (const QByteArray& content : files)
            tree["files/" + Sha256Hex(content) + ".bin"] = content;
        return tree;
    }
};

/// The pending record that check mode would write into `stagingRoot`, with `changes` on top.
inline QByteArray PendingRecord(const QString& installRoot, const QString& stagingRoot,
                                const QJsonObject& changes = {})
{
    QJsonObject record{{"installRoot", installRoot},
                       {"stagingRoot", stagingRoot},
                       {"manifestPath", stagingRoot + "/manifest.json"},
                       {"signaturePath", stagingRoot + "/manifest.p7s"}};
    for (const QString& key : changes.keys())
        record[key] = changes[key];
    return QJsonDocument(record).toJson();
}

} // namespace JqTest
