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

    /// A new layer goes to the end of its category. A known one keeps its name and place, and is
    /// ticked. `type` is the category of an online layer; that of any other follows from its id.
    void upsertLayer(const LayerId& id, const QString& name, const QString& type = {});
    void removeLayer(const LayerId& id);
    void setLayerChecked(const LayerId& id, bool visible);
    /// Lists the saved entries, or the visible sources when there are none.
    void loadGlobeLayers(const QList<ImagerySource>& sources, const QList<LayerTreeEntry>& saved);

    QList<LayerTreeEntry> orderedLayerEntries() const;
    /// Null for an unknown id. Keep the id rather than the item across a menu or dialog.
    QTreeWidgetItem* findLayerItem(const LayerId& id) const;
    bool hasLayer(const LayerId& id) const { return findLayerItem(id); }
    /// Empty unless the current item is a layer.
    LayerId currentLayerId() const;
    void setCurrentLayer(const LayerId& id);

    bool canMoveUp(const LayerId& id) const;
    bool canMoveDown(const LayerId& id) const;
    /// Within the category; true when the layer has moved.
    bool moveLayerToTop(const LayerId& id);
    bool moveLayerUp(const LayerId& id);
    bool moveLayerDown(const LayerId& id);
    bool moveLayerToBottom(const LayerId& id);
    bool moveLayerToIndex(const LayerId& id, int row);

signals:
    void layerVisibilityChanged(const LayerId& id, bool visible);
    void layerOrderChanged(const LayerId& id, int targetIndex);
    void layerSelected(const LayerId& id);
    void layerDoubleClicked(const LayerId& id, const QString& layerName);

    /// Positions are global.
    void layerMenuRequested(const LayerId& id, const QString& layerName, QPoint position);
    void categoryMenuRequested(const QString& category, const QList<LayerId>& ids, QPoint position);

protected:
    void startDrag(Qt::DropActions supportedActions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

    /// Runs the drag until it is dropped or given up.
    virtual void execDrag(QMimeData* payload);

private:
    QTreeWidgetItem* categoryOf(const LayerTreeEntry& entry) const;
    void createLayerItem(const LayerTreeEntry& entry);
    void placeItem(QTreeWidgetItem* item, QTreeWidgetItem* category, int row);
    int rowOf(const LayerId& id) const;
    bool acceptsDropOn(const QTreeWidgetItem* target) const;
    void showDragHint(const QString& hint, QPoint position = {});
    void onItemChanged(QTreeWidgetItem* item);
    void onMenuRequested(QPoint position);

    ViewKind m_scope;
    QHash<LayerId, QTreeWidgetItem*> m_itemsById;
    bool m_updating = false;
    LayerId m_draggedId;
    QString m_dragHint;
};

} // namespace Terrolan
