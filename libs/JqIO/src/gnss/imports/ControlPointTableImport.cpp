#include "coordinates/CoordinateCells.h"
#include "coordinates/PointTables.h"
#include "coordinates/TableLayout.h"
#include "files/FilePaths.h"
#include "gnss/LocalFrame.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/imports/BaselineText.h"
#include "gnss/imports/CsvNetworkImport.h"
#include "gnss/imports/NetworkImport.h"
#include "tables/LocalTableFileRepository.h"
#include "text/AngleText.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>
#include <ranges>
#include <span>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqDomain::TextRow;
using JqShared::AsciiUpper;

namespace {

bool IsNetworkCsv(const TextRow& row)
{
    const auto has = [&row](auto... names) {
        return (... && (std::ranges::find(row, names) != row.end()));
    };
    return (!row.empty() && row[0].starts_with('#') && row[0].find('=') != row[0].npos) ||
           has("mode", "sigma_h") || has("id", "x", "y", "z");
}

double ReadAngle(const std::string& cell, std::string_view wrongLetters, double limit,
                 const char* message)
{
    const std::string text = AsciiUpper(cell);
    double degrees = 0;
    Require(!text.empty() && wrongLetters.find(text.back()) == wrongLetters.npos &&
                JqShared::ParseDmsAngle(text, degrees) && std::abs(degrees) <= limit,
            message);
    return degrees;
}

double ReadNumber(const std::string& cell, const std::string& column)
{
    const auto number = JqAlgorithm::ReadNumberCell(cell);
    Require(number, column + "必须为有限数值");
    return *number;
}

/// Surveyors are handed lists of 点名, X, Y, H, which don't say where on Earth a point lies.
bool HoldsPlaneCoordinates(const TextRow& row)
{
    const auto x = JqAlgorithm::ReadNumberCell(row[1]);
    const auto y = JqAlgorithm::ReadNumberCell(row[2]);
    return x && y && std::abs(*x) > 180 && std::abs(*y) > 180;
}

/// Counts those that do not read, such as 3,456.7.
bool IsMeantAsNumber(const std::string& cell)
{
    return std::ranges::any_of(cell, [](char c) { return c >= '0' && c <= '9'; }) &&
           std::ranges::none_of(cell, [](unsigned char c) { return c >= 0x80; });
}

/// Points without known coordinates leave their three columns empty, or have a remark there.
bool HoldsTarget(const TextRow& row)
{
    return std::ranges::any_of(row | std::views::drop(4) | std::views::take(3), IsMeantAsNumber);
}

/// The lists that this program exports say which adjustment each line comes from. Only a spatial
/// one to known positions gives others.
void MarkResults(const std::string& source, ControlPoint& control)
{
    const auto isFrom = [&](const char* adjustment) {
        return source.find(adjustment) != source.npos;
    };
    control.hasComputedPosition = isFrom("自由网") || isFrom("二维约束");
    control.hasComputedPlace = control.hasComputedHeight =
        control.hasTarget && (control.hasComputedPosition || isFrom("三维约束"));
}

/// Whether known coordinates begin in the fifth column, and not remarks, lengths of piles or
/// heights of instruments.
bool HaveTargets(std::span<const TextRow> points)
{
    constexpr double LongestPile = 100;
    bool hasHeights = false, hasOthers = false;
    for (const TextRow& row : points) {
        const auto length = [&row](std::size_t i) {
            return i < row.size() ? JqAlgorithm::ReadNumberCell(row[i]) : std::nullopt;
        };
        const auto x = length(4), y = length(5), height = length(6);
        if (std::max(std::abs(x.value_or(0)), std::abs(y.value_or(0))) > LongestPile ||
            (x && y && height))
            return true;
        hasHeights = hasHeights || height;
        hasOthers =
            hasOthers || std::ranges::any_of(row | std::views::drop(4) | std::views::take(2),
                                             [](auto& cell) { return !cell.empty(); });
    }
    return hasHeights && !hasOthers;
}

ControlPoint ReadControl(TextRow row, bool hasTarget, bool hasKnownHeights)
{
    if (hasTarget && row.size() == 6)
        row.emplace_back(); // between tabs or blanks, an empty H at the end leaves no cell
    Require(row.size() >= (hasTarget ? 7 : 4),
            "需要点号、纬度B、经度L、大地高h四列，或再包含北坐标X、东坐标Y、高程H的七列");
    Require(!row[0].empty(), "点号不能为空");
    Require(
        !HoldsPlaneCoordinates(row),
        "这是平面坐标 X、Y。导入需要点号、纬度B、经度L、大地高h四列，或再包含北坐标X、东坐标Y、高程H的七列；"
        "只有平面坐标时，请先执行自由网平差，再在“站点”页右键点选“添加到控制点”，填写它的目标坐标");

    ControlPoint control;
    control.id = row[0];
    control.hasGeodeticInput = true;
    control.geodeticInput = {
        ReadAngle(row[1], "EW", 90, "纬度B无效，应为十进制度或度分秒，范围 -90～90 度"),
        ReadAngle(row[2], "NS", 180, "经度L无效，应为十进制度或度分秒，范围 -180～180 度"),
        ReadNumber(row[3], "大地高h")};
    control.coordinate = JqAlgorithm::Gnss::ToGeocentric(control.geodeticInput, {});
    if (hasTarget) {
        control.hasTarget = control.targetHorizontal = true;
        control.target = {ReadNumber(row[4], "北坐标X"), ReadNumber(row[5], "东坐标Y")};
        control.SetTargetHeight(hasKnownHeights && !row[6].empty()
                                    ? std::optional(ReadNumber(row[6], "高程H"))
                                    : std::nullopt);
    }
    if (row.size() > 7)
        MarkResults(row[7], control);
    control.automaticWeight = true;
    control.precisionSource = AutomaticPrecisionSource;
    std::copy_n(row.begin(), hasTarget ? 7 : 4, control.originalFields.begin());
    if (!control.hasTargetHeight)
        control.originalFields[6].clear(); // the window shows it as H
    return control;
}

std::vector<ControlPoint> ReadControls(const JqDomain::TextRows& rows, const std::string& path)
{
    const std::size_t captions = JqAlgorithm::CountCaptionRows(rows);
    const bool hasTargets = HaveTargets(std::span(rows).subspan(captions));
    const bool hasKnownHeights = !RepeatsEllipsoidalHeights(rows);
    std::vector<ControlPoint> controls;
    for (std::size_t index = captions; index < rows.size(); ++index) {
        if (!JqAlgorithm::HoldsPoint(rows[index]))
            continue;
        const std::string number = std::to_string(index + 1);
        try {
            controls.push_back(
                ReadControl(rows[index], hasTargets && HoldsTarget(rows[index]), hasKnownHeights));
        } catch (const std::runtime_error& error) {
            ThrowRuntimeError("第 " + number + " 条表格记录：" + error.what());
        }
        controls.back().source = path + "；表格记录 " + number;
    }
    Require(!controls.empty(), "文件没有有效的四列或七列控制点记录");
    return controls;
}

} // namespace

bool RepeatsEllipsoidalHeights(const JqDomain::TextRows& rows)
{
    const auto captions = std::span(rows).first(JqAlgorithm::CountCaptionRows(rows));
    return std::ranges::any_of(captions, [](const TextRow& row) {
        return row.size() >= 7 && row[6].find(EllipsoidalHeightColumn) != std::string::npos;
    });
}

ProjectReadResult ImportControlPointTable(const std::string& path)
{
    return Guarded<ProjectReadResult>([&] {
        Require(QFileInfo(ToQString(path)).size() <= NetworkFileSizeLimit,
                "控制点文件不得超过 128 MiB");
        const auto table =
            LocalTableFileRepository::ReadPoints(path, JqDomain::CoordinateKind::Geodetic);
        Require(table.success, table.message);
        if (std::ranges::any_of(table.cells, IsNetworkCsv))
            return ProjectReadResult{
                .success = true,
                .project = ImportCsvNetwork(BaselineText(path), NetworkFileKind::ControlPoints)};
        ProjectReadResult result;
        result.project.controls = ReadControls(table.cells, AbsolutePath(path));
        result.notes = table.notes;
        result.success = true;
        return result;
    });
}

} // namespace JqIO::Gnss
