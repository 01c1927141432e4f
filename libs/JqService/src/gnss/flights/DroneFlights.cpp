#include "gnss/flights/DroneFlights.h"

#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"
#include "gnss/GpsTime.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/flights/CameraTrajectory.h"
#include "text/Utf8.h"

#include <QDir>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqDomain::DjiMrkExposure;

namespace {

bool HasValidTime(const DjiMrkExposure& exposure)
{
    return exposure.week >= 0 && exposure.week <= 10000 && exposure.secondsOfWeek >= 0 &&
           exposure.secondsOfWeek < SecondsPerWeek;
}

QString LowerStem(const QFileInfo& file)
{
    return file.completeBaseName().toLower();
}

/// Of the MRK file, its folder, and the raw files that a drone leaves beside it.
QStringList FlightNames(const DroneFlight& flight)
{
    const QFileInfo mrk(ToQString(flight.mrkPath));
    const QDir folder = mrk.absoluteDir();
    QStringList names{LowerStem(mrk), folder.dirName().toLower()};
    for (const QFileInfo& raw : folder.entryInfoList({"*.bin", "*.rtk", "*.rtcm3"}, QDir::Files))
        names << LowerStem(raw);
    return names;
}

/// Of a task or an observation file.
template <class Period>
bool Covers(const Period& period, double time)
{
    constexpr double ToleranceSeconds = 0.001;
    return period.startGps <= time + ToleranceSeconds && period.endGps >= time - ToleranceSeconds;
}

template <class Period>
std::size_t CountCovered(const Period& period, const ExposureTimes& times)
{
    return std::ranges::count_if(times, [&](double time) { return Covers(period, time); });
}

struct Candidate {
    const BaselineTask* task = nullptr;
    std::size_t covered = 0; // exposures
    bool isNamed = false;    // the rover file is named like the flight
    bool isWhole = false;    // the rover recorded all exposures
};

std::vector<Candidate> FindCandidates(const Project& project, const DroneFlight& flight,
                                      const ExposureTimes& times)
{
    const QStringList names = FlightNames(flight);
    const NameIndex files(project.files, &ObservationFile::id);
    std::vector<Candidate> candidates;
    for (const BaselineTask& task : project.tasks) {
        const ObservationFile* rover = task.recordIndex == 0 ? files.Find(task.toFile) : nullptr;
        if (!rover || rover->mode != ObservationMode::Kinematic)
            continue;
        if (const std::size_t covered = CountCovered(task, times))
            candidates.push_back({&task, covered,
                                  names.contains(LowerStem(QFileInfo(ToQString(rover->path)))),
                                  CountCovered(*rover, times) == times.size()});
    }
    return candidates;
}

/// Where any candidate has the property, those without go.
bool Prefer(std::vector<Candidate>& candidates, bool Candidate::*property)
{
    if (std::ranges::none_of(candidates, property))
        return false;
    std::erase_if(candidates, [&](const Candidate& candidate) { return !(candidate.*property); });
    return true;
}

bool HaveOneRover(const std::vector<Candidate>& candidates)
{
    return std::ranges::all_of(candidates, [&](const Candidate& candidate) {
        return candidate.task->toFile == candidates.front().task->toFile;
    });
}

/// Returns the flight's message.
std::string ChooseTask(DroneFlight& flight, std::vector<Candidate> candidates,
                       std::size_t exposures)
{
    constexpr char Ambiguous[] = "存在多个轨迹候选，请在架次管理中指定";
    const auto taskId = [](const Candidate& candidate) { return candidate.task->id; };
    if (std::ranges::count(candidates, flight.taskId, taskId) > 0)
        return {};
    flight.taskId.clear();
    if (candidates.empty())
        return "未找到覆盖曝光时段的动态轨迹任务";
    const bool named = Prefer(candidates, &Candidate::isNamed);
    // Another drone in the air at that time has covered exposures too.
    if (Prefer(candidates, &Candidate::isWhole) && !HaveOneRover(candidates))
        return Ambiguous;
    const auto most = std::ranges::max_element(candidates, {}, &Candidate::covered);
    const bool coversAll = most->covered == exposures;
    if (coversAll && std::ranges::count(candidates, exposures, &Candidate::covered) > 1)
        return Ambiguous;
    flight.taskId = most->task->id;
    return !coversAll ? "已关联覆盖曝光点最多的轨迹"
           : named    ? "按源文件名和曝光时段匹配"
                      : "按唯一曝光时间覆盖匹配";
}

} // namespace

void AddDroneFlights(Project& project, const std::vector<std::string>& mrkPaths, bool autoMatch)
{
    auto& flights = project.droneFlights;
    for (const std::string& given : mrkPaths) {
        const QFileInfo mrk(ToQString(given));
        const std::string path = mrk.absoluteFilePath().toStdString();
        auto flight = std::ranges::find(flights, path, &DroneFlight::mrkPath);
        if (flight == flights.end())
            flight = flights.insert(flight, DroneFlight{path, mrk.absolutePath().toStdString()});
        flight->autoMatchAfterProcessing |= autoMatch;
        MatchFlightTrajectory(project, *flight, ReadFlightMrk(*flight));
    }
}

void MatchFlightTrajectory(const Project& project, DroneFlight& flight,
                           const JqDomain::DjiMrkReadResult& mrk)
{
    if (!mrk.success || mrk.exposures.empty()) {
        flight.message = mrk.message;
    } else if (mrk.invalidLineCount > 0) {
        flight.message = "MRK 存在无法解析的记录，请检查文件";
    } else if (!std::ranges::all_of(mrk.exposures, HasValidTime)) {
        flight.taskId.clear();
        flight.message = "MRK GPS 周或周内秒无效";
    } else {
        const ExposureTimes times = ExposureTimesOf(mrk.exposures);
        flight.message = ChooseTask(flight, FindCandidates(project, flight, times), times.size());
    }
}

ExposureTimes ExposureTimesOf(const std::vector<DjiMrkExposure>& exposures)
{
    ExposureTimes times(exposures.size());
    std::ranges::transform(exposures, times.begin(), ExposureTime);
    return times;
}

std::vector<const BaselineTask*>
FindFlightTasks(const Project& project, const std::string& taskId, ExposureTimes times,
                const std::function<bool(const BaselineTask&)>& canUse)
{
    std::vector<const BaselineTask*> tasks;
    for (const BaselineTask* next = FindBaselineTask(project, taskId); next;) {
        tasks.push_back(next);
        std::erase_if(times, [&](double time) { return Covers(*next, time); });
        next = nullptr;
        std::size_t most = 0;
        for (const BaselineTask& task : project.tasks) {
            if (times.empty() || task.recordIndex != 0 || task.toFile != tasks.front()->toFile ||
                !canUse(task))
                continue;
            if (const std::size_t covered = CountCovered(task, times); covered > most) {
                most = covered;
                next = &task;
            }
        }
    }
    return tasks;
}

JqDomain::DjiMrkReadResult ReadFlightMrk(const DroneFlight& flight)
{
    return JqIO::LocalDjiFlightPhotoKmlFileRepository::ReadMrkFile(flight.mrkPath);
}

QFileInfoList ListFlightPhotos(const DroneFlight& flight)
{
    if (flight.photoDirectory.empty()) // to QDir that is the current folder
        return {};
    return QDir(ToQString(flight.photoDirectory))
        .entryInfoList({"*.jpg", "*.jpeg", "*.tif", "*.tiff"}, QDir::Files, QDir::Name);
}

} // namespace JqService::Gnss
