#pragma once

#include "jobs/Progress.h"
#include "osgb/OsgbRecords.h"

#include <QString>

#include <optional>

// The folder of an oblique model and its metadata.xml. Names are matched in any letter case.
// Failures are thrown with the user's text.
namespace DeVozIO {

/// Opens no tile. Without an SRSOrigin the origin is 0, 0, 0. Models below the folder that lie
/// elsewhere are others; when none of them is its own, the user must choose.
JqDomain::OsgbDatasetScan ScanOsgbDataset(const QString& folder,
                                          const JqShared::CancelCallback& canceled = {});

/// Whether the tile belongs to the other model's folder rather than to the model's own, which may
/// lie one in the other. Folders end in a slash.
bool IsTileOfOtherModel(const QString& tile, const QString& otherFolder, const QString& ownFolder);

/// The trimmed texts of a metadata.xml, as far as it is well formed.
struct OsgbMetadataTexts {
    QString srs;
    std::optional<QString> origin;
    std::optional<QString> xmlError;
};
OsgbMetadataTexts ParseOsgbMetadata(const QByteArray& content);

/// Fills `srs` and `origin`.
void ReadOsgbMetadata(const QString& path, JqDomain::OsgbDatasetScan& scan);

/// A copy with another SRSOrigin and SRS; an empty SRS leaves the old one. Creates the target's
/// folder.
void RewriteOsgbMetadata(const QString& source, const QString& target,
                         const JqDomain::CoordinatePoint& origin, const std::string& srs);

/// Whether the file has such an origin, with ten decimals. Those of modelling programs have not.
bool IsRewrittenOsgbMetadata(const QString& path);

} // namespace DeVozIO
