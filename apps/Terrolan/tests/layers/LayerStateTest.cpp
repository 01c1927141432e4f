#include "layers/LayerState.h"

#include "TestFiles.h"
#include "layers/GlobeLayerOrder.h"
#include "layers/LayerIds.h"

#include <gmock/gmock.h>

using namespace Terrolan;
using namespace JqTest;
using testing::ElementsAre;

namespace {

const QByteArray Sources = R"({"default_key": " token ", "sources": [
    7, {"id": "  "}, {"id": "osm", "name": "first"},
    {"id": " osm ", "name": "街道", "visible": true, "opacity": "0.5", "max_level": 17.5},
    {"id": "x_CIA", "name": "地名", "visible": "true", "max_level": 0},
    {"id": "tianditu_ter", "name": "注记"}, {"id": "hills", "name": "高程图", "type": "gdal"}]})";

QStringList visibleKeys()
{
    QStringList keys;
    for (const auto& source : ImagerySourceManager::instance().visibleSources())
        keys << source.id;
    return keys;
}

} // namespace

TEST(LayerIds, KeepDriveLettersAndRefuseOtherFamilies)
{
    const QString id = MakeLocalTerrainLayerId(" C:\\data\\dem.jdem ");
    EXPECT_EQ(id, "jqt:C:/data/dem.jdem");
    EXPECT_EQ(LocalTerrainPathFromLayerId(id), "C:/data/dem.jdem");
    EXPECT_EQ(GlobeOsgbPathFromLayerId(id), "");
    EXPECT_EQ(SourcePathFromLayerId("tianditu_vec"), "");
    EXPECT_EQ(MakeProjectedLasLayerId({"/B.las", "/a.las"}), "projected_las:/a.las|/B.las");
    EXPECT_EQ(MakeKmlLayerId(7, 1), "kml_planar:7");
    EXPECT_EQ(MakeConstraintLineLayerId(7, -1), "");
    EXPECT_EQ(ConstraintLineIndexFromLayerId("planar_dom:7"), -1);
    EXPECT_FALSE(IsVectorConstraintLayerId(BuildingExtractionLayerId));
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
        {"source_id": "osm"}, {"name": "地名"}, {"name": " 模型 ", "source_id": "osgb:/a", "visible": false}]})"));
    EXPECT_THAT(configuration.entries,
                ElementsAre(LayerTreeEntry{"", "地名", "", true, 0},
                            LayerTreeEntry{"osgb:/a", "模型", "", false, 1}));
    EXPECT_THAT(visibleKeys(), ElementsAre("x_CIA"));

    const auto damaged = LoadLayerConfiguration(sources, folder.write("state.json", "{\"lay"));
    EXPECT_TRUE(damaged.layerStateError.startsWith("图层状态解析失败："));
    EXPECT_THAT(visibleKeys(), ElementsAre("osm"));
}

TEST(LayerState, AFullDiskLeavesTheOldFileWhole)
{
    const TempFolder folder;
    const QString path = folder.path("data/state.json");
    ASSERT_TRUE(SaveLayerState(path, {{"osm", "街道", "imagery", false, 2}, {" ", "no id"}}));
    {
        const FullDisk full(20);
        QString error;
        EXPECT_FALSE(SaveLayerState(path, {{"osgb:/a", "a"}}, &error));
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
    const QList<LayerTreeEntry> entries = {
        {"jqt:/a", "", "elevation"},
        {"jqt:/hidden", "", "elevation", false},
        {"jqt:/missing", "", "elevation"},
        {"tianditu_ter", "", "elevation"},
        {"osm", "", "imagery"},
        {"x_CIA", "", "annotation"},
        {"osgb:/m", "", "model", false},
    };
    const auto sceneHas = [](const QString& name) {
        return !name.contains("missing") && !name.contains("tianditu");
    };
    EXPECT_THAT(
        BuildGlobeLayerOrder(entries, sceneHas),
        ElementsAre("x_CIA", "osm", "__local_jqt_elevation:/a", "__tianditu_ter_elevation"));
    EXPECT_THAT(BuildGlobeModelOrder(entries), ElementsAre("/m"));
}
