#include "results/GnssControlPage.h"

#include "forms/Layouts.h"
#include "results/GnssControlResidualTabs.h"
#include "tables/AngleDisplay.h"
#include "tables/ControlPointTexts.h"
#include "tables/CoordinateTexts.h"
#include "tables/SwitchColumn.h"
#include "tables/TableSelection.h"
#include "window/DialogWidgets.h"
#include "window/GnssIcons.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QSplitter>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

GnssDataTable* MakeControlTable()
{
    auto* table = MakeDataTable("gnssControlTable",
                                {"点号", "平控", "高控", "纬度 B", "经度 L", "大地高 h (m)", "平面",
                                 "高程", "北坐标 X (m)", "东坐标 Y (m)", "高程 H (m)"});
    table->useCheckHeader();
    table->horizontalHeader()->setSectionsClickable(true);
    // Qt would select the clicked column, and with it every row.
    QObject::disconnect(table->horizontalHeader(), SIGNAL(sectionPressed(int)), table, nullptr);
    QObject::disconnect(table->horizontalHeader(), SIGNAL(sectionEntered(int)), table, nullptr);
    for (const SwitchColumn& each : SwitchColumns)
        table->horizontalHeaderItem(each.column)
            ->setToolTip(QString(each.name) + "：点击全选 / 取消全选；部分选中时全选");
    table->setSelectionMode(QAbstractItemView::ExtendedSelection);
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    table->setEmptyText("尚无控制点，请导入控制点，或在“站点”页右键添加");
    return table;
}

TableRow MakeControlRow(const ControlPoint& point, const Triple& geodetic, const Triple& place)
{
    const auto cell = [](const QString& text, bool isKnown) {
        return isKnown ? TableCell(text) : TableCell(text, CellLook::Computed, ComputedValueTip);
    };
    const auto position = [&](const QString& text) { return cell(text, point.HasKnownPosition()); };
    const auto target = [&](int axis, bool isComputed) {
        const bool isThere = point.hasTarget && (axis < 2 || point.hasTargetHeight);
        return cell(NumberOrDash(isThere, place[axis]), !isThere || !isComputed);
    };
    return {{ToQString(point.id), "", "", position(FormatDms(geodetic[0], 2)),
             position(FormatDms(geodetic[1], 3)), position(FormatNumberText(geodetic[2])), "", "",
             target(0, point.hasComputedPlace), target(1, point.hasComputedPlace),
             target(2, point.hasComputedHeight)}};
}

} // namespace

GnssControlPage::GnssControlPage(GnssContext& context)
    : GnssPage(context), m_table(MakeControlTable()), m_content(m_table),
      m_residuals(new GnssControlResidualTabs(context))
{
    setObjectName("gnssControlPage");
    QLabel* importNotes = MakeTextLabel();
    QWidget* points = Panel(Padded(
        Column({Row({Grow(importNotes), CreateAngleDisplayButton(m_table, 3, 4)}), Grow(m_table)}),
        0, 6));
    auto* split = new QSplitter(Qt::Vertical);
    split->setChildrenCollapsible(false);
    for (QWidget* half : std::initializer_list<QWidget*>{points, m_residuals}) {
        half->setMinimumHeight(160);
        split->addWidget(half);
    }
    split->setStretchFactor(0, 3);
    split->setStretchFactor(1, 2);
    split->setSizes({360, 240});
    setLayout(Padded(Column({Grow(split)}), 0));

    connectTable();
    connect(&state(), &GnssStateController::screeningChanged, this, [this] { markStale(); });
    connect(&state(), &GnssStateController::projectReplaced, importNotes, &QLabel::clear);
    connect(&context.requests, &GnssRequests::controlPointsImported, importNotes,
            [importNotes](const JqDomain::TableNotes& notes) {
                importNotes->setText(ToQString(notes.Lines()).trimmed());
                importNotes->setStyleSheet(notes.doubt.empty() ? "" : "color:#c99430");
            });
}

