#include "ErrorOf.h"
#include "TestFiles.h"
#include "terrain/LocalTerrainPackageConverter.h"
#include "terrain/TerrainPackageFile.h"
#include "terrain/TerrainPackageWriter.h"
#include "terrain/TerrainTileCodec.h"
#include "terrain/TerrainValueCoding.h"

#include <QFile>

#include <gmock/gmock.h>

#include <random>

using namespace DeVozIO;
using namespace JqDomain;
using enum TerrainDataType;
using enum TerrainCompression;

namespace {

using Surface = std::function<float(int x, int y)>;

SampledTile MakeTile(const Surface& surface, int side = 33, int column = 0)
{
    SampledTile tile{.key = {9, column, 7}};
    for (int i = 0; i < side * side; ++i)
        tile.samples.push_back(surface(i % side, i / side));
    tile.Measure();
    return tile;
}

float Rough(int x, int y)
{
    return 500 + (x * 7919 + y * 104729 + x * y * 31) % 1000 * 0.1f;
}

Surface WithHoles(Surface surface)
{
    return [=](int x, int y) { return (x + 2 * y) % 7 == 0 ? NoDataHeight : surface(x, y); };
}

/// Infinite when holes and heights don't lie where they did.
double LargestError(const SampledTile& tile, const std::vector<float>& southFirst, int side)
{
    double largest = 0;
    for (int i = 0; i < side * side; ++i) {
        const float given = tile.samples[i];
        const float read = southFirst[(side - 1 - i / side) * side + i % side];
        if (IsValidHeight(given) != IsValidHeight(read))
            return INFINITY;
        largest = std::max(largest, std::abs(double(given) - read));
    }
    return largest;
}

class TerrainPackageTest : public testing::Test {
protected:
    void Write(const std::vector<SampledTile>& tiles, const JqShared::CancelCallback& canceled = {})
    {
        WriteTerrainPackage(request, {116, 117.5, 30, 31},
                            {tiles.size(), [&](std::size_t i) { return tiles[i]; }}, {}, canceled);
    }

    JqTest::TempFolder folder;
    TifToJqtConversionRequest request = [this] {
        TifToJqtConversionRequest made;
        made.targetPath = folder.utf8Path("a.JDEM");
        made.maxLod = 9;
        return made;
    }();
};

template <class Value>
QByteArray BytesOf(Value value)
{
    return QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
}

} // namespace

TEST_F(TerrainPackageTest, EveryEncodingReadsBackWithinItsError)
{
    const Surface plane = [](int x, int y) { return 100 + 2.0f * x - 0.5f * y; };
    const Surface level = [](int, int) { return 42.5f; };
    const Surface hill = [](int x, int y) { return 0.1f * x * y + (Rough(x, y) - 500) / 8; };
    const Surface boxes = [](int x, int y) { return (x / 4 + y / 4) % 2 ? 114.0f : 100.0f; };
    const struct {
        const char* name;
        Surface surface;
        TerrainDataType type;
        TerrainCompression compression;
        bool fine;
        std::uint32_t flags;
        double error;
    } cases[] = {
        {"float", WithHoles(Rough), Float32, None, true, 0, 0},
        {"flat", level, Int16Scaled, Zstd, true, TileFlat, 0},
        {"level float with holes", WithHoles(level), Float32, None, true, 0, 0},
        {"level with holes", WithHoles(level), Int16Scaled, Zlib, false, 0, 0},
        {"fine", WithHoles(Rough), Int16Scaled, LZ4, true, TileDelta | TileNibblePlanes, 0.0009},
        {"plane", plane, Int16Scaled, Zstd, false, TileQuadratic, 0.0001},
        {"quadratic", WithHoles(hill), Int16Scaled, None, false, TileQuadratic, 3.01},
        {"half grid", boxes, Int16Scaled, Zstd, false, TileHalfGrid, 14},
        {"bytes", WithHoles(Rough), Int16Scaled, LZ4, false, TileDelta | TileBytePlanes, 3.01},
        {"nibbles", Rough, Int16Scaled, Zlib, false, TileDelta | TileNibblePlanes, 3.01},
    };
    for (const auto& c : cases) {
        for (const int side : {17, 33}) {
            SCOPED_TRACE(c.name + (' ' + std::to_string(side)));
            request.tileSampleCount = side;
            request.dataType = c.type;
            request.compression = c.compression;
            request.fineEncoding = c.fine;
            const SampledTile tile = MakeTile(c.surface, side);
            Write({tile});

            const TerrainPackageFile package(request.targetPath);
            const TerrainTileRecord* record = package.Find(tile.key);
            ASSERT_TRUE(record) << package.Info().message;
            EXPECT_EQ(record->flags & ~NibblePlaneBits, c.flags | TileHasData);
            EXPECT_LE(LargestError(tile, package.ReadHeights(*record).value(), side), c.error);
        }
    }
}

TEST_F(TerrainPackageTest, ManyRoughTilesKeepTheirOrderAndEveryHeight)
{
    // Among a million random differences, some are exactly -32768.
    std::mt19937 random(5);
    std::vector<SampledTile> tiles;
    for (int i = 0; i < 1000; ++i)
        tiles.push_back(MakeTile([&](int, int) { return random() % 65535 / 64.0f; }, 33, i));
    request.dataType = Int16Scaled;
    request.compression = Zstd;
    request.fineEncoding = true;
    Write(tiles);

    const TerrainPackageFile package(request.targetPath);
    EXPECT_THAT(package.Info().message,
                testing::EndsWith("tileCount=1000, sampleCount=33, dataType=int16-scaled, "
                                  "compression=zstd, lodRange=0-9, extent=116,30,117.5,31"));
    for (int i = 0; i < 1000; ++i)
        ASSERT_LE(LargestError(tiles[i], package.ReadHeights(package.Info().tiles[i]).value(), 33),
                  1.51 / 64);
    EXPECT_FALSE(package.Find({9, 1000, 7}));

    ASSERT_TRUE(QFile::resize(folder.path("a.JDEM"), 100000));
    EXPECT_FALSE(package.ReadHeights(package.Info().tiles.back()));
}

