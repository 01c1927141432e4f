#include "gnss/flights/DronePhotoPositions.h"

#include "ErrorText.h"
#include "FindRecord.h"
#include "coordinates/TargetPlaneTransform.h"
#include "drone/GimbalRotation.h"
#include "drone/PhotoNotes.h"
#include "gnss/LocalFrame.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/PpkTrajectories.h"
#include "gnss/flights/CameraTrajectory.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/flights/DronePhotoStatus.h"
#include "gnss/observations/ObservationFileReader.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "text/NameList.h"
#include "text/Utf8.h"

#include <map>
#include <set>
#include <span>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqDomain::DjiMrkExposure;
using JqDomain::DjiMrkReadResult;

namespace {

/// The original among its copies. Nothing for the photos of several lenses.
std::optional<std::size_t> OnlyPhoto(const FlightPhotos& flight,
                                     const std::vector<std::size_t>& taken)
{
    const auto nameOf = [&](std::size_t photo) {
        const std::string name = QFileInfo(flight.paths[photo]).completeBaseName().toStdString();
        return std::string(JqAlgorithm::NameWithoutCopyMark(name));
    };
    const std::size_t original = *std::ranges::min_element(
        taken, {}, [&](std::size_t photo) { return flight.paths[photo].size(); });
    return std::ranges::count(taken, nameOf(original), nameOf) == std::ssize(taken)
               ? std::optional(original)
               : std::nullopt;
}

void TakePose(DronePhoto& photo, JqDomain::DjiGimbalAngles angles)
{
    if (!angles.valid)
        return;
    JqAlgorithm::ApplyDualLensYawOffset(photo.key, angles);
    photo.hasPose = true;
    photo.yaw = angles.yaw;
    photo.pitch = angles.pitch;
    photo.roll = angles.roll;
}

const char* SolutionText(int status)
{
    if (status == 1)
        return "固定解；照片精度待检核";
    return status == 2 ? "浮点解；照片精度待检核" : "两侧解状态不一致或非固定；照片精度待检核";
}

using Trajectories = std::vector<const CameraTrajectory*>;

/// On the first that covers the exposure, but rather on one that is fixed there; else with the
/// first one's fault.
CameraFix Locate(const DjiMrkExposure& exposure, const Trajectories& trajectories)
{
    CameraFix best = trajectories.front()->Locate(exposure);
    for (std::size_t i = 1; i < trajectories.size() && best.status != 1; ++i) {
        const CameraFix camera = trajectories[i]->Locate(exposure);
        if (!camera.fault && (best.fault || camera.status == 1))
            best = camera;
    }
    return best;
}

/// One computation over some flights, with the tasks and settings of a project. Throws the user's
/// message.
class PhotoComputation {
public:
    PhotoComputation(const Project& project, JqShared::CancelCallback cancel,
                     DronePhotoProgressCallback progress)
        : m_project(project), m_toPlane(project.projection), m_cancel(std::move(cancel)),
          m_report(std::move(progress))
    {
    }

    /// Computes the flights that are `chosen`, or all. The others are needed to tell whose photos
    /// are whose.
    void Run(std::span<DroneFlight> flights, const std::set<std::size_t>& chosen = {})
    {
        m_progress.flightCount = int(flights.size());
        Report("统计曝光记录");
        std::vector<DjiMrkReadResult> exposures;
        for (DroneFlight& flight : flights) {
            StopIfCanceled();
            exposures.push_back(ReadFlightMrk(flight));
            m_progress.exposureCount += int(exposures.back().exposures.size());
            MatchFlightTrajectory(m_project, flight, exposures.back());
        }
        std::vector<FlightPhotos> photos;
        for (std::size_t i = 0; i < flights.size(); ++i) {
            photos.push_back({ToQString(flights[i].mrkPath), exposures[i].exposures});
            for (const QFileInfo& photo : ListFlightPhotos(flights[i]))
                photos.back().paths << photo.absoluteFilePath();
        }
        PairPhotosOfFlights(photos, m_cancel);
        for (std::size_t i = 0; i < flights.size(); ++i) {
            if (chosen.empty() || chosen.contains(i))
                RunFlight(flights[i], exposures[i], photos[i]);
            std::erase_if(m_trajectories, [&](const auto& known) {
                return std::ranges::count(flights.subspan(i + 1), known.first,
                                          &DroneFlight::taskId) == 0;
            });
        }
    }

private:
    using Level = DronePhotoProgress::Level;

