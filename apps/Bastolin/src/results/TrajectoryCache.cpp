#include "results/TrajectoryCache.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

TrajectoryCache::Sources TrajectoryCache::Sources::of(const Project& project)
{
    Sources sources{{}, project.projection, project.sourceEllipsoid};
    for (const BaselineTask& task : project.tasks)
        if (HasCurrentResult(task) && (task.recordIndex != 0 || IsTrajectorySolution(task.result)))
            sources.solutions.insert(
                sources.solutions.end(),
                {task.id, task.inputSignature, task.outputDirectory, task.outputVersion});
    return sources;
}

void TrajectoryCache::update(const JqWorkflow::GnssProjectController& controller)
{
    if (m_sources != Sources::of(controller.Project()))
        adopt(controller.Project(), controller.LoadPpkTrajectories());
}

void TrajectoryCache::adopt(const Project& project, Trajectories trajectories)
{
    m_sources = Sources::of(project);
    replace(std::move(trajectories));
}

void TrajectoryCache::clear()
{
    m_sources.reset();
    replace({});
}

void TrajectoryCache::replace(Trajectories trajectories)
{
    if (trajectories.empty() && m_trajectories.empty())
        return; // the picture of a network without any needn't be made anew
    m_trajectories = std::move(trajectories);
    ++m_generation;
}

} // namespace DuVazuVa
