#include "TestFiles.h"
#include "raster/JdomPackageFile.h"
#include "raster/JdomPackageWriter.h"

#include <QtEndian>
#include <gmock/gmock.h>

using namespace JqRaster;
using testing::ThrowsMessage;

namespace {

RgbImage Filled(std::uint32_t width, std::uint32_t height, int grey)
{
    RgbImage image;
    image.Resize(width, height);
    std::ranges::fill(image.pixels, grey);
    return image;
}

/// 17 × 2 pixels in tiles of 16: six levels, seven tiles, each of its own grey.
JdomDescription Small()
{
    return {.tileSize = 16,
            .width = 17,
            .height = 2,
            .geoTransform = {500000, 0.5, 0, 3400000, 0, -0.5},
            .projectionWkt = "LOCAL",
            .levels = BuildLevelPlan(17, 2, 16)};
}

void WriteAllTiles(JdomPackageWriter& writer)
{
    for (const JdomLevel& level : writer.info().levels)
        for (unsigned column = 0; column < level.tilesX; ++column)
            writer.WriteTile(level.index, column, 0,
                             Filled(writer.info().TileSpan(level.width, column), level.height,
                                    30 * (level.firstTile + column)),
                             92);
}

auto Refuses(const char* text)
{
    return ThrowsMessage<std::runtime_error>(testing::StrEq(text));
}

class JdomPackage : public testing::Test {
protected:
    JdomPackage()
    {
        writer.Begin(path, Small(), false);
        WriteAllTiles(writer);
        writer.Finish();
        bytes = folder.read("影像.JDOM");
    }

    JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("影像.JDOM");
    QByteArray bytes;
    JdomPackageWriter writer;
    JdomPackageFile reader;
};

constexpr int LevelsAt = 264, TilesAt = LevelsAt + 6 * 64;

} // namespace

TEST(JdomFormat, LevelsHalveDownToOnePixel)
{
    const struct {
        unsigned width, height, levels, tiles;
    } cases[] = {
        {1000, 600, 11, 14}, {1025, 513, 12, 18}, {512, 512, 10, 10}, {1, 1, 1, 1}, {0, 5, 0, 0}};
    for (const auto& c : cases) {
        const auto plan = BuildLevelPlan(c.width, c.height, 512);
        EXPECT_EQ(plan.size(), c.levels);
        EXPECT_EQ(CountTiles(plan), c.tiles);
    }
    EXPECT_EQ(Crc32(std::vector<std::uint8_t>{'1', '2', '3', '4', '5', '6', '7', '8', '9'}),
              0xCBF43926);
}

TEST_F(JdomPackage, HasTheDocumentedBytesAndReadsBack)
{
    EXPECT_EQ(bytes.left(8), "JQFRASTR");
    EXPECT_EQ(qFromLittleEndian<double>(bytes.data() + 0x50), 3400000);
    EXPECT_EQ(qFromLittleEndian<qint64>(bytes.data() + 0x98), LevelsAt);
    EXPECT_EQ(qFromLittleEndian<qint64>(bytes.data() + 0xB8), bytes.size());
    EXPECT_EQ(bytes.mid(256, 8), QByteArray("LOCAL\0\0\0", 8));
    EXPECT_EQ(bytes.mid(TilesAt + 7 * 32, 2), "\xFF\xD8");

    reader.OpenRead(path);
    EXPECT_EQ(reader.info().projectionWkt, "LOCAL");
    RgbImage tile;
    reader.ReadTileRgb(0, 1, 0, tile);
    EXPECT_EQ(tile.pixels, Filled(1, 2, 30).pixels);
    EXPECT_THAT([&] { reader.ReadTileRgb(0, 2, 0, tile); },
                Refuses("JDOM 图块坐标超出层级目录范围"));
    EXPECT_THAT([&] { reader.ReadTileRgb(99, 0, 0, tile); },
                Refuses("JDOM 中不存在请求的金字塔层级"));
}

