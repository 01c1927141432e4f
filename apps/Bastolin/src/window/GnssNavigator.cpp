#include "window/GnssNavigator.h"

#include "window/GnssIcons.h"

#include <QMenu>

namespace DuVazuVa {
namespace {

enum Role {
    PageRole = Qt::UserRole,
    KindRole = Qt::UserRole + 2, // only entries have this and the following
    KeyRole,
    CheckKindRole,
    CheckBaselinesRole,
};

bool IsEntry(const QTreeWidgetItem* item)
{
    return item && item->data(0, KindRole).isValid();
}

GnssPageId PageOf(const QTreeWidgetItem* item)
{
    return GnssPageId(item->data(0, PageRole).toInt());
}

bool ListsLoops(GnssPageId page)
{
    return page == GnssPageId::SynchronousLoops || page == GnssPageId::AsynchronousLoops;
}

NavigatorEntry EntryOf(const QTreeWidgetItem* item)
{
    const QString key = item->data(0, KeyRole).toString();
    return {NavigatorEntry::Kind(item->data(0, KindRole).toInt()),
            key,
            item->text(0),
            {JqDomain::Gnss::QualityCheckKind(item->data(0, CheckKindRole).toInt()), key,
             item->data(0, CheckBaselinesRole).toStringList()}};
}

QTreeWidgetItem* MakeItem(const NavigatorEntry& entry, GnssPageId page, const QIcon& icon)
{
    auto* item = new QTreeWidgetItem({entry.text});
    item->setToolTip(0, entry.text);
    item->setIcon(0, icon);
    item->setData(0, PageRole, int(page));
    item->setData(0, KindRole, int(entry.kind));
    item->setData(0, KeyRole, entry.key);
    if (entry.kind == NavigatorEntry::Check) {
        item->setData(0, CheckKindRole, int(entry.check.kind));
        item->setData(0, CheckBaselinesRole, entry.check.baselineIds);
        if (ListsLoops(page))
            item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    }
    return item;
}

/// The pages that can list what is current, in the order in which they are tried.
std::vector<GnssPageId> PagesToSearch(const GnssSelectionController& selection)
{
    using enum GnssPageId;
    const GnssPageId source = selection.sourcePage();
    if (const auto& check = selection.check()) {
        const auto page = PageOfCheck(check->kind);
        return page ? std::vector{*page} : std::vector<GnssPageId>();
    }
    if (selection.isBaseline())
        return ListsLoops(source) ? std::vector{source, Baselines} : std::vector{Baselines};
    if (!selection.isPoint())
        return {};
    std::vector pages{Stations, Controls, Points, Comparison};
    std::ranges::stable_partition(pages, [source](GnssPageId page) { return page == source; });
    return pages;
}

} // namespace

GnssNavigator::GnssNavigator(GnssContext& context) : m_context(context)
{
    setObjectName("gnssNavigator");
    setHeaderHidden(true);
    setIconSize({18, 18});
    setIndentation(14);
    setUniformRowHeights(true);
    setMinimumWidth(140);
    setContextMenuPolicy(Qt::CustomContextMenu);
    addCategories();

    connect(&context.state, &GnssStateController::refreshed, this, &GnssNavigator::refresh);
    connect(&context.selection, &GnssSelectionController::changed, this,
            &GnssNavigator::showSelection);
    connect(this, &QTreeWidget::itemExpanded, this, &GnssNavigator::onExpanded);
    connect(this, &QTreeWidget::currentItemChanged, this, &GnssNavigator::select);
    connect(this, &QWidget::customContextMenuRequested, this, &GnssNavigator::showTaskMenu);
    connect(this, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item) {
        if (item->parent() && !IsEntry(item))
            m_context.pages.showPage(PageOf(item));
    });
}

void GnssNavigator::addCategories()
{
    const QHash<QString, QString> groupIcons = {
        {"工程数据", "open"}, {"质量检核", "quality"}, {"平差成果", "report"}};
    QTreeWidgetItem* group = nullptr;
    for (const GnssPageInfo& page : GnssPages()) {
        if (!page.group)
            continue;
        if (!group || group->text(0) != page.group) {
            group = new QTreeWidgetItem(this, {page.group});
            group->setIcon(0, GnssIcon(groupIcons[page.group]));
            group->setFlags(Qt::ItemIsEnabled);
            group->setExpanded(true);
        }
        auto* item = new QTreeWidgetItem(group, {page.title});
        item->setIcon(0, GnssIcon(page.icon));
        item->setData(0, PageRole, int(page.id));
        m_categories.push_back({page.id, item});
    }
}

