#include "raster/JpegCodec.h"

#include "Errors.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

namespace JqRaster {
namespace {

/// libjpeg reports a failure by a function that must not return.
struct ErrorTrap : jpeg_error_mgr {
    ErrorTrap()
    {
        jpeg_std_error(this);
        output_message = [](j_common_ptr) {};
        error_exit = [](j_common_ptr codec) {
            auto* trap = static_cast<ErrorTrap*>(codec->err);
            trap->format_message(codec, trap->text);
            std::longjmp(trap->landing, 1);
        };
    }

    /// The jump skips the frame of `calls`, so that may hold nothing with a destructor.
    template <class Calls>
    void Run(const char* failure, const Calls& calls)
    {
        if (setjmp(landing))
            ThrowRuntimeError(std::string(failure) + text);
        calls();
    }

    std::jmp_buf landing;
    char text[JMSG_LENGTH_MAX] = {};
};

struct Compressor : jpeg_compress_struct {
    Compressor() : jpeg_compress_struct{} { err = &trap; }
    ~Compressor()
    {
        jpeg_destroy_compress(this);
        std::free(output);
    }

    ErrorTrap trap;
    unsigned char* output = nullptr;
    unsigned long outputSize = 0;
};

struct Decompressor : jpeg_decompress_struct {
    Decompressor() : jpeg_decompress_struct{} { err = &trap; }
    ~Decompressor() { jpeg_destroy_decompress(this); }

    ErrorTrap trap;
};

} // namespace

void RgbImage::Resize(std::uint32_t newWidth, std::uint32_t newHeight)
{
    pixels.resize(std::size_t(newWidth) * newHeight * 3);
    width = newWidth;
    height = newHeight;
}

bool RgbImage::IsValid() const
{
    return !pixels.empty() && pixels.size() % 3 == 0 &&
           pixels.size() / 3 == std::uint64_t(width) * height;
}

std::vector<std::uint8_t> EncodeJpegRgb(const RgbImage& image, int quality)
{
    Require(image.IsValid(), "JPEG 编码输入 RGB 图像无效");
    Require(std::max(image.width, image.height) <= JPEG_MAX_DIMENSION,
            "JPEG 编码输入尺寸超过库限制");
    Compressor codec;
    codec.trap.Run("JPEG 编码失败：", [&] {
        jpeg_create_compress(&codec);
        jpeg_mem_dest(&codec, &codec.output, &codec.outputSize);
        codec.image_width = image.width;
        codec.image_height = image.height;
        codec.input_components = 3;
        codec.in_color_space = JCS_RGB;
        jpeg_set_defaults(&codec);
        jpeg_set_quality(&codec, std::clamp(quality, 1, 100), TRUE);
        jpeg_start_compress(&codec, TRUE);
        while (codec.next_scanline < image.height) {
            auto* row = const_cast<JSAMPROW>(image.Row(codec.next_scanline));
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
    });
    return {codec.output, codec.output + codec.outputSize};
}

void DecodeJpegRgb(std::span<const std::uint8_t> jpeg, std::uint32_t expectedWidth,
                   std::uint32_t expectedHeight, RgbImage& image)
{
    Require(!jpeg.empty(), "JPEG 解码输入为空");
    Decompressor codec;
    codec.trap.Run("JPEG 解码失败：", [&] {
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, jpeg.data(), jpeg.size());
        jpeg_read_header(&codec, TRUE);
        Require(codec.image_width == expectedWidth && codec.image_height == expectedHeight,
                "JDOM 图块索引尺寸与 JPEG 内容不一致");
        codec.out_color_space = JCS_RGB;
        jpeg_start_decompress(&codec);
        Require(codec.output_components == 3, "JPEG 解码结果不是有效 RGB 图像");
        image.Resize(codec.output_width, codec.output_height);
        while (codec.output_scanline < image.height) {
            JSAMPROW row = image.Row(codec.output_scanline);
            jpeg_read_scanlines(&codec, &row, 1);
        }
        jpeg_finish_decompress(&codec);
    });
}

} // namespace JqRaster
