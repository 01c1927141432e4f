#include "BlockCompression.h"

#include "Errors.h"

#include <zstd.h>
#include <zstd_errors.h>

namespace DeVozIO {

bool CompressZstd(std::span<const std::uint8_t> input, std::vector<std::uint8_t>* output,
                  std::string* error)
{
    return JqShared::Attempt(error, [&] {
        Require(output, "GeoIO 处理失败");
        output->clear();
        if (input.empty())
            return;
        const std::size_t bound = ZstdCompressedBound(input.size());
        Require(bound != 0, "zstd 压缩边界计算失败");
        output->resize(bound);
        const std::size_t size =
            ZSTD_compress(output->data(), bound, input.data(), input.size(), 3);
        output->resize(ZSTD_isError(size) ? 0 : size);
        Require(!output->empty(), "zstd 压缩失败");
    });
}

bool DecompressZstd(std::span<const std::uint8_t> input, std::span<std::uint8_t> output,
                    std::string* error)
{
    return output.empty() || JqShared::Attempt(error, [&] {
               Require(!input.empty(), "zstd 压缩输入为空");
               const std::size_t size =
                   ZSTD_decompress(output.data(), output.size(), input.data(), input.size());
               const bool isTooLong = ZSTD_getErrorCode(size) == ZSTD_error_dstSize_tooSmall;
               Require(!ZSTD_isError(size) || isTooLong, "zstd 解压失败");
               Require(size == output.size(), "zstd 解压尺寸不匹配");
           });
}

std::uint64_t ZstdCompressedBound(std::uint64_t size)
{
    const std::size_t bound = ZSTD_compressBound(size);
    return ZSTD_isError(bound) ? 0 : bound;
}

} // namespace DeVozIO
