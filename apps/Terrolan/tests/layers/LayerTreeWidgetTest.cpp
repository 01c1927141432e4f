#include "layers/LayerTreeWidget.h"

#include "TestFiles.h"

#include <QDropEvent>
#include <QMimeData>
#include <QSignalSpy>
#include <gmock/gmock.h>

using namespace Terrolan;

namespace {

/// As "category/id", with "-" behind a hidden layer.
QString listed(const LayerTreeWidget& tree)
{
    QStringList items;
    for (const auto& entry : tree.orderedLayerEntries())
        items << entry.category + '/' + entry.sourceId + (entry.visible ? "" : "-");
    return items.join(' ');
}

class DraggedTree : public LayerTreeWidget {
public:
    DraggedTree() : LayerTreeWidget(ViewKind::Planar) {}

    void drag(const QString& id, QPoint target)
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

TEST(LayerTree, FilesLayersByTypeAndReportsOnlyTheUsersTicks)
{
    const std::pair<ViewKind, QString> cases[] = {
        {ViewKind::Planar, "vector/b elevation/a-"},
        {ViewKind::Projected, "vector/b imagery/a-"},
        {ViewKind::Globe, "model/a- model/b"},
    };
    for (const auto& [scope, expected] : cases) {
        LayerTreeWidget tree(scope);
        const QSignalSpy ticks(&tree, &LayerTreeWidget::layerVisibilityChanged);
        tree.upsertLayer("甲", "DSM", true, "a");
        tree.upsertLayer("乙", "constraint", false, "b");
        tree.upsertLayer("甲", "dom", false, {});
        tree.setLayerChecked("b", true);
        EXPECT_EQ(listed(tree), expected);
        tree.findLayerItem("b")->setCheckState(0, Qt::Unchecked);
        EXPECT_THAT(QList(ticks), testing::ElementsAre(QVariantList{"b", false}));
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
        for (const QString id : {"a", "b", "c", "x"})
            tree.upsertLayer(id, id == "x" ? "dsm" : "dom", true, id);
        tree.resize(300, 500);
        tree.show();
        const QTreeWidgetItem* target = tree.findLayerItem(each.target);
        const QRect rect = tree.visualItemRect(each.place == Category ? target->parent() : target);
        const QSignalSpy moves(&tree, &LayerTreeWidget::layerOrderChanged);
        tree.drag(each.dragged,
                  {rect.center().x(), each.place == UpperHalf ? rect.top() : rect.bottom()});

        QString order;
        for (const auto& entry : tree.orderedLayerEntries())
            order += entry.sourceId;
        EXPECT_EQ(order, each.order);
        EXPECT_EQ(moves.count(), each.order == "abcx" ? 0 : 1);
    }
}

TEST(LayerTree, ListsTheSavedLayersOrElseTheVisibleSources)
{
    const QList<ImagerySource> sources = {{.id = "img", .name = "影像", .visible = true},
                                          {.id = "x_cia", .name = "地名"}};
    LayerTreeWidget tree(ViewKind::Globe);
    tree.loadGlobeLayers(sources, {{"", "影像"}});
    EXPECT_EQ(listed(tree), "imagery/img");
    tree.loadGlobeLayers(sources, {{"osgb:/a", "a", "model", false}, {"x_cia"}, {"osgb:/a", "b"}});
    EXPECT_EQ(listed(tree), "model/osgb:/a- annotation/x_cia");
    EXPECT_EQ(tree.findLayerItem("x_cia")->text(0), "地名");
    EXPECT_EQ(tree.findLayerItem("osgb:/a")->toolTip(0), "/a");
}
