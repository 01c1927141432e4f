#include "levelling/HandbookSheet.h"

namespace JqIO {
namespace {

CellFormat NumberCellFormat(const char* pattern, HorizontalAlignment alignment)
{
    CellFormat format = BorderedCellFormat();
    format.numberFormat = pattern;
    format.horizontal = alignment;
    return format;
}

CellRange RangeOf(HandbookCell first, HandbookCell last)
{
    return {first.row, int(first.column), last.row, int(last.column)};
}

QString NameOf(HandbookCell cell)
{
    return QChar('A' + int(cell.column) - 1) + QString::number(cell.row);
}

} // namespace

CellFormat BaseCellFormat()
{
    return {.fontName = "宋体",
            .fontSize = 10,
            .horizontal = HorizontalAlignment::Center,
            .vertical = VerticalAlignment::Center};
}

CellFormat BorderedCellFormat()
{
    CellFormat format = BaseCellFormat();
    format.borders = CellBorders::All(BorderLine::Hair);
    return format;
}

CellFormat HeaderCellFormat()
{
    CellFormat format = BorderedCellFormat();
    format.fontSize = 12;
    return format;
}

CellFormat WrappedHeaderCellFormat()
{
    CellFormat format = HeaderCellFormat();
    format.wrapText = true;
    return format;
}

CellFormat OneDecimalCellFormat()
{
    return NumberCellFormat("0.0", HorizontalAlignment::Center);
}

CellFormat ThreeDecimalCellFormat()
{
    return NumberCellFormat("0.000", HorizontalAlignment::Right);
}

CellFormat FiveDecimalCellFormat()
{
    return NumberCellFormat("0.00000", HorizontalAlignment::Right);
}

void HandbookSheet::SetColumnWidths(std::initializer_list<double> widths)
{
    int column = 0;
    for (const double width : widths)
        m_sheet.SetColumnWidth(++column, width);
}

void HandbookSheet::Format(HandbookCell first, HandbookCell last, const CellFormat& format)
{
    const auto [top, left, bottom, right] = RangeOf(first, last);
    for (int row = top; row <= bottom; ++row)
        for (int column = left; column <= right; ++column)
            m_sheet.SetFormat(row, column, format);
}

void HandbookSheet::OutlineCellBlock(HandbookCell first, HandbookCell last)
{
    const auto line = [](bool isOuter) { return isOuter ? BorderLine::Hair : BorderLine::None; };
    const auto [top, left, bottom, right] = RangeOf(first, last);
    for (int row = top; row <= bottom; ++row) {
        for (int column = left; column <= right; ++column) {
            CellFormat format = m_sheet.Format(row, column);
            format.borders = {line(column == left), line(column == right), line(row == top),
                              line(row == bottom)};
            m_sheet.SetFormat(row, column, format);
        }
    }
}

void HandbookSheet::Merge(HandbookCell first, HandbookCell last)
{
    m_sheet.Merge(RangeOf(first, last));
}

void HandbookSheet::Write(HandbookCell cell, const QString& text)
{
    m_sheet.WriteText(cell.row, int(cell.column), text, FormatOf(cell));
}

void HandbookSheet::Write(HandbookCell cell, double number)
{
    m_sheet.WriteNumber(cell.row, int(cell.column), number, FormatOf(cell));
}

void HandbookSheet::Write(HandbookCell cell, std::vector<TextRun> runs)
{
    m_sheet.WriteRichText(cell.row, int(cell.column), std::move(runs), FormatOf(cell));
}

void HandbookSheet::WriteRow(int row, const QStringList& texts)
{
    int column = 0;
    for (const QString& text : texts)
        Write({row, HandbookColumn(++column)}, text);
}

void HandbookSheet::WriteCopy(HandbookCell cell, HandbookCell source)
{
    WriteFormula(cell, '=' + NameOf(source), ValueOf(source));
}

void HandbookSheet::WriteSum(HandbookCell cell, HandbookCell a, HandbookCell b)
{
    WriteFormula(cell, QString("=%1+%2").arg(NameOf(a), NameOf(b)), ValueOf(a) + ValueOf(b));
}

void HandbookSheet::WriteDifference(HandbookCell cell, HandbookCell a, HandbookCell b)
{
    WriteFormula(cell, QString("=%1-%2").arg(NameOf(a), NameOf(b)), ValueOf(a) - ValueOf(b));
}

void HandbookSheet::WriteMean(HandbookCell cell, HandbookCell a, HandbookCell b)
{
    WriteFormula(cell, QString("=(%1+%2)/2").arg(NameOf(a), NameOf(b)),
                 (ValueOf(a) + ValueOf(b)) / 2);
}

void HandbookSheet::WriteFormula(HandbookCell cell, const QString& formula, double result)
{
    m_sheet.WriteFormula(cell.row, int(cell.column), formula, result, FormatOf(cell));
}

CellFormat HandbookSheet::FormatOf(HandbookCell cell) const
{
    return m_sheet.Format(cell.row, int(cell.column));
}

double HandbookSheet::ValueOf(HandbookCell cell) const
{
    return m_sheet.Number(cell.row, int(cell.column)).value_or(0);
}

} // namespace JqIO
