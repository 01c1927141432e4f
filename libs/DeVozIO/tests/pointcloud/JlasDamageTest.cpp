#include "CloudChecks.h"
#include "pointcloud/JlasReader.h"

#include <cstring>
#include <filesystem>

using namespace CloudChecks;
using namespace DeVozIO;

namespace {

/// A package in pieces, to be changed and saved under a new name.
struct Pieces {
    JlasHeader header;
    QByteArray metadata;
    QByteArray blocks;
    std::vector<JlasIndexEntry> index;

    /// Keeps the length, and so all offsets.
    void Replace(const QByteArray& text, const QByteArray& by)
    {
        ASSERT_TRUE(metadata.contains(text));
        metadata.replace(text, by.leftJustified(text.size()));
    }
};

class JlasDamage : public PackageTest {
protected:
    std::string Changed(const std::function<void(Pieces&)>& change)
    {
        const auto [header, info, index] = ReadJlasPackage(package);
        const QByteArray bytes = folder.read("测区.JLAS");
        Pieces p{header, bytes.mid(160, header.metadataLength),
                 bytes.mid(header.dataOffset, header.indexOffset - header.dataOffset), index};
        change(p);
        const QByteArray front(reinterpret_cast<char*>(&p.header), 160);
        const QByteArray back(reinterpret_cast<char*>(p.index.data()), 96 * p.index.size());
        return folder.write(QString("%1.jlas").arg(++m_count), front + p.metadata + p.blocks + back)
            .toStdString();
    }

