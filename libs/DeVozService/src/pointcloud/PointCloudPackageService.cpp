#include "pointcloud/PointCloudPackageService.h"

#include "pointcloud/LasSources.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QStandardPaths>

namespace DeVozService {

using namespace JqDomain;
using DeVozIO::CleanCloudPath;
using DeVozIO::IsJlasPath;

namespace {

std::vector<std::string> ExistingFiles(const std::vector<std::string>& paths)
{
    Require(!paths.empty(), "请至少选择一个 LAS、LAZ 或 JLAS 文件。");
    std::vector<std::string> files;
    for (const std::string& path : paths) {
        files.push_back(CleanCloudPath(path));
        Require(QFileInfo(ToQString(files.back())).isFile(), "点云文件不存在：" + files.back());
    }
    return files;
}

void RequirePackable(const std::vector<std::string>& sources, const std::string& output)
{
    for (const std::string& source : sources)
        Require(DeVozIO::IsLasPath(source),
                "多文件合包只能选择 LAS/LAZ，已有 JLAS 请单独打开：" + source);
    Require(!output.empty(), "请选择合并后的 JLAS 输出文件。");
    Require(IsJlasPath(output), "点云集合输出文件必须使用 .jlas后缀。");
    // The suffixes differ, but one may be a link to the other.
    const QFileInfo target(ToQString(output));
    for (const std::string& source : sources)
        Require(QFileInfo(ToQString(source)).canonicalFilePath() != target.canonicalFilePath(),
                "JLAS 输出文件不能覆盖源点云：" + source);
}

} // namespace

PointCloudPackageBuildResult
PointCloudPackageService::OpenOrBuildPackage(const PointCloudPackageBuildRequest& request,
                                             PointCloudPackageProgressCallback progress,
                                             JqShared::CancelCallback canceled)
{
    return Guarded<PointCloudPackageBuildResult>([&]() -> PointCloudPackageBuildResult {
        PointCloudPackageBuildRequest build = request;
        build.sourceFiles = ExistingFiles(request.sourceFiles);
        if (build.sourceFiles.size() == 1 && IsJlasPath(build.sourceFiles[0])) {
            ReportProgress(progress, PointCloudPackageProgress::CheckingSources, 10,
                           "正在检查 JLAS 文件头和空间索引...");
            const PointCloudPackageInfo info = InspectPackage(build.sourceFiles[0]);
            Require(info.valid, info.message);
            return {.success = true, .reused = true, .info = info, .message = info.message};
        }

        RequirePackable(build.sourceFiles, CleanCloudPath(request.outputPath));
        const QString cache = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
        if (build.temporaryDirectory.empty() && !cache.isEmpty())
            build.temporaryDirectory = cache.toStdString() + "/jqc-build";
        return EnsurePackage(build, std::move(progress), std::move(canceled));
    });
}

} // namespace DeVozService
