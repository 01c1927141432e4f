#pragma once

#include "tables/TableRecords.h"

#include <QStyledItemDelegate>
#include <QTableWidget>

#include <functional>

namespace RoVuzizUi {

/// Centres the cells, shows lengths with four decimals whatever the cell holds, and keeps the grey
/// of a segment's row legible in the dark theme.
class PointTableDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;
};

/// A table of texts that stays quick with some 100,000 rows. Its own functions write silently, so
/// that `cellChanged` always means an edit by the user. A cell may have no item; texts come
/// trimmed.
class PointTable : public QTableWidget {
    Q_OBJECT
public:
    /// The background of rows that describe a segment.
    static constexpr QColor SegmentGrey{220, 220, 220};

    explicit PointTable(int columns, QWidget* parent = nullptr);

    /// Columns that the program fills and the user can't edit.
    void setComputedColumns(const QList<int>& columns) { m_computedColumns = columns; }

    /// Also after their rows came: it is for the eye only.
    void setLengthColumns(const QList<int>& columns);
    bool holdsLengths(int column) const { return m_lengthColumns.contains(column); }

    /// Tells the user, while there are no rows, how to get some.
    void setPlaceholderText(const QString& text) { m_placeholder = text; }

    std::string text(int row, int column) const;
    JqDomain::TextRow texts(int row, int firstColumn, int count) const;
    /// The first `columns` cells of every row.
    JqDomain::TextRows rows(int columns) const;
    bool hasText(int row, int firstColumn, int count) const;
    bool anyRow(const std::function<bool(int row)>& holds) const;

    void setText(int row, int column, const std::string& text);
    void setTexts(int row, int firstColumn, const JqDomain::TextRow& texts);
    void clearTexts(int firstColumn, int count);
    void setCellData(int row, int column, int role, const QVariant& value);
    /// Makes a row grey, and unless `editable` read-only.
    void markSegmentRow(int row, bool editable);

    /// Replaces all rows; the texts fill the columns from `firstColumn` on.
    void setRows(const JqDomain::TextRows& rows, int firstColumn = 0);
    virtual void addRow();
    void removeSelectedRows();
    void removeAllRows() { setRows({}); }

    /// Whether the user has edited cells since the rows were set or saved.
    bool hasUnsavedEdits() const { return m_edited; }
    void noteSaved() { m_edited = false; }

signals:
    /// Rows from `first` on are new; before `rowsChanged`.
    void rowsAdded(int first);
    /// After any of the four functions above.
    void rowsChanged();

protected:
    QTableWidgetItem* itemToWrite(int row, int column);
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QList<int> m_computedColumns;
    QList<int> m_lengthColumns;
    QString m_placeholder;
    bool m_edited = false;
};

} // namespace RoVuzizUi