TEST(TerrainValueCoding, GivesTheBytesWorkedOutByHand)
{
    // Second row: from the north; from the west; no data. Third: the north; the corner; the west.
    const TileValues values{10, 12, 11, 20, 25, -32768, 15, 18, 30};
    EXPECT_EQ(EncodePaethDelta(values, 3), (TileValues{10, 2, -1, 10, 5, -32768, -5, -2, 12}));

    ByteBlock planes;
    EXPECT_EQ(PackNibblePlanes({1, -1, 128}, planes), TileNibblePlane0 | TileNibblePlane2);
    EXPECT_EQ(planes, (ByteBlock{0x12, 0x00, 0x00, 0x01}));
    EXPECT_EQ(PackBytePlanes({0x0102, -2}), (ByteBlock{0x02, 0xFE, 0x01, 0xFF}));
}

TEST(TerrainTileCodec, ReadsRowDifferencesAndRefusesContradictions)
{
    TerrainPackageInfo package{.sampleCount = 33, .dataType = Int16Scaled};
    TileValues values(33 * 33, 1);
    values[32 * 33 + 2] = NoDataValue16;
    const ByteView stored(reinterpret_cast<const std::uint8_t*>(values.data()), 2 * values.size());
    TerrainTileRecord record{.flags = TileHasData, .scale = -1, .offset = -32767};
    const auto heights = DecodeTerrainTile(package, record, stored).value();
    EXPECT_THAT(std::vector(heights.begin(), heights.begin() + 5),
                testing::ElementsAre(1, 2, NoDataHeight, 1, 2));
    EXPECT_EQ(heights.back(), 33);

    EXPECT_FALSE(DecodeTerrainTile(package, record, stored.first(100)));
    for (const std::uint32_t flags : {0x80u, 0x2000u, 0x6000u, 0xFC0u, 0x100u}) {
        record.flags = TileHasData | flags;
        EXPECT_FALSE(DecodeTerrainTile(package, record, stored)) << flags;
    }
    record.flags = TileHasData;
    package.sampleCount = 17;
    EXPECT_FALSE(DecodeTerrainTile(package, record, stored.first(2 * 17 * 17)));
}

TEST_F(TerrainPackageTest, MadeUpPackagesAreRefused)
{
    Write({MakeTile(Rough)});
    const QByteArray good = folder.read("a.JDEM");
    ASSERT_EQ(good.size(), 96 + 48 + 4 * 33 * 33);
    ASSERT_EQ(good.left(16), QByteArray("JQT1\0\0\0\0\2\0\0\0\x21\0\0\0", 16));
    constexpr qint64 Sparse = 1ll << 40;
    const struct {
        int offset;
        QByteArray bytes;
        qint64 size;
        const char* message;
    } cases[] = {
        {0, "II*", good.size(), "jqt 魔数无效"},
        {8, BytesOf(1), good.size(), "jqt 版本不受支持"},
        {12, BytesOf(0), good.size(), "jqt 采样尺寸无效"},
        {12, BytesOf(65), good.size(), "jqt 采样尺寸不受支持：当前正式格式仅支持 33×33 或 17×17"},
        {80, BytesOf(0ll), good.size(), "jqt 索引偏移无效"},
        {72, BytesOf(1ll << 60), good.size(), "jqt 文件不完整"},
        {0, {}, 50, "jqt 文件不完整"},
        {0, {}, 120, "jqt 文件不完整"},
        {0, {}, 1000, "jqt 瓦片数据范围越界"},
        {72, BytesOf(Sparse / 64) + BytesOf(96ll) + BytesOf(Sparse), Sparse,
         "jqt 瓦片数据偏移无效"},
        {136, BytesOf(Sparse / 2), Sparse, "jqt 瓦片数据范围越界"},
    };
    for (const auto& c : cases) {
        const QString path =
            folder.write("b.jdem", QByteArray(good).replace(c.offset, c.bytes.size(), c.bytes));
        ASSERT_TRUE(QFile::resize(path, c.size));
        const auto info = LocalTerrainPackageConverter::InspectJqt(path.toStdString());
        EXPECT_EQ(info.message, c.message) << c.offset;
        EXPECT_TRUE(info.exists && !info.valid && info.tiles.empty());
    }
    EXPECT_EQ(
        LocalTerrainPackageConverter::InspectJqt(folder.write("c.tif", good).toStdString()).message,
        "高程包必须使用 .jdem 后缀。");
}

TEST_F(TerrainPackageTest, AFailedWriteKeepsTheOldPackage)
{
    Write({});
    ASSERT_TRUE(LocalTerrainPackageConverter::InspectJqt(request.targetPath).valid);
    const std::vector tiles(600, MakeTile(Rough));
    std::atomic<int> asked = 0;
    EXPECT_EQ(ErrorOf([&] { Write(tiles, [&] { return ++asked > 2; }); }), "用户已取消");
    {
        const JqTest::FullDisk disk(100000);
        EXPECT_EQ(ErrorOf([&] { Write(tiles); }), "jqt 高程数据写入失败");
    }
    EXPECT_EQ(folder.read("a.JDEM").size(), 96);
    EXPECT_EQ(folder.files(), QStringList{"a.JDEM"});
}
