#include "gnss/flights/DroneFlights.h"

#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"
#include "gnss/GpsTime.h"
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

struct Candidates {
    std::vector<std::string> taskIds;
    bool named = false;
};

Candidates FindCandidates(const Project& project, const DroneFlight& flight,
                          const std::vector<DjiMrkExposure>& exposures)
{
    constexpr double ToleranceSeconds = 0.001;
    const auto [first, last] = std::ranges::minmax(exposures, {}, ExposureTime);
    const QStringList names = FlightNames(flight);
    std::map<std::string_view, bool> rovers; // file id -> is named like the flight
    for (const ObservationFile& file : project.files)
        if (file.mode == ObservationMode::Kinematic)
            rovers[file.id] = names.contains(LowerStem(QFileInfo(ToQString(file.path))));

    Candidates others;
    Candidates named{.named = true};
    for (const BaselineTask& task : project.tasks) {
        if (task.recordIndex != 0 || !rovers.contains(task.toFile) ||
            task.startGps > ExposureTime(first) + ToleranceSeconds ||
            task.endGps < ExposureTime(last) - ToleranceSeconds)
            continue;
        (rovers[task.toFile] ? named : others).taskIds.push_back(task.id);
    }
    return named.taskIds.empty() ? others : named;
}

/// Returns the flight's message.
std::string ChooseTask(DroneFlight& flight, const Candidates& candidates)
{
    if (std::ranges::count(candidates.taskIds, flight.taskId) > 0)
        return {};
    flight.taskId.clear();
    if (candidates.taskIds.empty())
        return "未找到覆盖曝光时段的动态轨迹任务";
    if (candidates.taskIds.size() > 1)
        return "存在多个轨迹候选，请在架次管理中指定";
    flight.taskId = candidates.taskIds.front();
    return candidates.named ? "按源文件名和曝光时段匹配" : "按唯一曝光时间覆盖匹配";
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
        flight.message = ChooseTask(flight, FindCandidates(project, flight, mrk.exposures));
    }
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
