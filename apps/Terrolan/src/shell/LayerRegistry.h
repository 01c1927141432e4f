#pragma once

#include "layers/LayerState.h"
#include "view/ViewKind.h"

#include <QObject>

#include <deque>
#include <functional>
#include <map>
#include <optional>

class QWidget;

namespace Terrolan {

class LayerTreeWidget;
class Messages;
class ViewArea;

/// The saved layers come back onto the globe in this order.
enum class RestoreStep { DefaultOnlineLayers, LocalTerrains, OnlineLayers, Models };

struct LayerMenuEntry {
    QString text;
    std::function<void()> run;
};

/// One kind of layers, as its controller offers it. These functions change the scene only: the
/// registry keeps the tree items, their boxes and the saved state in step. Each may be empty.
struct LayerFamily {
    std::function<bool(const LayerId& id)> owns;
    /// False when there is no such layer; the registry logs that.
    std::function<bool(const LayerId& id, bool visible)> show;
    /// The tree item goes whatever the answer.
    std::function<bool(const LayerId& id)> remove;
    /// Whether the layer is the user's own work and in no file yet. Deleting it asks then.
    std::function<bool(const LayerId& id)> isUnsaved;
    /// Without it the family's layers can't be zoomed to. `label` is for messages.
    std::function<bool(const LayerId& id, const QString& label)> zoom;
    /// The coordinate system that the layer's file declares, as GDAL reads it; empty when none.
    std::function<std::string(const LayerId& id)> system;
    /// Any layer of that view, of any family, has come, gone, moved or been shown or hidden.
    std::function<void(ViewKind view)> reordered;
    /// The user has chosen a layer of any family.
    std::function<void(const LayerId& id)> selected;
    /// Further entries of a layer's menu, after "缩放至图层位置".
    std::function<std::vector<LayerMenuEntry>(const LayerId& id)> menuEntries;
    /// Each gets the family's saved layers, and gives those that can't be brought back: they are
    /// forgotten.
    std::map<RestoreStep, std::function<QList<LayerId>(const QList<LayerTreeEntry>& saved)>>
        restore;
};

/// The three layer trees with their menus, and the globe's layer list on disk. It hands what the
/// user asks of a layer to the family that owns the layer's id.
class LayerRegistry : public QObject {
    Q_OBJECT

public:
    LayerRegistry(QWidget& window, Messages& messages, ViewArea& views);

    void addFamily(LayerFamily family) { m_families.push_back(std::move(family)); }

    LayerTreeWidget& tree(ViewKind view) const { return *m_trees[view]; }
    /// From the top of the tree down.
    QList<LayerTreeEntry> entries(ViewKind view) const;

    /// Lists a layer that has been loaded, or ticks its item. Only an online layer needs a `type`:
    /// its source's category.
    void addLayer(const LayerId& id, const QString& name, const QString& type = {});
    /// For a family that has removed, shown or hidden a layer of its own accord.
    void dropLayerItem(const LayerId& id);
    void setLayerChecked(const LayerId& id, bool visible);

    /// What the layer's file declares as its coordinate system; empty when nothing.
    std::string systemOf(const LayerId& id) const;

    /// As if the user had asked for it. False when no family has acted.
    bool setLayerVisible(const LayerId& id, bool visible);
    bool removeLayerById(const LayerId& id);
    bool zoomToLayer(const LayerId& id, const QString& name);

    /// The id of the planar surface model to work on: the chosen one, else the only one. Its file
    /// exists.
    std::optional<LayerId> resolveActiveLayerSource() const;

    /// Reads the imagery sources and lists the globe's layers of the last run.
    void loadSavedLayerConfiguration();
    /// Has the families put the listed layers onto the globe. Only the first call acts.
    void restoreSavedGlobeLayers();
    /// Done after every change, except while the window has the property "pointcloudRegression".
    void saveLayerState();

    /// From now on no family is called and nothing is saved.
    void stop() { m_stopped = true; }

signals:
    /// Before a layer is hidden or removed.
    void layerAboutToVanish(const LayerId& id);

private:
    void connectTree(ViewKind view);
    const LayerFamily* familyOf(const LayerId& id) const;
    /// Their names in the trees.
    QStringList unsavedAmong(const QList<LayerId>& ids) const;
    void markChanged(const LayerId& id);
    void announceChanges();
    void asOneChange(const std::function<void()>& change);

    void onBoxToggled(const LayerId& id, bool visible);
    void onMoved(const LayerId& id, int row);
    void onSelected(const LayerId& id);
    void onDoubleClicked(const LayerId& id, const QString& name);
    void showLayerMenu(ViewKind view, const LayerId& id, const QString& name, QPoint position);
    void showCategoryMenu(const QString& category, const QList<LayerId>& ids, QPoint position);

    QWidget& m_window;
    Messages& m_messages;
    PerView<LayerTreeWidget*> m_trees;
    std::deque<LayerFamily> m_families;
    PerView<bool> m_changed;
    int m_openChanges = 0;
    std::optional<QList<LayerTreeEntry>> m_saved;
    bool m_restored = false;
    bool m_stopped = false;
};

} // namespace Terrolan
