#include "levelling/SegmentTable.h"

#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QHeaderView>

#include <cmath>
#include <limits>

namespace Jq {
namespace {

enum SegmentColumn {
    NumberColumn,
    FromColumn,
    ToColumn,
    HeightColumn,
    DistanceColumn,
    ColumnCount
};

} // namespace

SegmentTable::SegmentTable(QWidget* parent) : QTableWidget(0, ColumnCount, parent)
{
    setHorizontalHeaderLabels({"序号", "起点", "终点", "高差(m)", "距离(m)"});
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    horizontalHeader()->setSectionResizeMode(NumberColumn, QHeaderView::ResizeToContents);
    verticalHeader()->hide();
    setSelectionBehavior(SelectRows);
}

std::vector<JqDomain::LevelingSegment> SegmentTable::segments() const
{
    std::vector<JqDomain::LevelingSegment> result;
    for (int row = 0; row < rowCount(); ++row) {
        const auto text = [&](SegmentColumn column) {
            return item(row, column)->text().trimmed().toStdString();
        };
        const auto number = [&](SegmentColumn column) {
            return JqShared::FieldAs<double>(text(column))
                .value_or(std::numeric_limits<double>::quiet_NaN());
        };
        result.push_back(
            {text(FromColumn), text(ToColumn), number(HeightColumn), number(DistanceColumn)});
    }
    return result;
}

void SegmentTable::setSegments(const std::vector<JqDomain::LevelingSegment>& segments)
{
    setRowCount(0);
    for (const auto& segment : segments)
        addRow({ToQString(segment.fromName), ToQString(segment.toName),
                std::isfinite(segment.heightDifference)
                    ? QString::number(segment.heightDifference, 'f', 5)
                    : QString(),
                QString::number(segment.distance, 'f', 1)});
}

bool SegmentTable::hasTypedCells() const
{
    for (int row = 0; row < rowCount(); ++row)
        for (int column = FromColumn; column < ColumnCount; ++column)
            if (item(row, column)->text() != item(row, column)->data(Qt::UserRole).toString())
                return true;
    return false;
}

void SegmentTable::addBlankRow()
{
    addRow({"", "", "0.0", "100.0"});
}

void SegmentTable::deleteCurrentRow()
{
    if (currentRow() < 0)
        return;
    removeRow(currentRow());
    for (int row = 0; row < rowCount(); ++row)
        item(row, NumberColumn)->setText(QString::number(row + 1));
}

void SegmentTable::addRow(const QStringList& texts)
{
    const int row = rowCount();
    insertRow(row);
    auto* number = new QTableWidgetItem(QString::number(row + 1));
    number->setFlags(number->flags() & ~Qt::ItemIsEditable);
    setItem(row, NumberColumn, number);
    int column = FromColumn;
    for (const QString& text : texts) {
        auto* cell = new QTableWidgetItem(text);
        cell->setData(Qt::UserRole, text);
        setItem(row, column++, cell);
    }
}

} // namespace Jq
