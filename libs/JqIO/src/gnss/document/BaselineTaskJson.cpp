#include "gnss/document/BaselineTaskJson.h"

#include "ErrorText.h"
#include "gnss/GpsTime.h"
#include "gnss/ObservationSelectionCheck.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace JqIO::Gnss {
namespace {

using namespace JqDomain::Gnss;

using TaskIds = std::unordered_set<std::string_view>;

void DeletedTaskMembers(auto member, auto& task)
{
    member("endGps", task.endGps);
    member("fromFile", task.fromFile);
    member("startGps", task.startGps);
    member("toFile", task.toFile);
}

void TaskMembers(auto member, auto& task)
{
    member("adjustmentEnabled", task.result.enabled);
    member("adjustmentManual", task.adjustmentManual);
    member("adjustmentReason", task.adjustmentReason);
    member("configuration", task.configuration);
    member("current", task.current);
    member("endGps", task.endGps);
    member("endUtc", task.endUtc);
    member("from", task.from);
    member("fromFile", task.fromFile);
    member("hasResult", task.hasResult);
    member("id", task.id);
    member("inputSignature", task.inputSignature);
    member("lastAttemptDirectory", task.lastAttemptDirectory);
    member("message", task.message);
    member("outputDirectory", task.outputDirectory);
    member("processingEnabled", task.processingEnabled);
    member("qualityIssues", task.qualityIssues);
    member("recordIndex", task.recordIndex);
    member("solutionMode", task.solutionMode);
    member("startGps", task.startGps);
    member("startUtc", task.startUtc);
    member("state", task.state);
    member("to", task.to);
    member("toFile", task.toFile);
}

void OutputMembers(auto member, auto& task)
{
    member("outputKey", task.outputKey);
    member("outputVersion", task.outputVersion);
}

void ResultMembers(auto member, auto& result)
{
    member("end", result.observationEnd);
    member("excludedSatellites", result.excludedSatellites);
    member("expectedEpochs", result.expectedEpochs);
    member("fixedEpochs", result.fixedEpochs);
    member("frequencyMode", result.frequencyMode);
    member("hasRatio", result.hasRatio);
    member("hasRatioDiagnostics", result.hasRatioDiagnostics);
    member("hasRms", result.hasRms);
    member("hasSegmentConsistency", result.hasSegmentConsistency);
    member("observationMode", result.observationMode);
    member("observationUsageEpochs", result.observationUsageEpochs);
    member("observationUsageSignals", result.observationUsageSignals);
    member("observationUsageSignature", result.observationUsageSignature);
    member("ppkBaseCoordinateSource", result.ppkBaseCoordinateSource);
    member("ppkBaseWarning", result.ppkBaseWarning);
    member("previousRatio1", result.previousRatio1);
    member("previousRatio2", result.previousRatio2);
    member("processingAttempts", result.processingAttempts);
    member("processingModelSignature", result.processingModelSignature);
    member("qualifiedEpochs", result.qualifiedEpochs);
    member("ratio", result.ratio);
    member("ratioThreshold", result.ratioThreshold);
    member("rms", result.rms);
    member("satellites", result.satellites);
    member("segmentConsistencyConflict", result.segmentConsistencyConflict);
    member("segmentFixedCount", result.segmentFixedCount);
    member("segmentMaximumDifferenceMeters", result.segmentMaximumDifferenceMeters);
    member("solutionEpochs", result.solutionEpochs);
    member("solutionStatus", result.solutionStatus);
    member("source", result.source);
    member("start", result.observationStart);
}

void WriteResult(const JsonTextWriter& member, const Baseline& result)
{
    member("covariance", result.covariance);
    member("delta", result.delta);
    ResultMembers(member, result);
    member("ppkBaseGeodetic", result.ppkBaseGeodetic);
}

void CheckResult(const Baseline& result)
{
    const auto areFinite = [](std::span<const double> numbers) {
        return std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
    };
    Require(areFinite(result.covariance), "基线协方差无效");
    Require(areFinite(result.delta) &&
                (result.ppkBaseCoordinateSource.empty() || areFinite(result.ppkBaseGeodetic)),
            "观测坐标必须为有限数值");
    Require(result.segmentFixedCount >= 0 && result.segmentFixedCount <= 2 &&
                std::isfinite(result.segmentMaximumDifferenceMeters) &&
                result.segmentMaximumDifferenceMeters >= 0,
            "分段复核数据无效");
}

Covariance CovarianceFromJson(const QJsonValue& value)
{
    const QJsonArray array = value.toArray();
    Require(array.size() == 6, "基线协方差不完整");
    return FiniteNumbers<6>(array, "基线协方差无效");
}

/// The result has no stored identity: it is its task's.
Baseline ResultFromJson(const QJsonObject& object, const BaselineTask& task)
{
    Baseline result;
    result.id = task.id;
    result.from = task.from;
    result.to = task.to;
    result.enabled = task.result.enabled;
    ResultMembers(MemberReader(object), result);
    // Documents from before these two members held only static solutions with a ratio.
    result.hasRatio = object[u"hasRatio"].toBool(true);
    if (!object[u"observationMode"].isString())
        result.observationMode = "Static";
    // Nor had they this one: the warning ended the task's message.
    if (const auto at = task.message.find("基站坐标与其观测值相差约");
        !object.contains(u"ppkBaseWarning") && at != std::string::npos)
        result.ppkBaseWarning = task.message.substr(at);

    result.delta = ReadCoordinateTriple(object[u"delta"]);
    result.covariance = CovarianceFromJson(object[u"covariance"]);
    if (!result.ppkBaseCoordinateSource.empty())
        result.ppkBaseGeodetic = ReadCoordinateTriple(object[u"ppkBaseGeodetic"]);
    CheckResult(result);
    return result;
}

/// The ids that lines of the change log end with, after the words for switching a baseline.
TaskIds TasksSwitchedByHand(const std::vector<std::string>& history)
{
    TaskIds ids;
    for (const std::string_view line : history) {
        for (const std::string_view words : {"启用基线：", "停用基线："}) {
            for (auto at = line.find(words); at != line.npos; at = line.find(words, at + 1))
                ids.insert(line.substr(at + words.size()));
        }
    }
    return ids;
}

void CheckSelections(const BaselineTask& task)
{
    RequireNoError(JqAlgorithm::Gnss::ValidateObservationSelections(task.observationSelections));
    for (const auto& selection : task.observationSelections) {
        for (const auto& [start, end] : selection.excluded)
            Require(start >= task.startGps && end <= task.endGps, "人工观测时段超出基线范围");
    }
}

void ReadSelections(const QJsonValue& value, BaselineTask& task)
{
    Require(value.isUndefined() || value.isArray(), "人工观测选择格式无效");
    task.observationSelections = ObservationSelectionsFromJson(value.toArray());
    CheckSelections(task);
}

BaselineTask TaskFromJson(const QJsonObject& object, const TaskIds& switchedByHand)
{
    BaselineTask task;
    TaskMembers(MemberReader(object), task);
    OutputMembers(MemberReader(object), task);
    if (task.solutionMode != "l1" && task.solutionMode != "lc" && task.solutionMode != "lc-ar")
        task.solutionMode = "auto";
    if (task.state == "排队中" || task.state == "处理中")
        task.state = "已取消";
    if (!object.contains(u"adjustmentManual"))
        task.adjustmentManual = switchedByHand.contains(task.id);

    const QJsonValue settings = object[u"processingSettings"];
    task.hasOwnSettings = settings.isObject();
    if (task.hasOwnSettings)
        task.processingSettings = ProcessingSettingsFromJson(settings.toObject());
    ReadSelections(object[u"observationSelections"], task);
    if (task.hasResult)
        task.result = ResultFromJson(object[u"result"].toObject(), task);
    return task;
}

DeletedBaselineTask DeletedTaskFromJson(const QJsonObject& object)
{
    DeletedBaselineTask task;
    DeletedTaskMembers(MemberReader(object), task);
    CheckDeletedTask(task);
    return task;
}

} // namespace

