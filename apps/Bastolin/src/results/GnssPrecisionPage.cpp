#include "results/GnssPrecisionPage.h"

#include "forms/Layouts.h"
#include "results/CheckRows.h"
#include "results/GnssResultSelector.h"
#include "tables/TableSelection.h"

#include <QLabel>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

QLabel* MakeTitle(const QString& text)
{
    auto* title = new QLabel(text);
    title->setStyleSheet("font-size:14px;font-weight:600;color:#163a63;padding:4px");
    return title;
}

} // namespace

GnssPrecisionPage::GnssPrecisionPage(GnssContext& context)
    : GnssPage(context),
      m_weakest(
          MakeDataTable("gnssWeakestTable", {"类型", "点 / 基线（编号）", "σN / σDX (mm)",
                                             "σE / σDY (mm)", "σU / σDZ (mm)", "三维中误差 (mm)",
                                             "斜距 (m)", "三维相对中误差", "评定限值", "结论"})),
      m_all(MakeDataTable("gnssPrecisionTable",
                          {"类型", "点/基线", "水平中误差 (mm)", "垂直中误差 (mm)",
                           "三维合成中误差 (mm)", "边长中误差 (mm)", "水平限差 (mm)",
                           "垂直限差 (mm)", "边长限差 (mm)", "结论"}))
{
    m_weakest.table()->setMaximumHeight(132);
    setLayout(Padded(Column({
                         new GnssResultSelector(state(), ResultView::Precision),
                         MakeTitle("最弱边和最弱点统计"),
                         m_weakest.table(),
                         MakeTitle("全部点位和相邻基线"),
                         Grow(m_all.table()),
                     }),
                     0, 6));
    for (GnssDataTable* table : {m_weakest.table(), m_all.table()}) {
        table->setEmptyText("平差后显示");
        FollowMarkedCheck(table, selection());
    }
}

void GnssPrecisionPage::refresh()
{
    const std::pair shown(state().dataVersion(), state().resultMode(ResultView::Precision));
    if (std::exchange(m_shown, shown) == shown)
        return;
    m_weakest.show(MakeWeakestRows(state()));
    m_all.show(MakePrecisionRows(state()));
}

void GnssPrecisionPage::showSelection(SelectionOrigin)
{
    SelectCheckRows(m_weakest.table(), selection());
    SelectCheckRows(m_all.table(), selection());
}

} // namespace DuVazuVa
