#include "levelling/SectionSheet.h"

#include "levelling/HandbookSheet.h"
#include "text/Utf8.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace JqIO {
namespace {

using namespace JqDomain;
using enum HandbookColumn;

constexpr int StartRow = 2;
constexpr double DefaultDistance = 100;

/// Where each section's numbers stand. A line's start point has the row above to itself.
std::vector<int> RowsOf(const SectionTable& table)
{
    std::vector<int> rows;
    int row = StartRow - 1;
    for (const LevellingSection& section : table.sections)
        rows.push_back(row += section.startPoint.empty() ? 1 : 2);
    return rows;
}

/// A row doesn't grow by itself when the file is opened or printed.
double HeightOfRemark(const QString& text, int columnWidth)
{
    constexpr double LineHeight = 15;
    return LineHeight * (1 + std::floor(WidthOf(text) / columnWidth));
}

void WriteRemarks(Worksheet& target, const SectionTable& table, const std::vector<int>& rows,
                  HandbookColumn column)
{
    constexpr int Width = 60;
    CellFormat format = BorderedCellFormat();
    format.wrapText = true;
    HandbookSheet sheet(target);
    target.SetColumnWidth(int(column), Width);
    sheet.Format({1, column}, {1, column}, HeaderCellFormat());
    sheet.Format({StartRow, column}, {rows.back(), column}, format);
    sheet.Write({1, column}, "备注");
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const QString remark = ToQString(table.sections[i].remark);
        sheet.SetRowHeight(rows[i], HeightOfRemark(remark, Width));
        sheet.Write({rows[i], column}, remark);
    }
}

/// Captions, ruling and point names. Heights stand from column B to `lastHeight`, distances after.
HandbookSheet PrepareSheet(Worksheet& target, const SectionTable& table,
                           const QStringList& captions, std::initializer_list<double> widths,
                           HandbookColumn lastHeight)
{
    const auto lastColumn = HandbookColumn(captions.size());
    const std::vector<int> rows = RowsOf(table);
    const int lastRow = rows.empty() ? StartRow : rows.back();
    HandbookSheet sheet(target);
    sheet.SetColumnWidths(widths);
    sheet.SetRowHeight(1, 20);
    sheet.Format({1, A}, {1, lastColumn}, HeaderCellFormat());
    sheet.Format({StartRow, B}, {lastRow, lastColumn}, ThreeDecimalCellFormat());
    sheet.Format({StartRow, B}, {lastRow, lastHeight}, FiveDecimalCellFormat());
    sheet.Format({StartRow, A}, {lastRow, A}, BorderedCellFormat());
    sheet.WriteRow(1, captions);
    sheet.SetPrintLayout({.titleRows = 1});
    if (table.isSimulated) { // in the first caption, so that no row or column moves
        sheet.SetColumnWidths({22});
        sheet.SetRowHeight(1, 40);
        sheet.Format({1, A}, {1, A}, WrappedHeaderCellFormat());
        sheet.Write({1, A}, QString(SimulatedDataMark) + '\n' + captions[0]);
    }

    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (const std::string& start = table.sections[i].startPoint; !start.empty())
            sheet.Write({rows[i] - 1, A}, ToQString(start));
        sheet.Write({rows[i], A}, ToQString(table.sections[i].endPoint));
    }
    sheet.FitColumnWidth(A, StartRow);
    if (!std::ranges::all_of(table.sections, &std::string::empty, &LevellingSection::remark))
        WriteRemarks(target, table, rows, HandbookColumn(int(lastColumn) + 1));
    return sheet;
}

void WriteSingleRun(HandbookSheet sheet, const SectionTable& table)
{
    const std::vector<int> rows = RowsOf(table);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        sheet.Write({rows[i], B}, table.sections[i].forward.heightDifference);
        sheet.Write({rows[i], C}, table.sections[i].forward.length);
    }
}

/// The height isn't finite when its cell holds something else than a number.
LevellingRun ReadRun(const Worksheet& sheet, int row, bool isRoundTrip)
{
    const auto number = [&](HandbookColumn column) { return sheet.Number(row, int(column)); };
    const double noHeight =
        sheet.Text(row, int(B)).trimmed().isEmpty() ? 0 : std::numeric_limits<double>::quiet_NaN();
    if (!isRoundTrip)
        return {number(B).value_or(noHeight), number(C).value_or(0)};
    return {number(B).value_or(number(E).value_or(noHeight)),
            number(F) > 0.0 ? *number(F) : number(G).value_or(0)};
}

/// Round trips have more columns, but notes beside another book's numbers don't make it one.
bool IsRoundTripSheet(const Worksheet& sheet)
{
    return sheet.UsedRange().lastColumn > int(E) && !sheet.Text(1, int(C)).contains("距离");
}

} // namespace

void WriteRoundTripSections(Worksheet& target, const SectionTable& table)
{
    HandbookSheet sheet =
        PrepareSheet(target, table,
                     {"点号", "往测高差", "返测高差", "往返差", "水准高差", "往测距离", "返测距离"},
                     {13, 11.53, 13, 9.53, 11.53, 11.53, 11.53}, E);
    const std::vector<int> rows = RowsOf(table);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const LevellingSection& section = table.sections[i];
        const int row = rows[i];
        sheet.Write({row, B}, section.forward.heightDifference);
        sheet.Write({row, C}, section.backward.heightDifference);
        sheet.WriteDifference({row, D}, {row, B}, {row, C});
        sheet.WriteMean({row, E}, {row, B}, {row, C});
        sheet.Write({row, F}, section.forward.length);
        sheet.Write({row, G}, section.backward.length);
    }
}

void WriteOneWaySections(Worksheet& target, const SectionTable& table)
{
    WriteSingleRun(
        PrepareSheet(target, table, {"点号", "往测高差", "往测距离"}, {13, 11.53, 11.53}, B),
        table);
}

void WriteTriangleHeightSections(Worksheet& target, const SectionTable& table)
{
    WriteSingleRun(PrepareSheet(target, table, {"点号", "高差", "距离"}, {13, 13, 13}, B), table);
}

std::vector<LevelingSegment> ReadSectionSheet(const Worksheet& sheet)
{
    const int lastRow = sheet.UsedRange().lastRow;
    const bool isRoundTrip = IsRoundTripSheet(sheet);
    std::vector<LevelingSegment> segments;
    std::string from;
    for (int row = StartRow; row <= lastRow; ++row) {
        const std::string name = sheet.Text(row, int(A)).trimmed().toStdString();
        if (name.empty())
            continue;
        const auto [height, length] = ReadRun(sheet, row, isRoundTrip);
        const bool startsLine =
            !sheet.Number(row, int(B)) && !(std::abs(height) > 0) && length == 0;
        if (!from.empty() && !startsLine)
            segments.push_back({from, name, height, length > 0 ? length : DefaultDistance});
        from = name;
    }
    return segments;
}

} // namespace JqIO
