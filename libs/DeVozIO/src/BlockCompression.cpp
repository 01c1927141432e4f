#include "BlockCompression.h"

#include "Errors.h"

#include <QLibrary>

#include <memory>

#include <zlib.h>
#include <zstd.h>

namespace DeVozIO {
namespace {

constexpr std::size_t MaxZlibBytes = 0xFFFFFFFF;
constexpr std::size_t MaxLz4Bytes = 0x7FFFFFFF;

class Lz4Library {
public:
    /// Throws the loader's explanation when there is no library; that is not tried again.
    static const Lz4Library& instance()
    {
        static const Lz4Library binding;
        Require(binding.m_available, binding.m_lastError);
        return binding;
    }

    int (*compressBound)(int size) = nullptr;
    int (*compressDefault)(const void* source, void* target, int size, int capacity) = nullptr;
    int (*decompressSafe)(const void* source, void* target, int size, int capacity) = nullptr;

private:
    Lz4Library() { m_available = load("1") || load({}); }

    bool load(const QString& version)
    {
        QLibrary library("lz4", version); // stays loaded when this object goes
        if (!library.load()) {
            m_lastError = library.errorString();
            return false;
        }
        const auto bind = [&]<class Function>(Function& function, const char* name) {
            return (function = reinterpret_cast<Function>(library.resolve(name))) != nullptr;
        };
        if (bind(compressBound, "LZ4_compressBound") &&
            bind(compressDefault, "LZ4_compress_default") &&
            bind(decompressSafe, "LZ4_decompress_safe"))
            return true;
        m_lastError = "lz4.dll 已加载，但未找到必需导出函数";
        library.unload();
        return false;
    }

    bool m_available = false;
    QString m_lastError;
};

} // namespace

void CompressZstd(ByteView input, ByteBlock& output)
{
    if (input.empty())
        return output.clear();
    // Making a context costs more than packing a terrain tile.
    thread_local const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> context(
        ZSTD_createCCtx(), ZSTD_freeCCtx);
    const std::size_t bound = ZstdCompressedBound(input.size());
    Require(bound > 0, "zstd 压缩边界计算失败");
    Require(context, "zstd 压缩失败");
    output.resize(bound);
    const std::size_t size =
        ZSTD_compressCCtx(context.get(), output.data(), bound, input.data(), input.size(), 3);
    Require(!ZSTD_isError(size), "zstd 压缩失败");
    output.resize(size);
}

void CompressZlib(ByteView input, ByteBlock& output)
{
    if (input.empty())
        return output.clear();
    Require(input.size() <= MaxZlibBytes, "zlib 压缩输入过大");
    uLongf size = compressBound(input.size());
    Require(size > 0, "zlib 压缩边界计算失败");
    output.resize(size);
    Require(compress2(output.data(), &size, input.data(), input.size(), 9) == Z_OK,
            "zlib 压缩失败");
    output.resize(size);
}

void CompressLz4(ByteView input, ByteBlock& output)
{
    if (input.empty())
        return output.clear();
    Require(input.size() <= MaxLz4Bytes, "LZ4 压缩输入过大");
    const Lz4Library& lz4 = Lz4Library::instance();
    const int bound = lz4.compressBound(int(input.size()));
    Require(bound > 0, "LZ4 压缩边界计算失败");
    output.resize(bound);
    const int size = lz4.compressDefault(input.data(), output.data(), int(input.size()), bound);
    Require(size > 0, "LZ4 压缩失败");
    output.resize(size);
}

void DecompressZstd(ByteView input, std::span<std::uint8_t> output)
{
    if (output.empty())
        return;
    thread_local const std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> context(
        ZSTD_createDCtx(), ZSTD_freeDCtx);
    Require(!input.empty(), "zstd 压缩输入为空");
    Require(context, "zstd 解压失败");
    const std::size_t size = ZSTD_decompressDCtx(context.get(), output.data(), output.size(),
                                                 input.data(), input.size());
    Require(!ZSTD_isError(size), "zstd 解压失败");
    Require(size == output.size(), "zstd 解压尺寸不匹配");
}

void DecompressZlib(ByteView input, std::span<std::uint8_t> output)
{
    if (output.empty())
        return;
    Require(!input.empty(), "zlib 压缩输入为空");
    Require(std::max(input.size(), output.size()) <= MaxZlibBytes, "zlib 解压输入过大");
    uLongf size = output.size();
    Require(uncompress(output.data(), &size, input.data(), input.size()) == Z_OK, "zlib 解压失败");
    Require(size == output.size(), "zlib 解压尺寸不匹配");
}

void DecompressLz4(ByteView input, std::span<std::uint8_t> output)
{
    if (output.empty())
        return;
    Require(!input.empty(), "LZ4 压缩输入为空");
    Require(std::max(input.size(), output.size()) <= MaxLz4Bytes, "LZ4 解压输入过大");
    const Lz4Library& lz4 = Lz4Library::instance();
    const int size =
        lz4.decompressSafe(input.data(), output.data(), int(input.size()), int(output.size()));
    Require(size >= 0, "GeoIO 解压失败");
    Require(std::size_t(size) == output.size(), "GeoIO 解压尺寸不匹配");
}

std::uint64_t ZstdCompressedBound(std::uint64_t size)
{
    const std::size_t bound = ZSTD_compressBound(size);
    return ZSTD_isError(bound) ? 0 : bound;
}

} // namespace DeVozIO
