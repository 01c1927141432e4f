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
        return {.owns = [prefix](auto& id) { return id.toText().startsWith(prefix); },
                .show = [note](auto& id,
                               bool on) { return note((on ? "show " : "hide ") + id.toText()); },
                .remove = [note](auto& id) { return note("remove " + id.toText()); },
                .zoom = [note](auto& id,
                               auto& label) { return note("zoom " + id.toText() + ' ' + label); },
                .reordered = [this](ViewKind view) { orders << layerIds(view).join(' '); }};
    }

    void add(const QStringList& ids)
    {
        for (const QString& id : ids)
            layers().addLayer(LayerId::fromText(id), id.section(':', 1));
        orders.clear();
    }

    QStringList calls;
    QStringList orders;
};

} // namespace

TEST_F(Layers, TheLayerMenuMovesZoomsAndRemoves)
{
    LayerFamily models = family("planar_osgb:");
    models.menuEntries = [this](const LayerId& id) {
        return std::vector<LayerMenuEntry>{
            {"导出", [this, id] { calls << "export " + id.toText(); }}};
    };
    layers().addFamily(models);
    add({"planar_osgb:a", "planar_osgb:b"});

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
    add({"planar_dom:a"});
    layerItem(Planar, "planar_dom:a").setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(layerItem(Planar, "planar_dom:a").checkState(0), Qt::Checked);
    EXPECT_THAT(log(), HasSubstr("平面图层显隐切换失败：planar_dom:a"));

    EXPECT_FALSE(layers().zoomToLayer({Planar, LayerKind::Dom, "a"}, "a"));
    EXPECT_THAT(log(), HasSubstr("当前图层暂不支持缩放定位：a"));
    EXPECT_THAT(chooseInMenus(layerItem(Planar, "planar_dom:a"), {"删除"}),
                ElementsAre(ElementsAre("删除")));
    EXPECT_THAT(layerIds(Planar), IsEmpty());
}

TEST_F(Layers, AHiddenCategoryIsHiddenAtTheNextStartAndKmlIsNotListed)
{
    layers().addFamily(family("osgb:"));
    context().views.setCurrentView(Globe);
    add({"osgb:/a", "osgb:/b"});
    add({"kml_globe:1", "vector_globe:1"});
    chooseInMenus(*layerItem(Globe, "osgb:/a").parent(), {"隐藏全部"});
    EXPECT_THAT(calls, ElementsAre("hide osgb:/a", "hide osgb:/b"));
    EXPECT_EQ(orders.size(), 1);
    EXPECT_THAT(log(), HasSubstr("已隐藏模型全部图层"));

    restart();
    EXPECT_THAT(
        layers().entries(Globe),
        ElementsAre(LayerTreeEntry{{Globe, LayerKind::Osgb, "/a"}, "/a", "model", false, 0},
                    LayerTreeEntry{{Globe, LayerKind::Osgb, "/b"}, "/b", "model", false, 1}));
    context().views.setCurrentView(Globe);
    chooseInMenus(*layerItem(Globe, "osgb:/a").parent(), {"删除全部"});
    restart();
    EXPECT_THAT(layerIds(Globe), IsEmpty());
}

TEST_F(Layers, SavedLayersComeBackOnceInOrderAndLostOnesAreForgotten)
{
    add({"osgb:/gone"});
    add({"jqt:/dem.jdem"});
    layers().addLayer({.source = "tianditu_img"}, "影像", "imagery");
    restart();
    const auto restores = [this](LayerKind kind, RestoreStep step, bool isLost) {
        const auto restore = [=, this](const QList<LayerTreeEntry>& saved) {
            QList<LayerId> lost;
            for (const LayerTreeEntry& entry : saved) {
                calls << entry.id.source;
                if (isLost)
                    lost << entry.id;
            }
            return lost;
        };
        layers().addFamily(
            {.owns = [kind](auto& id) { return id.kind == kind; }, .restore = {{step, restore}}});
    };
    restores(LayerKind::Osgb, RestoreStep::Models, true);
    restores(LayerKind::Online, RestoreStep::OnlineLayers, false);
    restores(LayerKind::Terrain, RestoreStep::LocalTerrains, false);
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
    add({first, second});

    layers().tree(Projected).moveLayerUp(LayerId::fromText(second));
    EXPECT_THAT(layerIds(Planar), ElementsAre(second, first));
    layerItem(Planar, first).setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(layerItem(Projected, first).checkState(0), Qt::Unchecked);
    layers().removeLayerById(LayerId::fromText(second));
    EXPECT_THAT(layerIds(Projected), ElementsAre(first));
    EXPECT_THAT(calls, ElementsAre("hide " + first, "remove " + second));
}

TEST_F(Layers, TheActiveSurfaceIsTheChosenOrTheOnlyOne)
{
    const auto surface = [](const QString& path) { return LayerId{Planar, LayerKind::Dsm, path}; };
    const LayerId first = surface(home.write("a.tif", ""));
    const LayerId second = surface(home.write("b.tif", ""));
    for (const LayerId& id : {surface("/gone.tif"), first})
        layers().addLayer(id, "高程");
    EXPECT_EQ(layers().resolveActiveLayerSource(), first);
    layers().addLayer(second, "高程");
    EXPECT_FALSE(layers().resolveActiveLayerSource());
    layers().tree(Planar).setCurrentLayer(second);
    EXPECT_EQ(layers().resolveActiveLayerSource(), second);
}

TEST_F(Layers, NeitherTheSelfTestNorTheShutdownChangesTheSavedList)
{
    add({"osgb:/a"});
    const QByteArray saved = home.read("data/layer_state.json");
    context().window.setProperty("pointcloudRegression", true);
    add({"osgb:/b"});
    context().window.setProperty("pointcloudRegression", false);

    context().shutdown.addStep(ShutdownStep::ClearLayers, [this] {
        layers().dropLayerItem({Globe, LayerKind::Osgb, "/a"});
    });
    context().shutdown.shutdownScene();
    EXPECT_EQ(home.read("data/layer_state.json"), saved);
}
