#pragma once

#include "jobs/Progress.h"
#include "terrain/TerrainPackageRecords.h"

namespace DeVozIO {

/// The tiles of a package, in the order in which they are stored.
struct TerrainTileSource {
    std::size_t count = 0;
    /// Called from several threads at once; may throw.
    std::function<JqDomain::SampledTile(std::size_t index)> at;
};

/// The text is empty for a mere count. Called on the writer's own thread.
using TileWriteProgress =
    std::function<void(std::size_t done, std::size_t total, const std::string& text)>;

/// Encodes the tiles on all cores into the request's target, with its sample count, levels, data
/// type, compression and encoding. The extent is in degrees. Throws the sentence for the user, or
/// `Canceled`; an older file is then as it was.
void WriteTerrainPackage(const JqDomain::TifToJqtConversionRequest& request,
                         const JqDomain::GeoBounds& extent, const TerrainTileSource& tiles,
                         const TileWriteProgress& progress = {},
                         const JqShared::CancelCallback& canceled = {});

/// One for a single task, else one a task, up to the processor's threads and at most 8.
unsigned ParallelWorkerCount(std::size_t tasks);

} // namespace DeVozIO
