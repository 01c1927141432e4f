#pragma once

#include "cache/CacheAsset.h"

namespace Gorvath {

/// A file, and the asset to make of it.
struct AssetSource {
    /// Ends in the way to decode the file: "-rinex1", "-gns2", "-hcn2", or "-rtcm2-2024-05-01" for
    /// a recording that starts on that day.
    QString id;
    QString path;
    QString kind; // of the blocks that are asked for
    QJsonObject metadata;
};

/// The kinds of blocks that the asset gets. All but RINEX files are their own navigation files too,
/// with the same id.
std::vector<std::string> BlockKinds(const AssetSource& source);

/// Fills the asset and returns its metadata. `tick` gets the percentage, and may throw. `folder` is
/// for temporary files. Throws the user's message.
QJsonObject DecodeSource(const AssetSource& source, const QString& folder, AssetWriter& asset,
                         const std::function<void(int)>& tick);

} // namespace Gorvath
