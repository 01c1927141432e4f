#include "coordinates/TableLayout.h"

#include "coordinates/CoordinateNotation.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

TEST(TableLayout, ColumnsTellWhatTheyHold)
{
    const struct {
        const char* table;
        TextRows rows;
        TextRow point; // the last row's beginning
    } cases[] = {
        {"numbers that name the piles",
         {{"编号", "中心点X", "中心点Y", "标高", "桩长"},
          {"1", "3456123.456", "500234.567", "45.6", "18.5"}},
         {"1", "3456123.456", "500234.567", "45.6"}},
        {"captions in two rows",
         {{"序号", "拐点坐标", "", "高程"},
          {"", "X", "Y", ""},
          {"1", "3456123.4", "500234.5", "9.1"}},
         {"1", "3456123.4", "500234.5", "9.1"}},
        {"running numbers before any caption",
         {{"序号", "测站", "X", "Y", "H"}, {"1", "北山", "812.5", "934.2", "45.6"}},
         {"北山", "812.5", "934.2", "45.6"}},
        {"two names",
         {{"编号", "点名", "B", "L", "H"}, {"G001", "北山", "31:15:40", "117:10:20", "45.6"}},
         {"G001", "31:15:40", "117:10:20", "45.6"}},
        {"numeric names behind running numbers",
         {{"", "点号", "X", "Y", "H"}, {"1", "17", "812.5", "934.2", "45.6"}},
         {"17", "812.5", "934.2", "45.6"}},
        {"stations behind running numbers",
         {{"序号", "桩号", "X(北)", "Y(东)"}, {"1", "20.000", "9017.552", "7009.589"}},
         {"20.000", "9017.552", "7009.589"}},
        {"an empty code, and a mapping program's order",
         {{"K1", "", "500234.567", "3456123.456", "45.6"}},
         {"K1", "3456123.456", "500234.567", "45.6"}},
        {"a code for all",
         {{"点号", "编码", "X", "Y"}, {"1", "GD", "812.5", "934.2"}, {"2", "GD", "815.5", "931.2"}},
         {"2", "815.5", "931.2"}},
        {"merged cells",
         {{"点号", "X", "", "Y", "H"}, {"K1", "812.5", "", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"eastings first below a merged caption",
         {{"点号", "坐标", "", "高程"}, {"", "Y", "X", ""}, {"K1", "934.2", "812.5", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"eastings first above units",
         {{"点号", "E(m)", "N(m)", "H"}, {"", "m", "m", "m"}, {"K1", "934.2", "812.5", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"a drawing's axes",
         {{"点号", "X(E)", "Y(N)", "Z"}, {"K1", "934.2", "812.5", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"days before the names",
         {{"日期", "点名", "X", "Y", "H"},
          {"2024-05-01", "K1", "812.5", "934.2", "45.6"},
          {"2024-05-02", "K2", "815.5", "931.2", "45.7"}},
         {"K2", "815.5", "931.2", "45.7"}},
        {"a pile's length before its height",
         {{"桩号", "X", "Y", "桩长", "桩顶标高"}, {"1", "3456123.4", "500234.5", "18.5", "45.6"}},
         {"1", "3456123.4", "500234.5", "45.6", "18.5"}},
        {"captions that blanks parted",
         {{"点号", "Latitude", "Longitude", "Ellipsoid", "Height", "坐标", "高程"},
          {"K1", "36:52:44.2", "101:27:55.7", "57.6", "4087814.3", "603390.3", "45.6"}},
         {"K1", "36:52:44.2", "101:27:55.7", "57.6", "4087814.3", "603390.3", "45.6"}},
        {"heights first",
         {{"编号", "高程", "X", "Y"}, {"1", "45.6", "3456123.4", "500234.5"}},
         {"1", "3456123.4", "500234.5", "45.6"}},
        {"heights first on a site's own grid",
         {{"点号", "高程", "X", "Y"}, {"K1", "45.6", "812.5", "934.2"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"a column for degrees, minutes and seconds",
         {{"K1", "31", "15", "40.12", "117", "10", "20.5", "45.6"}},
         {"K1", "31:15:40.12", "117:10:20.5", "45.6"}},
        {"the same with one point that has been measured",
         {{"K2", "/", "/", "/", "/", "/", "/", "44.6", "14.8"},
          {"K3", "/", "/", "/", "/", "/", "/", "43.6", "14.8"},
          {"K1", "31", "15", "40.12", "117", "10", "20.5", "45.6", "14.8"}},
         {"K1", "31:15:40.12", "117:10:20.5", "45.6"}},
        {"a city's grid, whose northings are smaller than its eastings",
         {{"点名", "北坐标X", "东坐标Y", "高程"}, {"K1", "305123.4", "498765.4", "45.6"}},
         {"K1", "305123.4", "498765.4", "45.6"}},
        {"northings without their leading 3,000,000",
         {{"K1", "698765.4", "498765.4", "45.6"}},
         {"K1", "698765.4", "498765.4", "45.6"}},
        {"coordinates from the Earth's centre at 85° E",
         {{"K1", "430532.8", "4920998.4", "4024870.9"}},
         {"K1", "430532.8", "4920998.4", "4024870.9"}},
        {"a site's own numbers before the country's",
         {{"K1", "10", "20", "1", "3456123.4", "500234.5", "1.5"}},
         {"K1", "10", "20", "1", "3456123.4", "500234.5", "1.5"}},
    };
    for (const auto& [table, rows, point] : cases) {
        TextRows arranged = rows;
        ArrangePointTable(arranged);
        arranged.back().resize(point.size());
        EXPECT_EQ(arranged.back(), point) << table;
    }
    TextRows nameless{{"3456123.456", "500234.567", "45.6"}};
    EXPECT_THAT([&] { ArrangePointTable(nameless); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("没有点名")));
    TextRows inTwoBlocks{{"点号", "X", "Y", "点号", "X", "Y"},
                         {"K1", "812.5", "934.2", "K2", "815.5", "931.2"}};
    EXPECT_THAT([&] { ArrangePointTable(inTwoBlocks); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("两个点")));
}

TEST(TableLayout, CoordinatesMayBeWrittenInAnyWay)
{
    for (const auto& [written, plain] : std::initializer_list<std::pair<std::string, std::string>>{
             {"45.600 m", "45.600"},
             {"45.6米", "45.6"},
             {"－４５．６", "-45.6"},
             {"3,456,123.4", "3456123.4"},
             {"3,456", "3,456"}, // or 3.456
             {"31-15-40.12", "31:15:40.12"},
             {"31 15 40.12", "31:15:40.12"},
             {"N31度15分40.12秒", "31:15:40.12N"},
             {"31°15′40.12″", "31°15′40.12″"},
             {"31°15’40.12”", "31:15:40.12"}, // as word processors write it
             {"2024-05-01", "2024-05-01"},
             {"1500mm", "1500mm"},
             {"距桥12.5米", "距桥12.5米"}}) {
        std::string cell = written;
        MakePlain(cell);
        EXPECT_EQ(cell, plain) << written;
    }
}

TEST(TableLayout, NotesAreNoPoints)
{
    const TextRows rows{{"某工程成果"},
                        {"中央子午线", "117", "投影面高", "45"},
                        {"点号", "X1", "Y1", "H1"},
                        {"A", "1", "2", "3"},
                        {"B", "", "2", "3"},
                        {"C", "3l.5"}};
    EXPECT_EQ(CountCaptionRows(rows), 3u);
    EXPECT_TRUE(HoldsPoint(rows[4]) && HoldsPoint(rows[5]));
    EXPECT_FALSE(HoldsPoint({"计算：张三", "", "检核：李四", "2024年5月1日"}) ||
                 HoldsPoint({"注", "2024年5月复测"}) || HoldsPoint({"二、加密点", "", ""}));
}

} // namespace
