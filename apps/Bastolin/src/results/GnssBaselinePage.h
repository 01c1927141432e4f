#pragma once

#include "tables/TableContent.h"
#include "window/GnssPage.h"

#include <QTimer>

namespace DuVazuVa {

/// "基线": every baseline and task. During a run it follows the single tasks as they change.
class GnssBaselinePage : public GnssPage {
public:
    explicit GnssBaselinePage(GnssContext& context);

protected:
    void refresh() override;
    void showSelection(SelectionOrigin origin) override;

private:
    void connectTable();
    void onLiveTasksChanged(const QStringList& ids);
    void showLiveTasks();

    GnssDataTable* m_table;
    TableContent m_content;
    QHash<QString, std::size_t> m_rowOfId; // in the content
    QSet<QString> m_changedTasks;          // not shown yet
    QTimer m_pause;                        // between two updates of the table
    /// Data version, mode, and the number of live tasks.
    std::optional<std::tuple<std::uint64_t, int, qsizetype>> m_shown;
};

} // namespace DuVazuVa
