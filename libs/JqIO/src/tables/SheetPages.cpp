#include "tables/SheetPages.h"

#include <algorithm>

namespace JqIO {
namespace {

constexpr double PointsPerCharacter = 5.25; // of a column's width
constexpr double UsualColumnWidth = 9.14;
constexpr double UsualRowHeight = 15;

double HeightOf(const Worksheet& sheet, int firstRow, int endRow)
{
    double height = 0;
    for (int row = firstRow; row < endRow; ++row) {
        const auto set = sheet.RowHeights().find(row);
        height += set == sheet.RowHeights().end() ? UsualRowHeight : set->second;
    }
    return height;
}

/// How high a part of the sheet fits on a page, once its width does. Points.
double RoomOnPage(const Worksheet& sheet)
{
    constexpr double shortSide = 595, longSide = 842, sideMargins = 101, endMargins = 108;
    constexpr double spare = 0.97; // programs differ a little in their fonts
    const bool isLandscape = sheet.Layout().isLandscape;
    double width = 0;
    for (int column = 1; column <= sheet.UsedRange().lastColumn; ++column) {
        const auto set = sheet.ColumnWidths().find(column);
        width += set == sheet.ColumnWidths().end() ? UsualColumnWidth : set->second;
    }
    const double pageWidth = (isLandscape ? longSide : shortSide) - sideMargins;
    const double pageHeight = (isLandscape ? shortSide : longSide) - endMargins;
    return spare * pageHeight * std::max(1.0, width * PointsPerCharacter / pageWidth);
}

/// The last row of each page but the last, so that no block is cut.
std::vector<int> PageEnds(const Worksheet& sheet)
{
    const auto& [titleRows, isLandscape, blocks] = sheet.Layout();
    std::vector<int> ends;
    if (blocks.empty())
        return ends;
    const double room = RoomOnPage(sheet) - HeightOf(sheet, 1, titleRows + 1);
    double used = 0;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const int end = i + 1 < blocks.size() ? blocks[i + 1] : sheet.UsedRange().lastRow + 1;
        const double height = HeightOf(sheet, blocks[i], end);
        if (used > 0 && used + height > room) {
            ends.push_back(blocks[i] - 1);
            used = 0;
        }
        used += height;
    }
    return ends;
}

} // namespace

QByteArray WithPrintLayout(QByteArray xml, const Worksheet& sheet)
{
    if (sheet.Layout().titleRows == 0)
        return xml;
    const qsizetype start = xml.indexOf('>', xml.indexOf("<worksheet")) + 1;
    xml.insert(start, "<sheetPr><pageSetUpPr fitToPage=\"1\"/></sheetPr>");
    QByteArray page = "<pageSetup paperSize=\"9\" fitToHeight=\"0\" orientation=\"" +
                      QByteArray(sheet.Layout().isLandscape ? "landscape" : "portrait") + "\"/>";
    if (const std::vector<int> ends = PageEnds(sheet); !ends.empty()) {
        const QByteArray count = QByteArray::number(qsizetype(ends.size()));
        page += "<rowBreaks count=\"" + count + "\" manualBreakCount=\"" + count + "\">";
        for (const int row : ends)
            page += "<brk id=\"" + QByteArray::number(row) + "\" max=\"16383\" man=\"1\"/>";
        page += "</rowBreaks>";
    }
    return xml.insert(xml.indexOf("</worksheet>"), page);
}

} // namespace JqIO
