#include "results/GnssControlResidualTabs.h"

#include "results/ControlResidualRows.h"
#include "tables/CoordinateTexts.h"
#include "tables/TableSelection.h"

#include <QSplitter>
#include <QTabBar>

namespace DuVazuVa {
namespace {

QSplitter* MakeSplit(const QString& name, const TableContent& parameters,
                     const TableContent& residuals)
{
    auto* split = new QSplitter;
    split->setObjectName(name);
    split->setChildrenCollapsible(false);
    split->addWidget(parameters.table());
    split->addWidget(residuals.table());
    split->setStretchFactor(0, 1);
    split->setStretchFactor(1, 1);
    split->setSizes({500, 500});
    return split;
}

} // namespace

GnssControlResidualTabs::GnssControlResidualTabs(GnssContext& context)
    : m_context(context),
      m_spatialParameters(MakeDataTable("gnssSpatialResidualParameters", {"参数", "数值"})),
      m_spatialResiduals(
          MakeDataTable("gnssSpatialResidualTable",
                        {"点号", "拟合 dE (m)", "拟合 dN (m)", "拟合 dU (m)", "筛查状态"})),
      m_planarParameters(MakeDataTable("gnssPlanarResidualParameters", {"参数", "数值"})),
      m_planarResiduals(
          MakeDataTable("gnssPlanarResidualTable", {"点号", "dX (m)", "dY (m)", "dH (m)", "状态"}))
{
    setObjectName("gnssControlResidualTabs");
    addTab(MakeSplit("gnssSpatialResidualSplit", m_spatialParameters, m_spatialResiduals),
           "三维约束残差");
    addTab(MakeSplit("gnssPlanarResidualSplit", m_planarParameters, m_planarResiduals),
           "二维约束残差");
    setTabToolTip(
        0,
        "三维约束残差：使用三维无约束（自由网）坐标与控制点三维坐标做七参数拟合，检查整体差异和单点异常，为约束平差提供筛查依据。\n"
        "左侧为本次拟合七参数，右侧为东、北、天方向残差。残差有效不代表自动估权有效。\n"
        "与参数计算的区别：这里检查网成果与控制点的一致性，不将筛查七参数自动应用为工程转换参数。");
    setTabToolTip(
        1,
        "二维约束残差：使用三维无约束（自由网）坐标，投影后与目标平面、高程分别拟合四参数和高程模型，检查共同点一致性。\n"
        "左侧为本次拟合参数，右侧为拟合残差；平面与高程分别判断有效性。这里是拟合预检，不是正式二维约束平差后的残差。\n"
        "与参数计算的区别：这里的源坐标来自自由网；参数计算采用项目控制点时使用其原经纬度和大地高。");
    tabBar()->setToolTipDuration(30000);

    m_spatialResiduals.table()->setEmptyText("勾选“平控”或“高控”后显示残差");
    m_planarResiduals.table()->setEmptyText("勾选“平面”或“高程”后显示残差");
    for (GnssDataTable* table : {m_spatialResiduals.table(), m_planarResiduals.table()})
        FollowMarkedPoint(table, 0, context.selection, GnssPageId::Controls);
}

void GnssControlResidualTabs::refresh()
{
    const GnssStateController& state = m_context.state;
    const auto& system = state.project().projection;
    SetHeaderText(m_planarResiduals.table(), 1, NorthWord(system) + "向 dX (m)");
    SetHeaderText(m_planarResiduals.table(), 2, EastWord(system) + "向 dY (m)");
    m_spatialParameters.show(MakeSpatialParameterRows(state));
    m_spatialResiduals.show(MakeSpatialResidualRows(state));
    m_planarParameters.show(MakePlanarParameterRows(state));
    m_planarResiduals.show(MakePlanarResidualRows(state));
}

void GnssControlResidualTabs::showSelection()
{
    for (GnssDataTable* table : {m_spatialResiduals.table(), m_planarResiduals.table()})
        SelectTableRowsByText(table, 0, m_context.selection.highlightedPoint());
}

} // namespace DuVazuVa
