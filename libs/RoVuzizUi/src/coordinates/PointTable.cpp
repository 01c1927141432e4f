#include "coordinates/PointTable.h"

#include "text/FiniteNumber.h"
#include "text/FixedText.h"
#include "text/Utf8.h"
#include "theme/SuiteTheme.h"

#include <QHeaderView>
#include <QPainter>

#include <algorithm>

namespace RoVuzizUi {

using namespace JqDomain;

void PointTableDelegate::initStyleOption(QStyleOptionViewItem* option,
                                         const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    option->displayAlignment = Qt::AlignCenter;
    if (const auto* table = qobject_cast<const PointTable*>(option->widget);
        table && table->holdsLengths(index.column()))
        if (const auto length = JqShared::FiniteNumber(option->text))
            option->text = FixedText(*length, 4);
    if (IsDarkPalette(option->palette) &&
        option->backgroundBrush.color() == PointTable::SegmentGrey)
        option->backgroundBrush = QColor(0x3a, 0x3a, 0x3a);
}

PointTable::PointTable(int columns, QWidget* parent) : QTableWidget(0, columns, parent)
{
    setItemDelegate(new PointTableDelegate(this));
    setAlternatingRowColors(true);
    setWordWrap(false);
    setSelectionBehavior(SelectRows);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(DoubleClicked | SelectedClicked | EditKeyPressed);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    horizontalHeader()->setMinimumSectionSize(56);
    horizontalHeader()->setResizeContentsPrecision(200);
    connect(this, &PointTable::cellChanged, this, [this] { m_edited = true; });
}

void PointTable::setLengthColumns(const QList<int>& columns)
{
    if (std::exchange(m_lengthColumns, columns) != columns)
        viewport()->update();
}

std::string PointTable::text(int row, int column) const
{
    const auto* cell = item(row, column);
    return cell ? ToUtf8StdString(cell->text().trimmed()) : std::string();
}

TextRow PointTable::texts(int row, int firstColumn, int count) const
{
    TextRow cells(count);
    for (int i = 0; i < count; ++i)
        cells[i] = text(row, firstColumn + i);
    return cells;
}

TextRows PointTable::rows(int columns) const
{
    TextRows all(rowCount());
    for (int row = 0; row < rowCount(); ++row)
        all[row] = texts(row, 0, columns);
    return all;
}

bool PointTable::hasText(int row, int firstColumn, int count) const
{
    for (int column = firstColumn; column < firstColumn + count; ++column) {
        const auto* cell = item(row, column);
        if (cell && !QStringView(cell->text()).trimmed().isEmpty())
            return true;
    }
    return false;
}

bool PointTable::anyRow(const std::function<bool(int)>& holds) const
{
    for (int row = 0; row < rowCount(); ++row) {
        if (holds(row))
            return true;
    }
    return false;
}

void PointTable::setText(int row, int column, const std::string& text)
{
    if (!text.empty() || item(row, column))
        setCellData(row, column, Qt::DisplayRole, ToQString(text));
}

void PointTable::setTexts(int row, int firstColumn, const TextRow& texts)
{
    for (const auto& cell : texts)
        setText(row, firstColumn++, cell);
}

void PointTable::clearTexts(int firstColumn, int count)
{
    for (int row = 0; row < rowCount(); ++row) {
        if (hasText(row, firstColumn, count))
            setTexts(row, firstColumn, TextRow(count));
    }
}

// With the model silent, neither the headers nor the window react to each of many cells.
void PointTable::setCellData(int row, int column, int role, const QVariant& value)
{
    const QSignalBlocker silent(model());
    itemToWrite(row, column)->setData(role, value);
    viewport()->update();
}

QTableWidgetItem* PointTable::itemToWrite(int row, int column)
{
    auto* cell = item(row, column);
    if (!cell) {
        cell = new QTableWidgetItem;
        setItem(row, column, cell);
    }
    return cell;
}

void PointTable::markSegmentRow(int row, bool editable)
{
    const QSignalBlocker silent(model());
    for (int column = 0; column < columnCount(); ++column) {
        auto* cell = itemToWrite(row, column);
        cell->setBackground(SegmentGrey);
        cell->setFlags(cell->flags().setFlag(Qt::ItemIsEditable, editable));
    }
    viewport()->update();
}

void PointTable::setRows(const TextRows& rows, int firstColumn)
{
    setCurrentCell(-1, -1);
    setRowCount(0);
    setRowCount(int(rows.size()));
    for (int row = 0; row < rowCount(); ++row)
        setTexts(row, firstColumn, rows[row]);
    m_edited = false;
    emit rowsAdded(0);
    emit rowsChanged();
}

void PointTable::addRow()
{
    insertRow(rowCount());
    emit rowsAdded(rowCount() - 1);
    emit rowsChanged();
    scrollToBottom();
}

void PointTable::removeSelectedRows()
{
    std::vector<bool> selected(rowCount());
    // A range of selected rows also spans the hidden ones between them.
    for (const auto& range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            selected[row] = !isRowHidden(row);
    }
    clearSelection();
    // Run by run from the end: each removal moves all rows behind it.
    for (int end = rowCount(); end > 0; --end) {
        int first = end;
        while (first > 0 && selected[first - 1])
            --first;
        if (first < end)
            model()->removeRows(first, end - first);
        end = first;
    }
    if (rowCount() < int(selected.size()))
        emit rowsChanged();
}

bool PointTable::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    return !m_computedColumns.contains(index.column()) && QTableWidget::edit(index, trigger, event);
}

void PointTable::paintEvent(QPaintEvent* event)
{
    QTableWidget::paintEvent(event);
    if (rowCount() > 0)
        return;
    QPainter painter(viewport());
    QColor faint = palette().color(QPalette::Text);
    faint.setAlpha(140);
    painter.setPen(faint);
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_placeholder);
}

} // namespace RoVuzizUi
