#include "gnss/baselines/BaselineTasks.h"

#include "Errors.h"
#include "FindRecord.h"
#include "gnss/GpsTime.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Member by member, since copying thousands of occupations for each of them would be quadratic.
ObservationFile WithoutSite(const ObservationFile& file)
{
    ObservationFile view;
    view.id = file.id;
    view.path = file.path;
    view.name = file.name;
    view.mode = file.mode;
    view.version = file.version;
    view.timeSystem = file.timeSystem;
    view.antenna = file.antenna;
    view.receiver = file.receiver;
    view.receiverSerial = file.receiverSerial;
    view.originalHeader = file.originalHeader;
    view.signalTypes = file.signalTypes;
    view.fingerprint = file.fingerprint;
    view.status = file.status;
    view.importWarnings = file.importWarnings;
    view.cacheId = file.cacheId;
    view.satelliteCounts = file.satelliteCounts;
    view.interval = file.interval;
    view.navigation = file.navigation;
    return view;
}

} // namespace

const ObservationFile* FindObservationFile(const Project& project, std::string_view id)
{
    return JqShared::FindRecord(project.files, &ObservationFile::id, id);
}

const BaselineTask* FindBaselineTask(const Project& project, std::string_view id)
{
    return JqShared::FindRecord(project.tasks, &BaselineTask::id, id);
}

BaselineTask* FindBaselineTask(Project& project, std::string_view id)
{
    return JqShared::FindRecord(project.tasks, &BaselineTask::id, id);
}

ObservationFile ObservationForRecordPoint(const ObservationFile& file, int recordIndex)
{
    if (recordIndex < 1 || recordIndex > std::ssize(file.occupations))
        return file;
    const ObservationOccupation& point = file.occupations[recordIndex - 1];
    ObservationFile view = WithoutSite(file);
    view.recordPoint = true;
    view.recordIndex = recordIndex;
    view.station = point.station;
    view.startGps = point.startGps;
    view.endGps = point.endGps;
    view.startUtc = GpsSecondsToUtcText(point.startGps);
    view.endUtc = GpsSecondsToUtcText(point.endGps);
    view.hasPosition = point.hasPosition;
    view.position = point.position;
    view.hasAntennaDelta = point.hasAntennaDelta;
    view.antennaDelta = point.antennaDelta;
    view.hasMeasuredHeight = point.hasMeasuredHeight;
    view.measuredHeight = point.measuredHeight;
    view.measurementMethod = point.measurementMethod;
    view.antennaSnapshot = point.antennaSnapshot;
    view.antennaHeightReference = point.antennaHeightReference;
    return view;
}

std::string MakeBaselineTaskId(const ObservationFile& base, const ObservationFile& rover,
                               double startGps, std::set<std::string>& usedIds)
{
    const std::string utc = GpsSecondsToUtcText(std::round(startGps * 1000) / 1000);
    Require(!utc.empty(), "基线任务 UTC 起始时间无效：" + std::to_string(startGps));
    std::string id = base.station + "-" + rover.station + "_";
    for (const int column : {2, 5, 8, 11, 14}) // of "2024-05-01T08:07:30Z"
        id.append(utc, column, 2);
    if (rover.recordPoint)
        id += "_记录" + std::to_string(rover.recordIndex);
    std::string unique = id;
    for (int number = 2; !usedIds.insert(unique).second; ++number)
        unique = id + "_" + std::to_string(number);
    return unique;
}

void MarkTaskOutdated(BaselineTask& task)
{
    task.current = false;
    task.state = task.hasResult ? "待重算" : "未处理";
}

} // namespace JqAlgorithm::Gnss
