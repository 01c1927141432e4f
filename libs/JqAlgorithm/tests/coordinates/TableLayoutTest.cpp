#include "coordinates/TableLayout.h"

#include "coordinates/CoordinateNotation.h"
#include "coordinates/TableWords.h"

#include <array>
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
        {"a caption above all three",
         {{"编号", "点名", "坐标", "", ""}, {"1", "K1", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"running numbers before any caption",
         {{"序号", "测站", "X", "Y", "H"}, {"1", "北山", "812.5", "934.2", "45.6"}},
         {"北山", "812.5", "934.2", "45.6"}},
        {"two names",
         {{"编号", "点名", "B", "L", "H"}, {"G001", "北山", "31:15:40", "117:10:20", "45.6"}},
         {"G001", "31:15:40", "117:10:20", "45.6"}},
        {"points below the numbers of their lines",
         {{"编号", "点名", "X", "Y"},
          {"YS1", "K1", "812.5", "934.2"},
          {"YS1", "K2", "815.5", "931.2"}},
         {"K2", "815.5", "931.2"}},
        {"a site and a section, whose captions hold those of a point's name",
         {{"工点名称", "断面桩号", "点号", "X", "Y"},
          {"大桥", "K0+020", "K1", "812.5", "934.2"},
          {"大桥", "K0+020", "K2", "815.5", "931.2"}},
         {"K2", "815.5", "931.2"}},
        {"sections behind the last numbers of a list",
         {{"序号", "断面桩号", "X", "Y"},
          {"5", "K0+020", "812.5", "934.2"},
          {"6", "K0+040", "815.5", "931.2"}},
         {"K0+040", "815.5", "931.2"}},
        {"parcels whose corners are numbered anew",
         {{"图斑编号", "界址点号", "X", "Y"},
          {"T1", "J1", "812.5", "934.2"},
          {"T1", "J2", "815.5", "931.2"},
          {"T2", "J1", "812.5", "934.2"}},
         {"J1", "812.5", "934.2"}},
        {"a manhole of two pipes",
         {{"管线编号", "点号", "X", "Y"},
          {"YS1", "K1", "812.5", "934.2"},
          {"YS2", "K1", "812.5", "934.2"}},
         {"K1", "812.5", "934.2"}},
        {"poles with the same device",
         {{"杆号", "设备名称", "X", "Y"},
          {"1", "变压器", "812.5", "934.2"},
          {"2", "变压器", "815.5", "931.2"}},
         {"2", "815.5", "931.2"}},
        {"a tower's stake",
         {{"塔号", "桩号", "X", "Y"}, {"N1", "Z1", "812.5", "934.2"}},
         {"Z1", "812.5", "934.2"}},
        {"pumps of a station",
         {{"站名", "编号", "X", "Y"},
          {"东风站", "B1", "812.5", "934.2"},
          {"东风站", "B2", "815.5", "931.2"}},
         {"B2", "815.5", "931.2"}},
        {"a point measured from two stations",
         {{"测站", "点号", "X", "Y"},
          {"S1", "K1", "812.5", "934.2"},
          {"S2", "K1", "812.5", "934.2"}},
         {"K1", "812.5", "934.2"}},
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
        {"piles below the numbers of their piers",
         {{"墩号", "桩号", "X", "Y", "H"},
          {"0#", "0-1", "812.5", "934.2", "45.6"},
          {"", "0-2", "815.5", "931.2", "45.7"}},
         {"0-2", "815.5", "931.2", "45.7"}},
        {"precisions without a known caption",
         {{"点名", "纬度", "经度", "大地高", "mB", "mL", "mH"},
          {"K1", "31.2512345", "117.3512345", "45.6", "2.1", "1.8", "4.3"}},
         {"K1", "31.2512345", "117.3512345", "45.6"}},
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
         {"1", "3456123.4", "500234.5", "45.6"}},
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
         {"K1", "31:15:40.12", "117:10:20.5", "45.6", "14.8"}},
        {"a city's own grid",
         {{"点名", "北坐标X", "东坐标Y", "高程"}, {"K1", "305123.4", "498765.4", "45.6"}},
         {"K1", "305123.4", "498765.4", "45.6"}},
        {"from the Earth's centre",
         {{"K1", "445012.3", "4836987.1", "4120345.6"}},
         {"K1", "445012.3", "4836987.1", "4120345.6"}},
        {"numeric codes on a site's grid",
         {{"点名", "编码", "北坐标", "东坐标", "高程"}, {"K1", "101", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"points measured twice",
         {{"序号", "点号", "X", "Y", "H"},
          {"1", "K1", "812.5", "934.2", "45.6"},
          {"2", "K1", "812.6", "934.1", "45.7"},
          {"3", "K1", "812.6", "934.1", "45.7"}},
         {"K1", "812.6", "934.1", "45.7"}},
        {"a mapping program's codes",
         {{"1", "KZD", "500234.567", "3456123.456", "45.6"}},
         {"1", "3456123.456", "500234.567", "45.6"}},
        {"a ring's numbers",
         {{"J1", "1", "3797916.479", "39547228.491"}},
         {"J1", "3797916.479", "39547228.491"}},
        {"a ring's numbers on a city's grid",
         {{"J1", "1", "305123.479", "498765.491"}},
         {"J1", "305123.479", "498765.491"}},
        {"a code behind a site's coordinates",
         {{"K1", "9012.552", "20009.589", "131100"}},
         {"K1", "9012.552", "20009.589"}},
        {"a ring's numbers on a site's grid",
         {{"J1", "1", "1203.687", "2262.916"},
          {"J2", "1", "1203.052", "2274.130"},
          {"J3", "1", "1296.417", "2273.508"}},
         {"J3", "1296.417", "2273.508"}},
        {"points a metre off an axis",
         {{"K1", "1", "3.75", "45.62"}, {"K2", "1", "7.5", "45.63"}, {"K3", "1", "11.25", "45.61"}},
         {"K3", "1", "11.25", "45.61"}},
        {"an easting and a height that could be degrees",
         {{"K1", "12.34567", "45.12345", "98.12345"}},
         {"K1", "12.34567", "45.12345", "98.12345"}},
        {"two heights, the ellipsoidal one last",
         {{"点名", "纬度", "经度", "正常高", "大地高"},
          {"K1", "31.2512345", "117.3512345", "45.6", "33.2"}},
         {"K1", "31.2512345", "117.3512345", "33.2"}},
        {"lengths behind the eastings",
         {{"界址点号", "X坐标", "Y坐标", "边长"}, {"J1", "812.5", "934.2", "14.1"}},
         {"J1", "812.5", "934.2"}},
        {"precisions behind the height",
         {{"点名", "B", "L", "H", "HRMS", "VRMS", "PDOP"},
          {"K1", "31.2512345", "117.3512345", "45.6", "0.012", "0.021", "1.8"}},
         {"K1", "31.2512345", "117.3512345", "45.6"}},
        {"precisions between the coordinates",
         {{"点名", "X", "X中误差", "Y", "Y中误差", "H"},
          {"K1", "812.5", "0.4", "934.2", "0.3", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"names that could be angles",
         {{"1-1", "31.2512345", "117.3512345", "45.6"},
          {"1-2", "31.2512346", "117.3512346", "45.7"}},
         {"1-2", "31.2512346", "117.3512346", "45.7"}},
        {"a site's own numbers before the country's",
         {{"K1", "10", "20", "1", "3456123.4", "500234.5", "1.5"}},
         {"K1", "10", "20", "1", "3456123.4", "500234.5", "1.5"}},
        {"a first place below a caption that says nothing of its columns",
         {{"点名", "CGCS2000", "", "", "X", "Y", "H"},
          {"K1", "12.5", "34.2", "5.6", "3456123.4", "500234.5", "1.5"}},
         {"K1", "12.5", "34.2", "5.6", "3456123.4", "500234.5", "1.5"}},
        {"a first place with captions of its own",
         {{"点名", "Bg", "Lg", "Hg", "X", "Y", "H"},
          {"K1", "31.2512345", "117.3512345", "5.6", "812.5", "934.2", "1.5"}},
         {"K1", "31.2512345", "117.3512345", "5.6", "812.5", "934.2", "1.5"}},
        {"areas and a price before the coordinates",
         {{"点名", "用地面积", "建筑面积", "造价", "X", "Y", "H"},
          {"K1", "69387.33", "47959.76", "748764.74", "812.5", "934.2", "1.5"}},
         {"K1", "812.5", "934.2", "1.5"}},
        {"a network's results with antenna heights",
         {{"点号", "纬度B", "经度L", "大地高h", "北坐标X", "东坐标Y", "高程 H（大地高）", "量高"},
          {"K1", "30.525", "114.326", "98.5", "3378358.7", "531283.4", "98.5", "1.781"}},
         {"K1", "30.525", "114.326", "98.5", "3378358.7", "531283.4", "98.5", "1.781"}},
        {"photos of which one has no place",
         {{"1.JPG", "0.0", "0.0", "0.0"}, {"2.JPG", "500234.5", "3320113.4", "49.8"}},
         {"2.JPG", "3320113.4", "500234.5", "49.8"}},
        {"a row that ends early",
         {{"点号", "圈号", "X", "Y"}, {"J1", "1", "812.5", "934.2"}, {"J2", "1", "815.5"}},
         {"J2", "815.5", ""}},
        {"names that could be heights",
         {{"17.1", "3506953.4", "533595.5"}, {"18.1", "3506746.6", "533295.3"}},
         {"18.1", "3506746.6", "533295.3"}},
    };
    for (const auto& [table, rows, point] : cases) {
        TextRows arranged = rows;
        ArrangePointTable(arranged);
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

TEST(TableLayout, TheChosenKindComesFirst)
{
    const TextRows both{{"序号", "点名", "纬度", "经度", "北坐标N", "东坐标E", "距上点(m)"},
                        {"1", "K1", "31.2512345", "117.3512345", "812.5", "934.2", "14.1"}};
    TextRows degrees = both, metres = both;
    EXPECT_EQ(ArrangePointTable(degrees, CoordinateKind::Geodetic).columns,
              "各列的读法：点名＝第 2 列，纬度＝第 3 列，经度＝第 4 列，北＝第 5 列，东＝第 6 列");
    EXPECT_THAT(degrees.back(),
                testing::ElementsAre("K1", "31.2512345", "117.3512345", "", "812.5", "934.2"));
    metres.push_back({"2", "K2", "31.2512345", "117.3512345"}); // spreadsheets cut what is empty
    ArrangePointTable(metres, CoordinateKind::Plane);
    EXPECT_EQ(metres[1][1], "812.5");
    EXPECT_EQ(metres[2][1], "");
}

TEST(TableLayout, NamesTwoPlacesAtMost)
{
    TextRows rows{{"点名", "X54", "Y54", "H54", "等级", "X80", "Y80", "H80", "东2000", "北2000"},
                  {"K1", "812.5", "934.2", "1", "E", "813.5", "935.2", "2", "936.2", "814.5"}};
    EXPECT_EQ(ArrangePointTable(rows).columns,
              "各列的读法：点名＝第 1 列，北＝第 2 列，东＝第 3 列，高＝第 4 列，北＝第 6 列，"
              "东＝第 7 列，高＝第 8 列");
}

TEST(TableLayout, SaysWhatItTookForGranted)
{
    const auto notes = [](TextRows rows) {
        return ArrangePointTable(rows, CoordinateKind::Geodetic);
    };
    EXPECT_EQ(
        notes({{"点名", "B", "L", "H", "备注"}, {"K1", "31.25", "117.35", "45.6", "新"}}).columns,
        "");
    EXPECT_THAT(notes({{"K1", "GD", "812.5", "934.2", "45.6"}}).doubt,
                testing::HasSubstr("没有列名"));
    EXPECT_EQ(notes({{"K1", "GD", "3456123.4", "500234.5", "45.6"}}).doubt, "");
    EXPECT_EQ(notes({{"K1", "GD", "3456123.4", "500234.5", "45.6", "", ""}}).columns,
              "各列的读法：点名＝第 1 列，北＝第 3 列，东＝第 4 列，高＝第 5 列");
    EXPECT_THAT(notes({{"J1", "1", "1203.687", "2262.916"}}).doubt,
                testing::HasSubstr("第 2 列已读作北坐标"));
    for (const TextRow& point : {TextRow{"K1", "3301311", "643993.967", "141.372"},
                                 TextRow{"K1", "503", "564.12", "18.89"}}) // whole by chance
        EXPECT_EQ(notes({point}).doubt, "") << point[1];
    TextRows packed, decimal;
    for (const char* digits : {"0512", "1937", "2844", "3059", "4421", "5350"}) {
        packed.push_back({"K", std::string("31.") + digits, std::string("117.") + digits, "45"});
        decimal.push_back({"K", std::string("31.6") + digits, std::string("117.") + digits, "45"});
    }
    EXPECT_THAT(notes(packed).doubt, testing::HasSubstr("十进制度"));
    EXPECT_EQ(notes(decimal).doubt, "");
    EXPECT_EQ(notes({{"K", "31.0512", "117.0512", "45"}}).doubt, ""); // may be chance
}

TEST(TableLayout, BlanksInNamesAndMissingCodesMoveNoCoordinate)
{
    const struct {
        TextRow captions;
        std::array<TextRow, 2> before, joined; // what stands before the coordinates
    } cases[] = {
        {{"点名", "X", "Y", "H"}, {{{"GPS", "1"}, {"BM2"}}}, {{{"GPS 1"}, {"BM2"}}}},
        {{"点名", "X", "Y", "H"}, {{{"GPS", "1"}, {"GPS", "2"}}}, {{{"GPS 1"}, {"GPS 2"}}}},
        {{"点名", "X", "Y", "H"}, {{{"BM1", "1"}, {"BM2"}}}, {{{"BM1"}, {"BM2"}}}},
        {{"点名", "X", "Y", "H"}, {{{"BM1", "GD"}, {"BM2"}}}, {{{"BM1"}, {"BM2"}}}},
        {{"点名", "序号", "X", "Y", "H"}, {{{"A", "1"}, {"B", "2"}}}, {{{"A", "1"}, {"B", "2"}}}},
        {{"点名", "编码", "X", "Y"}, {{{"王庄", "1"}, {"BM2"}}}, {{{"王庄", "1"}, {"BM2", ""}}}},
        {{"点名", "编码", "X", "Y", "H"}, {{{"K1"}, {"K2"}}}, {{{"K1", ""}, {"K2", ""}}}},
    };
    const auto row = [](TextRow names, const TextRow& values) {
        names.insert(names.end(), values.begin(), values.end());
        return names;
    };
    const TextRow first{"3456789.1", "512345.6", "20"}, second{"3456889.1", "512545.6", "22.1"};
    for (const auto& [captions, before, joined] : cases) {
        SCOPED_TRACE(captions[1] + before[0][0] + before[1][0]);
        TextRows rows{captions, row(before[0], first), row(before[1], second), {"以下空白"}};
        JoinWords(rows);
        EXPECT_EQ(rows[1], row(joined[0], first));
        EXPECT_EQ(rows[2], row(joined[1], second));
        EXPECT_EQ(rows[3], TextRow{"以下空白"});
    }
}

TEST(TableLayout, BlanksPartNoCaption)
{
    const struct {
        const char* table;
        TextRows rows;
        TextRow point;
    } cases[] = {
        {"two words for a height, and one for two columns",
         {{"点号", "Latitude", "Longitude", "Ellipsoid", "Height", "坐标", "高程"},
          {"K1", "36:52:44.2", "101:27:55.7", "57.6", "4087814.3", "603390.3", "45.6"}},
         {"K1", "36:52:44.2", "101:27:55.7", "57.6", "4087814.3", "603390.3", "45.6"}},
        {"a word behind each axis",
         {{"点号", "X", "坐标", "Y", "坐标", "H"}, {"K1", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"angles in three parts behind names without a digit",
         {{"序号", "点位", "纬度", "经度", "大地高"},
          {"1", "东山", "34", "09", "28.722", "78", "46", "38.713", "45.6"}},
         {"东山", "34:09:28.722", "78:46:38.713", "45.6"}},
        {"signs apart, behind the values, too",
         {{"序", "号", "点", "号", "X", "Y", "H", "距", "离"},
          {"1", "K1", "812.5", "934.2", "45.6", "14.1"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart in a title, and no captions",
         {{"东", "营", "港", "坐", "标", "成", "果", "表"}, {"K1", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart in the last caption, which ends as a title does",
         {{"点", "号", "Y", "X", "H", "水", "表"}, {"K1", "934.2", "812.5", "45.6", "A7"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"a single sign before signs apart",
         {{"序", "点", "号", "X", "Y", "H"}, {"1", "K1", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart in all words",
         {{"点", "号", "纬", "度", "B", "经", "度", "L", "大", "地", "高", "等", "级"},
          {"K1", "31.2512345", "117.3512345", "45.6", "E"}},
         {"K1", "31.2512345", "117.3512345", "45.6"}},
        {"signs apart in a name's caption of four",
         {{"序", "号", "界", "址", "点", "号", "X", "Y", "H", "备", "注"},
          {"1", "J1", "812.5", "934.2", "45.6", "新"}},
         {"J1", "812.5", "934.2", "45.6"}},
        {"signs apart in a structure's caption before that of the points",
         {{"部", "位", "点", "号", "X", "Y", "H"}, {"承台", "J1", "812.5", "934.2", "45.6"}},
         {"J1", "812.5", "934.2", "45.6"}},
        {"signs apart in a remark's caption before that of a pile's length",
         {{"编", "号", "X", "Y", "H", "位", "置", "桩", "长"},
          {"5", "812.5", "934.2", "45.6", "路口", "3.0"}},
         {"5", "812.5", "934.2", "45.6"}},
        {"signs and letters apart",
         {{"点", "号", "坐", "标", "Y", "坐", "标", "X", "高", "程", "备", "注"},
          {"K1", "934.2", "812.5", "45.6", "新"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart in words of three",
         {{"顺", "序", "号", "控", "制", "点", "北", "方", "向", "东", "方", "向", "大", "地",
           "高"},
          {"1", "K1", "812.5", "934.2", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart before units",
         {{"里", "程", "桩", "号", "横", "坐", "标(m)", "纵", "坐", "标(m)", "高", "程(m)"},
          {"K1+020", "934.2", "812.5", "45.6"}},
         {"K1+020", "812.5", "934.2", "45.6"}},
        {"signs and units apart above angles in three parts",
         {{"点", "名", "纬", "度(°", "′", "″)", "经", "度(°", "′", "″)", "大", "地", "高", "备",
           "注"},
          {"K1", "31", "15", "04.4", "117", "21", "04.4", "45.6"}},
         {"K1", "31:15:04.4", "117:21:04.4", "45.6"}},
        {"whole words, and more of them than columns",
         {{"点名", "标石", "属性", "Y", "X", "H", "备注"},
          {"K1", "钢钉", "井盖", "934.2", "812.5", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart in a height's caption behind that of a material",
         {{"点号", "Y", "X", "材质", "高", "程"}, {"K1", "934.2", "812.5", "铁", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart behind a village's caption, and no remarks",
         {{"所在村", "点", "号", "Y", "X", "H", "备", "注"},
          {"王家村", "K1", "934.2", "812.5", "45.6"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs and letters apart above names with blanks",
         {{"点", "名", "坐", "标", "Y", "坐", "标", "X", "高", "程"},
          {"GPS", "1", "934.2", "812.5", "45.6"}},
         {"GPS 1", "812.5", "934.2", "45.6"}},
        {"as many captions of a single sign as columns",
         {{"序", "点", "东", "北", "高", "注"}, {"1", "K1", "934.2", "812.5", "45.6", "新"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"precisions",
         {{"点名", "Y", "X", "高程", "σX", "σY"}, {"K1", "934.2", "812.5", "45.6", "0.01", "0.02"}},
         {"K1", "812.5", "934.2", "45.6"}},
        {"signs apart, and units",
         {{"序", "号", "点", "名", "Y", "(m)", "X", "(m)", "H"},
          {"1", "K1", "934.2", "m", "812.5", "m", "45.6", "m"}},
         {"K1", "812.5", "934.2", "45.6"}},
    };
    for (const auto& [table, rows, point] : cases) {
        TextRows read = rows;
        JoinWords(read);
        ArrangePointTable(read);
        EXPECT_EQ(read.back(), point) << table;
    }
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
