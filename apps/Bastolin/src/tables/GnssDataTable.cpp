#include "tables/GnssDataTable.h"

#include "SuiteStyle.h"
#include "tables/ControlCheckHeader.h"
#include "tables/GnssTableDelegate.h"
#include "tables/GnssTexts.h"
#include "text/FiniteNumber.h"
#include "text/NaturalOrder.h"

#include <QApplication>
#include <QEvent>
#include <QHeaderView>
#include <QPainter>
#include <QPointer>
#include <QScopedValueRollback>
#include <QScrollBar>

#include <cmath>

namespace DuVazuVa {
namespace {

constexpr int RowHeight = 27;
constexpr int CellPadding = 6;
constexpr int SampledRows = 12;
constexpr int MeasureIntervalMs = 500; // while cells keep changing, as in a baseline run

/// Centres the check box of a cell without text.
class GnssTableStyle : public SuiteLook::SuiteStyle {
public:
    QRect subElementRect(SubElement element, const QStyleOption* option,
                         const QWidget* widget) const override
    {
        QRect rect = SuiteStyle::subElementRect(element, option, widget);
        const auto* cell = qstyleoption_cast<const QStyleOptionViewItem*>(option);
        if (element == SE_ItemViewItemCheckIndicator && cell && cell->text.isEmpty())
            rect.moveCenter(cell->rect.center());
        return rect;
    }
};

QStyle* TableStyle()
{
    static QPointer<QStyle> style;
    if (!style) {
        style = new GnssTableStyle;
        style->setParent(qApp);
    }
    return style;
}

/// Sorts by value, and numbers before other texts.
class NumericCell : public QTableWidgetItem {
public:
    bool operator<(const QTableWidgetItem& other) const override
    {
        const auto* cell = dynamic_cast<const NumericCell*>(&other);
        return cell ? key() < cell->key() : QTableWidgetItem::operator<(other);
    }
    void setData(int role, const QVariant& value) override
    {
        m_key.reset();
        QTableWidgetItem::setData(role, value);
    }

private:
    struct Key {
        std::optional<double> number;
        std::string name; // where there is no number

        bool operator<(const Key& other) const
        {
            if (number && other.number)
                return *number < *other.number;
            if (number || other.number)
                return number.has_value();
            return JqShared::NaturalNameLess(name, other.name);
        }
    };

    const Key& key() const
    {
        if (!m_key) {
            const QVariant value = data(SortValueRole);
            m_key.emplace(value.isValid() ? value.toDouble() : JqShared::FiniteNumber(text()));
            if (!m_key->number)
                m_key->name = ToUtf8StdString(text());
        }
        return *m_key;
    }

    mutable std::optional<Key> m_key; // a sort asks for it some fifteen times
};

/// Keeps the text that it was made with itself, in place of Qt's list of roles. That takes a third
/// off the time to fill a long table, which is mostly spent on memory.
template <class Item>
class TextCell final : public Item {
public:
    explicit TextCell(const QString& text) : m_text(text) {}

    QVariant data(int role) const override
    {
        return m_text && IsText(role) ? QVariant(*m_text) : Item::data(role);
    }
    void setData(int role, const QVariant& value) override
    {
        if (IsText(role)) {
            if (m_text && value == QVariant(*m_text))
                return; // Qt reports no change then: an editor was opened and closed
            m_text.reset();
        }
        Item::setData(role, value);
    }

private:
    static bool IsText(int role) { return role == Qt::DisplayRole || role == Qt::EditRole; }

    std::optional<QString> m_text;
};

/// Adds up the widths of single characters: near enough to find the widest text of a column, and
/// far cheaper than laying each one out.
class WidthEstimate {
public:
    explicit WidthEstimate(const QFontMetrics& metrics)
        : m_wide(metrics.horizontalAdvance(QChar(u'点')))
    {
        for (char16_t code = 0; code < m_ascii.size(); ++code)
            m_ascii[code] = metrics.horizontalAdvance(QChar(code));
    }