    void RunFlight(DroneFlight& flight, const DjiMrkReadResult& mrk, const FlightPhotos& photos)
    {
        StopIfCanceled();
        m_progress.currentFlight = flight.mrkPath;
        m_progress.currentFlightExposures = int(mrk.exposures.size());
        m_progress.currentFlightProcessed = 0;
        Report("匹配架次", "开始架次：" + flight.mrkPath);

        const Level outcome = ComputeFlight(flight, mrk, photos);
        ++m_progress.processedFlights;
        m_progress.completedFlights += outcome == Level::Information;
        m_progress.skippedFlights += outcome == Level::Warning;
        m_progress.failedFlights += outcome == Level::Error;
        Report("架次完成", flight.mrkPath + "：" + flight.message, outcome);
    }

    /// A warning for a flight that is skipped, an error for one that fails.
    Level ComputeFlight(DroneFlight& flight, const DjiMrkReadResult& mrk,
                        const FlightPhotos& photos)
    {
        if (!mrk.success || mrk.invalidLineCount > 0)
            return Level::Error;
        if (flight.taskId.empty())
            return Level::Warning;
        DroneFlight computed = flight;
        computed.photos.clear();
        for (const DjiMrkExposure& exposure : mrk.exposures)
            computed.photos.push_back({.key = exposure.serial, .gps = ExposureTime(exposure)});
        const std::string signature = DronePhotoInputSignature(m_project, computed);
        if (signature.empty()) {
            flight.message = DroneFlightStatusText(m_project, flight);
            return Level::Warning;
        }
        Report("读取轨迹");
        const Trajectories trajectories = ReadTrajectories(computed);
        if (trajectories.empty()) {
            flight.message = "轨迹为空或时标重复、倒退，未计算照片";
            return Level::Error;
        }
        Report("匹配照片");
        if (!photos.pairs) { // nor would the old positions be right
            flight.photos.clear();
            flight.message = UnpairedPhotosText;
            return Level::Error;
        }
        Report("计算照片");
        int uncovered = 0, misplaced = 0;
        for (std::size_t i = 0; i < mrk.exposures.size(); ++i) {
            StopIfCanceled();
            const CameraFix camera = Locate(mrk.exposures[i], trajectories);
            uncovered += camera.fault != nullptr;
            misplaced += ComputePhoto(computed.photos[i], photos, photos.pairs->photos[i], camera) >
                         JqAlgorithm::MostDistanceFromOwnPlace;
            Count(computed.photos[i]);
        }
        ReportWithoutPhotos(computed.photos);
        flight.photos = std::move(computed.photos);
        flight.signature = signature;
        flight.message = "照片计算完成";
        const auto addCount = [&](std::size_t count, const char* what) {
            if (count > 0)
                flight.message += "，" + std::to_string(count) + what;
        };
        addCount(uncovered, " 个曝光点没有轨迹数据");
        addCount(photos.pairs->withoutExposure.size(), " 张照片没有对应的曝光记录");
        addCount(photos.pairs->unclear.size(), " 张照片无法确定是哪一次曝光拍的");
        addCount(misplaced, " 张照片的计算位置远离照片自带的位置，请核实轨迹和基站坐标");
        const std::string advice = AdviceOnSecondFolder(photos);
        flight.message += advice.empty() ? "" : "。" + advice;
        if (misplaced > 0 || !advice.empty() || !photos.pairs->withoutExposure.empty() ||
            !photos.pairs->unclear.empty())
            Report("计算照片", flight.mrkPath + "：" + flight.message, Level::Warning);
        return Level::Information;
    }

