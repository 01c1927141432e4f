#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// One block of a package, packed or unpacked. Any thread may call these. Failures throw the user's
// text.
namespace DeVozIO {

using ByteBlock = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

/// One frame at level 3. For all three: nothing for an empty input; the output's memory is reused.
void CompressZstd(ByteView input, ByteBlock& output);
/// Level 9.
void CompressZlib(ByteView input, ByteBlock& output);
/// The LZ4 library is loaded on first use; all else works without it.
void CompressLz4(ByteView input, ByteBlock& output);

/// These fail unless the block fills `output` exactly.
void DecompressZstd(ByteView input, std::span<std::uint8_t> output);
void DecompressZlib(ByteView input, std::span<std::uint8_t> output);
void DecompressLz4(ByteView input, std::span<std::uint8_t> output);

/// The most that so many bytes can become.
std::uint64_t ZstdCompressedBound(std::uint64_t size);

} // namespace DeVozIO
