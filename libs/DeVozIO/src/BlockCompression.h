#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// One block of a package, packed or unpacked. Any thread may call these. On failure `error`, when
// given, says why.
namespace DeVozIO {

using ByteBlock = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

/// One frame at level 3. For all three: nothing for an empty input; the output's memory is reused,
/// and it is empty after a failure.
[[nodiscard]] bool CompressZstd(ByteView input, ByteBlock* output, std::string* error = nullptr);
/// Level 9.
[[nodiscard]] bool CompressZlib(ByteView input, ByteBlock* output, std::string* error = nullptr);
/// The LZ4 library is loaded on first use; all else works without it.
[[nodiscard]] bool CompressLz4(ByteView input, ByteBlock* output, std::string* error = nullptr);

/// These fail unless the block fills `output` exactly.
[[nodiscard]] bool DecompressZstd(ByteView input, std::span<std::uint8_t> output,
                                  std::string* error = nullptr);
[[nodiscard]] bool DecompressZlib(ByteView input, std::span<std::uint8_t> output,
                                  std::string* error = nullptr);
[[nodiscard]] bool DecompressLz4(ByteView input, std::span<std::uint8_t> output,
                                 std::string* error = nullptr);

/// The most that so many bytes can become.
std::uint64_t ZstdCompressedBound(std::uint64_t size);

} // namespace DeVozIO
