#include "gnss/baselines/PpkTrajectories.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "text/Utf8.h"

#include <QFile>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

constexpr char CanceledText[] = "打开已取消";

std::vector<TrajectoryEpoch> ReadOnTargetPlane(const Project& project, const std::string& path,
                                               const JqShared::CancelCallback& cancel)
{
    auto epochs = JqIO::Gnss::ReadPpkTrajectory(path, cancel);
    const auto toPlane = JqAlgorithm::MakeTargetPlaneTransform(project.projection);
    for (TrajectoryEpoch& epoch : epochs) {
        JqShared::ThrowIfCanceled(cancel, CanceledText);
        const auto point = toPlane({epoch.x, epoch.y, epoch.z});
        epoch.x = point.x;
        epoch.y = point.y;
        epoch.z = point.z;
    }
    return epochs;
}

} // namespace

std::string FindTaskTrajectoryFile(const BaselineTask& task)
{
    if (task.outputDirectory.empty())
        return {};
    const std::string stem =
        task.outputDirectory + "/" + (task.outputKey.empty() ? "" : task.outputKey + ".");
    if (QFile::exists(ToQString(stem + "trajectory.pos")))
        return stem + "trajectory.pos";
    // A record point's solution file holds that point alone.
    if (IsTrajectorySolution(task.result) && QFile::exists(ToQString(stem + "solution.pos")))
        return stem + "solution.pos";
    return {};
}

std::vector<PpkTrajectory> LoadPpkTrajectories(const Project& project,
                                               const JqShared::CancelCallback& cancel)
{
    std::vector<PpkTrajectory> trajectories;
    std::set<std::pair<std::string_view, std::string_view>> loaded;
    for (const BaselineTask& task : project.tasks) {
        JqShared::ThrowIfCanceled(cancel, CanceledText);
        const bool moves = IsTrajectorySolution(task.result) || task.recordIndex != 0;
        if (!HasCurrentResult(task) || !moves || loaded.contains({task.fromFile, task.toFile}))
            continue;
        const ObservationFile* rover = FindObservationFile(project, task.toFile);
        const std::string path = FindTaskTrajectoryFile(task);
        if (!rover || path.empty())
            continue;
        PpkTrajectory trajectory{task.id, rover->id, rover->name};
        if (JqShared::Attempt(&trajectory.error, [&] {
                trajectory.epochs = ReadOnTargetPlane(project, path, cancel);
            }))
            loaded.emplace(task.fromFile, task.toFile);
        trajectories.push_back(std::move(trajectory));
    }
    return trajectories;
}

} // namespace JqService::Gnss