    int operator()(const QString& text) const
    {
        int width = 0;
        for (const QChar character : text)
            width += character.unicode() < m_ascii.size() ? m_ascii[character.unicode()] : m_wide;
        return width;
    }

private:
    std::array<int, 128> m_ascii{};
    int m_wide;
};

} // namespace

GnssDataTable::GnssDataTable(QWidget* parent) : QTableWidget(parent)
{
    setItemDelegate(new GnssThemeTableDelegate(this));
    setStyle(TableStyle());
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->setDefaultAlignment(Qt::AlignCenter);
    prepareHeader();

    m_fitTimer.setSingleShot(true);
    m_measureTimer.setSingleShot(true);
    connect(&m_fitTimer, &QTimer::timeout, this, &GnssDataTable::fitColumns);
    connect(&m_measureTimer, &QTimer::timeout, this, &GnssDataTable::scheduleColumnFit);

    using Model = QAbstractItemModel;
    const auto measureAfter = [this](auto... signal) {
        (connect(model(), signal, this, &GnssDataTable::scheduleColumnFit), ...);
    };
    measureAfter(&Model::headerDataChanged, &Model::rowsInserted, &Model::rowsRemoved,
                 &Model::columnsInserted, &Model::columnsRemoved, &Model::modelReset);
    connect(model(), &Model::dataChanged, this, &GnssDataTable::measureSoon);
}

// The model announces a reset when it is deleted, which is after this object's members.
GnssDataTable::~GnssDataTable()
{
    for (QObject* sender : std::initializer_list<QObject*>{model(), horizontalHeader()})
        sender->disconnect(this);
}

void GnssDataTable::prepareHeader()
{
    QHeaderView* header = horizontalHeader();
    header->setDefaultAlignment(Qt::AlignCenter);
    header->setStretchLastSection(false);
    header->setSectionResizeMode(QHeaderView::Fixed);
    header->setHighlightSections(false);
    connect(header, &QHeaderView::geometriesChanged, this, &GnssDataTable::queueFit);
    connect(header, &QHeaderView::sectionResized, this, &GnssDataTable::queueFit); // also hiding
    connect(header, &QHeaderView::sortIndicatorChanged, this, &GnssDataTable::sortBy);
}

void GnssDataTable::useCheckHeader()
{
    setHorizontalHeader(new ControlCheckHeader(this));
    prepareHeader();
}

void GnssDataTable::enableColumnSorting(const QSet<int>& numericColumns)
{
    m_numericColumns = numericColumns;
    horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder);
    setSortingEnabled(true);
}

void GnssDataTable::allowColumnResizing()
{
    horizontalHeader()->setSectionResizeMode(QHeaderView::Interactive);
    connect(horizontalHeader(), &QHeaderView::sectionResized, this,
            [this] { m_resizedByUser = m_resizedByUser || !m_fitting; });
}

void GnssDataTable::setEmptyText(const QString& text)
{
    m_emptyText = text;
    viewport()->update();
}

QTableWidgetItem* GnssDataTable::makeCell(int column, const QString& text) const
{
    if (m_numericColumns.contains(column))
        return new TextCell<NumericCell>(text);
    return new TextCell<QTableWidgetItem>(text);
}

void GnssDataTable::setRow(int row, const QStringList& texts)
{
    for (int column = 0; column < texts.size(); ++column)
        setItem(row, column, makeCell(column, texts[column]));
}

void GnssDataTable::setCellSource(const CellSource* source)
{
    m_source = source;
}

QTableWidgetItem* GnssDataTable::cell(int row, int column) const
{
    QTableWidgetItem* cell = item(row, column);
    const QTableWidgetItem* first = m_source && !cell ? item(row, 0) : nullptr;
    if (!first)
        return cell;
    cell = m_source->makeCell(*first, column);
    const QSignalBlocker blocker(model()); // to everybody else it has been there all the time
    if (cell)
        const_cast<GnssDataTable*>(this)->setItem(row, column, cell);
    return cell;
}

void GnssDataTable::makeRow(int row) const
{
    for (int column = 0; m_source && column < columnCount(); ++column)
        cell(row, column);
}

void GnssDataTable::makeShownRows() const
{
    const int bottom = viewport()->height();
    for (int row = std::max(rowAt(0), 0);
         m_source && row < rowCount() && rowViewportPosition(row) < bottom; ++row)
        if (!isRowHidden(row))
            makeRow(row);
}

void GnssDataTable::makeColumn(int column)
{
    for (int row = 0; m_source && row < rowCount(); ++row)
        cell(row, column);
}

// Qt would sort at once, and by the cells that are made. It sorts when it is switched on again.
void GnssDataTable::sortBy(int column)
{
    if (!m_source || !isSortingEnabled())
        return;
    setSortingEnabled(false);
    makeColumn(column);
    setSortingEnabled(true);
}

QString GnssDataTable::cellText(int row, int column) const
{
    if (const QTableWidgetItem* cell = item(row, column))
        return cell->text();
    const QTableWidgetItem* first = m_source ? item(row, 0) : nullptr;
    return first ? m_source->cellText(*first, column) : QString();
}

QStringList GnssDataTable::selectedTexts(int column) const
{
    QStringList texts;
    std::vector<bool> seen(rowCount());
    for (const QItemSelectionRange& range : selectionModel()->selection()) {
        for (int row = range.top(); range.isValid() && row <= range.bottom(); ++row) {
            if (!seen[row] && !isRowHidden(row))
                texts << cellText(row, column);
            seen[row] = true;
        }
    }
    return texts;
}

void GnssDataTable::scheduleColumnFit()
{
    m_measuredWidths.clear();
    m_resizedByUser = false;
    queueFit();
}

void GnssDataTable::measureSoon()
{
    if (!m_measuredWidths.empty() && !m_measureTimer.isActive())
        m_measureTimer.start(
            int(std::max<qint64>(0, MeasureIntervalMs - m_sinceMeasured.elapsed())));
}

