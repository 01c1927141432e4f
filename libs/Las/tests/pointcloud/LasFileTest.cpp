#include "LasReader.h"
#include "LasWriter.h"
#include "TestFiles.h"
#include "app/Processes.h"

#include <gmock/gmock.h>
#include <laszip/laszip_api.h>

#include <cmath>
#include <csignal>
#include <fstream>
#include <random>

#include <sys/wait.h>
#include <unistd.h>

using namespace Las;
using testing::AllOf;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

Header MakeHeader(int format, bool compressed)
{
    return {.layout = {{format}, 3, {0.001, 0.01, 0.1}, {500000, 3400000, 0}},
            .compressed = compressed};
}

/// Every bit random, but for waveform packets, which no writer keeps.
PointBlock RandomPoints(const PointLayout& layout, size_t count)
{
    PointBlock block(layout, count);
    std::mt19937 random(1);
    std::ranges::generate(block.RawBytes(), std::ref(random));
    for (size_t i = 0; i < count && layout.format.HasWaveform(); ++i)
        std::fill_n(block.Record(i) + layout.format.WaveformAt(), 29, 0);
    return block;
}

void WriteFile(const std::string& path, const Header& header, const PointBlock& block)
{
    Writer writer(path, header);
    writer.Write(block);
    writer.Close();
}

Bytes ReadAllRecords(const std::string& path)
{
    Bytes bytes;
    Reader reader(path);
    for (PointBlock block; reader.Read(block, 70);)
        bytes.insert(bytes.end(), block.RawBytes().begin(), block.RawBytes().end());
    return bytes;
}

template <class T>
QByteArray Patched(QByteArray file, int position, T value)
{
    std::memcpy(file.data() + position, &value, sizeof value);
    return file;
}

} // namespace

TEST(LasFile, EveryFormatComesBackBitForBit)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("点云.las");
    const int baseLengths[] = {20, 28, 26, 34, 57, 63, 30, 36, 38, 59, 67};
    for (int format = 0; format <= 10; ++format) {
        for (const bool compressed : {false, true}) {
            SCOPED_TRACE(testing::Message() << format << (compressed ? " LAZ" : " LAS"));
            const Header header = MakeHeader(format, compressed);
            const PointBlock points = RandomPoints(header.layout, 200);
            WriteFile(path, header, points);
            EXPECT_EQ(ReadHeader(path).layout.RecordLength(), baseLengths[format] + 3);
            EXPECT_TRUE(std::ranges::equal(ReadAllRecords(path), points.RawBytes()));
        }
    }
}

TEST(LasFile, AnotherReaderSeesTheSameFields)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("a.las");
    for (const int format : {3, 7}) {
        const Header header = MakeHeader(format, false);
        PointBlock block(header.layout, 1);
        block.Record(0)[15] = format == 3 ? 0x80 : 0x04; // withheld
        block.SetPosition(0, {500001.2346, 3399999.994, 12.3});
        block.SetIntensity(0, 900);
        block.SetReturn(0, 2, 3);
        block.SetClassification(0, 6);
        block.SetScanAngleDegrees(0, -12);
        block.SetPointSourceId(0, 41);
        block.SetGpsTime(0, 1080.5);
        block.SetColor(0, {1, 2, 60000});
        WriteFile(path, header, block);

        laszip_POINTER peer = nullptr;
        laszip_BOOL compressed = false;
        laszip_header* seen = nullptr;
        laszip_point* point = nullptr;
        laszip_create(&peer);
        ASSERT_EQ(laszip_open_reader(peer, path.c_str(), &compressed), 0);
        ASSERT_EQ(laszip_read_point(peer), 0);
        laszip_get_header_pointer(peer, &seen);
        laszip_get_point_pointer(peer, &point);
        EXPECT_EQ(seen->version_minor, format == 3 ? 2 : 4);
        EXPECT_EQ(format == 3 ? seen->number_of_points_by_return[1]
                              : seen->extended_number_of_points_by_return[1],
                  1u);
        EXPECT_DOUBLE_EQ(seen->min_y, 3399999.99);
        EXPECT_EQ(std::tuple(point->X, point->Y, point->Z), std::tuple(1235, -1, 123));
        EXPECT_EQ(
            (std::vector<int>{point->intensity, point->return_number, point->number_of_returns,
                              point->classification, point->withheld_flag, point->scan_angle_rank,
                              point->point_source_ID, point->rgb[2]}),
            (std::vector{900, 2, 3, 6, 1, -12, 41, 60000}));
        EXPECT_EQ(point->gps_time, 1080.5);
        laszip_close_reader(peer);
        laszip_destroy(peer);
    }
}