void GnssControlPage::connectTable()
{
    FollowMarkedRow(m_table, selection(), [this](int row) {
        selection().setSourcePage(GnssPageId::Controls);
        selection().selectControlRows(m_table->selectedTexts(0), m_table->cellText(row, 0));
    });
    connect(m_table, &QTableWidget::itemChanged, this, &GnssControlPage::onSwitched);
    connect(m_table, &QWidget::customContextMenuRequested, this, &GnssControlPage::showMenu);
    connect(m_table->horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int column) {
        if (FindSwitch(column))
            emit context().requests.toggleControlColumn(column);
    });
}

void GnssControlPage::refresh()
{
    SetHeaderText(m_table, 8, NorthHeader(project().projection));
    SetHeaderText(m_table, 9, EastHeader(project().projection));
    std::vector<TableRow> rows;
    for (const ControlPoint& point : project().controls)
        rows.push_back(MakeControlRow(point, controller().ConvertGeodetic(point.coordinate, true),
                                      PresentTarget(state(), point)));
    m_content.show(std::move(rows));
    showSwitches();
    m_residuals->refresh();
}

// In place, so that a refresh never deletes the box that is being clicked.
void GnssControlPage::showSwitches()
{
    m_table->horizontalHeader()->setEnabled(!state().isBusy());
    for (const SwitchColumn& each : SwitchColumns) {
        const std::optional<bool> pending = state().pendingConstraints().*each.pending;
        int eligible = 0;
        int checked = 0;
        for (int row = 0; const ControlPoint& point : project().controls) {
            const bool applies = each.appliesTo(point);
            eligible += applies;
            checked += applies && pending.value_or(each.isOn(point));
            QTableWidgetItem* cell = m_table->cell(row++, each.column);
            cell->setCheckState(each.isOn(point) ? Qt::Checked : Qt::Unchecked);
            cell->setFlags(
                cell->flags().setFlag(Qt::ItemIsEnabled, applies && !state().isLocked()));
        }
        QTableWidgetItem* header = m_table->horizontalHeaderItem(each.column);
        header->setCheckState(checked == 0          ? Qt::Unchecked
                              : checked == eligible ? Qt::Checked
                                                    : Qt::PartiallyChecked);
        header->setData(Qt::UserRole, eligible > 0 && !state().isBusy());
    }
}

void GnssControlPage::showSelection(SelectionOrigin origin)
{
    m_residuals->showSelection();
    if (origin == SelectionOrigin::ControlTable)
        return;
    const QStringList& names = selection().controlIds();
    SelectTableRowsByList(m_table, 0, {names.begin(), names.end()});
    for (int row = 0; row < m_table->rowCount(); ++row)
        if (row != m_table->currentRow() &&
            m_table->cellText(row, 0) == selection().highlightedPoint())
            return m_table->setCurrentCell(row, 0, QItemSelectionModel::NoUpdate);
}

void GnssControlPage::onSwitched(const QTableWidgetItem* cell)
{
    const SwitchColumn* changed = FindSwitch(cell->column());
    if (!changed || state().isRefreshing() || state().isLocked())
        return;
    const QString name = m_table->cellText(cell->row(), 0);
    const bool checked = cell->checkState() == Qt::Checked;
    if (changed->ofTarget)
        emit context().requests.setControlTargetUse(name, changed->horizontal, checked);
    else
        emit context().requests.setControlConstraint(name, changed->horizontal, checked);
}

void GnssControlPage::showMenu(const QPoint& at)
{
    const QString name = m_table->cellText(m_table->rowAt(at.y()), 0);
    if (state().isLocked() || name.isEmpty())
        return;
    if (!selection().controlIds().contains(name))
        selection().selectItem(name, false);
    const QStringList names = selection().controlIds();

    QMenu menu(&context().window);
    menu.setObjectName("gnssControlMenu");
    menu.addAction(GnssIcon("menu-delete"), "删除选中行");
    if (menu.exec(m_table->viewport()->mapToGlobal(at)) && !state().isLocked())
        emit context().requests.removeControlPoints(names);
}

} // namespace DuVazuVa
