#include "tables/Worksheet.h"

#include "text/FiniteNumber.h"

#include <QLocale>

#include <algorithm>
#include <cmath>

namespace JqIO {

QString Cell::Text() const
{
    if (const auto* number = std::get_if<double>(&value))
        return QString::number(*number, 'f', QLocale::FloatingPointShortest);
    if (const auto* text = std::get_if<QString>(&value))
        return *text;
    QString joined;
    if (const auto* runs = std::get_if<std::vector<TextRun>>(&value)) {
        for (const TextRun& run : *runs)
            joined += run.text;
    }
    return joined;
}

double WidthOf(const QString& text)
{
    constexpr double fontsDiffer = 1.2, margins = 1.5;
    const auto wide = std::ranges::count_if(text, [](QChar c) { return c.unicode() > 0xFF; });
    return fontsDiffer * double(text.size() + wide) + margins;
}

Worksheet::Worksheet(QString name) : m_name(std::move(name)) {}

void Worksheet::WriteText(int row, int column, const QString& text, const CellFormat& format)
{
    m_cells[{row, column}] = {text, {}, IndexOf(format)};
}

void Worksheet::WriteRichText(int row, int column, std::vector<TextRun> runs,
                              const CellFormat& format)
{
    m_cells[{row, column}] = {std::move(runs), {}, IndexOf(format)};
}

void Worksheet::WriteNumber(int row, int column, double number, const CellFormat& format)
{
    WriteFormula(row, column, {}, number, format);
}

void Worksheet::WriteFormula(int row, int column, const QString& formula, double result,
                             const CellFormat& format)
{
    Cell& cell = m_cells[{row, column}] = {{}, formula, IndexOf(format)};
    if (std::isfinite(result))
        cell.value = result;
}

void Worksheet::SetFormat(int row, int column, const CellFormat& format)
{
    m_cells[{row, column}].formatIndex = IndexOf(format);
}

void Worksheet::FitColumnWidth(int column, int firstRow)
{
    double& width = m_columnWidths[column];
    for (auto cell = m_cells.lower_bound({firstRow, 0}); cell != m_cells.end(); ++cell)
        if (cell->first.column == column)
            width = std::max(width, WidthOf(cell->second.Text()));
}

void Worksheet::Merge(const CellRange& range)
{
    if (!range.IsEmpty() &&
        (range.lastRow > range.firstRow || range.lastColumn > range.firstColumn))
        m_merges.push_back(range);
}

CellRange Worksheet::UsedRange() const
{
    if (m_cells.empty())
        return {};
    const CellPosition first = m_cells.begin()->first;
    CellRange range{first.row, first.column, m_cells.rbegin()->first.row, first.column};
    for (const auto& [position, cell] : m_cells) {
        range.firstColumn = std::min(range.firstColumn, position.column);
        range.lastColumn = std::max(range.lastColumn, position.column);
    }
    return range;
}

QString Worksheet::Text(int row, int column) const
{
    return CellAt(row, column).Text();
}

std::optional<double> Worksheet::Number(int row, int column) const
{
    const Cell& cell = CellAt(row, column);
    if (const auto* number = std::get_if<double>(&cell.value))
        return *number;
    return JqShared::FiniteNumber(cell.Text());
}

QString Worksheet::Formula(int row, int column) const
{
    return CellAt(row, column).formula;
}

CellFormat Worksheet::Format(int row, int column) const
{
    return m_formats[CellAt(row, column).formatIndex];
}

const Cell& Worksheet::CellAt(int row, int column) const
{
    static const Cell none;
    const auto found = m_cells.find({row, column});
    return found == m_cells.end() ? none : found->second;
}

int Worksheet::IndexOf(const CellFormat& format)
{
    const auto index = std::ranges::find(m_formats, format) - m_formats.begin();
    if (index == std::ssize(m_formats))
        m_formats.push_back(format);
    return int(index);
}

} // namespace JqIO