void GnssDataTable::queueFit()
{
    if (!m_fitting && !m_fitTimer.isActive())
        m_fitTimer.start(0);
}

void GnssDataTable::measureColumns()
{
    const WidthEstimate estimate(fontMetrics());
    std::vector<std::pair<int, int>> widest(columnCount()); // width and row
    const int rows = rowCount();
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < int(widest.size()); ++column)
            widest[column] = std::max(widest[column], {estimate(cellText(row, column)), row});

    for (int column = 0; column < columnCount(); ++column)
        m_measuredWidths.push_back(measureColumn(column, widest[column].second));
    m_sinceMeasured.start();
    m_measureTimer.stop();
}

// The first rows are measured too, for what the estimate can't see: angles, widgets and fonts.
int GnssDataTable::measureColumn(int column, int widestRow) const
{
    const auto cellWidth = [&](int row) {
        makeRow(row);
        const QModelIndex index = model()->index(row, column);
        const QWidget* widget = indexWidget(index);
        return std::max(sizeHintForIndex(index).width() + CellPadding,
                        widget ? widget->sizeHint().width() : 0);
    };
    int width = rowCount() > 0 ? cellWidth(widestRow) : 0;
    for (int row = 0; row < std::min(rowCount(), SampledRows); ++row)
        width = std::max(width, cellWidth(row));
    return width;
}

void GnssDataTable::fitColumns()
{
    if (!isVisible() || m_resizedByUser)
        return;
    if (m_measuredWidths.empty())
        measureColumns();

    QHeaderView* header = horizontalHeader();
    std::vector<std::pair<int, int>> widths; // of the visible columns, from left to right
    int spare = viewport()->width();
    for (int position = 0; position < header->count(); ++position) {
        const int column = header->logicalIndex(position);
        if (isColumnHidden(column))
            continue;
        const int width =
            std::clamp(std::max(m_measuredWidths[column], header->sectionSizeHint(column)),
                       header->minimumSectionSize(), header->maximumSectionSize());
        widths.emplace_back(column, width);
        spare -= width;
    }

    spare = std::max(spare, 0);
    const int count = int(widths.size());
    const QScopedValueRollback fitting(m_fitting, true);
    for (int position = 0; const auto& [column, width] : widths)
        setColumnWidth(column, width + spare / count + (position++ < spare % count));
}

void GnssDataTable::resizeEvent(QResizeEvent* event)
{
    QTableWidget::resizeEvent(event);
    queueFit();
}

void GnssDataTable::showEvent(QShowEvent* event)
{
    QTableWidget::showEvent(event);
    queueFit();
}

void GnssDataTable::changeEvent(QEvent* event)
{
    QTableWidget::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        scheduleColumnFit();
}

void GnssDataTable::keyboardSearch(const QString& text)
{
    makeColumn(currentColumn());
    QTableWidget::keyboardSearch(text);
}

void GnssDataTable::paintEvent(QPaintEvent* event)
{
    makeShownRows();
    QTableWidget::paintEvent(event);
    if (rowCount() == 0) {
        QPainter painter(viewport());
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
    }
}

GnssDataTable* MakeDataTable(const QString& objectName, const QStringList& headers)
{
    auto* table = new GnssDataTable;
    SetUpDataTable(table, objectName, headers);
    return table;
}

void SetUpDataTable(GnssDataTable* table, const QString& objectName, const QStringList& headers)
{
    table->setObjectName(objectName);
    table->setColumnCount(int(headers.size()));
    table->setHorizontalHeaderLabels(headers);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setAlternatingRowColors(true);
    table->verticalHeader()->setDefaultSectionSize(RowHeight);
}

TableFill::TableFill(QTableWidget* table, std::size_t rowCount)
    : m_table(table), m_blocker(table),
      m_sorted(table->isSortingEnabled() && table->horizontalHeader()->sortIndicatorSection() >= 0),
      m_scrollPosition(table->verticalScrollBar()->value())
{
    if (m_sorted)
        table->setSortingEnabled(false);
    table->clearContents();
    table->setRowCount(0);
    table->setRowCount(int(rowCount));
}

TableFill::~TableFill()
{
    if (m_sorted)
        m_table->setSortingEnabled(true);
    m_table->doItemsLayout(); // gives the scroll bar its new range
    m_table->verticalScrollBar()->setValue(m_scrollPosition);
}

int AppendTableRow(GnssDataTable* table, const QStringList& texts)
{
    const int row = table->rowCount();
    table->insertRow(row);
    table->setRow(row, texts);
    return row;
}

int AppendValueRow(GnssDataTable* table, const QString& label, double value, int decimals)
{
    return AppendTableRow(table, {label, FormatNumberText(value, decimals)});
}

void SetCellAlert(QTableWidgetItem& cell, bool alert)
{
    cell.setData(Qt::BackgroundRole, alert ? QBrush(QColor(0xfdeceb)) : QVariant());
    cell.setData(Qt::ForegroundRole, alert ? QBrush(QColor(0xa93631)) : QVariant());
}

} // namespace DuVazuVa
