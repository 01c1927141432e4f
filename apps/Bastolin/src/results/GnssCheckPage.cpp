#include "results/GnssCheckPage.h"

#include "forms/Layouts.h"
#include "results/CheckRows.h"
#include "tables/TableSelection.h"

namespace DuVazuVa {

using JqDomain::Gnss::QualityCheckKind;
using namespace RoVuzizUi;

namespace {

GnssDataTable* MakeCheckTable(QualityCheckKind kind)
{
    if (kind == QualityCheckKind::RepeatedBaseline) {
        auto* table =
            MakeDataTable("gnssRepeatedTable",
                          {"重复基线", "观测数", "ΔX 较差 (mm)", "ΔY 较差 (mm)", "ΔZ 较差 (mm)",
                           "长度较差 (mm)", "平均边长 (m)", "限差 (mm)", "相对误差 (ppm)", "结论"});
        table->setEmptyText("没有重复观测的基线");
        return table;
    }
    const bool synchronous = kind == QualityCheckKind::SynchronousLoop;
    const QString name = synchronous ? "同步环" : "异步环";
    auto* table =
        MakeDataTable(synchronous ? "gnssSynchronousTable" : "gnssAsynchronousTable",
                      {name, "边数", "WX (mm)", "WY (mm)", "WZ (mm)", "WS (mm)", "环线长 (m)",
                       "分量限差 (mm)", "全长限差 (mm)", "相对闭合差 (ppm)", "结论"});
    table->enableColumnSorting({1, 2, 3, 4, 5, 6, 7, 8, 9});
    table->setEmptyText("已解算或导入的基线没有构成" + name);
    return table;
}

} // namespace

GnssCheckPage::GnssCheckPage(GnssContext& context, QualityCheckKind kind)
    : GnssPage(context), m_kind(kind), m_content(MakeCheckTable(kind))
{
    setLayout(Padded(Column({Grow(m_content.table())}), 0));
    FollowMarkedCheck(m_content.table(), selection());
}

void GnssCheckPage::refresh()
{
    const auto& quality = controller().ProcessingQuality();
    if (std::exchange(m_shown, quality) != quality)
        m_content.show(MakeObservationCheckRows(state(), m_kind));
}

void GnssCheckPage::showSelection(SelectionOrigin)
{
    SelectCheckRows(m_content.table(), selection());
}

} // namespace DuVazuVa
