#include "ModalAnswers.h"
#include "shell/ShellTest.h"

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Layers : public ShellTest {
protected:
    LayerRegistry& layers() const { return context().layers; }

    /// A family that notes what it is asked to do.
    LayerFamily family(const QString& prefix)
    {
        const auto note = [this](const QString& call) {
            calls << call;
            return true;
        };
        return {.owns = [prefix](const QString& id) { return id.startsWith(prefix); },
                .show = [note](auto& id, bool on) { return note((on ? "show " : "hide ") + id); },
                .remove = [note](auto& id) { return note("remove " + id); },
                .zoom = [note](auto& id, auto& label) { return note("zoom " + id + ' ' + label); },
                .reordered = [this](ViewKind view) { orders << layerIds(view).join(' '); }};
    }

    void add(ViewKind view, const QString& type, const QStringList& ids)
    {
        for (const QString& id : ids)
            layers().addLayer(view, id.section(':', 1), type, id);
        orders.clear();
    }

    QStringList calls;
    QStringList orders;
};

} // namespace

TEST_F(Layers, TheLayerMenuMovesZoomsAndRemoves)
{
    LayerFamily models = family("planar_osgb:");
    models.menuEntries = [this](const QString& id) {
        return std::vector<LayerMenuEntry>{{"导出", [this, id] { calls << "export " + id; }}};
    };
    layers().addFamily(models);
    add(Planar, "osgb", {"planar_osgb:a", "planar_osgb:b"});

    EXPECT_THAT(chooseInMenus(layerItem(Planar, "planar_osgb:b"), {"置顶"}),
                ElementsAre(ElementsAre("置顶", "向上", "缩放至图层位置", "导出", "删除")));
    EXPECT_THAT(log(), HasSubstr("已置顶节点：b"));
    for (const char* entry : {"缩放至图层位置", "导出", "删除"})
        chooseInMenus(layerItem(Planar, "planar_osgb:b"), {entry});

    EXPECT_THAT(
        calls, ElementsAre("zoom planar_osgb:b b", "export planar_osgb:b", "remove planar_osgb:b"));
    EXPECT_THAT(orders, ElementsAre("planar_osgb:b planar_osgb:a", "planar_osgb:a"));
}

TEST_F(Layers, AnItemWithoutALayerKeepsItsBoxButCanBeRemoved)
{
    add(Planar, "dom", {"planar_dom:a"});
    layerItem(Planar, "planar_dom:a").setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(layerItem(Planar, "planar_dom:a").checkState(0), Qt::Checked);
    EXPECT_THAT(log(), HasSubstr("平面图层显隐切换失败：planar_dom:a"));

    EXPECT_FALSE(layers().zoomToLayer("planar_dom:a", "a"));
    EXPECT_THAT(log(), HasSubstr("当前图层暂不支持缩放定位：a"));
    EXPECT_THAT(chooseInMenus(layerItem(Planar, "planar_dom:a"), {"删除"}),
                ElementsAre(ElementsAre("删除")));
    EXPECT_THAT(layerIds(Planar), IsEmpty());
}

TEST_F(Layers, AHiddenCategoryIsHiddenAtTheNextStartAndKmlIsNotListed)
{
    layers().addFamily(family("osgb:"));
    context().views.setCurrentView(Globe);
    add(Globe, "osgb", {"osgb:/a", "osgb:/b"});
    add(Globe, "kml", {"kml_globe:1", "vector_globe:1"});
    chooseInMenus(*layerItem(Globe, "osgb:/a").parent(), {"隐藏全部"});
    EXPECT_THAT(calls, ElementsAre("hide osgb:/a", "hide osgb:/b"));
    EXPECT_EQ(orders.size(), 1);
    EXPECT_THAT(log(), HasSubstr("已隐藏模型全部图层"));

    restart();
    EXPECT_THAT(layers().entries(Globe),
                ElementsAre(LayerTreeEntry{"osgb:/a", "/a", "model", false, 0},
                            LayerTreeEntry{"osgb:/b", "/b", "model", false, 1}));
    context().views.setCurrentView(Globe);
    chooseInMenus(*layerItem(Globe, "osgb:/a").parent(), {"删除全部"});
    restart();
    EXPECT_THAT(layerIds(Globe), IsEmpty());
}

