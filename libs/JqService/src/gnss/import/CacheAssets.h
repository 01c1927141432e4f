#pragma once

#include "gnss/Project.h"

#include <QJsonObject>

#include <string>

// What the id and the metadata of a cache say. A null file stands for a navigation file.
namespace JqService::Gnss {

inline constexpr char ObservationCacheCodec[] = "demo5-b34L-fields-v1-nf4-ex3";
inline constexpr std::size_t FingerprintLength = 64;

/// The kind of blocks that the cache must have.
const char* RequiredBlockKind(const JqDomain::Gnss::ObservationFile* file);

std::string CacheAssetId(const JqDomain::Gnss::ObservationFile* file,
                         const std::string& fingerprint, const std::string& presentId);

/// Throws when the project has no such asset.
QJsonObject ReadCacheMetadata(const JqDomain::Gnss::Project& project, const std::string& asset);

bool HasCurrentCodec(const QJsonObject& metadata);

/// In the status of a file that can't be processed because of its cache, or that of its orbits.
inline constexpr char DamagedCacheText[] = "缓存损坏，请重新导入";
bool HasDamagedCache(const JqDomain::Gnss::ObservationFile& file);

/// Good enough to open a project with.
bool IsReadableCache(const QJsonObject& metadata, const JqDomain::Gnss::ObservationFile* file);

/// And building it anew would gain nothing.
bool IsUpToDateCache(const QJsonObject& metadata, const JqDomain::Gnss::ObservationFile* file);

/// A GNS file's position follows its cache, unless it is one that the user has put there.
bool TakesPositionFromNewCache(const JqDomain::Gnss::Project& project,
                               const JqDomain::Gnss::ObservationFile& file,
                               const std::string& presentId);

/// Gives the file its satellite counts, its status and, for a receiver's file, the position that
/// the worker found.
void ApplyCacheMetadata(JqDomain::Gnss::ObservationFile& file, const QJsonObject& metadata,
                        bool takesGnsPosition);

} // namespace JqService::Gnss
