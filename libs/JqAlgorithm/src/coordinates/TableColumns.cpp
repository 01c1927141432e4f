#include "coordinates/TableColumns.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateNotation.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <ranges>
#include <span>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// Short words stand alone: E(m), X(E), but not the E of "Level".
bool Holds(std::string_view caption, std::string_view word)
{
    const bool isShort = word.size() <= 2 && word[0] > 0;
    const auto isLetter = [&](std::size_t i) {
        return i < caption.size() && caption[i] >= 'A' && caption[i] <= 'Z';
    };
    for (auto i = caption.find(word); i != caption.npos; i = caption.find(word, i + 1))
        if (!isShort || (!isLetter(i - 1) && !isLetter(i + word.size())))
            return true;
    return false;
}

std::optional<CellValue> ReadValue(std::string text)
{
    MakePlain(text);
    if (const auto number = ReadNumberCell(text)) {
        const std::size_t point = text.find('.');
        return CellValue{*number, point == text.npos ? 0 : int(text.size() - point - 1)};
    }
    const bool isName = text.find_first_not_of("0123456789") + 1 == text.size(); // N1
    if (const auto degrees = ReadAngleCell(text, true); degrees && !isName)
        return CellValue{*degrees, 0, true};
    return {};
}

/// Whether three columns hold degrees, minutes and seconds.
bool HoldAngles(std::span<const TableColumn> columns)
{
    const auto isBelow = [&](std::size_t part, double limit) {
        return columns[part].HasValues() &&
               std::ranges::all_of(columns[part].values, [=](const auto& value) {
                   return !value || (value->number >= 0 && value->number < limit);
               });
    };
    return isBelow(0, 180) && isBelow(1, 60) && isBelow(2, 60) && !columns[0].HasDecimals() &&
           !columns[1].HasDecimals() && columns[2].HasDecimals();
}

void JoinAngles(TableColumns& columns)
{
    const auto beginAt = [&](std::size_t i) {
        return HoldAngles(std::span(columns).subspan(i)) &&
               HoldAngles(std::span(columns).subspan(i + 3));
    };
    std::size_t first = 1;
    while (first + 6 <= columns.size() && !beginAt(first))
        ++first;
    if (first + 6 > columns.size())
        return;
    for (const std::size_t i : {first, first + 1}) {
        TableColumn& degrees = columns[i];
        degrees.cellCount = 3;
        for (std::size_t row = 0; row < degrees.values.size(); ++row)
            if (auto& value = degrees.values[row])
                value = CellValue{value->number, 0, true};
        columns.erase(columns.begin() + long(i) + 1, columns.begin() + long(i) + 3);
    }
}

} // namespace

ColumnRole RoleOf(std::string_view caption)
{
    using enum ColumnRole;
    constexpr std::pair<ColumnRole, std::string_view> roles[] = {
        {Unknown, "Δ 分段"}, // saved projection deformations are read back as they stand
        {AnyName, "断面桩号 工点名 工点号"},
        {Name, "点号 点名 桩号"},
        {Group, "断面"}, // even 横断面
        {North, "纵"},
        {East, "横"},
        {Height, "高差"}, // from a site's own zero
        {Other,
         "σ 增量 改正 图幅 图号 地块 宗地 圈 长 方位 径 距 深 差 异常 精度 级 码 类 仪 镜 觇 天线 量 注 说明 日期 时间 中央 "
         "基站 基准站 后视 连接 描述 边桩 BASE HZ RMS DOP CLASS CODE DATE TIME ANT"},
        {Latitude, "纬 LAT"},
        {Longitude, "经 LON LNG"},
        {North, "北坐标 北向 (北 （北 NORTH N"},
        {East, "东 EAST E"},
        {North, "X A"}, // a drawing's X(E) is east
        {East, "Y"},
        {Latitude, "B"},
        {Longitude, "L"},
        {EllipsoidalHeight, "大地高 椭球高 椭球面 ELL"},
        {Height, "高 拔 ELEV HEIGHT ALT HGT HT H Z U"},
        {North, "北"}, // but not in "北京54Y"
        {Unknown, "坐标系"},
        {Coordinate, "坐标"},
        {Group,
         "项目 工程 工点 段 路 里程 桥 墩 承台 村 乡 镇 区 楼 栋 幢 塔 杆 剖面 勘探线 测线 线号 线编 线名 管道 测站 设站"},
        {Name, "点 桩 孔 井 POINT LABEL"},
        {AnyName, "站 名 STATION NAME"},
        {Number, "号 序 ID NO #"},
    };
    const std::string text = JqShared::AsciiUpper(caption);
    for (const auto& [role, words] : roles)
        for (const auto word : std::views::split(words, ' '))
            if (Holds(text, std::string_view(word.begin(), word.end())))
                return role;
    return text.empty() ? Unknown : Unclear;
}

