#include "settings/GnssCommonPointTable.h"

#include "files/CsvFields.h"
#include "gnss/conversion/CommonPointFit.h"
#include "tables/GnssTableDelegate.h"
#include "tables/GnssTexts.h"
#include "text/FiniteNumber.h"

#include <QHeaderView>
#include <QKeyEvent>

namespace DuVazuVa {

using JqAlgorithm::CoordinatePairKind;
using JqAlgorithm::Gnss::FollowsControlPoint;
using JqAlgorithm::Gnss::HasWaitingHeight;

namespace {

constexpr Qt::ItemFlags ReadOnly = Qt::ItemIsSelectable | Qt::ItemIsEnabled;

/// Adopted control points come with 17 digits. Metres are shown to 0.1 mm; the text stays whole.
class RoundingDelegate : public GnssThemeTableDelegate {
public:
    using GnssThemeTableDelegate::GnssThemeTableDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        constexpr int Decimals = 4;
        GnssThemeTableDelegate::initStyleOption(option, index);
        if (index.column() < GnssCommonPointTable::SourceHeight)
            return;
        const auto metres = JqShared::FiniteNumber(option->text);
        if (metres && option->text.section('.', 1).size() > Decimals)
            option->text = FormatNumberText(*metres, Decimals);
    }
};

} // namespace

CoordinatePairKind SourceKindOf(const JqDomain::Gnss::CommonPointRow& point)
{
    return JqAlgorithm::DetectCoordinatePairKind(point.Source(0), point.Source(1));
}

GnssCommonPointTable::GnssCommonPointTable()
{
    SetUpDataTable(this, "coordinatePairsTable",
                   {"平面", "高程", "点号", "源 X / 纬度", "源 Y / 经度", "源 H / h (m)",
                    "目标 X (m)", "目标 Y (m)", "目标 H (m)", "残差 S (m)", "残差 H (m)"});
    setItemDelegate(new RoundingDelegate(this));
    setEditTriggers(DoubleClicked | EditKeyPressed | AnyKeyPressed);
    setSelectionMode(ExtendedSelection);
    setEmptyText("尚无共同点，请采用本项目控制点、导入或添加点");
    useCheckHeader();
    horizontalHeaderItem(InPlaneFit)
        ->setToolTip("参与平面计算：点击全选 / 取消全选；部分选中时全选");
    horizontalHeaderItem(InHeightFit)
        ->setToolTip("参与高程计算：点击全选 / 取消全选；部分选中时全选");
    horizontalHeaderItem(PlaneResidual)
        ->setToolTip("平面合成残差 sqrt(dX²+dY²)，dX、dY 为计算值减目标值；悬停单元格查看分量。");
    horizontalHeaderItem(HeightResidual)->setToolTip("计算高程减目标高程，保留正负号。");

    connect(horizontalHeader(), &QHeaderView::sectionClicked, this,
            &GnssCommonPointTable::toggleColumn);
    connect(this, &QTableWidget::cellChanged, this, [this](int row) {
        readRow(row);
        noteChange();
    });
}

void GnssCommonPointTable::setPoints(Points points)
{
    m_points = std::move(points);
    {
        const TableFill fill(this, m_points.size());
        for (int row = 0; row < rowCount(); ++row)
            fillRow(row);
    }
    noteChange();
}

void GnssCommonPointTable::fillRow(int row)
{
    const auto& point = m_points[row];
    for (int column = 0; column < columnCount(); ++column) {
        QTableWidgetItem* cell = makeCell(column, {});
        if (column < Name) {
            cell->setFlags(ReadOnly | Qt::ItemIsUserCheckable);
            const bool isFitted = column == InPlaneFit ? point.fitsPlane : point.fitsHeight;
            cell->setCheckState(isFitted ? Qt::Checked : Qt::Unchecked);
        } else if (column < PlaneResidual) {
            cell->setText(ToQString(point.texts[column - Name]));
        } else {
            cell->setFlags(ReadOnly);
            cell->setText("—");
        }
        setItem(row, column, cell);
    }
}

void GnssCommonPointTable::readRow(int row)
{
    auto& point = m_points[row];
    const auto before = point.texts;
    for (int column = Name; std::string & text : point.texts)
        text = ToUtf8StdString(cellText(row, column++).trimmed());
    if (point.texts != before)
        point.ownSwitches.clear(); // it follows no control point any more
    point.fitsPlane = isChecked(row, InPlaneFit);
    point.fitsHeight = isChecked(row, InHeightFit);
}

bool GnssCommonPointTable::isChecked(int row, Column column) const
{
    return cell(row, column)->checkState() == Qt::Checked;
}

bool GnssCommonPointTable::hasHeights() const
{
    return std::ranges::any_of(m_points, [](const auto& point) {
        return JqAlgorithm::Gnss::TakesPart(point, JqDomain::Gnss::CommonPointFitKind::Height);
    });
}

bool GnssCommonPointTable::leavesHeightsOut() const
{
    return !hasHeights() && // else the others were unticked by hand
           std::ranges::any_of(m_points, HasWaitingHeight);
}