void GnssNavigator::refresh()
{
    const GnssStateController& state = m_context.state;
    const std::array inputs{
        state.dataVersion(), std::uint64_t(state.resultMode(ResultView::Precision)),
        std::uint64_t(state.pointMode()), std::uint64_t(state.comparisonIndex())};
    if (std::exchange(m_shownInputs, inputs) != inputs) {
        for (Category& category : m_categories) {
            const bool hasEntries = HasNavigatorEntries(state, category.page);
            category.stale = true;
            category.item->setText(0, NavigatorTitle(state, category.page));
            category.item->setChildIndicatorPolicy(
                hasEntries ? QTreeWidgetItem::ShowIndicator
                           : QTreeWidgetItem::DontShowIndicatorWhenChildless);
            if (category.item->isExpanded() || (!hasEntries && !category.entries.empty()))
                fill(category);
        }
    }
    showSelection();
}

void GnssNavigator::fill(Category& category)
{
    if (!std::exchange(category.stale, false))
        return;
    auto entries = NavigatorEntries(m_context.state, category.page);
    if (entries == category.entries)
        return;
    category.entries = std::move(entries);

    const QIcon icon = GnssIcon(
        category.page == GnssPageId::Comparison ? "nav-station" : PageInfo(category.page).icon);
    QList<QTreeWidgetItem*> children;
    for (const NavigatorEntry& entry : category.entries)
        children << MakeItem(entry, category.page, icon);
    const QSignalBlocker blocker(this);
    qDeleteAll(category.item->takeChildren());
    category.item->addChildren(children);
}

void GnssNavigator::fillLoop(QTreeWidgetItem* loop)
{
    if (loop->childCount() > 0)
        return;
    for (const QString& id : loop->data(0, CheckBaselinesRole).toStringList())
        loop->addChild(
            MakeItem(BaselineEntry(m_context.state, id), PageOf(loop), GnssIcon("baseline")));
}

void GnssNavigator::onExpanded(QTreeWidgetItem* item)
{
    if (IsEntry(item))
        return fillLoop(item);
    if (const auto found = std::ranges::find(m_categories, item, &Category::item);
        found != m_categories.end())
        fill(*found);
}

bool GnssNavigator::isSelected(const NavigatorEntry& entry) const
{
    const GnssSelectionController& selection = m_context.selection;
    if (entry.kind == NavigatorEntry::Check)
        return selection.check() == entry.check;
    return !entry.key.isEmpty() && entry.key == selection.key() &&
           selection.isBaseline() == (entry.kind == NavigatorEntry::Baseline);
}

QTreeWidgetItem* GnssNavigator::findSelected(Category& category)
{
    fill(category);
    const GnssSelectionController& selection = m_context.selection;
    for (int index = int(category.entries.size()) - 1; index >= 0; --index) {
        const NavigatorEntry& entry = category.entries[index];
        QTreeWidgetItem* item = category.item->child(index);
        if (isSelected(entry))
            return item;
        if (selection.isBaseline() && ListsLoops(category.page)) {
            if (const auto member = entry.check.baselineIds.indexOf(selection.key()); member >= 0) {
                fillLoop(item);
                return item->child(int(member));
            }
        }
    }
    return nullptr;
}

void GnssNavigator::showSelection()
{
    const QSignalBlocker blocker(this);
    if (QTreeWidgetItem* current = currentItem(); IsEntry(current) && isSelected(EntryOf(current)))
        return current->setSelected(true);

    for (const GnssPageId page : PagesToSearch(m_context.selection)) {
        if (auto* item = findSelected(*std::ranges::find(m_categories, page, &Category::page))) {
            setCurrentItem(item);
            return scrollToItem(item);
        }
    }
    // An entry that stayed current couldn't be chosen again by a click.
    selectionModel()->clear();
}

void GnssNavigator::select(QTreeWidgetItem* item)
{
    if (!IsEntry(item))
        return;
    const NavigatorEntry entry = EntryOf(item);
    GnssSelectionController& selection = m_context.selection;
    selection.setSourcePage(PageOf(item));
    if (entry.kind == NavigatorEntry::Check)
        selection.selectQualityCheck(entry.check);
    else
        selection.selectItem(entry.key, entry.kind == NavigatorEntry::Baseline);
}

void GnssNavigator::showTaskMenu(const QPoint& position)
{
    QTreeWidgetItem* item = itemAt(position);
    if (m_context.state.isLocked() || !IsEntry(item))
        return;
    const NavigatorEntry entry = EntryOf(item);
    if (entry.kind != NavigatorEntry::Baseline)
        return;
    setCurrentItem(item);

    QMenu menu(this);
    menu.setObjectName("gnssBaselineMenu");
    QAction* residuals = menu.addAction(GnssIcon("residual"), "残差序列图", this,
                                        [&] { m_context.pages.showResiduals(entry.key); });
    residuals->setObjectName("gnssOpenResidualPlot");
    residuals->setEnabled(m_context.state.findTask(entry.key) != nullptr);
    menu.exec(viewport()->mapToGlobal(position));
}

} // namespace DuVazuVa
