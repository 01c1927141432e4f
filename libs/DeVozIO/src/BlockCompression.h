#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// One block of a package, packed or unpacked. Any thread may call these. On failure `error`, when
// given, says why.
namespace DeVozIO {

/// One frame at level 3; nothing for an empty input. The output's memory is reused, and it is
/// empty after a failure.
[[nodiscard]] bool CompressZstd(std::span<const std::uint8_t> input,
                                std::vector<std::uint8_t>* output, std::string* error);

/// Fails unless the block fills `output` exactly.
[[nodiscard]] bool DecompressZstd(std::span<const std::uint8_t> input,
                                  std::span<std::uint8_t> output, std::string* error);

/// The most that so many bytes can become.
std::uint64_t ZstdCompressedBound(std::uint64_t size);

} // namespace DeVozIO
