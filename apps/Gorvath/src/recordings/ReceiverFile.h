#pragma once

#include "cache/CacheAsset.h"

namespace Gorvath {

enum class ReceiverFormat { Gns, Hcn };

/// Decodes the observations and orbits of a receiver's own file into an asset. Returns the metadata
/// that goes with them: if `metadata` has no position, one computed from the ranges is in it.
/// `tick` gets the percentage, and may throw.
QJsonObject DecodeReceiverFile(const QString& path, ReceiverFormat format, QJsonObject metadata,
                               AssetWriter& asset, const std::function<void(int)>& tick);

} // namespace Gorvath
