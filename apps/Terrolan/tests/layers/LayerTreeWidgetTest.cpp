#include "layers/LayerTreeWidget.h"

#include "TestFiles.h"

#include <QDropEvent>
#include <QMimeData>
#include <QSignalSpy>
#include <gmock/gmock.h>

using namespace Terrolan;

namespace {

/// As "category/source", with "-" behind a hidden layer.
QString listed(const LayerTreeWidget& tree)
{
    QStringList items;
    for (const auto& entry : tree.orderedLayerEntries())
        items << entry.category + '/' + entry.id.source + (entry.visible ? "" : "-");
    return items.join(' ');
}

class DraggedTree : public LayerTreeWidget {
public:
    DraggedTree() : LayerTreeWidget(ViewKind::Planar) {}

    void drag(const LayerId& id, QPoint target)
    {
        m_target = target;
        setCurrentLayer(id);
        startDrag(Qt::MoveAction);
    }

private:
    void execDrag(QMimeData* payload) override
    {
        const std::unique_ptr<QMimeData> owner(payload);
        QDropEvent drop(m_target, Qt::MoveAction, payload, Qt::LeftButton, {});
        dropEvent(&drop);
    }

    QPoint m_target;
};

} // namespace

TEST(LayerTree, FilesLayersByKindAndReportsOnlyTheUsersTicks)
{
    using enum LayerKind;
    const std::tuple<ViewKind, std::vector<LayerKind>, QString> cases[] = {
        {ViewKind::Planar,
         {Dsm, Dom, Osgb, Las, Buildings, SharedLine},
         "vector/4 vector/5 pointcloud/3 model/2 imagery/1 elevation/0"},
        {ViewKind::Projected, {Jlas, Kml}, "vector/1 pointcloud/0"},
        {ViewKind::Globe, {Terrain, Osgb, Kml, Line}, "kml/2 kml/3 model/1 elevation/0"},
    };
    for (const auto& [scope, kinds, expected] : cases) {
        LayerTreeWidget tree(scope);
        const QSignalSpy ticks(&tree, &LayerTreeWidget::layerVisibilityChanged);
        for (int number = 0; const LayerKind kind : kinds)
            tree.upsertLayer({scope, kind, QString::number(number++)}, "甲");
        EXPECT_EQ(listed(tree), expected);

        const LayerId first{scope, kinds.front(), "0"};
        tree.setLayerChecked(first, false);
        tree.upsertLayer(first, "乙");
        EXPECT_EQ(listed(tree), expected);
        EXPECT_EQ(tree.findLayerItem(first)->text(0), "甲");
        tree.findLayerItem(first)->setCheckState(0, Qt::Unchecked);
        EXPECT_THAT(QList(ticks),
                    testing::ElementsAre(QVariantList{QVariant::fromValue(first), false}));
    }
}

TEST(LayerTree, ADropMovesALayerOnlyWithinItsCategory)
{
    enum Place { UpperHalf, LowerHalf, Category };
    const struct {
        const char* dragged;
        const char* target;
        Place place;
        QString order;
    } cases[] = {
        {"a", "b", UpperHalf, "abcx"}, {"a", "b", LowerHalf, "bacx"}, {"c", "a", UpperHalf, "cabx"},
        {"a", "a", Category, "bcax"},  {"a", "x", UpperHalf, "abcx"}, {"a", "x", Category, "abcx"},
    };
    for (const auto& each : cases) {
        DraggedTree tree;
        const auto idOf = [](const QString& name) {
            return LayerId{ViewKind::Planar, name == "x" ? LayerKind::Dsm : LayerKind::Dom, name};
        };
        for (const char* name : {"a", "b", "c", "x"})
            tree.upsertLayer(idOf(name), name);
        tree.resize(300, 500);
        tree.show();
        const QTreeWidgetItem* target = tree.findLayerItem(idOf(each.target));
        const QRect rect = tree.visualItemRect(each.place == Category ? target->parent() : target);
        const QSignalSpy moves(&tree, &LayerTreeWidget::layerOrderChanged);
        tree.drag(idOf(each.dragged),
                  {rect.center().x(), each.place == UpperHalf ? rect.top() : rect.bottom()});

        QString order;
        for (const auto& entry : tree.orderedLayerEntries())
            order += entry.id.source;
        EXPECT_EQ(order, each.order);
        EXPECT_EQ(moves.count(), each.order == "abcx" ? 0 : 1);
    }
}

TEST(LayerTree, ListsTheSavedLayersOrElseTheVisibleSources)
{
    const QList<ImagerySource> sources = {{.id = "img", .name = "影像", .visible = true},
                                          {.id = "x_cia", .name = "地名"}};
    const LayerId model{ViewKind::Globe, LayerKind::Osgb, "/a"}, names{.source = "x_cia"};
    LayerTreeWidget tree(ViewKind::Globe);
    tree.loadGlobeLayers(sources, {});
    EXPECT_EQ(listed(tree), "imagery/img");
    tree.loadGlobeLayers(sources, {{model, "a", "", false}, {names}, {model, "b"}});
    EXPECT_EQ(listed(tree), "model//a- annotation/x_cia");
    EXPECT_EQ(tree.findLayerItem(names)->text(0), "地名");
    EXPECT_EQ(tree.findLayerItem(model)->toolTip(0), "/a");
}