    /// The flight's own first. Nothing when that one can't be used.
    Trajectories ReadTrajectories(const DroneFlight& flight)
    {
        Trajectories trajectories;
        for (const BaselineTask* task : FindSolvedFlightTasks(m_project, flight)) {
            const CameraTrajectory& trajectory = Trajectory(*task);
            if (trajectory.IsUsable()) {
                trajectories.push_back(&trajectory);
                WarnOfChangedBase(*task);
            } else if (trajectories.empty()) {
                return {};
            }
        }
        return trajectories;
    }

    /// Its position was read when it was imported, and may have been corrected in the file since.
    void WarnOfChangedBase(const BaselineTask& task)
    {
        const auto* base =
            JqShared::FindRecord(m_project.files, &ObservationFile::id, task.fromFile);
        if (!m_report || !base || !m_checkedBases.insert(base->id).second)
            return;
        const std::string now = JqIO::Gnss::ComputeFileFingerprint(base->path, m_cancel);
        if (!now.empty() && now != base->fingerprint)
            Report("读取轨迹",
                   base->path + "：基站文件在导入之后改动过，照片仍按导入时的基站坐标计算。"
                                "要采用改动，请重新导入这个文件，再计算一次",
                   Level::Warning);
    }

    const CameraTrajectory& Trajectory(const BaselineTask& task)
    {
        if (!m_trajectories.contains(task.id))
            m_trajectories.try_emplace(
                task.id, JqIO::Gnss::ReadPpkTrajectory(FindTaskTrajectoryFile(task), m_cancel),
                m_project.sourceEllipsoid);
        return m_trajectories.at(task.id);
    }

    /// Returns how far that is from where the photo says that it was taken.
    double ComputePhoto(DronePhoto& photo, const FlightPhotos& flight,
                        const std::vector<std::size_t>& taken, const CameraFix& camera) const
    {
        const auto only = taken.empty() ? std::nullopt : OnlyPhoto(flight, taken);
        if (!only) {
            photo.message = !taken.empty()                  ? "照片序号重复"
                            : flight.pairs->unclear.empty() ? "照片缺失"
                                                            : "没有能确定的照片";
            return 0;
        }
        photo.path = flight.paths[*only].toStdString();
        const auto& record = flight.records[*only];
        TakePose(photo, record);

        photo.message = camera.fault ? camera.fault : SolutionText(camera.status);
        if (camera.fault)
            return 0;
        photo.status = camera.status;
        photo.sourceCartesian = camera.position;
        photo.sourceGeodetic = camera.geodetic;
        photo.coordinate = ToTriple(m_toPlane(ToPoint(camera.position)));
        photo.valid = photo.hasSourceCoordinate = true;
        return JqAlgorithm::DistanceFromOwnPlace(photo.sourceGeodetic[0], photo.sourceGeodetic[1],
                                                 record);
    }

    /// One message for each reason, as many photos may have been deleted.
    void ReportWithoutPhotos(const std::vector<DronePhoto>& exposures)
    {
        std::map<std::string, std::vector<std::string>> keys;
        for (const DronePhoto& exposure : exposures)
            if (exposure.path.empty())
                keys[exposure.message].push_back(exposure.key);
        for (const auto& [reason, all] : keys)
            Report("计算照片",
                   m_progress.currentFlight + " / " + JqShared::ListNames(all, "个") + "：" +
                       reason,
                   Level::Error);
    }

