#include "results/GnssStationPage.h"

#include "forms/Layouts.h"
#include "gnss/HoldingControls.h"
#include "tables/AngleDisplay.h"
#include "tables/ControlPointTexts.h"
#include "tables/CoordinateTexts.h"
#include "tables/RecordPointLinks.h"
#include "tables/TableSelection.h"
#include "window/GnssIcons.h"

#include <QLabel>
#include <QMenu>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

constexpr int NameColumn = 1;

TableCell ControlCell(const ControlPoint* control)
{
    if (!control)
        return {"--", CellLook::Plain, "无对应控制点；右键可添加"};
    QStringList tags;
    if (ConstrainsHorizontally(*control))
        tags << "平控";
    if (ConstrainsVertically(*control))
        tags << "高控";
    if (control->hasTarget && control->targetHorizontal)
        tags << "平面";
    if (control->hasTarget && control->targetVertical)
        tags << "高程";
    if (tags.isEmpty())
        return {"已关联", CellLook::Plain, "已关联控制点，不参与网平差约束；右键可删除"};
    return {"已约束", CellLook::Plain, "网平差约束：" + tags.join("＋") + "；右键可删除"};
}

TableRow MakeStationRow(const CoordinateRow& station, const ControlPoint* control, bool renamable)
{
    const QString missing = ToQString(station.message);
    const auto number = [&](const std::optional<double>& value, const QString& note = {}) {
        return TableCell(NumberOrDash(value.has_value(), value.value_or(0)), CellLook::Plain,
                         value ? note : missing);
    };
    const auto axisOf = [](const auto& coordinates, int axis) {
        return coordinates ? std::optional(coordinates->at(axis)) : std::nullopt;
    };
    const auto angle = [&](int axis, int decimals) {
        const auto value = axisOf(station.position, axis);
        return DmsOrDash(value.has_value(), value.value_or(0), decimals);
    };
    const QString onPlane = "按当前坐标系统计算";
    const TableCell name(ToQString(station.name), CellLook::Plain,
                         renamable ? "在右侧属性中修改点号，同步到关联基线" : "");
    return {{ControlCell(control), name, angle(0, 2), angle(1, 3), number(station.height),
             number(axisOf(station.xyz, 0)), number(axisOf(station.xyz, 1)),
             number(axisOf(station.xyz, 2)), number(axisOf(station.plane, 0), onPlane),
             number(axisOf(station.plane, 1), onPlane), number(station.targetHeight, onPlane),
             ToQString(station.source)}};
}

/// The column of the sources is the last, and seldom in view.
QString NoteText(const std::vector<CoordinateRow>& stations)
{
    QStringList sources;
    for (const CoordinateRow& station : stations)
        sources << ToQString(station.source);
    sources.removeDuplicates();
    return "坐标来源 — " + sources.join("、") + "。右键可添加到控制点或从控制点删除。";
}

} // namespace

GnssStationPage::GnssStationPage(GnssContext& context)
    : GnssPage(context),
      m_table(MakeDataTable("gnssStationTable",
                            {"控制点", "点号", "纬度 B", "经度 L", "大地高 h (m)", "地心 X (m)",
                             "地心 Y (m)", "地心 Z (m)", "北坐标 N (m)", "东坐标 E (m)",
                             "目标高程 (m)", "坐标来源"})),
      m_content(m_table), m_note(new QLabel)
{
    setObjectName("gnssStationPage");
    m_note->setObjectName("gnssStationNote");
    m_note->setWordWrap(true);
    m_table->enableColumnSorting({NameColumn, 4, 5, 6, 7, 8, 9, 10});
    m_table->setEmptyText("尚无站点，请导入观测数据或基线");
    m_table->setContextMenuPolicy(Qt::CustomContextMenu);
    auto* bar = Row({Grow(m_note), CreateAngleDisplayButton(m_table, 2, 3)});
    bar->setContentsMargins(6, 4, 0, 0);
    setLayout(Padded(Column({bar, Grow(m_table)}), 0, 6));

    FollowMarkedPoint(m_table, NameColumn, selection(), GnssPageId::Stations);
    connect(m_table, &QWidget::customContextMenuRequested, this, &GnssStationPage::showMenu);
}

void GnssStationPage::refresh()
{
    if (std::exchange(m_shownVersion, state().dataVersion()) == state().dataVersion())
        return;
    const auto& system = project().projection;
    SetHeaderText(m_table, 8, system.northPositive ? "北坐标 N (m)" : "南坐标 (m)");
    SetHeaderText(m_table, 9, system.eastPositive ? "东坐标 E (m)" : "西坐标 (m)");
    SetHeaderText(m_table, 10, HasTargetConversion(system) ? "目标高程 H (m)" : "目标大地高 h (m)");

    const auto holding = JqAlgorithm::Gnss::HoldingControls(project());
    std::map<std::string_view, const ControlPoint*> controls;
    for (const ControlPoint& control : holding)
        controls.emplace(control.id, &control);
    const auto recordPoints = RecordPointLinks(project());
    std::vector<TableRow> rows;
    for (const CoordinateRow& station : controller().StationCoordinateRows())
        rows.push_back(
            MakeStationRow(station, controls[station.name], recordPoints.contains(station.name)));
    m_note->setText(NoteText(controller().StationCoordinateRows()));
    SortByName(rows, NameColumn);
    m_content.show(std::move(rows));
}

void GnssStationPage::showSelection(SelectionOrigin)
{
    SelectTableRowsByText(m_table, NameColumn, selection().highlightedPoint());
}

void GnssStationPage::showMenu(const QPoint& at)
{
    const QString name = m_table->cellText(m_table->rowAt(at.y()), NameColumn);
    if (state().isLocked() || name.isEmpty())
        return;
    selection().setSourcePage(GnssPageId::Stations);
    selection().selectItem(name, false);

    QMenu menu(&context().window);
    menu.setObjectName("gnssStationMenu");
    QAction* add = menu.addAction(GnssIcon("control-add"), "添加到控制点");
    QAction* remove = menu.addAction(GnssIcon("control-remove"), "从控制点删除");
    add->setEnabled(!state().findControl(name));
    remove->setEnabled(!add->isEnabled());
    const QAction* chosen = menu.exec(m_table->viewport()->mapToGlobal(at));
    if (state().isLocked())
        return;
    if (chosen == add)
        emit context().requests.addControlFromStation(name);
    else if (chosen == remove)
        emit context().requests.removeControlFromStation(name);
}

} // namespace DuVazuVa
