#include "layers/LayerTreeWidget.h"

#include <QDrag>
#include <QDragMoveEvent>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QToolTip>

#include <algorithm>
#include <limits>

namespace Terrolan {

namespace {

constexpr int IdRole = Qt::UserRole;

struct Category {
    QString text;
    QString key;
    QList<LayerKind> kinds;
    QStringList typeWords; // of online layers, also in lists that were written by hand
};

const QList<Category>& CategoriesOf(ViewKind scope)
{
    using enum LayerKind;
    static const QList<Category> globe = {
        {"标绘", "plot", {}, {"plot"}},
        {"KML\\SHP\\DWG", "kml", {Kml, Line}, {"vector", "shapefile", "kml"}},
        {"模型", "model", {Osgb}},
        {"地名", "annotation", {}, {"annotation", "marker", "label"}},
        {"影像", "imagery", {}, {"imagery", "tms", "xyz"}},
        {"高程", "elevation", {Terrain}, {"elevation", "terrain"}},
    };
    static const QList<Category> map = {
        {"矢量", "vector", {Kml, Line, SharedLine, Buildings}},
        {"点云", "pointcloud", {Jlas, Las}},
        {"模型", "model", {Osgb}},
        {"影像", "imagery", {Dom}},
        {"高程", "elevation", {Dsm}},
    };
    return scope == ViewKind::Globe ? globe : map;
}

LayerId IdOf(const QTreeWidgetItem* item)
{
    return item ? LayerId::fromText(item->data(0, IdRole).toString()) : LayerId();
}

bool IsChecked(const QTreeWidgetItem* item)
{
    return item->checkState(0) == Qt::Checked;
}

void SetChecked(QTreeWidgetItem* item, bool checked)
{
    item->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
}

bool IsBlank(const QString& text)
{
    return text.trimmed().isEmpty();
}

} // namespace

LayerTreeWidget::LayerTreeWidget(ViewKind scope, QWidget* parent)
    : QTreeWidget(parent), m_scope(scope)
{
    setHeaderHidden(true);
    setDragDropMode(InternalMove);
    setIndentation(16);
    setAnimated(true);
    setContextMenuPolicy(Qt::CustomContextMenu);
    for (const Category& category : CategoriesOf(scope)) {
        auto* item = new QTreeWidgetItem(this, {category.text});
        item->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled | Qt::ItemIsDropEnabled);
        item->setExpanded(true);
    }

    connect(this, &QTreeWidget::itemChanged, this, &LayerTreeWidget::onItemChanged);
    connect(this, &QWidget::customContextMenuRequested, this, &LayerTreeWidget::onMenuRequested);
    connect(this, &QTreeWidget::itemSelectionChanged, this, [this] {
        if (const LayerId id = currentLayerId(); !m_updating && !id.isEmpty())
            emit layerSelected(id);
    });
    connect(this, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem* item) {
        if (const LayerId id = IdOf(item); !id.isEmpty())
            emit layerDoubleClicked(id, item->text(0));
    });
}

void LayerTreeWidget::upsertLayer(const LayerId& id, const QString& name, const QString& type)
{
    const QScopedValueRollback updating(m_updating, true);
    if (QTreeWidgetItem* item = findLayerItem(id))
        SetChecked(item, true);
    else
        createLayerItem({id, name, type});
}

void LayerTreeWidget::removeLayer(const LayerId& id)
{
    const QScopedValueRollback updating(m_updating, true);
    QTreeWidgetItem* item = m_itemsById.take(id);
    // Else a neighbour would become the chosen layer without the user's doing.
    if (item && item == currentItem())
        setCurrentItem(nullptr);
    delete item;
}

void LayerTreeWidget::setLayerChecked(const LayerId& id, bool visible)
{
    const QScopedValueRollback updating(m_updating, true);
    if (QTreeWidgetItem* item = findLayerItem(id))
        SetChecked(item, visible);
}

