#include "levelling/TriangleHeightSheets.h"

#include "levelling/HandbookSheet.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <optional>

namespace JqIO {
namespace {

using namespace JqDomain;
using enum HandbookColumn;

constexpr int FirstHeightRow = 5;
constexpr int RowsPerRound = 2;

int RowsOf(const TwoRoundTargetReduction& target)
{
    return RowsPerRound * int(target.rounds.size());
}

QString AngleText(double packed)
{
    return ToQString(JqShared::FormatPackedDmsText(packed));
}

void WriteHeightCaptions(HandbookSheet& sheet)
{
    sheet.SetColumnWidths({5, 13, 4.11, 22, 9.67, 13, 22, 9.67, 22, 9.67, 13, 13});
    sheet.Format({1, A}, {4, L}, HeaderCellFormat());
    for (const HandbookColumn column : {A, C})
        sheet.Format({1, column}, {1, column}, WrappedHeaderCellFormat());
    // clang-format off
    sheet.WriteRow(1, {"测\n站\n编\n号", "后视点号", "测\n回", "竖直角", "斜距", "觇标高", "一测回值", "", "平差值", "", "高差", "备注"});
    sheet.WriteRow(2, {"", "", "", "", "", "", "", "", "竖直角", "平距", "后视高差"});
    sheet.WriteRow(3, {"", "前视点号", "", "盘左", "", "", "竖直角", "斜距", "测回互差（秒）", "视距差d", "前后高差"});
    sheet.WriteRow(4, {"", "", "", "盘右", "", "", "2i(秒)", "", "", "∑", "前视高差"});
    // clang-format on

    for (const HandbookColumn column : {A, C, E, F})
        sheet.Merge({1, column}, {4, column});
    for (const HandbookColumn column : {B, D})
        sheet.Merge({1, column}, {2, column});
    sheet.Merge({3, B}, {4, B});
    sheet.Merge({1, G}, {2, H});
    sheet.Merge({1, I}, {1, J});
    sheet.Merge({1, L}, {3, L});
}

void RuleTarget(HandbookSheet& sheet, int top, int bottom)
{
    sheet.Format({top, A}, {bottom, L}, BorderedCellFormat());
    for (const HandbookColumn column : {E, F, H, J, K})
        sheet.Format({top, column}, {bottom, column}, ThreeDecimalCellFormat());
    sheet.Format({top + 2, I}, {top + 2, I}, OneDecimalCellFormat());
    for (int row = top; row < bottom; row += RowsPerRound) {
        sheet.Format({row + 1, G}, {row + 1, G}, OneDecimalCellFormat());
        sheet.Merge({row, C}, {row + 1, C});
    }
    for (const HandbookColumn column : {B, H})
        sheet.Merge({top, column}, {bottom, column});
    for (const HandbookColumn column : {I, J}) {
        sheet.Merge({top, column}, {top + 1, column});
        sheet.Merge({top + 2, column}, {bottom, column});
    }
}

void WriteTarget(HandbookSheet& sheet, int top, const TwoRoundTargetReduction& target)
{
    RuleTarget(sheet, top, top + RowsOf(target) - 1);
    int number = 0;
    double slopeSum = 0;
    std::optional<double> targetHeight; // once, unless the prism was raised
    for (const TargetRound& round : target.rounds) {
        const int row = top + RowsPerRound * number++;
        sheet.Write({row, C}, number);
        sheet.Write({row, D}, AngleText(round.zenithLeft));
        sheet.Write({row + 1, D}, AngleText(round.zenithRight));
        sheet.Write({row, E}, round.slopeLeft);
        sheet.Write({row + 1, E}, round.slopeLeft); // face right often has none of its own
        if (targetHeight != round.targetHeight)
            sheet.Write({row, F}, *(targetHeight = round.targetHeight));
        sheet.Write({row, G}, AngleText(round.correctedZenith));
        sheet.Write({row + 1, G}, round.twoI);
        slopeSum += round.slopeLeft;
    }
    sheet.Write({top, B}, ToQString(target.pointName));
    sheet.Write({top, H}, slopeSum / number);
    sheet.Write({top, I}, AngleText(target.meanCorrectedZenith));
    sheet.Write({top + 2, I}, target.roundDifference);
    sheet.Write({top, J}, target.horizontalDistance);
    if (target.code == SegmentStartCode || target.code == SegmentEndCode)
        sheet.Write({top, L}, ToQString(target.code));
}

void WriteForeTarget(HandbookSheet& sheet, int top, const StationBookRow& station, double imbalance)
{
    const int foreTop = top + RowsOf(station.back), bottom = foreTop + RowsOf(station.fore) - 1;
    WriteTarget(sheet, foreTop, station.fore);
    sheet.Write({foreTop + 2, J}, imbalance);
    sheet.Write({top + 2, K}, station.fore.heightDifference - station.back.heightDifference);
    sheet.Write({foreTop + 2, K}, station.fore.heightDifference);
    sheet.Merge({top, K}, {top + 1, K});
    sheet.Merge({top + 2, K}, {foreTop + 1, K});
    sheet.Merge({foreTop + 2, K}, {bottom, K});
}

} // namespace

int WriteStationSheet(Worksheet& target, std::span<const StationBookRow> stations)
{
    HandbookSheet sheet(target);
    WriteHeightCaptions(sheet);
    for (int row = 1; row < FirstHeightRow; ++row)
        sheet.SetRowHeight(row, 18); // four lines of text share four rows
    PrintLayout layout{.titleRows = FirstHeightRow - 1, .isLandscape = true};
    int top = FirstHeightRow;
    int number = 0;
    double imbalance = 0;
    for (const StationBookRow& station : stations) {
        layout.blocks.push_back(top);
        WriteTarget(sheet, top, station.back);
        if (!station.isSidePoint)
            sheet.Write({top, A}, ++number);
        sheet.Write({top + 2, J}, station.sightDistanceDifference);
        sheet.Write({top, K}, station.back.heightDifference);
        if (station.hasFore) {
            imbalance += station.sightDistanceDifference;
            WriteForeTarget(sheet, top, station, imbalance);
        }
        const int rows = RowsOf(station.back) + (station.hasFore ? RowsOf(station.fore) : 0);
        sheet.Merge({top, A}, {top + rows - 1, A});
        top += rows;
    }
    sheet.FitColumnWidth(B, FirstHeightRow);
    sheet.SetPrintLayout(std::move(layout));
    return top - FirstHeightRow;
}

void WriteObservationSheet(Worksheet& sheet, const QStringList& lines)
{
    const QStringList captions = {"测站",   "仪高", "方向点", "觇高",     "测回",
                                  "盘左",   "盘右", "2i",     "改正竖角", "斜距左",
                                  "斜距右", "平距", "高差往", "高差返",   "高差平"};
    HandbookSheet table(sheet);
    table.WriteRow(1, {"三角高程观测手簿"});
    sheet.Merge({1, 1, 1, int(captions.size())});
    int row = 2;
    table.WriteRow(row, captions);
    for (const QString& line : lines)
        table.WriteRow(++row, line.split(',').mid(0, captions.size()));
    for (int column = 1; column <= captions.size(); ++column)
        sheet.FitColumnWidth(column, 2);
    sheet.SetPrintLayout({.titleRows = 2, .isLandscape = true});
}

} // namespace JqIO
