#pragma once

#include "TestFiles.h"
#include "gnss/TaskProject.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectFile.h"

#include <gtest/gtest.h>

/// A project in a folder of its own, whose files are cached and share one navigation file.
class ProjectOnDisk {
public:
    explicit ProjectOnDisk(std::vector<JqDomain::Gnss::ObservationFile> files)
    {
        JqIO::Gnss::AttachWorkingCache(project, folder.utf8Path("网.vezevo"));
        const std::string navigation = folder.utf8Path("raw/day.24p");
        project.cachedFiles[navigation] = "nav-cache";
        addAsset("nav-cache", "navigation");
        for (auto& file : files) {
            file.path = folder.utf8Path("raw/") + file.name;
            file.navigation = {navigation};
            addAsset(file.cacheId, "observations");
        }
        project.files = std::move(files);
        JqService::Gnss::RebuildBaselineTasks(project);
    }

    JqDomain::Gnss::Project savedAndOpened() const
    {
        EXPECT_EQ(JqIO::Gnss::WriteProject(project.projectFilePath, project), "");
        auto opened = JqIO::Gnss::ProjectFromJson(project.projectFilePath);
        EXPECT_TRUE(opened.success) << opened.message;
        JqService::Gnss::RefreshTasksOnOpen(opened.project, true);
        return opened.project;
    }

    JqTest::TempFolder folder;
    JqDomain::Gnss::Project project;

private:
    void addAsset(const std::string& id, const std::string& kind) const
    {
        JqIO::Gnss::CacheDatabase cache(project.workingCachePath,
                                        JqIO::Gnss::CacheDatabase::Scratch());
        cache.WriteBlock(id, kind, {.data = "made up"});
        cache.WriteAssetMetadata(
            id, {{"codec", "demo5-b34L-fields-v1-nf4-ex3"}, {"hcnImportVersion", 2}});
    }
};
