#pragma once

#include "tables/Worksheet.h"

#include <QStringList>

#include <initializer_list>

// What all handbooks share.
namespace JqIO {

/// The sheet of sums per section, which reverse levelling looks for by this name.
inline constexpr char SectionSheetName[] = "高差统计";

/// With `using enum`, the cell C8 is `{8, C}`.
enum class HandbookColumn { A = 1, B, C, D, E, F, G, H, I, J, K, L };

struct HandbookCell {
    int row = 0;
    HandbookColumn column = HandbookColumn::A;
};

CellFormat BaseCellFormat();
CellFormat BorderedCellFormat();
CellFormat HeaderCellFormat();
CellFormat WrappedHeaderCellFormat();
CellFormat OneDecimalCellFormat();   ///< arc seconds
CellFormat ThreeDecimalCellFormat(); ///< distances
CellFormat FiveDecimalCellFormat();  ///< staff readings and height differences

/// A sheet that is used like a paper form: first ruled with `Format`, then filled in. A value
/// keeps the format of its cell. A formula takes its result from the cells that it names, so
/// write those first; recalculating then changes nothing.
class HandbookSheet {
public:
    explicit HandbookSheet(Worksheet& sheet) : m_sheet(sheet) {}

    /// From column A on.
    void SetColumnWidths(std::initializer_list<double> widths);
    void SetRowHeight(int row, double points) { m_sheet.SetRowHeight(row, points); }
    void FitColumnWidth(HandbookColumn column, int firstRow)
    {
        m_sheet.FitColumnWidth(int(column), firstRow);
    }
    void SetPrintLayout(PrintLayout layout) { m_sheet.SetPrintLayout(std::move(layout)); }
    void Format(HandbookCell first, HandbookCell last, const CellFormat& format);
    /// Leaves only the block's outer lines, so that it reads as one cell.
    void OutlineCellBlock(HandbookCell first, HandbookCell last);
    void Merge(HandbookCell first, HandbookCell last);

    void Write(HandbookCell cell, const QString& text);
    void Write(HandbookCell cell, double number);
    void Write(HandbookCell cell, std::vector<TextRun> runs);
    /// From column A on.
    void WriteRow(int row, const QStringList& texts);

    void WriteCopy(HandbookCell cell, HandbookCell source);
    void WriteSum(HandbookCell cell, HandbookCell a, HandbookCell b);
    void WriteDifference(HandbookCell cell, HandbookCell a, HandbookCell b);
    void WriteMean(HandbookCell cell, HandbookCell a, HandbookCell b);

private:
    void WriteFormula(HandbookCell cell, const QString& formula, double result);
    CellFormat FormatOf(HandbookCell cell) const;
    double ValueOf(HandbookCell cell) const;

    Worksheet& m_sheet;
};

} // namespace JqIO