    /// Every photo that isn't fixed is logged; of the others every 25th moves the bar.
    void Count(const DronePhoto& photo)
    {
        ++m_progress.processedExposures;
        const int done = ++m_progress.currentFlightProcessed;
        ++(photo.valid ? m_progress.positionedPhotos : m_progress.failedPhotos);
        m_progress.fixedPhotos += photo.status == 1;
        m_progress.floatPhotos += photo.status == 2;
        if (photo.status != 1 && !photo.path.empty())
            Report("计算照片", m_progress.currentFlight + " / " + photo.path + "：" + photo.message,
                   photo.valid ? Level::Warning : Level::Error);
        else if (done % 25 == 0 || done == m_progress.currentFlightExposures)
            Report("计算照片");
    }

    void Report(const char* phase, std::string message = {}, Level level = Level::Information)
    {
        m_progress.phase = phase;
        m_progress.message = std::move(message);
        m_progress.level = level;
        if (m_report)
            m_report(m_progress);
    }

    void StopIfCanceled() const { JqShared::ThrowIfCanceled(m_cancel, "照片计算已取消"); }

    const Project& m_project;
    JqAlgorithm::TargetPlaneTransform m_toPlane;
    JqShared::CancelCallback m_cancel;
    DronePhotoProgressCallback m_report;
    DronePhotoProgress m_progress;
    std::map<std::string, CameraTrajectory> m_trajectories; // of tasks that flights still need
    std::set<std::string> m_checkedBases;
};

/// The stored camera positions hold for any target plane, but only on their own ellipsoid.
bool CanReproject(const DroneFlight& flight, const Project& before, const Project& after)
{
    const auto& old = before.sourceEllipsoid;
    const auto& now = after.sourceEllipsoid;
    return old.semiMajorAxis == now.semiMajorAxis &&
           old.inverseFlattening == now.inverseFlattening &&
           std::ranges::all_of(flight.photos, [](const DronePhoto& photo) {
               return !photo.valid || photo.hasSourceCoordinate;
           });
}

void Reproject(DroneFlight& flight, const Project& after, const std::string& signature)
{
    const auto toPlane = JqAlgorithm::MakeTargetPlaneTransform(after.projection);
    for (DronePhoto& photo : flight.photos)
        if (photo.valid)
            photo.coordinate = ToTriple(toPlane(ToPoint(photo.sourceCartesian)));
    flight.signature = signature;
}

} // namespace

std::string ComputeDronePhotoPositions(Project& project, const JqShared::CancelCallback& cancel,
                                       const DronePhotoProgressCallback& progress)
{
    return JqShared::ErrorTextOf(
        [&] { PhotoComputation(project, cancel, progress).Run(project.droneFlights); });
}

std::string RefreshDronePhotosAfterSettingsChange(const Project& before, Project& after)
{
    const std::string error = JqShared::ErrorTextOf([&] {
        DroneSignatureCache cache;
        std::vector<DroneFlight> flights = after.droneFlights;
        std::set<std::size_t> toCompute;
        for (std::size_t i = 0; i < std::min(flights.size(), before.droneFlights.size()); ++i) {
            const DroneFlight& old = before.droneFlights[i];
            if (old.photos.empty() || !IsDronePhotoResultCurrent(before, old, &cache))
                continue;
            const std::string signature = DronePhotoInputSignature(after, flights[i], &cache);
            if (signature.empty())
                ThrowRuntimeError(DroneFlightStatusText(after, flights[i]));
            if (CanReproject(flights[i], before, after))
                Reproject(flights[i], after, signature);
            else
                toCompute.insert(i);
        }
        if (!toCompute.empty()) {
            std::vector<DroneFlight> computed = after.droneFlights;
            PhotoComputation(after, {}, {}).Run(computed, toCompute);
            for (const std::size_t i : toCompute) {
                Require(IsDronePhotoResultCurrent(after, computed[i], &cache), computed[i].message);
                flights[i] = std::move(computed[i]);
            }
        }
        after.droneFlights = std::move(flights);
    });
    return error.empty() ? error : "照片坐标自动更新失败：" + error;
}

} // namespace JqService::Gnss
