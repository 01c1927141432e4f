#pragma once

#include "flightlayers/FlightLayerRecords.h"
#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"

#include <QStringList>

// The one package that holds all tiles of a drone project.
namespace DeVozWorkflow {

/// In the tiles' folder, and named after it.
QString OwnPackagePath(const JqDomain::TerraProjectDiscoveryResult& project);

/// The existing packages that could be meant: one of the folder's name, else all.
QStringList PackageCandidates(const JqDomain::TerraProjectDiscoveryResult& project);

struct [[nodiscard]] DirectoryPackage {
    bool success = false;
    bool canceled = false;
    std::string message; // how it was had, or why not
    JqDomain::PointCloudPackageInfo info;
    JqDomain::PointCloudPackageQueryResult overview;
};

struct DirectoryPackageRequest {
    std::string existing; // may be empty
    /// For when that doesn't open. Another package may be all that is left of other data.
    JqDomain::PointCloudPackageBuildRequest build;
};

/// An existing package is not compared with the tiles.
DirectoryPackage OpenDirectoryPackage(const DirectoryPackageRequest& request,
                                      const JqDomain::FlightLayerProgressCallback& progress,
                                      const JqShared::CancelCallback& canceled);

} // namespace DeVozWorkflow
