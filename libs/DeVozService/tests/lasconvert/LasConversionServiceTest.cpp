#include "pointcloud/LasConversionService.h"

#include "LasReader.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "TestFiles.h"

#include <gmock/gmock.h>
#include <proj.h>

#include <random>

using namespace JqDomain;
using testing::Contains;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

class LasConversion : public testing::Test {
protected:
    LasConversion()
    {
        auto& set = request.parameters;
        set.modelIdentifier = "t47-four-parameter";
        set.coefficients = {0, 0, 0, 1};
        set.centralMeridianText = "117:00:00.00000E";
        set.forward = {.CX = -3000000, .CY = 123.456, .a = 2};

        // More chunks than one batch holds, and a short last one.
        Las::Header header{.layout{.format{7}, .extraBytes = 3, .offset{600000, 3400000, 0}}};
        source = Las::PointBlock(header.layout, 1650001);
        std::mt19937 random;
        std::ranges::generate(source.RawBytes(), random);
        for (std::size_t i = 0; i < source.Size(); ++i)
            source.SetPosition(i, {630000 + i * 0.001, 3450000 + i % 977 * 0.731, i % 89 - 20.5});
    }

    void WriteSource(bool compressed = false)
    {
        Las::Header header{.layout = source.Layout(), .compressed = compressed};
        Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(4547));
        Las::Writer writer(request.inputPath, header);
        writer.Write(source);
        writer.Close();
    }

    LasConversionResult Convert(JqShared::CancelCallback canceled = {})
    {
        log.clear();
        return DeVozService::LasConversionService::Convert(
            request, {[&](const std::string& line) { log.push_back(line); }}, canceled);
    }

    JqTest::TempFolder folder;
    LasConversionRequest request{folder.utf8Path("云.las"), folder.utf8Path("out.las"), {}, 114};
    Las::PointBlock source;
    std::vector<std::string> log;
};

} // namespace

TEST_F(LasConversion, PointsLandWherePROJPutsThemAndKeepAllElse)
{
    const std::unique_ptr<PJ, PJ* (*)(PJ*)> proj(
        proj_create(
            nullptr,
            "+proj=pipeline +ellps=GRS80 +step +inv +proj=tmerc +lon_0=114 +x_0=500000 +step +proj=tmerc +lon_0=117 +x_0=500000 "
            "+step +proj=affine +xoff=123.456 +yoff=-3000000 +zoff=2"),
        proj_destroy);
    for (const bool compressed : {false, true}) {
        if (compressed)
            source.Reset(source.Layout(), 120001);
        WriteSource(compressed);
        ASSERT_EQ(Convert().message, "转换完成，共 " + std::to_string(source.Size()) + " 个点");
        EXPECT_THAT(log, Contains("LAS转换：源坐标系 EPSG:4547"));

        Las::Reader reader(request.outputPath);
        const Las::Header& header = reader.GetHeader();
        EXPECT_FALSE(header.compressed);
        EXPECT_EQ(Las::ReadSpatialReference(header).HorizontalEpsgCode(), 4548);
        EXPECT_EQ(header.layout.offset,
                  (Las::Xyz{std::floor(header.minimum[0]), std::floor(header.minimum[1]), -19}));
        Las::PointBlock moved;
        ASSERT_TRUE(reader.Read(moved, source.Size()));
        for (std::size_t i = 0; i < source.Size(); i += 100) {
            const auto expected = proj_trans(proj.get(), PJ_FWD,
                                             proj_coord(source.X(i), source.Y(i), source.Z(i), 0));
            for (int axis = 0; axis < 3; ++axis)
                ASSERT_NEAR(moved.Position(i)[axis], expected.v[axis], 0.000501) << i;
            ASSERT_TRUE(
                std::equal(source.Record(i) + 12, source.Record(i + 1), moved.Record(i) + 12))
                << i;
        }
    }
}

TEST_F(LasConversion, EveryFailureKeepsTheEarlierOutput)
{
    folder.write("out.las", "earlier");
    WriteSource();
    const auto stopped =
        Convert([&] { return !log.empty() && log.back().starts_with("LAS转换：正在写入"); });
    EXPECT_TRUE(stopped.canceled && !stopped.success);
    {
        const JqTest::FullDisk disk(1000000);
        EXPECT_THAT(Convert().message, HasSubstr("，写入失败 - "));
    }

    QFile::resize(folder.path("云.las"), 5000000);
    EXPECT_THAT(Convert().message, HasSubstr("，读取失败 - "));

    for (const std::size_t stray : {1600000, 7, 60000, 900000})
        source.SetPosition(stray, {-900000, 3450000, 0});
    WriteSource();
    EXPECT_THAT(Convert().message, EndsWith("，4 个点转换失败"));
    EXPECT_THAT(std::vector(log.end() - 3, log.end()),
                testing::ElementsAre("LAS转换：第 8 个点坐标转换失败",
                                     "LAS转换：第 60001 个点坐标转换失败",
                                     "LAS转换：第 900001 个点坐标转换失败"));

    source.Reset({.format{7}, .scale{1e-7, 1e-7, 1e-3}}, 2);
    source.SetPosition(0, {114.25, 30.5, 40});
    source.SetPosition(1, {114.26, 30.51, 50});
    WriteSource();
    EXPECT_THAT(Convert().message, HasSubstr("文件里的坐标是经纬度"));

    EXPECT_EQ(folder.files(), (QStringList{"out.las", "云.las"}));
    EXPECT_EQ(folder.read("out.las"), "earlier");
}

TEST_F(LasConversion, AnEmptyCloudIsNotTakenForOneInDegrees)
{
    source.Reset({.format{7}}, 0);
    WriteSource();
    EXPECT_EQ(Convert().message, "转换完成，共 0 个点");
}

TEST(LasOutputs, NoneMayReplaceAnInputOrAnother)
{
    using DeVozService::FindClashingOutput;
    EXPECT_EQ(FindClashingOutput({"/d/a.b.las", "/d/a.laz"}, "/d"), "");
    EXPECT_EQ(FindClashingOutput({"/d/x.las", "/d/X_t.las"}, "/d/e/.."), "/d/e/../x_T.las");
    EXPECT_EQ(FindClashingOutput({"/1/a.las", "/2/A.laz"}, "/out"), "/out/A_T.las");
}
