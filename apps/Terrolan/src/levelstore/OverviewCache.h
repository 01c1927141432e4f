#pragma once

#include <QString>

#include <functional>
#include <string>
#include <vector>

// Display levels for large rasters that have none, kept in the user's cache folder: a VRT of the
// source, its overview file and a sidecar that says which state of the source they show.
namespace Terrolan {

/// A .tif, .tiff or .jdem.
bool IsStoreSourcePath(const std::string& path);

/// With links resolved where the file exists.
QString CanonicalSourcePath(const std::string& path);
/// Equal for all paths of one file.
std::string NormalizedPathKey(const std::string& path);

struct SourceFileSignature {
    QString path;
    QString normalizedPath;
    qint64 size = -1;
    qint64 modifiedMs = -1;
    bool valid = false; ///< it is a file; only then is the rest filled

    bool operator==(const SourceFileSignature&) const = default;
};

SourceFileSignature ReadSourceFileSignature(const std::string& path);

/// All empty without a source or a cache folder.
struct OverviewCachePaths {
    QString directory;
    QString vrtPath;
    QString ovrPath;
    QString sidecarPath;
};

OverviewCachePaths ResolveOverviewCachePaths(const SourceFileSignature& source);
bool IsOverviewCacheValid(const SourceFileSignature& source, const OverviewCachePaths& paths);
/// The VRT of a valid entry, else empty.
QString FindValidOverviewCache(const SourceFileSignature& source);

/// Its own overviews reach 1/16, or it is small enough to need none.
bool SourceHasUsableOverviews(const SourceFileSignature& source);
/// 4, 8 ... until the level fits 256 pixels.
std::vector<int> ComputeOverviewFactors(int width, int height);

/// True when the file needs no entry in the cache, or has one.
bool IsDisplayPyramidReady(const std::string& path);
/// Builds that entry; long work. Stores that are opened afterwards use it. Either function may be
/// empty. A failed or cancelled build leaves nothing behind.
bool BuildDisplayPyramid(const std::string& path, const std::function<void(int percent)>& progress,
                         const std::function<bool()>& canceled, std::string* error = nullptr);

} // namespace Terrolan