TEST(LasFile, KeepsFieldsAndRecordsButCountsAnew)
{
    const JqTest::TempFolder folder;
    for (const bool compressed : {false, true}) {
        Header header = MakeHeader(4, compressed);
        header.globalEncoding = Header::AdjustedGpsTimeBit;
        header.systemIdentifier = std::string(32, 'S');
        header.pointCount = 99;
        header.maximum = {9e9, 9e9, 9e9};
        const VariableRecord small{"Survey", 7, "note", {1, 2, 3}};
        const VariableRecord large{"Survey", 8, "", Bytes(70000, 5)};
        header.records = {large, small, {"copc", 1, "", {0}}};

        Writer writer(folder.utf8Path("a.las"), header);
        PointBlock block(header.layout, 1);
        block.Record(0)[header.layout.format.WaveformAt()] = 1;
        for (const Xyz& position : {Xyz{500002, 3400001, -4}, Xyz{500001, 3400003, -3}}) {
            block.SetPosition(0, position);
            writer.Write(block);
        }
        writer.Close();

        Reader reader(folder.utf8Path("a.las"));
        const Header& back = reader.GetHeader();
        EXPECT_EQ(back.pointCount, 2u);
        EXPECT_EQ(back.minimum, (Xyz{500001, 3400001, -4}));
        EXPECT_EQ(back.maximum, (Xyz{500002, 3400003, -3}));
        EXPECT_TRUE(back.HasAdjustedStandardGpsTime());
        EXPECT_EQ(back.systemIdentifier, header.systemIdentifier);
        EXPECT_THAT(back.records, testing::IsSupersetOf({small, large}));
        EXPECT_FALSE(back.FindRecord("copc", 1));
        ASSERT_TRUE(reader.Read(block));
        EXPECT_EQ(block.Record(0)[header.layout.format.WaveformAt()], 0);
    }
}

TEST(LasFile, SeeksAcrossChunksAndTakesEmptyClouds)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("a.las");
    for (const bool compressed : {false, true}) {
        const Header header = MakeHeader(6, compressed);
        PointBlock block(header.layout, 60000);
        for (size_t i = 0; i < block.Size(); ++i)
            block.SetGpsTime(i, double(i));
        WriteFile(path, header, block);
        Reader reader(path);
        for (const int index : {59999, 3, 4, 5, 50000, 50001, 59999}) {
            reader.Seek(index);
            ASSERT_TRUE(reader.Read(block, 1));
            EXPECT_EQ(block.GpsTime(0), index);
        }
        reader.Seek(20000);
        ASSERT_TRUE(reader.Read(block, 35000));
        for (size_t i = 0; i < 35000; ++i)
            ASSERT_EQ(block.GpsTime(i), 20000 + double(i));
        WriteFile(path, header, {});
        EXPECT_FALSE(Reader(path).Read(block));
    }
}

