#pragma once

#include "imagery/ImagerySource.h"
#include "layers/LayerTreeEntry.h"
#include "view/ViewKind.h"

#include <QTreeWidget>

namespace Terrolan {

/// The layers of one view under fixed categories, each with a box for its visibility. The user can
/// drag a layer within its category. Signals report what the user does, and moves; no other
/// change by code comes back as a signal.
class LayerTreeWidget : public QTreeWidget {
    Q_OBJECT

public:
    explicit LayerTreeWidget(ViewKind scope, QWidget* parent = nullptr);

    /// A new layer goes to the end of the category of its type word. A known one, found by id or,
    /// without an id, by name, keeps its name; only in the projected tree does it change category.
    void upsertLayer(const QString& name, const QString& type, bool visible, const QString& id);
    void removeLayer(const QString& id);
    void setLayerChecked(const QString& id, bool visible);
    /// Lists the saved entries, or the visible sources when no entry has an id.
    void loadGlobeLayers(const QList<ImagerySource>& sources, const QList<LayerTreeEntry>& saved);

    QList<LayerTreeEntry> orderedLayerEntries() const;
    /// Null for an unknown id. Keep the id rather than the item across a menu or dialog.
    QTreeWidgetItem* findLayerItem(const QString& id) const;
    bool hasLayer(const QString& id) const { return findLayerItem(id); }
    /// Empty unless the current item is a layer.
    QString currentLayerId() const;
    void setCurrentLayer(const QString& id);

    bool canMoveUp(const QString& id) const;
    bool canMoveDown(const QString& id) const;
    /// Within the category; true when the layer has moved.
    bool moveLayerToTop(const QString& id);
    bool moveLayerUp(const QString& id);
    bool moveLayerDown(const QString& id);
    bool moveLayerToBottom(const QString& id);
    bool moveLayerToIndex(const QString& id, int row);

signals:
    void layerVisibilityChanged(const QString& sourceId, bool visible);
    void layerOrderChanged(const QString& sourceId, int targetIndex);
    void layerSelected(const QString& sourceId);
    void layerDoubleClicked(const QString& sourceId, const QString& layerName);

    /// Positions are global.
    void layerMenuRequested(const QString& sourceId, const QString& layerName, QPoint position);
    void categoryMenuRequested(const QString& category, const QStringList& ids, QPoint position);

protected:
    void startDrag(Qt::DropActions supportedActions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

    /// Runs the drag until it is dropped or given up.
    virtual void execDrag(QMimeData* payload);

private:
    QList<QTreeWidgetItem*> layerItems() const;
    QTreeWidgetItem* categoryOfType(const QString& type) const;
    void createLayerItem(const QString& name, const QString& type, bool visible, const QString& id);
    void placeItem(QTreeWidgetItem* item, QTreeWidgetItem* category, int row);
    int rowOf(const QString& id) const;
    bool acceptsDropOn(const QTreeWidgetItem* target) const;
    void showDragHint(const QString& hint, QPoint position = {});
    void onItemChanged(QTreeWidgetItem* item);
    void onMenuRequested(QPoint position);

    ViewKind m_scope;
    QHash<QString, QTreeWidgetItem*> m_itemsById;
    bool m_updating = false;
    QString m_draggedId;
    QString m_dragHint;
};

} // namespace Terrolan
