#include "BlockCompression.h"
#include "ErrorOf.h"

#include <gtest/gtest.h>

using namespace DeVozIO;

TEST(BlockCompression, UnpacksOnlyToTheExactSize)
{
    const struct {
        decltype(&CompressZstd) compress;
        decltype(&DecompressZstd) decompress;
        const char* failed;
        const char* mismatch;
    } codecs[] = {{CompressZstd, DecompressZstd, "zstd 解压失败", "zstd 解压尺寸不匹配"},
                  {CompressZlib, DecompressZlib, "zlib 解压失败", "zlib 解压尺寸不匹配"},
                  {CompressLz4, DecompressLz4, "GeoIO 解压失败", "GeoIO 解压尺寸不匹配"}};
    ByteBlock input(5000);
    for (std::size_t i = 0; i < input.size(); ++i)
        input[i] = i % 37;

    for (const auto& codec : codecs) {
        SCOPED_TRACE(codec.failed);
        ByteBlock packed, output(5000), tooShort(4999), tooLong(5001);
        codec.compress(input, packed);
        EXPECT_LT(packed.size(), 500u);
        codec.decompress(packed, output);
        EXPECT_EQ(output, input);

        EXPECT_EQ(ErrorOf([&] { codec.decompress(packed, tooShort); }), codec.failed);
        EXPECT_EQ(ErrorOf([&] { codec.decompress(packed, tooLong); }), codec.mismatch);
        codec.compress({}, packed);
        EXPECT_TRUE(packed.empty());
    }
}