void WriteBaselineTask(const JsonTextWriter& member, const BaselineTask& task)
{
    TaskMembers(member, task);
    WriteObservationSelections(member, task.observationSelections);
    if (task.hasOwnSettings)
        member.Object("processingSettings", [&](const JsonTextWriter& settings) {
            WriteProcessingSettings(settings, task.processingSettings);
        });
    if (!task.outputKey.empty())
        OutputMembers(member, task);
    if (task.hasResult)
        member.Object("result",
                      [&](const JsonTextWriter& result) { WriteResult(result, task.result); });
}

void WriteDeletedTask(const JsonTextWriter& member, const DeletedBaselineTask& task)
{
    DeletedTaskMembers(member, task);
}

void CheckBaselineTask(const BaselineTask& task)
{
    CheckSelections(task);
    if (task.hasOwnSettings)
        CheckProcessingSettings(task.processingSettings);
    if (task.hasResult)
        CheckResult(task.result);
}

void CheckDeletedTask(const DeletedBaselineTask& task)
{
    Require(!task.fromFile.empty() && !task.toFile.empty() && task.fromFile != task.toFile &&
                IsValidGpsPeriod(task.startGps, task.endGps),
            "已删除基线身份或时段无效");
}

void ReadBaselineTasks(const QJsonValue& tasks, Project& project)
{
    const TaskIds switchedByHand = TasksSwitchedByHand(project.history);
    AppendRecordsFromJson(tasks, project.tasks, [&](const QJsonObject& object) {
        return TaskFromJson(object, switchedByHand);
    });
}

void ReadDeletedTasks(const QJsonValue& deletedTasks, Project& project)
{
    Require(deletedTasks.isUndefined() || deletedTasks.isArray(), "已删除基线记录格式无效");
    AppendRecordsFromJson(deletedTasks, project.deletedTasks, DeletedTaskFromJson);
}

} // namespace JqIO::Gnss
