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

void WriteProcessingDocument(const JsonTextWriter& member, const Project& project)
{
    member.Object("cachedFiles", [&](const JsonTextWriter& cachedFiles) {
        for (const auto& [path, assetId] : project.cachedFiles)
            cachedFiles(path.c_str(), assetId);
    });
    member.Records("deletedTasks", project.deletedTasks, WriteDeletedTask);
    member.Object("drone", [&](const JsonTextWriter& drone) { WriteDroneFlights(drone, project); });
    member.Records("files", project.files, WriteObservationFile);
    member("navigationFiles", project.navigationFiles);
    member.Object("settings", [&](const JsonTextWriter& settings) {
        WriteProcessingSettings(settings, project.processingSettings);
    });
    member.Records("tasks", project.tasks, WriteBaselineTask);
    member("version", DocumentVersion(project));
}

void CheckProcessingRecords(const Project& project)
{
    std::ranges::for_each(project.deletedTasks, CheckDeletedTask);
    std::ranges::for_each(project.files, CheckObservationFile);
    CheckProcessingSettings(project.processingSettings);
    std::ranges::for_each(project.tasks, CheckBaselineTask);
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
