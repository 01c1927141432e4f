#include "coordinates/DeformationTable.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/DeformationFields.h"
#include "coordinates/DeformationSheet.h"
#include "coordinates/ParameterPanel.h"
#include "coordinates/ProjectionPointDelegate.h"
#include "text/NumberText.h"

#include <QHeaderView>

namespace Pelorin {

using namespace JqDomain;
using JqAlgorithm::DeformationCalculator;

DeformationTable::DeformationTable(QWidget* parent) : PointTable(ColumnCount, parent)
{
    setObjectName("deformationTable");
    setItemDelegate(new ProjectionPointDelegate(this));
    setComputedColumns({EllipsoidTerm, HeightTerm, Total});
    setPlaceholderText("请点击“导入”。\n每行一个点：点号、坐标（2 列）、高程，按线路顺序排列。");
    for (int index = 0; const int width : {110, 150, 150, 110, 130, 130, 130, 80})
        setColumnWidth(index++, width);
}

void DeformationTable::refreshHeaders(CoordinateKind kind)
{
    setHorizontalHeaderLabels(
        QStringList{"点号"} + RoVuzizUi::CoordinateCaptions(kind) +
        QStringList{"椭球 Δ₁(cm/km)", "高程 Δ₂(cm/km)", "变形 Δ(cm/km)", "分段号"});
}

bool DeformationTable::isSegmentMarkerRow(int row) const
{
    return JqAlgorithm::IsSegmentLabel(text(row, Name));
}

void DeformationTable::showDeformation(int row, const DeformationCalculator::Terms& terms)
{
    RoVuzizUi::ShowDeformation(*this, row, EllipsoidTerm, terms);
}

void DeformationTable::showStoredResults(int row, const TextRow& results)
{
    setTexts(row, EllipsoidTerm, results);
    markOverLimit(row, JqAlgorithm::ReadNumberCell(text(row, Total)).value_or(0));
}

void DeformationTable::markOverLimit(int row, double total)
{
    if (item(row, Total))
        setCellData(row, Total, Qt::BackgroundRole,
                    std::abs(total) > DeformationLimitCmPerKm
                        ? QVariant(QBrush(RoVuzizUi::OverLimitColor))
                        : QVariant());
}

bool DeformationTable::applyDeformationRowOrder(const std::vector<int>& order)
{
    if (std::ranges::is_sorted(order))
        return false;
    const auto current = std::ranges::find(order, currentRow());
    {
        const QSignalBlocker silent(model());
        std::vector<QTableWidgetItem*> cells(order.size());
        for (int column = 0; column < ColumnCount; ++column) {
            for (int row = 0; row < rowCount(); ++row)
                cells[row] = takeItem(order[row], column);
            for (int row = 0; row < rowCount(); ++row) {
                if (cells[row])
                    setItem(row, column, cells[row]);
            }
        }
    }
    viewport()->update();
    if (current != order.end())
        setCurrentCell(int(current - order.begin()), Name);
    return true;
}

void DeformationTable::showSegment(const SegmentRow& segment)
{
    const auto isNamed = [this](int row, const std::string& name) {
        return !name.empty() && text(row, Name) == name;
    };
    int first = 0;
    int last = rowCount() - 1;
    while (first < rowCount() && !isNamed(first, segment.firstName))
        ++first;
    while (last >= 0 && !isNamed(last, segment.lastName))
        --last;
    for (int row = 0; row < rowCount(); ++row) {
        const bool member = first <= row && row <= last;
        const TieRole role = isNamed(row, segment.basePoint)        ? TieRole::Base
                             : isNamed(row, segment.directionPoint) ? TieRole::Direction
                                                                    : TieRole::None;
        markPoint(row, member, role);
        setRowHidden(row, first <= last && !member && role == TieRole::None);
    }
}

void DeformationTable::markPoint(int row, bool member, TieRole role)
{
    const QModelIndex name = model()->index(row, Name);
    if (name.data(SegmentMemberRole).toBool() != member)
        setCellData(row, Name, SegmentMemberRole, member);
    if (name.data(SegmentPointRole).toInt() == int(role))
        return;
    setCellData(row, Name, SegmentPointRole, int(role));
    const char* const tips[] = {"", "当前段起算点", "当前段定向参考点"};
    for (int column = 0; column < ColumnCount; ++column)
        setCellData(row, column, Qt::ToolTipRole, QString(tips[int(role)]));
}

} // namespace Pelorin