TEST_F(JdomPackage, MadeUpFilesAreRefused)
{
    const struct {
        int offset;
        quint64 value;
        const char* message;
    } cases[] = {
        {0, 0, "JDOM 魔数不匹配"},
        {8, 2, "JDOM 版本、像素格式或压缩方式不受支持"},
        {0xC0, 0, "JDOM 文件头 CRC32 校验失败"},
        {0x28, 1ull << 31, "JDOM 文件头尺寸或目录计数无效"},
        {0xB8, 999999, "JDOM 文件头尺寸或目录计数无效"},
        {0xA8, (1ull << 59) + 7, "JDOM 元数据目录越界"}, // times 32 wraps round
        {0x88, ~0ull, "JDOM 元数据目录越界"},
        {LevelsAt + 64 + 8, 1ull << 31, "JDOM 层目录记录无效或不连续"},
        {0xA8, 6, "JDOM 层目录与图块总数不一致"},
        {TilesAt, ~0ull, "JDOM 图块目录存在错位、越界或无效记录"},
        {TilesAt + 8, 0, "JDOM 图块目录存在错位、越界或无效记录"},
        {TilesAt + 24, 1, "JDOM 图块目录存在错位、越界或无效记录"},
    };
    for (const auto& c : cases) {
        QByteArray damaged = bytes;
        qToLittleEndian(c.value, damaged.data() + c.offset);
        JdomHeader header;
        std::copy_n(damaged.data(), sizeof header, reinterpret_cast<char*>(&header));
        if (c.offset != 0xC0)
            qToLittleEndian(HeaderChecksum(header), damaged.data() + 0xC0);
        const std::string file = folder.write("x.jdom", damaged).toStdString();
        EXPECT_THAT([&] { reader.OpenRead(file); }, Refuses(c.message)) << c.offset;
        EXPECT_FALSE(reader.IsOpen());
    }
}

TEST_F(JdomPackage, ADamagedTileFailsAlone)
{
    bytes[bytes.size() - 5] ^= 1;
    reader.OpenRead(folder.write("x.jdom", bytes).toStdString());
    RgbImage tile;
    reader.ReadTileRgb(4, 0, 0, tile);
    EXPECT_THAT([&] { reader.ReadTileRgb(5, 0, 0, tile); },
                Refuses("JDOM JPEG 图块 CRC32 校验失败"));
}

TEST(JpegCodec, TakesNoMemoryForASizeThatIsOnlyClaimed)
{
    auto jpeg = EncodeJpegRgb(Filled(8, 8, 0), 90);
    const auto frame = std::ranges::search(jpeg, std::array<std::uint8_t, 2>{0xFF, 0xC0}).begin();
    frame[5] = frame[7] = 0xF0;
    RgbImage image;
    EXPECT_THAT([&] { DecodeJpegRgb(jpeg, 8, 8, image); },
                Refuses("JDOM 图块索引尺寸与 JPEG 内容不一致"));
    EXPECT_EQ(image.pixels.capacity(), 0u);
    jpeg[0] = 0;
    EXPECT_THAT([&] { DecodeJpegRgb(jpeg, 8, 8, image); },
                ThrowsMessage<std::runtime_error>(testing::StartsWith("JPEG 解码失败：")));
}

TEST_F(JdomPackage, AnUnfinishedPackageLeavesTheOldOne)
{
    writer.Begin(path, Small(), true);
    writer.WriteTile(0, 0, 0, Filled(16, 2, 9), 92);
    EXPECT_THAT([&] { writer.WriteTile(0, 0, 0, Filled(16, 2, 9), 92); },
                Refuses("JDOM 图块被重复写入"));
    EXPECT_THAT([&] { writer.Finish(); }, Refuses("JDOM 仍有未写入的图块，拒绝生成不完整文件"));
    writer.Reset();
    EXPECT_EQ(folder.files(), QStringList{"影像.JDOM"});
    EXPECT_EQ(folder.read("影像.JDOM"), bytes);
}

TEST_F(JdomPackage, ATargetThatAppearsMeanwhileIsKept)
{
    const auto taken = Refuses("目标 JDOM 已存在，且未允许覆盖");
    EXPECT_THAT([&] { writer.Begin(path, Small(), false); }, taken);
    EXPECT_THAT([&] { writer.Begin(folder.utf8Path(), Small(), true); }, taken);

    writer.Begin(folder.utf8Path("new.jdom"), Small(), false);
    WriteAllTiles(writer);
    folder.write("new.jdom", "theirs");
    EXPECT_THAT([&] { writer.Finish(); }, taken);
    EXPECT_EQ(folder.read("new.jdom"), "theirs");
}
