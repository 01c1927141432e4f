#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

#include <QByteArray>

// The JSON text of a package: its coordinate reference, its sources and its levels.
namespace DeVozIO {

QByteArray BuildPackageMetadata(const JqDomain::PointCloudPackageInfo& info);

/// Fills those three parts of `info`. Throws when the text is no JSON object.
void ReadPackageMetadata(const QByteArray& json, JqDomain::PointCloudPackageInfo& info);

} // namespace DeVozIO
