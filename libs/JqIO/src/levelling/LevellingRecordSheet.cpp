#include "levelling/LevellingRecordSheet.h"

#include "levelling/HandbookSheet.h"
#include "text/Utf8.h"

namespace JqIO {
namespace {

using namespace JqDomain;
using enum HandbookColumn;

constexpr int FirstDataRow = 8;
constexpr int RowsPerStation = 4;

TextRun Plain(const QString& text)
{
    return {text, BaseCellFormat()};
}

TextRun Underlined(const QString& text)
{
    TextRun run = Plain(text);
    run.format.underline = true;
    return run;
}

TextRun Raised(const QString& text)
{
    TextRun run = Plain(text);
    run.format.superscript = true;
    return run;
}

TextRun Gap(int width)
{
    return Plain(QString(width, ' '));
}

TextRun Blank(int width)
{
    return Underlined(QString(width, ' '));
}

void WriteTitle(HandbookSheet& sheet, const QString& run, bool isSimulated)
{
    CellFormat format = BaseCellFormat();
    format.horizontal = HorizontalAlignment::Left;
    sheet.Format({1, C}, {3, C}, format);
    for (int row = 1; row <= 3; ++row)
        sheet.Merge({row, C}, {row, L});

    const QString mark = isSimulated ? QString("【%1】").arg(SimulatedDataMark) : QString();
    // clang-format off
    sheet.Write({1, C}, {Plain(mark + run + "自"), Blank(13), Plain("至"), Gap(1), Blank(13), Gap(10),
                         Plain("20"), Blank(4), Plain("年"), Blank(4), Plain("月"), Blank(4), Plain("日")});
    sheet.Write({2, C}, {Plain("时刻  "),
                         Plain("始"), Blank(4), Plain("时"), Blank(4), Plain("分"), Blank(5),
                         Plain("末"), Blank(4), Plain("时"), Blank(4), Plain("分"), Blank(5),
                         Plain("成像 "), Underlined("清晰"), Gap(3)});
    sheet.Write({3, C}, {Plain("天气"), Blank(10), Plain("温度"), Blank(6), Raised("0"), Plain("C")});
    // clang-format on
}

void WriteCaptions(HandbookSheet& sheet)
{
    sheet.Format({4, A}, {7, L}, HeaderCellFormat());
    sheet.Format({4, G}, {4, G}, WrappedHeaderCellFormat());
    // clang-format off
    sheet.WriteRow(4, {"测", "点", "后", "距离1", "前", "距离1", "方向及\n尺号", "标尺读数", "", "一减二", "高差", "备"});
    sheet.WriteRow(5, {"站", "", "尺", "距离2", "尺", "距离2"});
    sheet.WriteRow(6, {"编", "号", "后距均值", "", "前距均值", "", "", "一次", "二次", "", "中数", "注"});
    sheet.WriteRow(7, {"号", "", "视距差 d", "", "∑"});
    // clang-format on

    for (const HandbookColumn column : {B, K, L})
        sheet.Merge({4, column}, {5, column});
    for (const HandbookColumn column : {B, H, I, K, L})
        sheet.Merge({6, column}, {7, column});
    for (const HandbookColumn column : {G, J})
        sheet.Merge({4, column}, {7, column});
    sheet.Merge({4, H}, {5, I});

    sheet.OutlineCellBlock({4, A}, {7, A});
    for (const HandbookColumn column : {B, K, L})
        sheet.OutlineCellBlock({4, column}, {6, column});
    for (const HandbookColumn column : {C, E})
        sheet.OutlineCellBlock({4, column}, {5, column});
}

void PrepareLevellingSheet(HandbookSheet& sheet, int lastRow)
{
    sheet.SetColumnWidths({4.78, 6.41, 3.78, 6.78, 3.78, 6.78, 7.41, 9.53, 13, 13, 13, 7.78});
    for (int row = 1; row <= lastRow; ++row)
        sheet.SetRowHeight(row, 18);
    WriteCaptions(sheet);
    PrintLayout layout{.titleRows = FirstDataRow - 1};
    for (int top = FirstDataRow; top < lastRow; top += RowsPerStation)
        layout.blocks.push_back(top);
    sheet.SetPrintLayout(std::move(layout));
    sheet.Format({FirstDataRow, A}, {lastRow, L}, BorderedCellFormat());
    sheet.Format({FirstDataRow, C}, {lastRow, F}, ThreeDecimalCellFormat());
    sheet.Format({FirstDataRow, H}, {lastRow, K}, FiveDecimalCellFormat());
    for (int row = 6; row <= lastRow; ++row) {
        sheet.Merge({row, C}, {row, D});
        sheet.Merge({row, E}, {row, F});
    }
}

void WriteDistances(HandbookSheet& sheet, int top, const Dl502Station& station)
{
    sheet.Write({top, C}, station.back1.sightDistance);
    sheet.Write({top + 1, C}, station.back2.sightDistance);
    sheet.Write({top, E}, station.fore1.sightDistance);
    sheet.Write({top + 1, E}, station.fore2.sightDistance);
    for (const HandbookColumn column : {C, E})
        sheet.WriteMean({top + 2, column}, {top, column}, {top + 1, column});
    sheet.WriteDifference({top + 3, C}, {top + 2, C}, {top + 2, E});
    if (top == FirstDataRow)
        sheet.WriteCopy({top + 3, E}, {top + 3, C});
    else
        sheet.WriteSum({top + 3, E}, {top - 1, E}, {top + 3, C});
}

void WriteReadings(HandbookSheet& sheet, int top, const Dl502Station& station)
{
    const auto writeStaff = [&sheet](int row, const QString& side, const Dl502Reading& first,
                                     const Dl502Reading& second) {
        sheet.Write({row, B}, ToQString(first.pointName));
        sheet.Write({row, G}, side);
        sheet.Write({row, H}, first.staffReading);
        sheet.Write({row, I}, second.staffReading);
        sheet.WriteDifference({row, J}, {row, H}, {row, I});
    };
    writeStaff(top, "后", station.back1, station.back2);
    writeStaff(top + 1, "前", station.fore1, station.fore2);
    sheet.Write({top + 2, G}, "后前");
    for (const HandbookColumn column : {H, I, J})
        sheet.WriteDifference({top + 2, column}, {top, column}, {top + 1, column});
    sheet.WriteMean({top + 2, K}, {top + 2, H}, {top + 2, I});
    sheet.Merge({top + 3, H}, {top + 3, J});
}

void WriteLevellingStation(HandbookSheet& sheet, int index, const Dl502Station& station)
{
    const int top = FirstDataRow + index * RowsPerStation;
    sheet.Write({top, A}, index + 1);
    sheet.Merge({top, A}, {top + 3, A});
    WriteDistances(sheet, top, station);
    WriteReadings(sheet, top, station);
}

} // namespace

void WriteLevellingRecordSheet(Worksheet& target, std::span<const Dl502Station> stations,
                               bool isSimulated)
{
    const int count = int(stations.size());
    HandbookSheet sheet(target);
    PrepareLevellingSheet(sheet, FirstDataRow + count * RowsPerStation - 1);
    WriteTitle(sheet, target.Name(), isSimulated);
    for (int index = 0; index < count; ++index)
        WriteLevellingStation(sheet, index, stations[index]);
    sheet.FitColumnWidth(B, FirstDataRow);
}

} // namespace JqIO
