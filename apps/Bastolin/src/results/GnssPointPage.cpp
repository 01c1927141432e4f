#include "results/GnssPointPage.h"

#include "forms/Layouts.h"
#include "tables/AngleDisplay.h"
#include "tables/CoordinateTexts.h"
#include "tables/TableSelection.h"
#include "window/GnssIcons.h"

#include <QButtonGroup>
#include <QLabel>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

std::vector<TableRow> MakePointRows(const AdjustmentResult& result)
{
    const bool placed = result.positioned;
    const bool knowsHeights = result.heightConstrained;
    const bool hasHeights = placed && knowsHeights;
    const bool ellipsoidal = placed && !HasTargetConversion(result.coordinateSystem);
    std::vector<TableRow> rows;
    for (const AdjustedPoint& point : result.points)
        rows.push_back(
            {{ToQString(point.name), DmsOrDash(placed, point.geodetic[0], 2),
              DmsOrDash(placed, point.geodetic[1], 3), NumberOrDash(hasHeights, point.geodetic[2]),
              NumberOrDash(point.hasPlane, point.plane[0]),
              NumberOrDash(point.hasPlane, point.plane[1]),
              point.hasHeight ? FormatNumberText(point.plane[2])
                              : NumberOrDash(ellipsoidal && hasHeights, point.geodetic[2]),
              NumberOrDash(point.precisionValid, point.sigmaHorizontal * 1000),
              NumberOrDash(point.precisionValid && knowsHeights, point.sigmaVertical * 1000)}});
    SortByName(rows, 0);
    return rows;
}

} // namespace

GnssPointPage::GnssPointPage(GnssContext& context)
    : GnssPage(context), m_modes(new QButtonGroup(this)), m_title(new QLabel),
      m_table(MakeDataTable("gnssPointTable",
                            {"点号", "纬度 B", "经度 L", "大地高 h (m)", "北坐标 X (m)",
                             "东坐标 Y (m)", "高程 H (m)", "水平中误差 (mm)", "高程中误差 (mm)"})),
      m_content(m_table)
{
    setObjectName("gnssPointPage");
    m_modes->setObjectName("gnssPointModes");
    m_title->setObjectName("gnssPointResultTitle");
    m_title->setWordWrap(true);
    m_table->enableColumnSorting({0, 3, 4, 5, 6, 7, 8});
    m_table->setEmptyText("平差后显示");
    auto* bar = Row({makeModeButton(PointMode::Free, "无约束", "free"),
                     makeModeButton(PointMode::Constrained, "三维约束", "weighted"),
                     makeModeButton(PointMode::TwoDimensional, "二维约束", "planes"), Grow(m_title),
                     CreateAngleDisplayButton(m_table, 1, 2)});
    setLayout(Padded(Column({Padded(bar, 0, 6), Grow(m_table)}), 0, 6));
    layout()->setContentsMargins(0, 4, 0, 0);

    connect(m_modes, &QButtonGroup::idClicked, this,
            [this](int id) { state().setPointMode(PointMode(id)); });
    FollowMarkedPoint(m_table, 0, selection(), GnssPageId::Points);
}

QWidget* GnssPointPage::makeModeButton(PointMode mode, const QString& text, const QString& icon)
{
    auto* button = new QPushButton(GnssIcon(icon), text);
    button->setObjectName("gnssPointMode" + QString::number(int(mode)));
    button->setProperty("pointMode", int(mode));
    button->setCheckable(true);
    button->setChecked(mode == state().pointMode());
    m_modes->addButton(button, int(mode));
    return button;
}

void GnssPointPage::refresh()
{
    const PointMode mode = state().pointMode();
    const std::pair shown(state().dataVersion(), mode);
    if (std::exchange(m_shown, shown) == shown)
        return;
    m_modes->button(int(mode))->setChecked(true);
    const AdjustmentResult* result = state().currentResult(mode);
    showTitle(result);
    showHeaders(result ? result->coordinateSystem : project().projection);
    m_content.show(result ? MakePointRows(*result) : std::vector<TableRow>());
}

void GnssPointPage::showTitle(const AdjustmentResult* result)
{
    if (!result)
        return m_title->setText("尚无当前有效成果，请计算");
    QStringList parts{AdjustmentModeName(result->mode) + " · " +
                      QString::number(result->points.size()) + " 个点"};
    if (const auto& plane = result->coordinateSystem; plane.configured) {
        const auto& own = project().projection;
        const bool isOwn = plane.centralMeridian == own.centralMeridian &&
                           plane.projectionHeight == own.projectionHeight;
        parts << "平面坐标：中央子午线 " + FormatDms(plane.centralMeridian, 3) + "，投影面高 " +
                     FormatNumberText(plane.projectionHeight) + " m" +
                     (HasFourParameters(plane) ? "，已应用四参数" : "") +
                     (isOwn ? "" : "（标准三度带；工程坐标系的坐标见“站点”）");
    }
    if (!result->heightConstrained)
        parts << UnusableHeightsNote;
    m_title->setText(parts.join("；"));
}

void GnssPointPage::showHeaders(const JqDomain::GaussProjectionSettings& system)
{
    const QString prefix = state().pointMode() == PointMode::Free ? "近似" : "";
    SetHeaderText(m_table, 1, prefix + "纬度 B");
    SetHeaderText(m_table, 2, prefix + "经度 L");
    SetHeaderText(m_table, 3, prefix + "大地高 h (m)");
    SetHeaderText(m_table, 4, NorthHeader(system));
    SetHeaderText(m_table, 5, EastHeader(system));
    SetHeaderText(m_table, 6, HasTargetConversion(system) ? "正常高 H (m)" : "高程 H（大地高）(m)");
}

void GnssPointPage::showSelection(SelectionOrigin)
{
    SelectTableRowsByText(m_table, 0, selection().highlightedPoint());
}

} // namespace DuVazuVa
