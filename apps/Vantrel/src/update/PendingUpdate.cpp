#include "update/PendingUpdate.h"

#include "files/FilePaths.h"
#include "update/UpdateFiles.h"
#include "update/UpdaterSettings.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>

namespace Vantrel {

void WritePendingUpdate(const QString& pendingPath, const PendingUpdate& pending)
{
    const QJsonObject object{{"schemaVersion", 1},
                             {"installRoot", pending.installRoot},
                             {"stagingRoot", pending.stagingRoot},
                             {"manifestPath", pending.manifestPath},
                             {"signaturePath", pending.signaturePath},
                             {"launch", pending.launch},
                             {"allowUnsigned", pending.allowUnsigned}};
    SaveFileAtomically(pendingPath, QJsonDocument(object).toJson());
}

std::optional<PendingUpdate> ParsePendingUpdate(const QByteArray& bytes)
{
    const auto document = QJsonDocument::fromJson(bytes);
    if (!document.isObject())
        return std::nullopt;
    return PendingUpdate{.installRoot = QDir::cleanPath(document["installRoot"].toString()),
                         .stagingRoot = QDir::cleanPath(document["stagingRoot"].toString()),
                         .manifestPath = document["manifestPath"].toString(),
                         .signaturePath = document["signaturePath"].toString(),
                         .launch = document["launch"].toString(),
                         .allowUnsigned = document["allowUnsigned"].toBool()};
}

bool StaysInStagingFolder(const PendingUpdate& pending, const QString& pendingPath)
{
    const auto isStaged = [&](const QString& path) {
        const QFileInfo file(path);
        return JqIO::IsSameFile(file.exists() ? file.canonicalPath() : file.path(),
                                pending.stagingRoot);
    };
    const QString updates = QFileInfo(UpdatesFolder()).canonicalFilePath();
    return !updates.isEmpty() &&
           QFileInfo(pending.stagingRoot).canonicalFilePath().startsWith(updates + '/') &&
           isStaged(pendingPath) && isStaged(pending.manifestPath) &&
           (pending.signaturePath.isEmpty() || isStaged(pending.signaturePath));
}

} // namespace Vantrel
