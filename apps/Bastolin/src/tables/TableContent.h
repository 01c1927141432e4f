#pragma once

#include "tables/GnssDataTable.h"
#include "window/GnssSelectionController.h"

#include <QPointer>

#include <optional>
#include <vector>

namespace DuVazuVa {

enum class CellLook {
    Plain,
    Alert,    // a value beyond its limit
    Good,     // a state
    Quiet,    // a state that is neither good nor bad
    Bad,      // a state or a verdict
    Passed,   // a verdict
    Open,     // a verdict that is neither
    Computed, // a value beside given ones
};

struct TableCell {
    TableCell() = default;
    TableCell(QString content, CellLook appearance = CellLook::Plain, QString tip = {})
        : text(std::move(content)), toolTip(std::move(tip)), look(appearance)
    {
    }
    TableCell(const char* content) : text(content) {}
    bool operator==(const TableCell&) const = default;

    QString text;
    QString toolTip;
    CellLook look = CellLook::Plain;
    std::optional<double> sortValue; // where the text is no number
};

struct TableRow {
    std::vector<TableCell> cells; // one for each column
    std::optional<GnssCheckKey> check = {};
};

/// "—" unless there is a value.
QString NumberOrDash(bool hasValue, double value, int decimals = 3);
/// Empty unless there is a value.
QString NumberOrBlank(bool hasValue, double value);

/// Fills a table, whose cells are made only when they are needed. While the number of rows stays
/// the same it replaces only the cells that differ, and sorts again only when the sorted column has
/// changed. Rows are counted as they were given, however the user has sorted them. The table sends
/// no signals meanwhile, and nobody else may add or remove its rows.
class TableContent final : CellSource {
public:
    explicit TableContent(GnssDataTable* table);
    ~TableContent();
    TableContent(const TableContent&) = delete;
    TableContent& operator=(const TableContent&) = delete;

    GnssDataTable* table() const { return m_table; }
    const std::vector<TableRow>& rows() const { return m_rows; }

    void show(std::vector<TableRow> rows);
    /// The other rows stay.
    void replace(std::vector<std::pair<std::size_t, TableRow>> rows);

private:
    std::vector<int> tableRows() const;
    /// Null where the row has none.
    const TableCell* find(const QTableWidgetItem& firstCell, int column) const;
    QString cellText(const QTableWidgetItem& firstCell, int column) const override;
    QTableWidgetItem* makeCell(const QTableWidgetItem& firstCell, int column) const override;
    QTableWidgetItem* makeFirstCell(std::size_t index) const;

    QPointer<GnssDataTable> m_table;
    std::vector<TableRow> m_rows;
};

/// Brings the rows into the order in which people count: P2 before P10.
void SortByName(std::vector<TableRow>& rows, int nameColumn);

/// Leaves the header alone when it has that text, so that the columns aren't measured again.
void SetHeaderText(QTableWidget* table, int column, const QString& text);

} // namespace DuVazuVa
