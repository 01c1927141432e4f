#include "baselines/GnssBaselineMenus.h"

#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"
#include "window/WarningBox.h"

namespace DuVazuVa {

using JqDomain::Gnss::AdjustmentMode;

namespace {

QAction* AddResidualEntry(QMenu& menu, bool enabled)
{
    return AddEntry(menu, "gnssOpenResidualPlot", "残差序列图", "residual", enabled);
}

/// Its entries have their mode as data.
void AddCheckMenu(QMenu& menu, const GnssStateController& state)
{
    QMenu& checks = *Named("gnssMapCheckMenu", menu.addMenu(GnssIcon("quality"), "基线检核"));
    for (int mode = 0; const char* icon : {"free", "weighted", "fixed", "fixed-plane"}) {
        QAction* entry = AddEntry(checks, {}, AdjustmentModeName(AdjustmentMode(mode)), icon);
        entry->setCheckable(true);
        entry->setChecked(AdjustmentMode(mode) == state.resultMode(ResultView::Network));
        entry->setData(mode++);
    }
    if (!state.currentResult(ResultView::Network)) {
        checks.addSeparator();
        AddEntry(checks, {}, "尚无当前有效成果，请计算", "menu-info", false);
    }
}

} // namespace

GnssBaselineMenus::GnssBaselineMenus(GnssContext& context)
    : m_context(context), m_state(context.state)
{
    connect(&context.requests, &GnssRequests::showBaselineMenu, this,
            &GnssBaselineMenus::showTableMenu);
    connect(&context.requests, &GnssRequests::showNetworkMenu, this,
            &GnssBaselineMenus::showNetworkMenu);
}

void GnssBaselineMenus::showTableMenu(const QString& clickedId, const QPoint& position)
{
    if (m_state.isRefreshing() || m_state.isLocked())
        return;
    const QString clicked = clickedId; // the sender's text may not outlast the menu
    GnssSelectionController& selection = m_context.selection;
    if (!clicked.isEmpty() && !selection.baselineIds().contains(clicked))
        selection.selectItem(clicked, true);
    const QStringList ids = selection.baselineIds();
    const QStringList taskIds = selection.selectedTaskIds();
    const QString clickedTask = m_state.findTask(clicked) ? clicked : QString();

    QMenu menu(&m_context.window);
    menu.setObjectName("gnssBaselineMenu");
    const QAction* all = AddEntry(menu, "gnssContextProcessAllBaselines", "处理全部基线",
                                  "process-all", !m_state.project().tasks.empty());
    const QAction* selected = AddEntry(menu, "gnssContextProcessSelectedBaselines", "处理选中基线",
                                       "process-selected", !taskIds.isEmpty());
    const QAction* settings =
        AddEntry(menu, "gnssContextBaselineSettings", "基线处理设置", "process-settings");
    menu.addSeparator();
    const QAction* residuals = AddResidualEntry(menu, !clickedTask.isEmpty());
    menu.addSeparator();
    const QAction* remove = AddEntry(menu, "gnssDeleteSelectedBaselines", "删除选中基线",
                                     "menu-delete", !ids.isEmpty());

    const QAction* chosen = menu.exec(position);
    if (chosen == all || chosen == selected)
        emit m_context.requests.processBaselines({.selectedOnly = chosen == selected});
    else if (chosen == settings)
        emit m_context.requests.configureTasks(clickedTask, taskIds, !taskIds.isEmpty());
    else if (chosen == residuals)
        m_context.pages.showResiduals(clickedTask);
    else if (chosen == remove)
        deleteBaselines(ids);
}

void GnssBaselineMenus::showNetworkMenu(const QString& baselineId, const QPoint& position)
{
    if (m_state.isRefreshing() || m_state.isLocked())
        return;
    const QString id = baselineId;
    QMenu menu(&m_context.window);
    menu.setObjectName("gnssBaselineMenu");
    if (!id.isEmpty()) {
        m_context.selection.selectItem(id, true);
        AddResidualEntry(menu, m_state.findTask(id));
        menu.addSeparator();
    }
    AddCheckMenu(menu, m_state);

    const QAction* chosen = menu.exec(position);
    if (chosen && chosen->data().isValid())
        m_state.setResultMode(ResultView::Network, AdjustmentMode(chosen->data().toInt()));
    else if (chosen)
        m_context.pages.showResiduals(id);
}

void GnssBaselineMenus::deleteBaselines(const QStringList& ids)
{
    if (m_state.isLocked() ||
        !AskToProceed(&m_context.window, "删除基线",
                      QString("删除 %1 条基线及其解算成果？删除后立即存入工程，不能撤销。\n\n"
                              "只想不参与平差时，请在属性里取消“参与平差”。")
                          .arg(ids.size()),
                      "删除"))
        return;
    std::size_t removed = 0;
    const std::string error = m_context.jobs.await([&](auto& controller) {
        removed = controller.DeleteBaselines(ToUtf8List(ids));
        return controller.LastError();
    });
    if (!AcceptedOrWarn(&m_context.window, "删除基线", error))
        return;
    m_state.appendLog(QString("已删除 %1 条基线，相关成果待重算").arg(removed));
    m_state.refresh();
    m_context.selection.clear();
}

} // namespace DuVazuVa
