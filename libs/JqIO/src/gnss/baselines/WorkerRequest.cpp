#include "gnss/baselines/WorkerRequest.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "gnss/store/ProjectFolder.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>

namespace JqIO::Gnss {

using JqDomain::Gnss::Project;

QJsonObject NewWorkerRequest(const QString& operation)
{
    QJsonObject request{{"protocol", WorkerProtocolVersion}};
    if (!operation.isEmpty())
        request["operation"] = operation;
    return request;
}

QString ProjectRelativePath(const Project& project, const std::string& path)
{
    if (path.empty())
        return {};
    const QDir home = QFileInfo(ToQString(project.projectFilePath)).absoluteDir();
    return home.relativeFilePath(ToQString(path));
}

void AddCacheLocations(QJsonObject& request, const Project& project)
{
    QJsonObject pending;
    for (const auto& [asset, path] : project.independentCaches)
        pending[ToQString(asset)] = ProjectRelativePath(project, path);
    request["pendingAssets"] = pending;
    request["workingCache"] = ProjectRelativePath(project, project.workingCachePath);
    request["projectCache"] = ProjectRelativePath(project, project.projectFilePath);
    request["observationCacheRoot"] = "observations";
    request["navigationCacheRoot"] = "navigation";
    request["assetPrefix"] = ProjectFolder(project).Prefix() + ".";
}

void WriteRequestFile(const QString& path, const QJsonObject& request, const char* notCreatedText,
                      const char* notWrittenText)
{
    const SaveOutcome outcome = SaveFile(path, QJsonDocument(request).toJson());
    if (outcome != SaveOutcome::Saved)
        RequireSpaceIn(QFileInfo(path).path());
    Require(outcome != SaveOutcome::NotCreated, notCreatedText);
    Require(outcome == SaveOutcome::Saved, notWrittenText);
}

} // namespace JqIO::Gnss