void LayerTreeWidget::loadGlobeLayers(const QList<ImagerySource>& sources,
                                      const QList<LayerTreeEntry>& saved)
{
    const QScopedValueRollback updating(m_updating, true);
    for (int index = 0; index < topLevelItemCount(); ++index)
        qDeleteAll(topLevelItem(index)->takeChildren());
    m_itemsById.clear();

    if (saved.isEmpty())
        for (const ImagerySource& source : sources)
            if (source.visible)
                createLayerItem(
                    {{.source = source.id}, source.name, ImagerySourceCategory(source)});
    for (LayerTreeEntry entry : saved) {
        if (hasLayer(entry.id))
            continue;
        const auto source = std::ranges::find(sources, entry.id.source, &ImagerySource::id);
        if (source != sources.end() && IsBlank(entry.category))
            entry.category = ImagerySourceCategory(*source);
        if (source != sources.end() && IsBlank(entry.name))
            entry.name = source->name;
        createLayerItem(entry);
    }
}

QList<LayerTreeEntry> LayerTreeWidget::orderedLayerEntries() const
{
    QList<LayerTreeEntry> entries;
    for (int index = 0; index < topLevelItemCount(); ++index) {
        const QTreeWidgetItem* category = topLevelItem(index);
        for (int row = 0; row < category->childCount(); ++row) {
            const QTreeWidgetItem* item = category->child(row);
            entries.append({IdOf(item), item->text(0), CategoriesOf(m_scope)[index].key,
                            IsChecked(item), row});
        }
    }
    return entries;
}

QTreeWidgetItem* LayerTreeWidget::findLayerItem(const LayerId& id) const
{
    return m_itemsById.value(id);
}

LayerId LayerTreeWidget::currentLayerId() const
{
    return IdOf(currentItem());
}

void LayerTreeWidget::setCurrentLayer(const LayerId& id)
{
    const QScopedValueRollback updating(m_updating, true);
    setCurrentItem(findLayerItem(id));
}

bool LayerTreeWidget::canMoveUp(const LayerId& id) const
{
    return rowOf(id) > 0;
}

bool LayerTreeWidget::canMoveDown(const LayerId& id) const
{
    const QTreeWidgetItem* item = findLayerItem(id);
    return item && rowOf(id) < item->parent()->childCount() - 1;
}

bool LayerTreeWidget::moveLayerToTop(const LayerId& id)
{
    return moveLayerToIndex(id, 0);
}

bool LayerTreeWidget::moveLayerUp(const LayerId& id)
{
    return moveLayerToIndex(id, rowOf(id) - 1);
}

bool LayerTreeWidget::moveLayerDown(const LayerId& id)
{
    return moveLayerToIndex(id, rowOf(id) + 1);
}

bool LayerTreeWidget::moveLayerToBottom(const LayerId& id)
{
    return moveLayerToIndex(id, std::numeric_limits<int>::max());
}

bool LayerTreeWidget::moveLayerToIndex(const LayerId& id, int row)
{
    QTreeWidgetItem* item = findLayerItem(id);
    if (!item)
        return false;
    row = std::clamp(row, 0, item->parent()->childCount() - 1);
    if (row == rowOf(id))
        return false;
    placeItem(item, item->parent(), row);
    emit layerOrderChanged(id, row);
    return true;
}

void LayerTreeWidget::startDrag(Qt::DropActions)
{
    const QScopedValueRollback dragging(m_draggedId, currentLayerId());
    if (m_draggedId.isEmpty())
        return;
    // The tree's own format is there only so that it draws the drop indicator.
    QMimeData* payload = model()->mimeData({currentIndex()});
    payload->setText(currentItem()->text(0));
    execDrag(payload);
    showDragHint({});
}

void LayerTreeWidget::execDrag(QMimeData* payload)
{
    auto* drag = new QDrag(this);
    drag->setMimeData(payload);
    drag->exec(Qt::MoveAction);
}

void LayerTreeWidget::dragEnterEvent(QDragEnterEvent* event)
{
    setState(DraggingState);
    event->acceptProposedAction();
}

void LayerTreeWidget::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeWidget::dragMoveEvent(event);
    const QPoint position = event->position().toPoint();
    const QTreeWidgetItem* target = itemAt(position);
    if (acceptsDropOn(target)) {
        showDragHint({});
        event->acceptProposedAction();
    } else {
        showDragHint(target ? "不能跨分类拖放" : "无效位置", viewport()->mapToGlobal(position));
        event->ignore();
    }
}