bool IsValue(const std::string& text)
{
    return ReadValue(text).has_value();
}

bool NamesValue(const std::string& caption)
{
    return RoleOf(caption) > ColumnRole::Other;
}

bool HoldsCaptions(const TextRow& row)
{
    constexpr int FewestCaptions = 3;
    const auto isWord = [](const std::string& text) {
        return !text.empty() && text.find("：") == text.npos && !IsValue(text);
    };
    return std::ranges::count_if(row, isWord) >= FewestCaptions &&
           std::ranges::any_of(row, NamesValue);
}

std::pair<TextRow, std::size_t> ReadCaptions(std::span<const TextRow> above)
{
    TextRow captions;
    std::size_t firstRow = above.size();
    for (std::size_t i = 0; i < above.size(); ++i) {
        const TextRow& row = above[i];
        if (!captions.empty() && row[0].empty()) {
            captions.resize(std::max(captions.size(), row.size()));
            for (std::size_t k = 0; k < row.size(); ++k)
                captions[k] += (captions[k].empty() ? "" : " ") + row[k];
        } else if (HoldsCaptions(row)) {
            captions = row;
            firstRow = i;
        }
    }
    return {captions, firstRow};
}

bool MayBePoint(const TextRow& row)
{
    const bool isSetting =
        !row.empty() && (row[0].find('=') != std::string::npos || row.back() == "@");
    bool follows = false;
    for (const std::string& text : row) {
        const bool isValue = IsValue(text);
        if (isValue && follows)
            return !isSetting;
        follows = isValue || (follows && text.empty());
    }
    return false;
}

bool IsGap(std::string_view cell)
{
    constexpr std::string_view signs[] = {"", "/", "-", "--", "—", "——", "无"};
    return std::ranges::find(signs, cell) != std::end(signs);
}

bool TableColumn::HasValues() const
{
    return std::ranges::any_of(values, [](const auto& value) { return value.has_value(); });
}

bool TableColumn::IsNumeric() const
{
    std::ptrdiff_t balance = 0;
    for (std::size_t row = 0; row < texts.size(); ++row)
        balance += values[row] ? 1 : -!IsGap(texts[row]);
    return HasValues() && balance >= 0;
}

bool TableColumn::HasDecimals() const
{
    return std::ranges::any_of(values, [](const auto& value) { return value && value->decimals; });
}

TableSample ReadColumns(const TextRows& rows)
{
    const std::size_t firstPoint = std::ranges::find_if(rows, MayBePoint) - rows.begin();
    const auto [captions, firstRow] = ReadCaptions(std::span(rows).first(firstPoint));
    TableColumns columns;
    auto points = rows | std::views::drop(firstPoint) | std::views::filter(MayBePoint);
    for (std::size_t count = 0; const TextRow& row : points | std::views::take(EnoughPoints)) {
        while (columns.size() < row.size())
            columns.push_back({.cell = columns.size()});
        for (TableColumn& column : columns) {
            column.texts.resize(count);
            column.values.resize(count);
            column.texts.emplace_back();
            if (column.cell < row.size())
                column.texts.back() = row[column.cell];
            column.values.push_back(ReadValue(std::string(column.texts.back())));
        }
        ++count;
    }
    JoinAngles(columns);
    for (TableColumn& column : columns)
        if (column.cell < captions.size()) {
            column.caption = captions[column.cell];
            column.role = RoleOf(column.caption);
            if (column.IsNumeric() || std::ranges::all_of(column.texts, IsGap))
                continue;
            if (column.role == ColumnRole::Number)
                column.role = ColumnRole::AnyName;
            else if (column.role > ColumnRole::Other) // the name of an ellipsoid
                column.role = ColumnRole::Other;
        }
    if (!captions.empty()) // else any value may lack
        std::erase_if(columns, [](const TableColumn& column) {
            return column.caption.empty() &&
                   std::ranges::all_of(column.texts, &std::string_view::empty);
        });
    return {std::move(columns), firstRow};
}

} // namespace JqAlgorithm