    PointCloudPackageQueryResult QueryAllOf(const std::string& path) const
    {
        auto request = Everything();
        request.packagePath = path;
        return Query(request);
    }

private:
    int m_count = 0;
};

TEST_F(JlasDamage, TheHeaderStandsWhereTheFormatSays)
{
    Pack(CloudPoints{{.x = 1, .y = 3, .z = 5}, {.x = 2, .y = 4, .z = 6}});
    const QByteArray bytes = folder.read("测区.JLAS");
    EXPECT_EQ(bytes.left(48),
              "JQCLOUD" + QByteArray::fromHex("00 02000000 04030201 a0000000 34000000 03000000"
                                              "01000000 0200000000000000 a000000000000000"));
    for (const qsizetype at :
         {qsizetype(80), bytes.size() - 48}) { // the extent, the block's bounds
        std::array<double, 6> bounds;
        std::memcpy(bounds.data(), bytes.data() + at, 48);
        EXPECT_THAT(bounds, testing::ElementsAre(1, 2, 3, 4, 5, 6));
    }
    EXPECT_THAT(bytes.toStdString(), testing::HasSubstr(R"("point_count":"2","sample_step":"1")"));
    EXPECT_EQ(Processor::InspectPackage(package).message,
              "JLAS V2：1 个源文件，2 个点，1 层金字塔。");

    const auto asNumber =
        Changed([](Pieces& p) { p.Replace(R"("point_length":"34")", R"("point_length":35)"); });
    EXPECT_EQ(Processor::InspectPackage(asNumber).sources.at(0).pointLength, 35u);
}

TEST_F(JlasDamage, MadeUpPackagesGetAMessage)
{
    Pack({.count = 500});
    const char* unknown = "JLAS 文件标识、版本或点记录尺寸无效。";
    const char* outside = "JLAS 元数据、数据区或索引区越界。";
    const char* incomplete = "JLAS 来源或金字塔层级元数据不完整。";
    const char* badEntry = "JLAS 空间块索引无效。";
    const auto claim = [](std::uint64_t points) {
        return [=](Pieces& p) { p.index[0].rawSize = 52 * (p.index[0].pointCount = points); };
    };
    const struct {
        std::function<void(Pieces&)> change;
        const char* message;
    } cases[] = {
        {[](Pieces& p) { p.header.version = 1; }, unknown},
        {[](Pieces& p) { p.header.byteOrderMark = 0x04030201; }, unknown},
        {[](Pieces& p) { p.header.pointRecordSize = 48; }, unknown},
        {[](Pieces& p) { p.header.metadataOffset = UINT64_MAX - 10; }, outside},
        {[](Pieces& p) { p.header.indexEntryCount = 1ull << 59; }, outside},
        {[](Pieces& p) { p.index.pop_back(); }, outside},
        {[](Pieces& p) { p.Replace(QByteArray(p.metadata), "[]"); }, "JLAS JSON 元数据无效。"},
        {[](Pieces& p) { p.Replace("sources", "origins"); }, incomplete},
        {[](Pieces& p) { p.Replace("sample_step", "other"); }, incomplete},
        {[](Pieces& p) { p.Replace(R"("tile_count_y":1)", R"("tile_count_y":0)"); }, incomplete},
        {[](Pieces& p) { p.header.extent.maxY = NAN; }, incomplete},
        {[](Pieces& p) { p.index[0].level = p.header.levelCount; }, badEntry},
        {[](Pieces& p) { p.index[0].rawSize += 1; }, badEntry},
        {[](Pieces& p) { p.index[0].blockOffset = UINT64_MAX - 10; }, badEntry},
        {[](Pieces& p) { p.index.back().compressedSize += 1; }, badEntry},
        {claim(0), badEntry},
        {claim(1), badEntry}, // more bytes than one point can take
        {claim((1ull << 62) + 500), badEntry},
        {claim(4'000'001), badEntry},
        {claim(4'000'000), "zstd 解压尺寸不匹配"},
        {[](Pieces& p) { p.blocks[0] = 0; }, "zstd 解压失败"},
    };
    for (const auto& test : cases) {
        const auto result = QueryAllOf(Changed(test.change));
        EXPECT_FALSE(result.success);
        EXPECT_EQ(result.message, test.message) << "case " << &test - cases;
    }

    const std::string sparse = Changed([](Pieces& p) { p.header.metadataLength = (64 << 20) + 1; });
    std::filesystem::resize_file(sparse, 65 << 20);
    EXPECT_EQ(Processor::InspectPackage(sparse).message, outside);
    std::filesystem::resize_file(sparse, 159);
    const auto info = Processor::InspectPackage(" " + sparse);
    EXPECT_EQ(std::tie(info.valid, info.path, info.message),
              std::tuple(false, " " + sparse, "JLAS 文件头不完整。"));
    EXPECT_EQ(Processor::InspectPackage(source).message, "点云集合必须使用 .jlas 后缀。");
}

TEST_F(JlasDamage, ACachedBlockIsNotReadPastItsEnd)
{
    Pack({.count = 500});
    const std::string path = Changed([](Pieces& p) {
        p.index.assign(p.header.indexEntryCount = 2, JlasIndexEntry(p.index[0]));
        p.index[1].rawSize = 52 * (p.index[1].pointCount = 100'000);
        p.index[1].bounds = {0, 1, 0, 1, 0, 1};
    });
    ASSERT_TRUE(Query({path, East, East + 100, North, North + 100, 0}).success);
    EXPECT_EQ(Query({path, 0, 1, 0, 1, 0}).message, "JLAS 点记录不完整。");
}

TEST_F(JlasDamage, AResultBeyondTheMemoryIsRefusedBeforeItIsRead)
{
    Pack(CloudPoints(10'000));
    const std::string path = Changed([](Pieces& p) {
        p.index[0].rawSize = 52 * (p.index[0].pointCount = 4'000'000);
        p.index.assign(p.header.indexEntryCount = 50'000, JlasIndexEntry(p.index[0]));
    });
    EXPECT_EQ(QueryAllOf(path).message, "内存不足");
    EXPECT_EQ(Processor::ExtractProfile({-1, 0, 1, 0, 1, path}, {}, {}).message, "内存不足");
}

} // namespace
