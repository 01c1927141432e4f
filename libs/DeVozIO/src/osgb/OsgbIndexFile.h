#pragma once

#include "jobs/Progress.h"
#include "osgb/ObliqueIndexData.h"

#include <QString>

// The index of an oblique model: what goes into it, and its file (docs/formats/osgb-index.md).
// Datasets come from Windows, so names are found in any letter case and kept as they are on disk.
// Failures are thrown with the user's text.
namespace DeVozIO {

/// Trimmed, with forward slashes and none at the end.
QString NormalizeOsgbPath(const QString& path);

/// The path of the folder's own metadata.xml; empty without one.
QString FindOsgbMetadataXml(const QString& folder);

/// "Data/N/N.osgb" for each tile folder N; without any, the tiles in the folder itself. It lists no
/// tile folder whose root tile is spelled as expected, so the size of the model plays no part.
std::vector<std::string> DiscoverOsgbRootFiles(const QString& folder,
                                               const JqShared::CancelCallback& canceled = {});

/// Fills `srs`, `epsgCode` and, if the file has one, `origin`.
void ReadOsgbMetadataXml(const QString& path, JqDomain::ObliqueIndexData& index);

/// The first "EPSG:<code>" anywhere in the text; 0 without one.
int ParseEpsgCode(const QString& srs);

JqDomain::ObliqueIndexData ReadOsgbIndex(const QString& path);
/// Creates the folder. After a failure the old file is still whole.
void WriteOsgbIndex(const JqDomain::ObliqueIndexData& index, const QString& path);

} // namespace DeVozIO
