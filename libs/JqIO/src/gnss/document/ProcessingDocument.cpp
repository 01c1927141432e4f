#include "gnss/document/ProcessingDocument.h"

#include "Errors.h"
#include "gnss/document/BaselineTaskJson.h"
#include "gnss/document/DroneFlightJson.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ProcessingSettingsJson.h"

#include <algorithm>

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

/// Programs that know only version 1 would drop manual selections unseen, so these alone raise it.
int DocumentVersion(const Project& project)
{
    const auto hasSelections = [](const BaselineTask& task) {
        return !task.observationSelections.empty();
    };
    return std::ranges::any_of(project.tasks, hasSelections) ? 2 : 1;
}

} // namespace

QJsonObject ProcessingDocumentToJson(const Project& project)
{
    QJsonObject cachedFiles;
    for (const auto& [path, assetId] : project.cachedFiles)
        cachedFiles.insert(QString::fromStdString(path), QString::fromStdString(assetId));
    return {
        {"cachedFiles", cachedFiles},
        {"deletedTasks", RecordsToJson(project.deletedTasks, DeletedTaskToJson)},
        {"drone", DroneFlightsToJson(project)},
        {"files", RecordsToJson(project.files, ObservationFileToJson)},
        {"navigationFiles", StringListToJson(project.navigationFiles)},
        {"settings", ProcessingSettingsToJson(project.processingSettings)},
        {"tasks", RecordsToJson(project.tasks, BaselineTaskToJson)},
        {"version", DocumentVersion(project)},
    };
}

void ReadProcessingDocument(const QJsonObject& processing, Project& project)
{
    if (processing.isEmpty())
        return;
    const int version = processing[u"version"].toInt();
    Require(version == 1 || version == 2, "观测数据工程版本不支持");

    ReadDroneFlights(processing[u"drone"].toObject(), project);
    project.processingSettings = ProcessingSettingsFromJson(processing[u"settings"].toObject());
    project.navigationFiles = StringListFromJson(processing[u"navigationFiles"]);
    const QJsonObject cachedFiles = processing[u"cachedFiles"].toObject();
    for (auto entry = cachedFiles.begin(); entry != cachedFiles.end(); ++entry)
        project.cachedFiles[entry.key().toStdString()] = entry.value().toString().toStdString();
    ReadDeletedTasks(processing[u"deletedTasks"], project);
    AppendRecordsFromJson(processing[u"files"], project.files, ObservationFileFromJson);
    ReadBaselineTasks(processing[u"tasks"], project);
}

} // namespace JqIO::Gnss
