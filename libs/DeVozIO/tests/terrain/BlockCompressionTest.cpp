#include "BlockCompression.h"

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
        std::string error;
        ASSERT_TRUE(codec.compress(input, &packed, &error)) << error;
        EXPECT_LT(packed.size(), 500u);
        ASSERT_TRUE(codec.decompress(packed, output, &error));
        EXPECT_EQ(output, input);

        EXPECT_FALSE(codec.decompress(packed, tooShort, &error));
        EXPECT_EQ(error, codec.failed);
        EXPECT_FALSE(codec.decompress(packed, tooLong, &error));
        EXPECT_EQ(error, codec.mismatch);
        EXPECT_FALSE(codec.compress(input, nullptr, &error));
        EXPECT_TRUE(codec.compress({}, &packed, nullptr) && packed.empty());
    }
}
