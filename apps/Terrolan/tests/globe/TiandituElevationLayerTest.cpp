#include "globe/TiandituElevationLayer.h"
#include "GlobeTest.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "globe/TiandituPayload.h"

#include <gmock/gmock.h>

#include <future>

using namespace Terrolan;
using namespace JqTest;
using namespace testing;
using Globe::Outcome;

namespace {

const QByteArray Slope =
    TerrainPayload<quint16>([](int column, int row) { return column + 10 * row; });

class Tianditu : public Test {
protected:
    Tianditu() { JqShared::SetProgramDirectory(home.path()); }
    ~Tianditu() override { JqShared::SetProgramDirectory({}); }

    TiandituElevationLayer::Options options() const { return {"se%cret", server.url("/t{s}")}; }

    /// The height in the tile's north-eastern corner; -1 when it is declined.
    float ask(TiandituElevationLayer& layer, const Globe::TileKey& key)
    {
        Globe::TileRequest request;
        const auto field = layer.createHeightFieldImplementation(key, request);
        outcome = request.outcome;
        return field.isValid() ? field.heightField()->getHeight(64, 64) : -1;
    }

    static TileServer::Answer serve(const QString& path)
    {
        const TileServer::Answer byRow[] = {
            {Packed(Slope)},
            {"gone", 404},
            {"busy", 503},
            {qCompress(Slope.left(10))},
            {QByteArray(2000, '\xff')},
            {Packed(Slope.chopped(1))},
            {qCompress(QByteArray(5 << 20, 0)).mid(4)},
            {Packed(Slope) + QByteArray(1 << 20, 0)},
            {{}, 0},
        };
        return byRow[path.section("&y=", 1).section('&', 0, 0).toInt()];
    }

    TempFolder home;
    TileServer server{serve};
    Outcome outcome = Outcome::Answered;
};

TEST_F(Tianditu, OneFetchServesFourLevelsAndTheNextRun)
{
    EXPECT_EQ(TiandituElevationLayer({}).open().message, "天地图真实高程图层缺少 token");
    TiandituElevationLayer layer(options());
    EXPECT_EQ(ask(layer, {9, 853, 0}), 0);
    EXPECT_FLOAT_EQ(ask(layer, {11, 3412, 1}), 74.5 + 745);
    EXPECT_EQ(ask(layer, {10, 1706, 0}), 149);
    EXPECT_FLOAT_EQ(ask(layer, {13, 13655, 0}), 149);
    EXPECT_EQ(ask(layer, {14, 27296, 0}), -1);
    EXPECT_THAT(server.paths(),
                ElementsAre("/t2/mapservice/swdx?T=elv_c&x=1706&y=0&l=11&tk=se%25cret"));
    EXPECT_THAT(server.lastRequest(),
                AllOf(HasSubstr("zh-CN,zh;q=0.9"), Not(HasSubstr("Referer"))));
    EXPECT_EQ(home.read("cache/terrain/tianditu_elv_c_v3/10/1706/0.bin"), Slope);

    TiandituElevationLayer next(options());
    next.setRemoteFetchSuspended(true);
    home.write("cache/terrain/tianditu_elv_c_v3/14/27296/0.bin", Slope);
    EXPECT_EQ(ask(next, {10, 1706, 0}), 149);
    EXPECT_FLOAT_EQ(ask(next, {15, 54593, 0}), 149);
    EXPECT_EQ(ask(next, {10, 1707, 0}), -1);
    EXPECT_EQ(server.paths().size(), 1);
}

TEST_F(Tianditu, ABadAnswerIsFlatForNowNotCachedAndLoggedWithoutTheToken)
{
    TiandituElevationLayer layer(options());
    for (int row = 1; row <= 7; ++row) {
        SCOPED_TRACE(row);
        EXPECT_EQ(ask(layer, {10, 0, row}), 0);
        EXPECT_EQ(outcome, row == 1 ? Outcome::Missing : Outcome::Failed);
        EXPECT_EQ(ask(layer, {11, 0, 2 * row}), -1);
    }
    EXPECT_EQ(server.paths().size(), 7);
    EXPECT_THAT(home.files(), ElementsAre("data/runtime.log"));
    EXPECT_THAT(home.read("data/runtime.log").toStdString(),
                AllOf(HasSubstr("天地图地形解压失败：requestLod=10 sourceLod=10 url=http"),
                      HasSubstr("size=44999"), HasSubstr("size=90001"), HasSubstr("tk=***"),
                      Not(HasSubstr("cret"))));
}

TEST_F(Tianditu, ACacheFileOfAnotherSizeIsDeletedAndAnAncestorStandsIn)
{
    const QString bad = home.write("cache/terrain/tianditu_elv_c_v3/14/3/0.bin", "short");
    home.write("cache/terrain/tianditu_elv_c_v3/12/0/0.bin", Slope);
    TiandituElevationLayer layer(options());
    EXPECT_FLOAT_EQ(ask(layer, {14, 3, 0}), 149);
    EXPECT_FALSE(QFile::exists(bad));
}

TEST_F(Tianditu, DeclinesWhileARequestRunsAndForgivesACancel)
{
    TiandituElevationLayer layer(options());
    for (int round = 1; round <= 2; ++round) {
        std::atomic<bool> cancel = false;
        auto hanging = std::async(std::launch::async, [&] {
            Globe::TileRequest request{&cancel};
            return layer.createHeightFieldImplementation({10, 0, 8}, request).isValid();
        });
        EXPECT_TRUE(waitUntil([&] { return server.paths().size() == round; }));
        EXPECT_EQ(ask(layer, {10, 0, 0}), -1);
        cancel = true;
        EXPECT_FALSE(hanging.get());
    }
    EXPECT_EQ(ask(layer, {10, 0, 0}), 149);
}

TEST(TiandituPayload, ReadsRawDeflateAndZeroesImpossibleFloats)
{
    EXPECT_EQ(InflatePayload(qCompress(Slope).mid(6).chopped(4)), Slope);
    EXPECT_TRUE(InflatePayload(qCompress(Slope).mid(4).chopped(40)).isEmpty());
    const std::pair<float, float> cases[] = {
        {-2000, -2000}, {10000, 10000}, {12000, 0}, {-2500, 0}, {NAN, 0}};
    for (const auto& given : cases) {
        const auto field =
            DecodePayload(TerrainPayload<float>([&](int, int) { return given.first; }), 65);
        EXPECT_THAT(field->getHeightList(), Each(given.second));
    }
}

} // namespace
