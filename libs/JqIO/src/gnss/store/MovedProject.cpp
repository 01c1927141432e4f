#include "gnss/store/MovedProject.h"

#include "Errors.h"
#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectPaths.h"
#include "text/Utf8.h"

#include <QFile>

namespace JqIO::Gnss {

using JqDomain::Gnss::Project;

namespace {

bool IsPresentSave(const Project& project, const std::string& path)
{
    bool isSame = false;
    return JqShared::Attempt(nullptr, [&] { isSame = ReadSaveId(path) == project.saveId; }) &&
           isSame;
}

void BindTo(Project& project, const ProjectFolder& place)
{
    const std::string path = place.FilePath().toStdString();
    const std::string from = ProjectFolder(project).Directory().toStdString() + '/';
    const std::string to = place.Directory().toStdString() + '/';
    ResolveProcessingPaths(project, project.projectFilePath, true);
    ResolveProcessingPaths(project, path, false);
    project.projectFilePath = path;
    const auto follow = [&](std::string& cache) {
        if (cache.starts_with(from))
            cache.replace(0, from.size(), to);
    };
    follow(project.workingCachePath);
    for (auto& [asset, cache] : project.independentCaches)
        follow(cache);
}

} // namespace

bool HasMovedAway(const Project& project)
{
    if (project.saveId.empty() || QFile::exists(ToQString(project.projectFilePath)))
        return false;
    const ProjectFolder folder(project);
    return !QFile::exists(folder.Path(folder.IndexName())) || !JqShared::Attempt(nullptr, [&] {
        CheckSingleProjectInFolder(project.projectFilePath);
    });
}

void FollowMovedProject(Project& project, const std::string& path)
{
    const ProjectFolder place(path);
    if (place.FilePath() == ProjectFolder(project).FilePath())
        ThrowRuntimeError("找不到工程文件：" + place.FilePath() +
                          "。工程文件夹或工程文件可能已改名、移动，或所在磁盘已断开。"
                          "未保存，也未改动任何文件。请改回原名或重新连接磁盘后再保存；"
                          "也可以用“另存为”选中工程文件现在的位置。");
    if (!QFile::exists(place.FilePath()))
        return;
    Require(IsPresentSave(project, path),
            "原工程文件夹已不在原处，不能用本窗口的内容替换另一个工程。请另存到新的文件夹。");
    BindTo(project, place);
}

} // namespace JqIO::Gnss