TEST_F(Layers, SavedLayersComeBackOnceInOrderAndLostOnesAreForgotten)
{
    add(Globe, "osgb", {"osgb:/gone"});
    add(Globe, "elevation", {"jqt:/dem.jdem"});
    layers().addLayer(Globe, "影像", "imagery", "tianditu_img");
    restart();
    const auto models = [this](const LayerRestorePlan& plan) {
        calls << plan.osgbModels.at(0).indexPath;
        return QStringList{plan.osgbModels.at(0).layerId};
    };
    const auto online = [this](const LayerRestorePlan& plan) {
        calls << plan.onlineLayers.at(0).key;
        return QStringList();
    };
    const auto terrains = [this](const LayerRestorePlan& plan) {
        calls << plan.localTerrains.at(0).packagePath;
        return QStringList();
    };
    layers().addFamily({.restore = {{RestoreStep::Models, models}}});
    layers().addFamily(
        {.restore = {{RestoreStep::OnlineLayers, online}, {RestoreStep::LocalTerrains, terrains}}});
    layers().restoreSavedGlobeLayers();
    layers().restoreSavedGlobeLayers();
    EXPECT_THAT(calls, ElementsAre("/dem.jdem", "tianditu_img", "/gone"));
    EXPECT_TRUE(status().endsWith("：/dem.jdem")) << status().toStdString();

    restart();
    EXPECT_THAT(layerIds(Globe), ElementsAre("tianditu_img", "jqt:/dem.jdem"));
}

TEST_F(Layers, ASharedLineMovesHidesAndGoesInBothTrees)
{
    const QString first = "shared_vector_constraint:1";
    const QString second = "shared_vector_constraint:2";
    layers().addFamily(family("shared_"));
    for (const ViewKind view : {Planar, Projected})
        add(view, "constraint", {first, second});

    layers().tree(Projected).moveLayerUp(second);
    EXPECT_THAT(layerIds(Planar), ElementsAre(second, first));
    layerItem(Planar, first).setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(layerItem(Projected, first).checkState(0), Qt::Unchecked);
    layers().removeLayerById(second);
    EXPECT_THAT(layerIds(Projected), ElementsAre(first));
    EXPECT_THAT(calls, ElementsAre("hide " + first, "remove " + second));
}

TEST_F(Layers, TheActiveSurfaceIsTheChosenOrTheOnlyOne)
{
    const QString first = "planar_dsm:" + home.write("a.tif", "");
    const QString second = "planar_dsm:" + home.write("b.tif", "");
    add(Planar, "dsm", {"planar_dsm:/gone.tif", first});
    EXPECT_EQ(layers().resolveActiveLayerSource(), first);
    add(Planar, "dsm", {second});
    EXPECT_FALSE(layers().resolveActiveLayerSource());
    layers().tree(Planar).setCurrentLayer(second);
    EXPECT_EQ(layers().resolveActiveLayerSource(), second);
}

TEST_F(Layers, NeitherTheSelfTestNorTheShutdownChangesTheSavedList)
{
    add(Globe, "osgb", {"osgb:/a"});
    const QByteArray saved = home.read("data/layer_state.json");
    context().window.setProperty("pointcloudRegression", true);
    add(Globe, "osgb", {"osgb:/b"});
    context().window.setProperty("pointcloudRegression", false);

    context().shutdown.addStep(ShutdownStep::ClearLayers,
                               [this] { layers().dropLayerItem("osgb:/a"); });
    context().shutdown.shutdownScene();
    EXPECT_EQ(home.read("data/layer_state.json"), saved);
}
