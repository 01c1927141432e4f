#pragma once

#include <cstdint>
#include <span>
#include <vector>

// JPEG tiles. Any thread may call these; they throw the user's text.
namespace JqRaster {

/// Rows from the top, pixels as R, G, B, no padding.
struct RgbImage {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::vector<std::uint8_t> pixels;

    void Resize(std::uint32_t newWidth, std::uint32_t newHeight);
    bool IsValid() const;
    std::uint8_t* Row(std::size_t y) { return pixels.data() + y * width * 3; }
    const std::uint8_t* Row(std::size_t y) const { return pixels.data() + y * width * 3; }
};

/// A baseline stream; the quality is limited to 1 … 100.
std::vector<std::uint8_t> EncodeJpegRgb(const RgbImage& image, int quality);

/// Decodes into `image`, whose memory is used again. A stream of another size than the expected
/// one is refused before any memory is taken for it.
void DecodeJpegRgb(std::span<const std::uint8_t> jpeg, std::uint32_t expectedWidth,
                   std::uint32_t expectedHeight, RgbImage& image);

} // namespace JqRaster
