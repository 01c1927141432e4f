#include "gnss/baselines/TaskInputs.h"

#include "ErrorText.h"
#include "Errors.h"
#include "gnss/AntennaHeights.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "gnss/import/CacheAssets.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

constexpr int GnsImportVersion = 2;

std::pair<double, double> ProcessedPeriod(const BaselineTask& task,
                                          const ProcessingSettings& settings)
{
    return {std::max(task.startGps, settings.startGps),
            settings.endGps == 0 ? task.endGps : std::min(task.endGps, settings.endGps)};
}

void TakeStations(TaskInputs& inputs)
{
    const ObservationFile* base = FindObservationFile(inputs.project, inputs.task.fromFile);
    const ObservationFile* rover = FindObservationFile(inputs.project, inputs.task.toFile);
    Require(base && rover, "找不到基线关联观测文件");
    inputs.rover = ObservationForRecordPoint(*rover, inputs.task.recordIndex);
    if (IsKinematicObservation(inputs.rover)) {
        inputs.kind = inputs.rover.recordPoint ? TaskKind::RecordPoint : TaskKind::Kinematic;
        inputs.base = ResolveStationCoordinate(inputs.project, *base, &inputs.baseCoordinateSource);
        return;
    }
    inputs.base = *base;
    const auto library = LoadAntennaLibrary();
    for (ObservationFile* file : {&inputs.base, &inputs.rover})
        file->antennaSnapshot = RefreshAntennaSnapshot(*file, library);
}

void CheckCache(const TaskInputs& inputs, const ObservationFile& file)
{
    Require(!file.cacheId.empty(), "观测文件尚未缓存");
    Require(!HasDamagedCache(file), file.station + "（" + file.name + "）：" + file.status);
    const std::string path = ResolveObservationCache(inputs.project, file.cacheId);
    if (!IsGnsFile(file))
        return;
    const QJsonObject metadata = CacheDatabase(path, false).ReadAssetMetadata(file.cacheId);
    Require(metadata[u"gnsImportVersion"].toInt() == GnsImportVersion,
            "GNS 缓存健康编码需升级，请重新导入对应观测文件：" + file.name + "；原成果保留");
}

void CheckHeight(const TaskInputs&, const ObservationFile& file)
{
    Require(std::abs(file.antennaDelta[2]) <= TallestMast,
            file.station + "（" + file.name +
                "）的天线高超过 100 m，请在观测属性中更正量高，单位是米");
    Require(!IsReceiverFile(file) || file.hasAntennaDelta,
            "原始文件量高尚未确认，请在观测属性中确认量至并换算天线高或填写 ARP 偏心：" +
                file.name + "；记录点：" + file.station + "；量高方式：" + file.measurementMethod);
}

void CheckCalibrationAppliesOnce(const TaskInputs& inputs, const ObservationFile& file)
{
    Require(file.antennaHeightReference != PhaseCenterReference ||
                inputs.settings.receiverAntennaFile.empty(),
            "观测已采用相位中心高，不能重复应用接收机天线校准；请使用确认的 ARP 高后再配置校准：" +
                file.name);
}

std::vector<std::string> NavigationAssets(const TaskInputs& inputs)
{
    std::set<std::string_view> seen;
    std::vector<std::string> assets;
    for (const ObservationFile* file : {&inputs.base, &inputs.rover}) {
        for (const std::string& key : file->navigation) {
            const auto cached = inputs.project.cachedFiles.find(key);
            Require(cached != inputs.project.cachedFiles.end(),
                    "工程内部缓存缺失，请重新导入：" + key);
            if (seen.insert(key).second)
                assets.push_back(cached->second);
        }
    }
    Require(!assets.empty(), "未关联导航文件，请导入同日导航文件");
    return assets;
}

void CheckPpkBase(const TaskInputs& inputs)
{
    Require(inputs.base.hasPosition, "PPK 基站起算坐标不可用：" + inputs.baseCoordinateSource +
                                         "，请检查基站坐标或控制点匹配");
    Require(!inputs.base.hasMeasuredHeight || inputs.base.hasAntennaDelta,
            "基站已填写量高但尚未换算天线高，请确认量高方式和天线型号");
}

QJsonObject StationJson(const Project& project, const ObservationFile& file)
{
    QJsonObject json = ObservationFileToJson(file);
    json["path"] = ProjectRelativePath(project, file.path);
    json.remove("navigation");
    return json;
}

/// Afterwards `key`, unless it is empty, is the bare name of the copy.
void ExportAttachmentToTaskFolder(const Project& project, const QString& folder, std::string& key,
                                  const QString& fileName)
{
    if (key.empty())
        return;
    const auto cached = project.cachedFiles.find(key);
    Require(cached != project.cachedFiles.end(), "工程附件尚未缓存");
    ExportProjectAttachment(project, cached->second, QDir(folder).filePath(fileName).toStdString());
    key = fileName.toStdString();
}

