#include "results/GnssBaselinePage.h"

#include "forms/Layouts.h"
#include "gnss/baselines/BaselineTasks.h"
#include "results/BaselineRows.h"
#include "results/GnssResultSelector.h"
#include "tables/TableSelection.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

GnssDataTable* MakeBaselineTable()
{
    auto* table = MakeDataTable("gnssBaselineTable",
                                {"编号",     "参与",     "起点",     "终点",     "观测方式",
                                 "开始时间", "结束时间", "同步时长", "解类型",   "状态",
                                 "Ratio",    "RMS (m)",  "平距 (m)", "高差 (m)", "dX (m)",
                                 "dY (m)",   "dZ (m)",   "σX (mm)",  "σY (mm)",  "σZ (mm)",
                                 "长度 (m)", "vX (mm)",  "vY (mm)",  "vZ (mm)",  "分量限差 (mm)"});
    const auto explain = [table](int column, const QString& text) {
        table->horizontalHeaderItem(column)->setToolTip(text);
    };
    explain(
        BaselineColumn::Status,
        "无结果时显示未解算；已有结果显示单条质量：合格或不合格；解算输入改变后显示待重算；重复基线、同步环等问题在对应检核结果中人工处理");
    explain(BaselineColumn::Ratio,
            "所选固定历元的原始 Ratio；当前引擎封顶 999.9，不能代替重复基线和闭合差检核");
    explain(BaselineColumn::Distance, "平距 = √(斜距² − 大地高差²)，由原始基线计算");
    explain(BaselineColumn::Height, "沿原始基线推算的终点大地高减起点大地高；不是正常高差");

    QSet<int> numeric{BaselineColumn::Duration};
    for (int column = BaselineColumn::Ratio; column < BaselineColumn::Count; ++column)
        numeric << column;
    table->enableColumnSorting(numeric);
    table->setSelectionMode(QAbstractItemView::ExtendedSelection);
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    table->setEmptyText("尚无基线，请导入观测数据或基线");
    return table;
}

} // namespace

GnssBaselinePage::GnssBaselinePage(GnssContext& context)
    : GnssPage(context), m_table(MakeBaselineTable()), m_content(m_table)
{
    setLayout(Padded(
        RoVuzizUi::Column({new GnssResultSelector(state(), ResultView::Baselines), Grow(m_table)}),
        0));
    connectTable();
    connect(&state(), &GnssStateController::liveTasksChanged, this,
            &GnssBaselinePage::onLiveTasksChanged);
    m_pause.setSingleShot(true);
    m_pause.setInterval(100);
    connect(&m_pause, &QTimer::timeout, this, &GnssBaselinePage::showLiveTasks);
}

void GnssBaselinePage::connectTable()
{
    FollowMarkedRow(m_table, selection(), [this](int row) {
        selection().setSourcePage(GnssPageId::Baselines);
        selection().selectBaselineRows(m_table->selectedTexts(BaselineColumn::Id),
                                       m_table->cellText(row, BaselineColumn::Id));
    });
    connect(m_table, &QTableWidget::cellDoubleClicked, this, [this](int row) {
        context().pages.showResiduals(m_table->cellText(row, BaselineColumn::Id));
    });
    connect(m_table, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        emit context().requests.showBaselineMenu(
            m_table->cellText(m_table->rowAt(at.y()), BaselineColumn::Id),
            m_table->viewport()->mapToGlobal(at));
    });
}

void GnssBaselinePage::refresh()
{
    const AdjustmentMode mode = state().resultMode(ResultView::Baselines);
    const std::tuple shown(state().dataVersion(), int(mode), state().liveTasks().size());
    if (std::exchange(m_shown, shown) == shown)
        return;

    for (int axis = 0; axis < 3; ++axis)
        SetHeaderText(m_table, BaselineColumn::Residual + axis,
                      QString(mode == AdjustmentMode::Free ? "v" : "Δv") + "XYZ"[axis] + " (mm)");
    m_content.show(MakeBaselineRows(state()));
    m_rowOfId.clear();
}

void GnssBaselinePage::showSelection(SelectionOrigin origin)
{
    if (origin != SelectionOrigin::BaselineTable)
        SelectTableRowsByList(m_table, BaselineColumn::Id, selection().highlightedBaselines());
}

void GnssBaselinePage::onLiveTasksChanged(const QStringList& ids)
{
    if (!isCurrentPage()) {
        m_shown.reset();
        return markStale();
    }
    // The points of one run can be ready by the thousand at once.
    m_changedTasks.unite({ids.begin(), ids.end()});
    if (!m_pause.isActive())
        showLiveTasks();
}

void GnssBaselinePage::showLiveTasks()
{
    if (m_changedTasks.isEmpty())
        return;
    m_pause.start();
    if (m_rowOfId.isEmpty())
        for (std::size_t i = m_content.rows().size(); i-- > 0;)
            m_rowOfId.insert(m_content.rows()[i].cells[BaselineColumn::Id].text, i);

    std::vector<std::pair<std::size_t, TableRow>> changed;
    for (const QString& id : std::exchange(m_changedTasks, {})) {
        const BaselineTask* task = state().findTask(id);
        if (!task || !m_rowOfId.contains(id))
            continue;
        const std::size_t index = m_rowOfId.value(id);

        MergeTask(changed.emplace_back(index, m_content.rows()[index]).second, state(), *task,
                  JqAlgorithm::Gnss::FindObservationFile(project(), task->toFile));
    }
    m_content.replace(std::move(changed));
}

} // namespace DuVazuVa
