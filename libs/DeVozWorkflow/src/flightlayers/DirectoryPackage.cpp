#include "flightlayers/DirectoryPackage.h"

#include "flightlayers/FlightLayerWatch.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace DeVozWorkflow {

using namespace JqDomain;

QString OwnPackagePath(const TerraProjectDiscoveryResult& project)
{
    return DeVozIO::FolderPackagePath(ToQString(project.projectRoot));
}

QStringList PackageCandidates(const TerraProjectDiscoveryResult& project)
{
    QStringList existing;
    for (const std::string& path : project.jlasFiles)
        if (QFileInfo(ToQString(path)).isFile())
            existing << ToQString(path);
    const QString ending = '/' + QFileInfo(OwnPackagePath(project)).fileName();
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
        using Packages = PointCloudPackageWorkflow;
        DirectoryPackage package{.message = "已直接加载目录中的现有 JLAS，未校验或转换 LAS。",
                                 .info = Packages::InspectPackage(request.existing)};
        const int opened = package.info.valid ? 10 : 85;
        if (!package.info.valid) {
            const auto built = DeVozIO::Succeeded(
                Packages::EnsurePackage(request.build, watch.Within(Stage, 0, opened), canceled));
            package = {.message = built.message, .info = built.info};
        }

        const PointCloudPackageQueryRequest query{.packagePath = package.info.path,
                                                  .maxPoints = 350000};
        package.overview = DeVozIO::Succeeded(
            Packages::Query(query.Over(package.info.Bounds().Range()),
                            watch.Within(Stage, opened, 100 - opened), canceled));
        Require(!package.overview.points.empty(), package.overview.message);
        package.success = true;
        return package;
    });
}

} // namespace DeVozWorkflow