ProcessingSettings SettingsForWorker(const TaskInputs& inputs, const QString& folder)
{
    ProcessingSettings settings = inputs.settings;
    if (inputs.kind == TaskKind::RecordPoint && settings.interval == 0)
        settings.interval = inputs.rover.interval > 0 ? inputs.rover.interval : 1;
    const auto attach = [&](std::string& key, const QString& fileName) {
        ExportAttachmentToTaskFolder(inputs.project, folder, key, fileName);
    };
    attach(settings.receiverAntennaFile, "receiver-input.atx");
    attach(settings.satelliteAntennaFile, "satellite-input.atx");
    int number = 0;
    for (std::string& key : settings.preciseFiles)
        attach(key, QString("product-%1.").arg(number++) + QFileInfo(ToQString(key)).suffix());
    return settings;
}

/// A sound multi-frequency solution of the same inputs lets the worker start where it ended.
bool CanSeedNextRun(const TaskInputs& inputs, const std::string& inputSignature)
{
    const BaselineTask& task = inputs.task;
    return task.hasResult && !inputSignature.empty() && task.inputSignature == inputSignature &&
           task.result.frequencyMode == "多频增强AR" &&
           CheckTaskSolution(inputs.project, task).empty();
}

const char* SolutionModeOf(TaskKind kind)
{
    if (kind == TaskKind::Static)
        return "auto";
    return kind == TaskKind::Kinematic ? "kinematic" : "ppk-point";
}

bool IsBatchCandidate(const BaselineTask& task)
{
    return task.recordIndex >= 1 && task.observationSelections.empty();
}

} // namespace

TaskInputs CollectTaskInputs(const Project& project, const std::string& taskId)
{
    const BaselineTask* task = FindBaselineTask(project, taskId);
    Require(task && task->processingEnabled, "基线任务不可处理");
    TaskInputs inputs{project, *task, EffectiveProcessingSettings(project, *task)};
    RequireNoError(ValidateProcessingSettings(inputs.settings));

    TakeStations(inputs);
    Require(!project.projectFilePath.empty(), "请先创建或打开工程");
    for (const auto check : {CheckCache, CheckHeight, CheckCalibrationAppliesOnce}) {
        check(inputs, inputs.base);
        check(inputs, inputs.rover);
    }
    inputs.navigationAssets = NavigationAssets(inputs);
    std::tie(inputs.startGps, inputs.endGps) = ProcessedPeriod(*task, inputs.settings);
    Require(inputs.startGps < inputs.endGps, inputs.kind == TaskKind::RecordPoint
                                                 ? "记录点共同观测不足两个历元，无法独立解算"
                                                 : "处理时段内无共同观测历元");
    if (inputs.kind != TaskKind::Static)
        CheckPpkBase(inputs);
    return inputs;
}

QJsonObject PrepareTaskRequest(const TaskInputs& inputs, const QString& folder,
                               const std::string& inputSignature)
{
    const BaselineTask& task = inputs.task;
    QJsonObject request = NewWorkerRequest();
    AddCacheLocations(request, inputs.project);
    request["taskId"] = ToQString(task.id);
    request["solutionMode"] = SolutionModeOf(inputs.kind);
    request["automaticDirection"] = inputs.kind == TaskKind::Static;
    request["preferredMultiConfiguration"] =
        CanSeedNextRun(inputs, inputSignature) ? ToQString(task.configuration) : QString();
    request["observationSelections"] = ObservationSelectionsToJson(task.observationSelections);
    request["base"] = StationJson(inputs.project, inputs.base);
    request["rover"] = StationJson(inputs.project, inputs.rover);
    request["navigation"] = StringListToJson(inputs.navigationAssets);
    request["settings"] = ProcessingSettingsToJson(SettingsForWorker(inputs, folder));
    request["startGps"] = inputs.startGps;
    request["endGps"] = inputs.endGps;
    return request;
}

QJsonArray BatchOccupations(const TaskInputs& inputs)
{
    const BaselineTask& task = inputs.task;
    if (!IsBatchCandidate(task))
        return {};
    const ObservationFile& rover = *FindObservationFile(inputs.project, task.toFile);
    const std::string signature = ProcessingSettingsSignature(inputs.settings);
    const auto solvesAlike = [&](const BaselineTask& other) {
        const ProcessingSettings& settings = EffectiveProcessingSettings(inputs.project, other);
        return &settings == &inputs.settings || ProcessingSettingsSignature(settings) == signature;
    };
    QJsonArray occupations;
    for (const BaselineTask& other : inputs.project.tasks) {
        if (!IsBatchCandidate(other) || other.fromFile != task.fromFile ||
            other.toFile != task.toFile || !solvesAlike(other))
            continue;
        ObservationFile point = ObservationForRecordPoint(rover, other.recordIndex);
        std::tie(point.startGps, point.endGps) = ProcessedPeriod(other, inputs.settings);
        occupations.append(ObservationFileToJson(point));
    }
    return occupations;
}

} // namespace JqService::Gnss
