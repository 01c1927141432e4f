#pragma once

#include <QElapsedTimer>
#include <QSet>
#include <QTableWidget>
#include <QTimer>

#include <vector>

namespace DuVazuVa {

/// A cell's value for sorting, where its text is no number (a duration).
inline constexpr int SortValueRole = Qt::UserRole + 1;

/// Has the cells that a table makes when they are first needed. It knows a row by its first cell.
class CellSource {
public:
    virtual QString cellText(const QTableWidgetItem& firstCell, int column) const = 0;
    /// Null where there is none.
    virtual QTableWidgetItem* makeCell(const QTableWidgetItem& firstCell, int column) const = 0;

protected:
    ~CellSource() = default;
};

/// Every table of the window. Its columns fit their contents and share the spare width by
/// themselves, once per turn of the event loop and only while it is visible.
class GnssDataTable : public QTableWidget {
    Q_OBJECT
public:
    explicit GnssDataTable(QWidget* parent = nullptr);
    ~GnssDataTable() override;

    /// A header click sorts. In these columns it does so by value, with numbers before other texts,
    /// which are names: P2 stands before P10. Call it before the first row is added.
    void enableColumnSorting(const QSet<int>& numericColumns);
    /// Widths that the user drags hold until the table is filled again.
    void allowColumnResizing();
    /// Shown while there are no rows: say why, and what to do.
    void setEmptyText(const QString& text);
    /// Replaces the horizontal header by a `ControlCheckHeader`.
    void useCheckHeader();

    /// A cell that sorts as its column should. The caller puts it into the table.
    QTableWidgetItem* makeCell(int column, const QString& text) const;
    /// Makes cells of the texts. Sorting must be off: see `TableFill`.
    void setRow(int row, const QStringList& texts);
    /// Only the first cell of each row must then be put into the table. The others are made when
    /// they are painted, sorted by or asked for: most are never seen, and they cost far more than
    /// their texts.
    void setCellSource(const CellSource* source);
    /// Makes the cell if need be. Null where there is none.
    QTableWidgetItem* cell(int row, int column) const;
    bool isCellMade(int row, int column) const { return item(row, column); }
    void makeColumn(int column);
    /// Empty where there is no cell.
    QString cellText(int row, int column) const;
    /// Of the selected rows that aren't hidden, in the order in which they were selected.
    QStringList selectedTexts(int column) const;

    /// Measures again. Needed only when a cell is shown otherwise although its data is the same.
    void scheduleColumnFit();
    /// After a change of cells, which may be one of many. Those that are made report it themselves.
    void measureSoon();

    void keyboardSearch(const QString& text) override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    using QTableWidget::item; // knows only the cells that are made: take `cell`

    void prepareHeader();
    void makeRow(int row) const;
    void makeShownRows() const;
    void sortBy(int column);
    void queueFit();
    void fitColumns();
    void measureColumns();
    int measureColumn(int column, int widestRow) const;

    const CellSource* m_source = nullptr;
    QSet<int> m_numericColumns;
    QString m_emptyText;
    std::vector<int> m_measuredWidths; // empty: to be measured
    QElapsedTimer m_sinceMeasured;
    QTimer m_fitTimer;
    QTimer m_measureTimer;
    bool m_fitting = false;
    bool m_resizedByUser = false;
};

/// Read-only, with whole rows selected one at a time.
GnssDataTable* MakeDataTable(const QString& objectName, const QStringList& headers);
/// The same for a table of a derived class.
void SetUpDataTable(GnssDataTable* table, const QString& objectName, const QStringList& headers);

/// Refills a table the fast way. While it lives the table is unsorted and sends no signals; then
/// the user's sort order and scroll position come back.
///
///     const TableFill fill(table, points.size());
///     for (int row = 0; const auto& point : points)
///         table->setRow(row++, {name, north, east});
class TableFill {
public:
    /// Removes all rows, and makes `rowCount` empty ones.
    TableFill(QTableWidget* table, std::size_t rowCount);
    ~TableFill();
    TableFill(const TableFill&) = delete;
    TableFill& operator=(const TableFill&) = delete;

private:
    QTableWidget* m_table;
    QSignalBlocker m_blocker;
    bool m_sorted;
    int m_scrollPosition;
};

/// For short tables; returns the row. Sorting must be off.
int AppendTableRow(GnssDataTable* table, const QStringList& texts);
int AppendValueRow(GnssDataTable* table, const QString& label, double value, int decimals);

/// Marks a cell as out of tolerance, or gives it back the table's colours.
void SetCellAlert(QTableWidgetItem& cell, bool alert);

} // namespace DuVazuVa