TEST(LasFile, CutOrMadeUpFilesAreClearErrors)
{
    const JqTest::TempFolder folder;
    const PointBlock points = RandomPoints(MakeHeader(6, false).layout, 100);
    WriteFile(folder.utf8Path("a.las"), MakeHeader(6, false), points);
    WriteFile(folder.utf8Path("a.laz"), MakeHeader(6, true), points);
    Writer(folder.utf8Path("unclosed.las"), MakeHeader(6, false)).Write(points);
    const QByteArray las = folder.read("a.las");
    const QByteArray laz = folder.read("a.laz");
    const std::pair<QByteArray, const char*> cases[] = {
        {"", "不是 LAS"},
        {folder.read("unclosed.las"), "不是 LAS"},
        {las.left(300), "不完整"},
        {las.chopped(1), "不完整"},
        {laz.chopped(500), "不完整"},
        {Patched(las, 247, uint64_t(1) << 63), "不完整"},
        {Patched(laz, 247, uint64_t(1) << 40), "不完整"},
        {Patched(laz, 247, uint64_t(5000)), "不完整"},
        {Patched(las, 247, uint64_t(40)), "只记了 40 个点，文件里却有 100 个"},
        {Patched(las, 25, uint8_t(9)), "版本 1.9"},
        {Patched(las, 104, uint8_t(11)), "点格式 11"},
        {Patched(las, 104, uint8_t(0x86)), "缺少压缩说明"},
        {Patched(las, 105, uint16_t(29)), "已损坏"}, // record length
        {Patched(las, 96, uint32_t(100)), "已损坏"}, // points inside the header
        {Patched(las, 131, 0.0), "已损坏"},          // scale
        {Patched(las, 179, double(NAN)), "已损坏"},  // extent
    };
    for (const auto& c : cases) {
        folder.write("bad.las", c.first);
        EXPECT_THAT([&] { ReadAllRecords(folder.utf8Path("bad.las")); },
                    ThrowsMessage<Error>(HasSubstr(c.second)))
            << "case " << &c - cases;
    }
    folder.write("padded.las", las + QByteArray(500, '\0'));
    EXPECT_TRUE(
        std::ranges::equal(ReadAllRecords(folder.utf8Path("padded.las")), points.RawBytes()));
}

// Each of these makes LASzip overflow its stack or write over its own memory.
TEST(LasFile, DamageAmongPackedPointsIsAnErrorThatNamesTheFile)
{
    const JqTest::TempFolder folder;
    const struct {
        int format;
        int points;
        int position;
        QByteArray bytes;
    } cases[] = {
        {1, 2000, 5108, QByteArray(4096, '\xFF')},
        {6, 100, 530, QByteArray(4, '\xFF')},
        {1, 2000, 227 + 54 + 33, "\xED"}, // how many fields are packed
    };
    for (const auto& c : cases) {
        const Header header = MakeHeader(c.format, true);
        WriteFile(folder.utf8Path("a.laz"), header, RandomPoints(header.layout, c.points));
        folder.write("a.laz", folder.read("a.laz").replace(c.position, c.bytes.size(), c.bytes));
        EXPECT_THAT(
            [&] { ReadAllRecords(folder.utf8Path("a.laz")); },
            ThrowsMessage<Error>(AllOf(HasSubstr("已损坏"), HasSubstr(folder.utf8Path("a.laz")))))
            << "case " << &c - cases;
    }
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "an unpacker is left behind";
}

TEST(LasFile, AKilledProgramLeavesNoUnpackerBehind)
{
    const JqTest::TempFolder folder;
    const Header header = MakeHeader(1, true);
    WriteFile(folder.utf8Path("a.laz"), header, RandomPoints(header.layout, 100));
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t program = fork();
    if (program == 0) {
        const Reader reader(folder.utf8Path("a.laz"));
        (void)!write(ready[1], "", 1);
        pause();
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    pid_t unpacker = 0;
    const std::string process = std::to_string(program);
    std::ifstream("/proc/" + process + "/task/" + process + "/children") >> unpacker;
    ASSERT_GT(unpacker, 0);
    kill(program, SIGKILL);
    EXPECT_EQ(waitpid(program, nullptr, 0), program);
    EXPECT_TRUE(JqShared::WaitForProcessExit(unpacker, 30000));
}

TEST(LasFile, AFullDiskIsAnError)
{
    const JqTest::TempFolder folder;
    for (const bool compressed : {false, true}) {
        const Header header = MakeHeader(1, compressed);
        const PointBlock points = RandomPoints(header.layout, 2000);
        WriteFile(folder.utf8Path("a.las"), header, points);
        for (const qsizetype room : {qsizetype(1000), folder.read("a.las").size() - 1}) {
            const JqTest::FullDisk full(room);
            EXPECT_THAT([&] { WriteFile(folder.utf8Path("b.las"), header, points); },
                        ThrowsMessage<Error>(HasSubstr("写入失败")));
        }
    }
}
