#include "layers/LayerState.h"

#include "TestFiles.h"
#include "layers/GlobeLayerOrder.h"

#include <gmock/gmock.h>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;
using testing::ElementsAre;

namespace {

const QByteArray Sources = R"({"default_key": " token ", "sources": [
    7, {"id": "  "}, {"id": "osm", "name": "first"},
    {"id": " osm ", "name": "街道", "visible": true, "opacity": "0.5", "max_level": 17.5},
    {"id": "x_CIA", "name": "地名", "visible": "true", "max_level": 0},
    {"id": "tianditu_ter", "name": "注记"}, {"id": "hills", "name": "高程图", "type": "gdal"}]})";

const LayerId Model{Globe, LayerKind::Osgb, "/a"};

QStringList visibleKeys()
{
    QStringList keys;
    for (const auto& source : ImagerySourceManager::instance().visibleSources())
        keys << source.id;
    return keys;
}

} // namespace

TEST(LayerIds, AreReadAsTheyAreWritten)
{
    const std::pair<LayerId, QString> cases[] = {
        {{.source = "tianditu_vec"}, "tianditu_vec"},
        {{Globe, LayerKind::Terrain, "C:/data/dem.jdem"}, "jqt:C:/data/dem.jdem"},
        {{Globe, LayerKind::Osgb, "/村庄/村庄.json"}, "osgb:/村庄/村庄.json"},
        {{Globe, LayerKind::Kml, "7"}, "kml_globe:7"},
        {{Globe, LayerKind::Line, "7"}, "vector_globe:7"},
        {{Planar, LayerKind::Jlas, "/a.jlas"}, "planar_jqc:/a.jlas"},
        {{Planar, LayerKind::Line, "7"}, "planar_vector_constraint:7"},
        {{Planar, LayerKind::SharedLine, "7"}, "shared_vector_constraint:7"},
        {BuildingExtractionLayerId, "planar_vector:building_extraction"},
        {{Projected, LayerKind::Las, JoinedSource({"/B.las", "/a.las"})},
         "projected_las:/a.las|/B.las"},
        {{}, ""},
    };
    for (const auto& [id, text] : cases) {
        EXPECT_EQ(id.toText(), text);
        EXPECT_EQ(LayerId::fromText(text), id) << text.toStdString();
    }
}

TEST(ImagerySources, AreReadLenientlyAndClassified)
{
    const TempFolder folder;
    auto& manager = ImagerySourceManager::instance();
    ASSERT_TRUE(manager.loadConfig(folder.write("sources.json", Sources)));
    EXPECT_EQ(manager.defaultKey(), "token");
    EXPECT_THAT(visibleKeys(), ElementsAre("osm"));
    EXPECT_EQ(manager.findSource("osm")->opacity, 1);

    QStringList found;
    for (const auto& source : manager.allSources())
        found << QString("%1 %2 %3")
                     .arg(source.id, ImagerySourceCategory(source))
                     .arg(EffectiveImageryMaxLevel(source));
    EXPECT_THAT(found, ElementsAre("hills elevation -1", "osm imagery 19",
                                   "tianditu_ter elevation 18", "x_CIA annotation 0"));
}

TEST(ImagerySources, AFailedLoadSaysWhyAndChangesNothing)
{
    const TempFolder folder;
    auto& manager = ImagerySourceManager::instance();
    ASSERT_TRUE(manager.loadConfig(folder.write("sources.json", Sources)));
    const std::pair<QString, QString> cases[] = {
        {folder.path("missing"), "无法打开文件"},
        {folder.write("empty", ""), ""},
        {folder.write("broken", "{"), "图源配置解析失败"},
        {folder.write("array", "[]"), "图源配置解析失败"},
        {folder.write("none", R"({"sources": [{}]})"), "图源配置为空"},
    };
    for (const auto& [path, expected] : cases) {
        QString error;
        EXPECT_FALSE(manager.loadConfig(path, &error));
        EXPECT_EQ(error.section("：", 0, 0), expected);
        EXPECT_EQ(manager.allSources().size(), 4);
    }
    QString error;
    manager.loadConfig(folder.write("path", "{\"sources\": [\n{\"url\": \"D:\\成果\"}]}"), &error);
    EXPECT_TRUE(error.startsWith("图源配置解析失败：第 2 行，")) << error.toStdString();
}

TEST(LayerState, SavedEntriesAloneDecideWhatIsVisible)
{
    const TempFolder folder;
    const QString sources = folder.write("sources.json", Sources);
    const auto configuration =
        LoadLayerConfiguration(sources, folder.write("state.json", R"({"layers": [
        {"source_id": "osm"}, {"name": "地名"}, {"name": " 模型 ", "source_id": "osgb:\\a", "visible": false},
        {"name": "没有这个图源"}, {"name": "线", "source_id": "vector_globe:1"}]})"));
    EXPECT_THAT(configuration.entries,
                ElementsAre(LayerTreeEntry{{.source = "x_CIA"}, "地名", "", true, 0},
                            LayerTreeEntry{Model, "模型", "", false, 1}));
    EXPECT_THAT(visibleKeys(), ElementsAre("x_CIA"));

    const auto damaged = LoadLayerConfiguration(sources, folder.write("state.json", "{\"lay"));
    EXPECT_TRUE(damaged.layerStateError.startsWith("图层状态解析失败："));
    EXPECT_THAT(visibleKeys(), ElementsAre("osm"));
}

TEST(LayerState, AFullDiskLeavesTheOldFileWhole)
{
    const TempFolder folder;
    const QString path = folder.path("data/state.json");
    ASSERT_TRUE(SaveLayerState(path, {{{.source = "osm"}, "街道", "imagery", false, 2}}));
    {
        const FullDisk full(20);
        QString error;
        EXPECT_FALSE(SaveLayerState(path, {{Model, "a"}}, &error));
        EXPECT_EQ(error, "无法写入文件：" + path);
    }
    EXPECT_EQ(ReadBytes(path), R"({
    "layers": [
        {
            "name": "街道",
            "order": 2,
            "source_id": "osm",
            "type": "imagery",
            "visible": false
        }
    ],
    "version": "1.0"
}
)");
}

TEST(GlobeLayerOrder, PutsNamesOverImageryOverElevation)
{
    const TempFolder folder;
    ASSERT_TRUE(ImagerySourceManager::instance().loadConfig(folder.write("sources.json", Sources)));
    const auto terrain = [](const QString& path) {
        return LayerId{Globe, LayerKind::Terrain, path};
    };
    const QList<LayerTreeEntry> entries = {
        {terrain("/a"), "", "elevation"},
        {terrain("/hidden"), "", "elevation", false},
        {terrain("/missing"), "", "elevation"},
        {{.source = "tianditu_ter"}, "", "elevation"},
        {{.source = "osm"}, "", "imagery"},
        {{.source = "x_CIA"}, "", "annotation"},
        {Model, "", "model", false},
    };
    const auto sceneHas = [](const QString& name) {
        return !name.contains("missing") && !name.contains("tianditu");
    };
    EXPECT_THAT(
        BuildGlobeLayerOrder(entries, sceneHas),
        ElementsAre("x_CIA", "osm", "__local_jqt_elevation:/a", "__tianditu_ter_elevation"));
    EXPECT_THAT(BuildGlobeModelOrder(entries), ElementsAre("/a"));
}