void GnssCommonPointTable::takeInHeights()
{
    setChecked(InHeightFit, true, HasWaitingHeight);
}

void GnssCommonPointTable::addPoint()
{
    Points more = m_points;
    more.push_back({.fitsPlane = true, .fitsHeight = true});
    setPoints(std::move(more));
    setCurrentCell(rowCount() - 1, Name);
    scrollToItem(currentItem());
    setFocus();
}

void GnssCommonPointTable::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        QTimer::singleShot(0, this, &GnssCommonPointTable::goOn); // an open editor ends first
    else
        GnssDataTable::keyPressEvent(event);
}

void GnssCommonPointTable::goOn()
{
    const int row = currentRow();
    if (row < 0)
        return;
    if (currentColumn() < TargetHeight)
        setCurrentCell(row, std::max(currentColumn() + 1, int(Name)));
    else if (row + 1 < rowCount())
        setCurrentCell(row + 1, Name);
    else if (!cellText(row, Name).isEmpty())
        addPoint();
}

void GnssCommonPointTable::removeSelectedPoints()
{
    Points kept;
    for (int row = 0; row < rowCount(); ++row) {
        const bool isRemoved = selectionModel()->rowIntersectsSelection(row);
        if (isRemoved && !FollowsControlPoint(m_points[row]))
            continue;
        auto& point = kept.emplace_back(m_points[row]);
        if (isRemoved) // the project's control points stay in the table, and out of the fits
            point.fitsPlane = point.fitsHeight = false;
    }
    setPoints(std::move(kept));
}

void GnssCommonPointTable::toggleColumn(int column)
{
    if (column >= Name || m_points.empty())
        return;
    setChecked(column, horizontalHeaderItem(column)->checkState() != Qt::Checked,
               [](const auto&) { return true; });
}

void GnssCommonPointTable::setChecked(int column, bool checked,
                                      bool (*isMeant)(const Points::value_type& point))
{
    {
        const QSignalBlocker blocker(this);
        for (int row = 0; row < rowCount(); ++row) {
            if (!isMeant(m_points[row]))
                continue;
            cell(row, column)->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
            readRow(row);
        }
    }
    noteChange();
}

void GnssCommonPointTable::noteChange()
{
    showCheckHeader(InPlaneFit);
    showCheckHeader(InHeightFit);
    emit pointsChanged();
}

void GnssCommonPointTable::showCheckHeader(Column column)
{
    int checked = 0;
    for (int row = 0; row < rowCount(); ++row)
        checked += isChecked(row, column);
    QTableWidgetItem* header = horizontalHeaderItem(column);
    header->setCheckState(checked == 0            ? Qt::Unchecked
                          : checked == rowCount() ? Qt::Checked
                                                  : Qt::PartiallyChecked);
    header->setData(Qt::UserRole, rowCount() > 0);
}

void GnssCommonPointTable::showSourceHeaders()
{
    const auto allAre = [this](CoordinatePairKind kind) {
        return !m_points.empty() && std::ranges::count(m_points, kind, SourceKindOf) == rowCount();
    };
    QStringList texts{"源 X / 纬度", "源 Y / 经度", "源高程 H (m)"};
    if (allAre(CoordinatePairKind::Geodetic))
        texts = {"源纬度 B", "源经度 L", "源大地高 h (m)"};
    else if (allAre(CoordinatePairKind::Plane))
        texts = {"源 X (m)", "源 Y (m)", "源高程 H (m)"};
    for (int column = SourceFirst; const QString& text : texts)
        horizontalHeaderItem(column++)->setText(text);
}

void GnssCommonPointTable::showSourceHeadersOfFirstPoint()
{
    if (m_points.empty())
        return;
    const bool geodetic = SourceKindOf(m_points.front()) == CoordinatePairKind::Geodetic;
    horizontalHeaderItem(SourceFirst)->setText(geodetic ? "源纬度 B" : "源 X (m)");
    horizontalHeaderItem(SourceSecond)->setText(geodetic ? "源经度 L" : "源 Y (m)");
}

void GnssCommonPointTable::showResidual(int row, Column column, const QString& text,
                                        const QString& toolTip)
{
    const QSignalBlocker blocker(this);
    cell(row, column)->setText(text);
    cell(row, column)->setToolTip(toolTip);
}

void GnssCommonPointTable::clearResiduals()
{
    for (int row = 0; row < rowCount(); ++row)
        for (const Column column : {PlaneResidual, HeightResidual})
            showResidual(row, column, "—");
}

QByteArray GnssCommonPointTable::toCsv() const
{
    QByteArray csv = "\xEF\xBB\xBF";
    for (int row = -1; row < rowCount(); ++row) {
        QStringList fields;
        for (int column = Name; column < columnCount(); ++column)
            fields << JqIO::QuoteCsvField(row < 0 ? horizontalHeaderItem(column)->text()
                                                  : cellText(row, column));
        csv += fields.join(',').toUtf8() + "\r\n";
    }
    return csv;
}

} // namespace DuVazuVa
