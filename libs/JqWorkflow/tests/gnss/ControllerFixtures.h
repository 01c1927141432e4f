#pragma once

#include "gnss/GnssProjectController.h"
#include "gnss/LocalFrame.h"
#include "gnss/Matrix3.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/quality/RawObservationChecks.h"

#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using namespace JqTest;
using Controller = JqWorkflow::GnssProjectController;

inline Controller ControllerOf(Project project)
{
    Controller controller;
    JqWorkflow::OpenedProject opened{.success = true, .project = std::move(project)};
    opened.observationQuality = JqAlgorithm::Gnss::CheckRawObservations(opened.project);
    opened.processingQuality = JqAlgorithm::Gnss::EvaluateObservationQuality(opened.project);
    EXPECT_TRUE(controller.AcceptOpenedProject(std::move(opened), controller.Revision()));
    return controller;
}

inline AdjustmentResult Computed(const Controller& controller, AdjustmentMode mode)
{
    auto result = Controller::RunAdjustment(controller.Project(), mode, controller.Revision());
    EXPECT_TRUE(result.valid) << result.message;
    return result;
}

inline void Adjust(Controller& controller, AdjustmentMode mode)
{
    EXPECT_TRUE(controller.AcceptResult(Computed(controller, mode)));
}

/// The latest line of the change log, without its time.
inline std::string LastChange(const Controller& controller)
{
    return controller.Project().history.back().substr(22);
}

/// What a run of the task would give.
inline BaselineProcessingResult SolutionOf(const Project& project, BaselineTask task,
                                           const Baseline& solution = GoodSolution())
{
    Solve(task, solution);
    BaselineProcessingResult result;
    result.success = true;
    result.taskId = task.id;
    result.solution = task.result;
    result.inputSignature = JqService::Gnss::TaskInputSignature(project, task);
    if (task.recordIndex > 0) {
        using JqAlgorithm::Gnss::operator+;
        const ObservationFile base = JqService::Gnss::ResolveStationCoordinate(
            project, *JqAlgorithm::Gnss::FindObservationFile(project, task.fromFile),
            &result.solution.ppkBaseCoordinateSource);
        result.solution.observationMode = "PpkPoint";
        result.solution.ppkBaseGeodetic =
            JqAlgorithm::Gnss::ToGeodetic(base.position, project.sourceEllipsoid);
        result.hasPointCoordinate = true;
        std::tie(result.pointLatitude, result.pointLongitude, result.pointHeight) =
            std::tuple_cat(JqAlgorithm::Gnss::ToGeodetic(base.position + result.solution.delta,
                                                         project.sourceEllipsoid));
    }
    return result;
}

inline std::vector<BaselineProcessingResult> SolutionsOf(const Project& project)
{
    std::vector<BaselineProcessingResult> results;
    for (const BaselineTask& task : project.tasks)
        results.push_back(SolutionOf(project, task));
    return results;
}

/// A controller whose project is on disk, with all its tasks solved.
struct SolvedSurvey {
    explicit SolvedSurvey(std::vector<ObservationFile> files)
        : disk(std::move(files)), controller(ControllerOf(disk.project))
    {
        EXPECT_TRUE(controller.ApplyObservationImport(disk.project, controller.Revision(), false))
            << controller.LastError();
        EXPECT_TRUE(
            controller.AcceptBatchResults(SolutionsOf(controller.Project()), controller.Revision()))
            << controller.LastError();
    }

    /// Such as "A-B A-K1".
    std::string currentTasks() const
    {
        std::string list;
        for (const BaselineTask& task : controller.Project().tasks) {
            if (task.current)
                list += (list.empty() ? "" : " ") + task.from + "-" + task.to;
        }
        return list;
    }

    Project saved() const
    {
        return JqIO::Gnss::ProjectFromJson(controller.Project().projectFilePath).project;
    }

    ProjectOnDisk disk;
    Controller controller;
};
