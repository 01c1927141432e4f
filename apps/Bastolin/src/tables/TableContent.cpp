#include "tables/TableContent.h"

#include "tables/GnssTexts.h"
#include "tables/TableSelection.h"
#include "text/NaturalOrder.h"

#include <QHeaderView>

namespace DuVazuVa {
namespace {

constexpr int RowIndexRole = Qt::UserRole + 10;

void ApplyLook(QTableWidgetItem& item, CellLook look)
{
    using enum CellLook;
    if (look == Alert || look == Bad)
        SetCellAlert(item, true);
    if (look == Good || look == Quiet)
        item.setForeground(QColor(look == Good ? 0x2d7a3e : 0x555555));
    if (look == Passed || look == Open) {
        item.setBackground(QColor(look == Passed ? 0xe7f5ee : 0xeef1f4));
        item.setForeground(QColor(look == Passed ? 0x18704f : 0x526270));
    }
    if (look == Computed)
        item.setForeground(QColor(0x8a9199));
    if (look != Plain && look != Alert && look != Quiet && look != Computed) {
        QFont bold;
        bold.setBold(true);
        item.setFont(bold);
    }
}

QTableWidgetItem* MakeItem(const GnssDataTable& table, int column, const TableCell& cell)
{
    QTableWidgetItem* item = table.makeCell(column, cell.text);
    ApplyLook(*item, cell.look);
    if (!cell.toolTip.isEmpty())
        item->setToolTip(cell.toolTip);
    if (cell.sortValue)
        item->setData(SortValueRole, *cell.sortValue);
    return item;
}

} // namespace

QString NumberOrDash(bool hasValue, double value, int decimals)
{
    return hasValue ? FormatNumberText(value, decimals) : QStringLiteral("—");
}

QString NumberOrBlank(bool hasValue, double value)
{
    return hasValue ? FormatNumberText(value) : QString();
}

TableContent::TableContent(GnssDataTable* table) : m_table(table)
{
    table->setCellSource(this);
}

TableContent::~TableContent()
{
    if (m_table)
        m_table->setCellSource(nullptr);
}

void TableContent::show(std::vector<TableRow> rows)
{
    if (rows.size() == m_rows.size()) {
        std::vector<std::pair<std::size_t, TableRow>> changed;
        for (std::size_t i = 0; i < rows.size(); ++i)
            if (rows[i].cells != m_rows[i].cells || rows[i].check != m_rows[i].check)
                changed.emplace_back(i, std::move(rows[i]));
        return replace(std::move(changed));
    }

    const TableFill fill(m_table, rows.size());
    m_rows = std::move(rows);
    for (std::size_t i = 0; i < m_rows.size(); ++i)
        m_table->setItem(int(i), 0, makeFirstCell(i));
    m_table->makeColumn(m_table->horizontalHeader()->sortIndicatorSection());
}

void TableContent::replace(std::vector<std::pair<std::size_t, TableRow>> rows)
{
    if (rows.empty())
        return;
    const QSignalBlocker blocker(m_table);
    const std::vector<int> places = tableRows();
    const int sortedColumn =
        m_table->isSortingEnabled() ? m_table->horizontalHeader()->sortIndicatorSection() : -1;
    bool sortAgain = false;
    for (auto& [index, row] : rows) {
        const TableRow before = std::exchange(m_rows[index], std::move(row));
        const TableRow& now = m_rows[index];
        for (int column = 0; column < std::ssize(now.cells); ++column) {
            if (now.cells[column] == before.cells[column] &&
                (column > 0 || now.check == before.check))
                continue;
            if (column == sortedColumn && !std::exchange(sortAgain, true))
                m_table->setSortingEnabled(false); // or the row would move at once
            const int place = places[index];
            if (column == 0)
                m_table->setItem(place, 0, makeFirstCell(index));
            else if (m_table->isCellMade(place, column))
                m_table->setItem(place, column, makeCell(*m_table->cell(place, 0), column));
            else
                m_table->measureSoon();
        }
    }
    if (sortAgain)
        m_table->setSortingEnabled(true);
}

// One pass, because in a sorted table Qt finds an item's row by searching all cells.
std::vector<int> TableContent::tableRows() const
{
    std::vector<int> places(m_rows.size());
    for (int row = 0; row < std::ssize(places); ++row)
        places[m_table->cell(row, 0)->data(RowIndexRole).toInt()] = row;
    return places;
}

const TableCell* TableContent::find(const QTableWidgetItem& firstCell, int column) const
{
    const auto& cells = m_rows[firstCell.data(RowIndexRole).toInt()].cells;
    return column >= 0 && column < std::ssize(cells) ? &cells[column] : nullptr;
}

QString TableContent::cellText(const QTableWidgetItem& firstCell, int column) const
{
    const TableCell* cell = find(firstCell, column);
    return cell ? cell->text : QString();
}

QTableWidgetItem* TableContent::makeCell(const QTableWidgetItem& firstCell, int column) const
{
    const TableCell* cell = find(firstCell, column);
    return cell ? MakeItem(*m_table, column, *cell) : nullptr;
}

QTableWidgetItem* TableContent::makeFirstCell(std::size_t index) const
{
    const TableRow& row = m_rows[index];
    QTableWidgetItem* item = MakeItem(*m_table, 0, row.cells[0]);
    item->setData(RowIndexRole, int(index));
    if (row.check)
        SetRowCheck(*item, *row.check);
    return item;
}

void SortByName(std::vector<TableRow>& rows, int nameColumn)
{
    std::ranges::stable_sort(rows, JqShared::NaturalNameLess, [&](const TableRow& row) {
        return ToUtf8StdString(row.cells[nameColumn].text);
    });
}

void SetHeaderText(QTableWidget* table, int column, const QString& text)
{
    if (QTableWidgetItem* header = table->horizontalHeaderItem(column); header->text() != text)
        header->setText(text);
}

} // namespace DuVazuVa
