// Drone flights and their photos.
#include "gnss/GnssProjectController.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/flights/FlightBases.h"

namespace JqWorkflow {

using namespace JqDomain::Gnss;

std::string GnssProjectController::ImportDroneFlight(const std::vector<std::string>& mrkPaths)
{
    return Edit([&](ProjectRecord& project) {
        JqService::Gnss::AddDroneFlights(project, mrkPaths, false);
        return Change{"导入无人机架次", Reach::Nothing};
    });
}

std::string GnssProjectController::SetFlightTrajectory(std::size_t flight,
                                                       const std::string& taskId,
                                                       const std::string& photoDirectory)
{
    return Edit([&](ProjectRecord& project) {
        Require(flight < project.droneFlights.size(), "架次不存在");
        Require(taskId.empty() || JqAlgorithm::Gnss::FindBaselineTask(project, taskId),
                "轨迹任务不存在");
        DroneFlight& edited = project.droneFlights[flight];
        if (edited.taskId != taskId || edited.photoDirectory != photoDirectory)
            edited.signature.clear();
        edited.taskId = taskId;
        edited.photoDirectory = photoDirectory;
        return Change{"修改架次关联", Reach::Nothing};
    });
}

std::string GnssProjectController::RemoveDroneFlight(std::size_t flight)
{
    return Edit([&](ProjectRecord& project) {
        Require(flight < project.droneFlights.size(), "架次不存在");
        project.droneFlights.erase(project.droneFlights.begin() + std::ptrdiff_t(flight));
        return Change{"移除无人机架次", Reach::Nothing};
    });
}

std::string GnssProjectController::CheckDronePhotoInputs(Ids& taskIds) const
{
    return JqService::Gnss::PrepareDronePhotoComputation(m_project, taskIds);
}

bool GnssProjectController::SaveDronePhotos(const ProjectRecord& computed, std::uint64_t revision)
{
    return KeepAtRevision(revision, [&](ProjectRecord& project) {
        project.droneFlights = computed.droneFlights;
        return Change{"更新照片坐标成果", Reach::Nothing, Saving::Later};
    });
}

std::vector<std::string> GnssProjectController::RoughBaseWarnings() const
{
    const AdjustmentResult* latest = LatestResult();
    const bool isHeld = latest && latest->mode != AdjustmentMode::Free;
    return JqService::Gnss::WarnOfRoughBases(m_project, isHeld ? latest : nullptr);
}

DronePhotoFlags GnssProjectController::DronePhotoState() const
{
    return JqService::Gnss::DronePhotoState(m_project, &m_droneSignatures);
}

std::string GnssProjectController::FlightStatusText(const DroneFlight& flight) const
{
    return JqService::Gnss::DroneFlightStatusText(m_project, flight, &m_droneSignatures);
}

} // namespace JqWorkflow
