#pragma once

#include "gnss/GnssProcessingService.h"
#include "gnss/RealWorker.h"
#include "gnss/SimulatedSurvey.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/store/ProjectCaches.h"

#include <QDir>
#include <gmock/gmock.h>

/// A project that Bastolin's services work on with the real worker process.
class SurveyJob : public testing::Test {
protected:
    using Service = JqService::GnssProcessingService;

    SurveyJob()
    {
        QDir().mkdir(folder.path("工程"));
        JqIO::Gnss::AttachWorkingCache(project, folder.utf8Path("工程/控制网.vezevo"));
    }

    void keepOnePair()
    {
        std::erase_if(survey.stations, [](const auto& station) { return station.first > "GP02"; });
    }

    void import(const std::vector<std::string>& paths)
    {
        const std::string error = Service::Import(project, paths);
        if (!error.empty())
            throw std::runtime_error(error);
    }

    void importSurvey() { import(survey.writeTo(folder.path("观测"))); }

    JqDomain::Gnss::BaselineTask& task() { return project.tasks.at(0); }
    JqDomain::Gnss::BaselineProcessingResult solve()
    {
        return Service::Process(project, task().id);
    }

    double errorOf(const JqDomain::Gnss::Baseline& solution) const
    {
        return survey.errorOf(solution.from, solution.to, solution.delta);
    }

    static void store(JqDomain::Gnss::BaselineTask& task,
                      const JqDomain::Gnss::BaselineProcessingResult& result)
    {
        task.result = result.solution;
        task.hasResult = task.current = true;
        task.inputSignature = result.inputSignature;
        task.outputDirectory = result.directoryPath;
        task.outputDirectoryHandle = result.directory;
    }

    void solveAll()
    {
        for (auto& each : project.tasks) {
            const auto result = Service::Process(project, each.id);
            ASSERT_TRUE(result.success) << each.from << '-' << each.to << ": " << result.message;
            store(each, result);
        }
        JqService::Gnss::RebuildBaselineTasks(project);
    }

    JqTest::RealWorker worker;
    JqTest::TempFolder folder;
    JqTest::SimulatedSurvey survey;
    JqDomain::Gnss::Project project;
};
