#include "tables/TableSelection.h"

#include <QHeaderView>
#include <QTimer>

namespace DuVazuVa {

using JqDomain::Gnss::QualityCheckKind;

namespace {

enum CheckRole { KindRole = Qt::UserRole, NameRole, BaselinesRole };

std::optional<GnssCheckKey> CheckOf(const QTableWidgetItem* item)
{
    if (!item || !item->data(KindRole).isValid())
        return std::nullopt;
    return GnssCheckKey{QualityCheckKind(item->data(KindRole).toInt()),
                        item->data(NameRole).toString(), item->data(BaselinesRole).toStringList()};
}

bool MatchesSelection(const GnssCheckKey& check, const GnssSelectionController& selection)
{
    if (selection.check())
        return check == *selection.check();
    if (selection.isBaseline())
        return check.baselineIds.contains(selection.key());
    return selection.isPoint() && check.kind == QualityCheckKind::PointPrecision &&
           check.name == selection.key();
}

} // namespace

void SelectTableRows(GnssDataTable* table, int column,
                     const std::function<bool(const QTableWidgetItem&)>& matches)
{
    // Neighbouring rows form one range: Qt's work grows with the square of their number.
    const QAbstractItemModel* model = table->model();
    const int rows = table->rowCount();
    QItemSelection ranges;
    for (int row = 0, first = -1; row <= rows; ++row) {
        const QTableWidgetItem* item = row < rows ? table->cell(row, column) : nullptr;
        const bool selected = item && matches(*item);
        if (selected && first < 0) {
            first = row;
        } else if (!selected && first >= 0) {
            ranges.select(model->index(first, 0), model->index(row - 1, table->columnCount() - 1));
            first = -1;
        }
    }

    QItemSelectionModel* selection = table->selectionModel();
    selection->select(ranges, QItemSelectionModel::ClearAndSelect);
    if (ranges.isEmpty())
        return selection->clearCurrentIndex();
    // The view stays where it is when the user has just clicked one of these rows.
    if (!ranges.contains(selection->currentIndex())) {
        const QModelIndex first = model->index(ranges.first().top(), column);
        selection->setCurrentIndex(first, QItemSelectionModel::NoUpdate);
        table->scrollTo(first);
    }
}

void SelectTableRowsByList(GnssDataTable* table, int column, const QSet<QString>& texts)
{
    SelectTableRows(table, column, [&](const QTableWidgetItem& item) {
        return !texts.isEmpty() && texts.contains(item.text());
    });
}

void SelectTableRowsByText(GnssDataTable* table, int column, const QString& text)
{
    SelectTableRowsByList(table, column, text.isEmpty() ? QSet<QString>() : QSet{text});
}

void SetRowCheck(GnssDataTable* table, int row, const GnssCheckKey& check)
{
    SetRowCheck(*table->cell(row, 0), check);
}

void SetRowCheck(QTableWidgetItem& firstCell, const GnssCheckKey& check)
{
    firstCell.setData(KindRole, int(check.kind));
    firstCell.setData(NameRole, check.name);
    firstCell.setData(BaselinesRole, check.baselineIds);
}

void SelectCheckRows(GnssDataTable* table, const GnssSelectionController& selection)
{
    SelectTableRows(table, 0, [&](const QTableWidgetItem& item) {
        const auto check = CheckOf(&item);
        return check && MatchesSelection(*check, selection);
    });
}

void FollowMarkedRow(GnssDataTable* table, const GnssSelectionController& selection,
                     const std::function<void(int)>& follow)
{
    auto* rest = new QTimer(table);
    rest->setSingleShot(true);
    const auto isMarked = [table](int row) {
        return table->selectionModel()->isSelected(table->model()->index(row, 0));
    };
    const auto report = [=, &selection] {
        rest->stop();
        if (selection.isBeingShown())
            return;
        if (const int row = table->currentRow(); isMarked(row))
            return follow(row);
        const QModelIndexList others = table->selectionModel()->selectedRows();
        follow(others.isEmpty() ? -1 : others.first().row());
    };
    // Qt moves the current row and the marks one after the other, by key in another order than by
    // mouse. Without a second step, as after Ctrl and the space bar, the event loop reports.
    const auto step = [=, &selection] {
        if (selection.isBeingShown())
            return;
        if (isMarked(table->currentRow()))
            report();
        else
            rest->start(0);
    };
    QObject::connect(rest, &QTimer::timeout, table, report);
    QObject::connect(table, &QTableWidget::itemSelectionChanged, table, step);
    QObject::connect(table, &QTableWidget::currentCellChanged, table, step);
    QObject::connect(table, &QAbstractItemView::pressed, table, report);
    QObject::connect(table->verticalHeader(), &QHeaderView::sectionPressed, table, report);
}

void FollowMarkedCheck(GnssDataTable* table, GnssSelectionController& selection)
{
    FollowMarkedRow(table, selection, [table, &selection](int row) {
        if (row < 0)
            return selection.clear();
        if (const auto check = CheckOf(table->cell(row, 0)); check && check != selection.check())
            selection.selectQualityCheck(*check);
    });
}

void FollowMarkedPoint(GnssDataTable* table, int column, GnssSelectionController& selection,
                       GnssPageId page)
{
    FollowMarkedRow(table, selection, [=, &selection](int row) {
        if (row < 0)
            return selection.clear();
        const QString name = table->cellText(row, column);
        if (selection.isPoint() && selection.key() == name && selection.sourcePage() == page)
            return;
        selection.setSourcePage(page);
        selection.selectItem(name, false);
    });
}

} // namespace DuVazuVa
