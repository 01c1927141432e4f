#include "shell/LayerRegistry.h"

#include "app/ProgramFolders.h"
#include "forms/Questions.h"
#include "layers/LayerTreeWidget.h"
#include "shell/Messages.h"
#include "shell/UnsavedWork.h"
#include "shell/ViewArea.h"

#include <QFileInfo>
#include <QMenu>
#include <QTimer>

namespace Terrolan {

using enum ViewKind;

namespace {

/// It may be on a disk that isn't connected now.
bool IsFileAbsent(const LayerId& id)
{
    return id.isGlobeFile() && !QFileInfo::exists(id.source);
}

} // namespace

LayerRegistry::LayerRegistry(QWidget& window, Messages& messages, ViewArea& views)
    : m_window(window), m_messages(messages)
{
    for (const ViewKind view : AllViews) {
        m_trees[view] = new LayerTreeWidget(view);
        views.setLayerList(view, m_trees[view]);
        connectTree(view);
    }
}

void LayerRegistry::connectTree(ViewKind view)
{
    using Tree = LayerTreeWidget;
    const Tree* from = m_trees[view];
    connect(from, &Tree::layerVisibilityChanged, this, &LayerRegistry::onBoxToggled);
    connect(from, &Tree::layerOrderChanged, this, &LayerRegistry::onMoved);
    connect(from, &Tree::layerSelected, this, &LayerRegistry::onSelected);
    connect(from, &Tree::layerDoubleClicked, this, &LayerRegistry::onDoubleClicked);
    connect(from, &Tree::categoryMenuRequested, this, &LayerRegistry::showCategoryMenu);
    connect(from, &Tree::layerMenuRequested, this,
            [this, view](const LayerId& id, const QString& name, QPoint position) {
                showLayerMenu(view, id, name, position);
            });
}

QList<LayerTreeEntry> LayerRegistry::entries(ViewKind view) const
{
    return tree(view).orderedLayerEntries();
}

const LayerFamily* LayerRegistry::familyOf(const LayerId& id) const
{
    if (!m_stopped)
        for (const LayerFamily& family : m_families)
            if (family.owns && family.owns(id))
                return &family;
    return nullptr;
}

std::string LayerRegistry::systemOf(const LayerId& id) const
{
    const LayerFamily* family = familyOf(id);
    return family && family->system ? family->system(id) : "";
}

QStringList LayerRegistry::unsavedAmong(const QList<LayerId>& ids) const
{
    QStringList names;
    for (const ViewKind view : AllViews) {
        for (const LayerTreeEntry& entry : entries(view)) {
            const LayerFamily* family = familyOf(entry.id);
            if (ids.contains(entry.id) && family && family->isUnsaved &&
                family->isUnsaved(entry.id))
                names << entry.name;
        }
    }
    names.removeDuplicates(); // a shared line is in two trees
    return names;
}

void LayerRegistry::markChanged(const LayerId& id)
{
    for (const ViewKind view : AllViews)
        m_changed[view] |= tree(view).hasLayer(id);
}

/// However many layers `change` touches, the families hear of it once, when the trees are final.
void LayerRegistry::asOneChange(const std::function<void()>& change)
{
    ++m_openChanges;
    change();
    if (--m_openChanges == 0)
        announceChanges();
}

void LayerRegistry::announceChanges()
{
    for (const ViewKind view : AllViews) {
        if (!std::exchange(m_changed[view], false) || m_stopped)
            continue;
        for (const LayerFamily& family : m_families)
            if (family.reordered)
                family.reordered(view);
        if (view == Globe)
            saveLayerState();
    }
}

void LayerRegistry::addLayer(const LayerId& id, const QString& name, const QString& type)
{
    asOneChange([&] {
        for (const ViewKind view : AllViews)
            if (id.isIn(view))
                tree(view).upsertLayer(id, name, type);
        markChanged(id);
    });
}

void LayerRegistry::dropLayerItem(const LayerId& id)
{
    asOneChange([&] {
        markChanged(id);
        for (const ViewKind view : AllViews)
            tree(view).removeLayer(id);
    });
}

void LayerRegistry::setLayerChecked(const LayerId& id, bool visible)
{
    asOneChange([&] {
        markChanged(id);
        for (const ViewKind view : AllViews)
            tree(view).setLayerChecked(id, visible);
    });
}

bool LayerRegistry::setLayerVisible(const LayerId& id, bool visible)
{
    if (!visible)
        emit layerAboutToVanish(id);
    bool done = false;
    asOneChange([&] {
        const LayerFamily* family = familyOf(id);
        done = family && family->show && family->show(id, visible);
        if (done)
            setLayerChecked(id, visible);
    });
    if (!done && id.view != Globe)
        m_messages.appendLog(
            QString(id.view == Planar ? "平面图层显隐切换失败：%1" : "投影视图图层显隐切换失败：%1")
                .arg(id.toText()));
    return done;
}

bool LayerRegistry::removeLayerById(const LayerId& id)
{
    emit layerAboutToVanish(id);
    bool done = false;
    asOneChange([&] {
        const LayerFamily* family = familyOf(id);
        done = family && family->remove && family->remove(id);
        dropLayerItem(id);
    });
    return done;
}

bool LayerRegistry::zoomToLayer(const LayerId& id, const QString& name)
{
    const QString label = name.trimmed().isEmpty() ? id.toText() : name.trimmed();
    const LayerFamily* family = familyOf(id);
    if (family && family->zoom)
        return family->zoom(id, label);
    m_messages.appendLog(QString("当前图层暂不支持缩放定位：%1").arg(label));
    return false;
}

std::optional<LayerId> LayerRegistry::resolveActiveLayerSource() const
{
    QList<LayerId> surfaces;
    for (const LayerTreeEntry& entry : entries(Planar))
        if (entry.id.kind == LayerKind::Dsm && QFileInfo::exists(entry.id.source))
            surfaces << entry.id;
    if (const LayerId current = tree(Planar).currentLayerId(); surfaces.contains(current))
        return current;
    return surfaces.size() == 1 ? std::optional(surfaces.first()) : std::nullopt;
}

void LayerRegistry::loadSavedLayerConfiguration()
{
    const QString imageryPath = ResolveConfigFilePath("imagery_sources.json");
    const QString statePath = ResolveConfigFilePath("layer_state.json");
    const LayerConfiguration saved = LoadLayerConfiguration(imageryPath, statePath);
    if (saved.imageryError.isEmpty())
        m_messages.appendLog(QString("已加载图源配置：%1（%2 个）")
                                 .arg(imageryPath, QString::number(saved.sources.size())));
    else
        m_messages.report(QString("图源配置读取提示：%1").arg(saved.imageryError));
    m_messages.appendLog(saved.layerStateError.isEmpty()
                             ? QString("已加载图层状态：%1（%2 个）")
                                   .arg(statePath, QString::number(saved.entries.size()))
                             : QString("图层状态读取提示：%1").arg(saved.layerStateError));
    tree(Globe).loadGlobeLayers(saved.sources, saved.entries);
    m_saved = entries(Globe);
}

void LayerRegistry::restoreSavedGlobeLayers()
{
    if (std::exchange(m_restored, true) || m_stopped)
        return;
    m_messages.appendLog("已接通旧项目地球场景启动链路");
    asOneChange([this] {
        const QList<LayerTreeEntry> saved = entries(Globe);
        const auto restore = [&](const LayerFamily& family, RestoreStep step) {
            QList<LayerTreeEntry> own = saved;
            own.removeIf([&](const auto& entry) { return familyOf(entry.id) != &family; });
            return family.restore.at(step)(own);
        };
        QList<LayerId> failed;
        for (const RestoreStep step : {RestoreStep::DefaultOnlineLayers, RestoreStep::LocalTerrains,
                                       RestoreStep::OnlineLayers, RestoreStep::Models})
            for (const LayerFamily& family : m_families)
                if (family.restore.contains(step) && !m_stopped)
                    failed += restore(family, step);
        for (const LayerId& id : failed)
            dropLayerItem(id);
        m_changed[Globe] = true;
    });
    QStringList names;
    for (const LayerTreeEntry& entry : entries(Globe))
        if (IsFileAbsent(entry.id))
            names << entry.name;
    if (!names.isEmpty())
        m_messages.report(
            QString("找不到这些图层的文件，图层仍保留在列表中，接上磁盘后可再次显示：%1")
                .arg(names.join("、")));
}

void LayerRegistry::saveLayerState()
{
    const QList<LayerTreeEntry> current = entries(Globe);
    if (m_stopped || current == m_saved || m_window.property("pointcloudRegression").toBool())
        return;
    QString error;
    if (SaveLayerState(JqShared::ProgramDirectory() + "/data/layer_state.json", current, &error))
        m_saved = current;
    else
        m_messages.appendLog(error);
}

void LayerRegistry::onBoxToggled(const LayerId& id, bool visible)
{
    if (!setLayerVisible(id, visible))
        for (const ViewKind view : AllViews)
            tree(view).setLayerChecked(id, !visible);
}

void LayerRegistry::onMoved(const LayerId& id, int row)
{
    asOneChange([&] {
        for (const ViewKind view : AllViews) { // a shared line is in two trees
            const QSignalBlocker quiet(tree(view));
            tree(view).moveLayerToIndex(id, row);
        }
        markChanged(id);
    });
    m_messages.showStatus("已更新树节点顺序");
}

void LayerRegistry::onSelected(const LayerId& id)
{
    for (const LayerFamily& family : m_families)
        if (family.selected && !m_stopped)
            family.selected(id);
}

void LayerRegistry::onDoubleClicked(const LayerId& id, const QString& name)
{
    const LayerFamily* family = familyOf(id);
    if (family && family->zoom)
        zoomToLayer(id, name);
}

void LayerRegistry::showLayerMenu(ViewKind view, const LayerId& id, const QString& name,
                                  QPoint position)
{
    onSelected(id);
    LayerTreeWidget& list = tree(view);
    QMenu menu(&m_window);
    const auto addMove = [&](const char* text, bool possible,
                             bool (LayerTreeWidget::*move)(const LayerId&), const char* message) {
        menu.addAction(text, this,
                       [&, move, message] {
                           if ((list.*move)(id))
                               m_messages.appendLog(QString(message).arg(name));
                       })
            ->setEnabled(possible);
    };
    addMove("置顶", list.canMoveUp(id), &LayerTreeWidget::moveLayerToTop, "已置顶节点：%1");
    addMove("向上", list.canMoveUp(id), &LayerTreeWidget::moveLayerUp, "已上移节点：%1");
    addMove("向下", list.canMoveDown(id), &LayerTreeWidget::moveLayerDown, "已下移节点：%1");
    addMove("置底", list.canMoveDown(id), &LayerTreeWidget::moveLayerToBottom, "已置底节点：%1");
    menu.addSeparator();

    const LayerFamily* family = familyOf(id);
    menu.addAction("缩放至图层位置", this, [&] { zoomToLayer(id, name); })
        ->setEnabled(family && family->zoom);
    if (family && family->menuEntries)
        for (const LayerMenuEntry& entry : family->menuEntries(id))
            menu.addAction(entry.text, this, entry.run);
    menu.addSeparator();

    // An item must outlive the tree's handling of the click that opened its menu.
    const QAction* remove = menu.addAction("删除");
    if (menu.exec(position) == remove &&
        RoVuzizUi::MayDiscard(&m_window, remove->text(), unsavedAmong({id})))
        QTimer::singleShot(0, this, [this, id] { removeLayerById(id); });
}

void LayerRegistry::showCategoryMenu(const QString& category, const QList<LayerId>& ids,
                                     QPoint position)
{
    QMenu menu(&m_window);
    const QAction* show = menu.addAction("显示全部");
    const QAction* hide = menu.addAction("隐藏全部");
    menu.addSeparator();
    const QAction* remove = menu.addAction("删除全部");
    for (QAction* action : menu.actions())
        action->setEnabled(!ids.isEmpty());

    const QAction* chosen = menu.exec(position);
    if (chosen == show || chosen == hide) {
        asOneChange([&] {
            for (const LayerId& id : ids)
                setLayerVisible(id, chosen == show);
        });
        m_messages.appendLog(
            QString(chosen == show ? "已显示%1全部图层" : "已隐藏%1全部图层").arg(category));
    } else if (chosen == remove &&
               RoVuzizUi::MayDiscard(&m_window, "删除全部", unsavedAmong(ids))) {
        QTimer::singleShot(0, this, [this, category, ids] {
            asOneChange([&] {
                for (const LayerId& id : ids)
                    removeLayerById(id);
            });
            m_messages.appendLog(QString("已删除%1全部图层").arg(category));
        });
    }
}

} // namespace Terrolan
