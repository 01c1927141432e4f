#pragma once

#include "BlockCompression.h"
#include "terrain/TerrainPackageRecords.h"

#include <optional>

// A tile's heights to and from the bytes of a package. No state: any thread may call these.
// docs/formats/jdem.md states each encoding's error.
namespace DeVozIO {

struct EncodedTerrainTile {
    JqDomain::TerrainTileRecord record; // without the payload's place and size
    ByteBlock payload;                  // not yet compressed
};

/// Int16 tiles keep every height to a step of the tile's range / 65534 with `fineEncoding`, and
/// otherwise to metres. Throws the sentence for the user.
EncodedTerrainTile EncodeTerrainTile(JqDomain::TerrainDataType dataType,
                                     JqDomain::TerrainCompression compression,
                                     const JqDomain::SampledTile& tile, bool fineEncoding);

/// Replaces the payload by the form in which it is stored. Throws.
void CompressTilePayload(JqDomain::TerrainCompression compression, ByteBlock& payload);

/// n x n heights from the payload as it is stored, **the southern row first**, with `NoDataHeight`
/// where there is none. Nothing for a damaged tile. Of the package, only header values are used.
std::optional<std::vector<float>> DecodeTerrainTile(const JqDomain::TerrainPackageInfo& package,
                                                    const JqDomain::TerrainTileRecord& record,
                                                    ByteView stored);

} // namespace DeVozIO
