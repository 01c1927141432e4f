#include "flightlayers/DirectoryPackage.h"

#include "flightlayers/FlightLayerWatch.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QDir>

namespace Terrolan {

using namespace JqDomain;

QString ownPackagePath(const TerraProjectDiscoveryResult& project)
{
    const QDir folder(ToQString(project.projectRoot));
    return folder.filePath((folder.isRoot() ? "点云集合" : folder.dirName()) + ".jlas");
}

QStringList packageCandidates(const TerraProjectDiscoveryResult& project)
{
    QStringList existing;
    for (const std::string& path : project.jlasFiles)
        if (QFileInfo(ToQString(path)).isFile())
            existing << ToQString(path);
    const QString ending = '/' + QFileInfo(ownPackagePath(project)).fileName();
    for (const Qt::CaseSensitivity letterCase : {Qt::CaseSensitive, Qt::CaseInsensitive})
        for (const QString& path : existing)
            if (path.endsWith(ending, letterCase))
                return {path};
    return existing;
}

DirectoryPackage OpenDirectoryPackage(const DirectoryPackageRequest& request,
                                      const FlightLayerProgressCallback& progress,
                                      const JqShared::CancelCallback& canceled)
{
    return Guarded<DirectoryPackage>([&] {
        constexpr auto Stage = FlightLayerAnalysisStage::SamplePointCloud;
        const DeVozIO::FlightLayerWatch watch{progress, canceled};
        const DeVozWorkflow::PointCloudPackageWorkflow packages;
        DirectoryPackage package{.message = "已直接加载目录中的现有 JLAS，未校验或转换 LAS。",
                                 .info = packages.InspectPackage(request.existing)};
        const int opened = package.info.valid ? 10 : 85;
        if (!package.info.valid) {
            const auto built = DeVozIO::Succeeded(
                packages.EnsurePackage(request.build, watch.Within(Stage, 0, opened), canceled));
            package = {.message = built.message, .info = built.info};
        }
        const PointCloudPackageInfo& all = package.info;
        package.overview =
            DeVozIO::Succeeded(packages.Query({.packagePath = all.path,
                                               .minX = all.minX,
                                               .maxX = all.maxX,
                                               .minY = all.minY,
                                               .maxY = all.maxY,
                                               .maxPoints = 350000},
                                              watch.Within(Stage, opened, 100 - opened), canceled));
        Require(!package.overview.points.empty(), package.overview.message);
        package.success = true;
        return package;
    });
}

} // namespace Terrolan