void LayerTreeWidget::dragLeaveEvent(QDragLeaveEvent* event)
{
    showDragHint({});
    QTreeWidget::dragLeaveEvent(event);
}

void LayerTreeWidget::dropEvent(QDropEvent* event)
{
    showDragHint({});
    stopAutoScroll();
    setState(NoState);
    viewport()->update();

    const QPoint position = event->position().toPoint();
    QTreeWidgetItem* target = itemAt(position);
    if (!acceptsDropOn(target))
        return event->ignore();

    QTreeWidgetItem* category = target->parent() ? target->parent() : target;
    int gap = category->childCount();
    if (target != category)
        gap =
            category->indexOfChild(target) + (position.y() >= visualItemRect(target).center().y());
    const LayerId id = std::exchange(m_draggedId, {});
    category->setExpanded(true);
    moveLayerToIndex(id, rowOf(id) < gap ? gap - 1 : gap);
    event->acceptProposedAction();
}

QTreeWidgetItem* LayerTreeWidget::categoryOf(const LayerTreeEntry& entry) const
{
    const auto& categories = CategoriesOf(m_scope);
    auto found = std::ranges::find_if(categories, [&](const Category& category) {
        return entry.id.kind == LayerKind::Online
                   ? category.typeWords.contains(entry.category, Qt::CaseInsensitive)
                   : category.kinds.contains(entry.id.kind);
    });
    if (found == categories.end())
        found = std::ranges::find(categories, "model", &Category::key);
    return topLevelItem(int(found - categories.begin()));
}

void LayerTreeWidget::createLayerItem(const LayerTreeEntry& entry)
{
    const LayerId& id = entry.id;
    auto* item = new QTreeWidgetItem({entry.name});
    item->setData(0, IdRole, id.toText());
    item->setFlags(Qt::ItemIsSelectable | Qt::ItemIsEnabled | Qt::ItemIsDragEnabled |
                   Qt::ItemIsUserCheckable);
    SetChecked(item, entry.visible);
    if (id.kind == LayerKind::SharedLine) {
        item->setIcon(0, QIcon(":/Terrolan/Resources/resources/ribbon/dual_view.svg"));
        item->setToolTip(0, "二三维同步矢量图层");
    } else if (id.isGlobeFile()) {
        item->setToolTip(0, id.source);
    }
    categoryOf(entry)->addChild(item);
    m_itemsById.insert(id, item);
}

void LayerTreeWidget::placeItem(QTreeWidgetItem* item, QTreeWidgetItem* category, int row)
{
    const QScopedValueRollback updating(m_updating, true);
    QTreeWidgetItem* current = currentItem();
    item->parent()->removeChild(item);
    category->insertChild(row, item);
    setCurrentItem(current);
}

int LayerTreeWidget::rowOf(const LayerId& id) const
{
    QTreeWidgetItem* item = findLayerItem(id);
    return item ? item->parent()->indexOfChild(item) : -1;
}

bool LayerTreeWidget::acceptsDropOn(const QTreeWidgetItem* target) const
{
    const QTreeWidgetItem* dragged = findLayerItem(m_draggedId);
    return target && dragged &&
           (target == dragged->parent() || target->parent() == dragged->parent());
}

/// An empty hint hides the one that is shown.
void LayerTreeWidget::showDragHint(const QString& hint, QPoint position)
{
    if (std::exchange(m_dragHint, hint) != hint)
        QToolTip::showText(position, hint, this);
}

void LayerTreeWidget::onItemChanged(QTreeWidgetItem* item)
{
    if (const LayerId id = IdOf(item); !m_updating && !id.isEmpty())
        emit layerVisibilityChanged(id, IsChecked(item));
}

void LayerTreeWidget::onMenuRequested(QPoint position)
{
    const QTreeWidgetItem* item = itemAt(position);
    if (!item)
        return;
    const QPoint global = viewport()->mapToGlobal(position);
    if (item->parent())
        return emit layerMenuRequested(IdOf(item), item->text(0), global);
    QList<LayerId> ids;
    for (int row = 0; row < item->childCount(); ++row)
        ids << IdOf(item->child(row));
    emit categoryMenuRequested(item->text(0), ids, global);
}

} // namespace Terrolan
