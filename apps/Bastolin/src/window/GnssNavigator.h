#pragma once

#include "window/GnssContext.h"
#include "window/GnssNavigatorEntries.h"

#include <QTreeWidget>

namespace DuVazuVa {

/// The tree of pages with their points, baselines and checks. A page's children are made when it
/// is expanded or holds the selection, and stay while they would come out the same.
class GnssNavigator : public QTreeWidget {
public:
    explicit GnssNavigator(GnssContext& context);

private:
    /// A page's item.
    struct Category {
        GnssPageId page;
        QTreeWidgetItem* item;
        std::vector<NavigatorEntry> entries = {}; // what the children show
        bool stale = true;
    };

    void addCategories();
    void refresh();
    void fill(Category& category);
    void fillLoop(QTreeWidgetItem* loop);
    void showSelection();
    QTreeWidgetItem* findSelected(Category& category);
    bool isSelected(const NavigatorEntry& entry) const;

    void onExpanded(QTreeWidgetItem* item);
    void select(QTreeWidgetItem* item);
    void showTaskMenu(const QPoint& position);

    GnssContext& m_context;
    std::vector<Category> m_categories;
    std::array<std::uint64_t, 4> m_shownInputs{};
};

} // namespace DuVazuVa
