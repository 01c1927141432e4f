#include "levelling/TriangleHeightAlgorithm.h"

#include "levelling/HvsText.h"
#include "levelling/StationBookReduction.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

using namespace JqAlgorithm;
using namespace JqDomain;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using Algorithm = TriangleHeightAlgorithm;

std::string Station(const std::string& name, const std::string& backPoint = "A")
{
    return "STATION," + name + ",1.5," + backPoint + ",110,0,90,100,1.5\n";
}

/// A target at 100 m and 1.5 m high, in one round of two HVS lines.
std::string Round(const std::string& name, const std::string& code, int zenith = 90)
{
    const auto shot = [&](int degrees) {
        return name + ',' + code + ",0," + std::to_string(degrees) + ",100,1.5\n";
    };
    return shot(zenith) + shot(360 - zenith);
}

struct Book {
    explicit Book(const std::string& hvs, const TriangleHeightCorrection& correction = {})
        : rows(Algorithm::ReduceBookStations(ParseHvsText(hvs, log), correction, log))
    {
    }

    /// Such as "A>B", or "A" without a fore target, or "(A)" beside the line.
    std::vector<std::string> Pairs() const
    {
        std::vector<std::string> pairs;
        for (const StationBookRow& row : rows)
            pairs.push_back(row.isSidePoint ? '(' + row.back.pointName + ')'
                            : row.hasFore   ? row.back.pointName + '>' + row.fore.pointName
                                            : row.back.pointName);
        return pairs;
    }

    std::vector<std::string> log;
    std::vector<StationBookRow> rows;
};

} // namespace

TEST(SingleHeight, AgreesWithComputationsByHand)
{
    const struct {
        const char* name;
        TriangleHeightSingleRequest request;
        double distance, height;
    } cases[] = {
        {"level sight", {.zenithAngle = 90, .slopeDistance = 100}, 100, 0},
        {"packed 85°30′", {.zenithAngle = 85.3, .slopeDistance = 200}, 199.3834, 15.6918},
        {"ground to ground", {90, 100, 1.5, 1.8}, 100, -0.3},
        {"curvature", {90, 1000, 0, 0, {true, 0.14}}, 1000, 0.0674},
        {"no radius", {90, 1000, 0, 0, {true, 0.14, 0}}, 1000, 0},
        {"never projected", {90, 100, 0, 0, {false, 0.14, 6378137, true, 5}}, 100, 0},
    };
    for (const auto& [name, request, distance, height] : cases) {
        const auto result = Algorithm::ComputeSingle(request);
        EXPECT_TRUE(result.success) << name;
        EXPECT_NEAR(result.horizontalDistance, distance, 1e-4) << name;
        EXPECT_NEAR(result.heightDifference, height, 1e-4) << name;
    }
    EXPECT_EQ(Algorithm::ComputeSingle({.zenithAngle = 90}).message, "斜距必须大于零");
}

TEST(StationBook, ReducesTwoRoundsWithAllCorrections)
{
    // The mean zenith is 90°40′03″; 269°20′ is a whole minute that doubles hold a little short.
    const Book book("A,108,0,90.4004,500,1.5\nA,108,0,269.2,7,1.5\n"
                    "A,108,0,90.4005,500.002,1.5\nA,108,0,269.1957,7,1.5\n",
                    {true, 0.14, 6378137, true, 0.05});

    const auto& target = book.rows.at(0).back;
    EXPECT_DOUBLE_EQ(target.rounds.at(0).twoI, 4);
    EXPECT_DOUBLE_EQ(target.rounds.at(1).twoI, 2);
    EXPECT_NEAR(target.meanCorrectedZenith, 90.4003, 1e-10);
    EXPECT_NEAR(target.roundDifference, 2, 1e-6);
    EXPECT_NEAR(target.horizontalDistance, 499.9671, 1e-4);
    EXPECT_NEAR(target.heightDifference, -5.8249 + 0.0169 + 0.05 - 1.5, 1e-4);
}

TEST(StationBook, KeepsASetUpWithoutItsRecordAndWithAGrossError)
{
    const std::string wrong = "A,108,0,90,100,1.5\nA,108,0,280,100,1.5\n";
    EXPECT_THAT(Book(wrong + Round("B", "108")).Pairs(), ElementsAre("A>B"));
    EXPECT_THAT(Book(Station("S") + wrong).Pairs(), ElementsAre("A"));
    EXPECT_THAT(Book(wrong).Pairs(), IsEmpty());
}

TEST(StationBook, KeepsTargetsAndStationsApart)
{
    const std::string a = Round("A", "108"), b = Round("B", "108"), c = Round("C", "108");
    const std::string counted = "1,,0,90,9,1\n2,,0,270,9,1\n3,,0,90,9,1\n4,,0,270,9,1\n";
    const std::string noFore = "测站 S 缺少前视目标，未计入高差统计";
    const auto lost = [](const std::string& target) {
        return "测站 S 目标 " + target + " 缺少盘左、盘右或盘左斜距观测，未写入手簿";
    };
    const auto beside = [](const std::string& target) {
        return "测站 S 目标 " + target + " 不在线路上，未计入高差统计";
    };
    const struct {
        const char* name;
        std::string shots;
        std::vector<std::string> pairs, log;
    } cases[] = {
        {"two rounds", a + a + b + b, {"A>B"}, {}},
        {"one round", a + b + Station("T") + b + c, {"A>B", "B>C"}, {}},
        {"names that count up", counted + b, {"1>B"}, {}},
        {"fore target first", b + a, {"A>B"}, {}},
        {"fore target first, told by its direction",
         "1,,170,90,9,1\n2,,350,270,9,1\n3,,170,90,9,1\n4,,350,270,9,1\n"
         "5,,0,90,9,1\n6,,180,270,9,1\n7,,0,90,9,1\n8,,180,270,9,1\n",
         {"5>1"},
         {}},
        {"third target", a + b + c, {"A>B", "(C)"}, {beside("C")}},
        {"the next station's back point",
         b + c + a + Station("T", "C") + b + c,
         {"A>C", "(B)", "C>B"},
         {beside("B")}},
        {"a side point by its code", Round("P", "5") + a + b, {"A>B", "(P)"}, {beside("P")}},
        {"a side point never replaces the back point",
         "A,108,0,90,9,1\n" + Round("P", "5") + b,
         {"B", "P"},
         {lost("A"), noFore}},
        {"a station typed by hand", a + b + "Station,T,1.5,B\n" + b + c, {"A>B", "B>C"}, {}},
        {"no fore sight", a + a + Station("T") + b + c, {"A", "B>C"}, {noFore}},
        {"no shot", Station("T") + a + b, {"A>B"}, {noFore}},
        {"one face", a + "B,,0,90,9,1\nB,,0,90,9,1\n", {"A"}, {lost("B"), noFore}},
        {"no distance", a + "B,,0,90,-9,1\nB,,0,270,-9,1\n", {"A"}, {lost("B"), noFore}},
    };
    for (const auto& [name, shots, pairs, log] : cases) {
        const Book book(Station("S") + shots);
        EXPECT_EQ(book.Pairs(), pairs) << name;
        EXPECT_EQ(book.log, log) << name;
    }
}

TEST(StationBook, TheOrderOfTheShotsDoesNotMatter)
{
    // Each round's height differs, so that a lost or misplaced round would show.
    const std::string l[] = {"A,,0,89,100,1\n", "A,,0,89.002,100,1\n", "A,,0,89.004,100,1\n"};
    const std::string r[] = {"A,,0,271,0,1\n", "A,,0,270.594,0,1\n", "A,,0,270.592,0,1\n"};
    const std::string b = Round("B", ""), bLeft = b.substr(0, b.size() / 2),
                      bRight = b.substr(b.size() / 2);
    const double height1 = 100 * std::cos(89 * std::numbers::pi / 180);
    const double height2 = 100 * std::cos((89 + 20. / 3600) * std::numbers::pi / 180);
    const double height3 = 100 * std::cos((89 + 40. / 3600) * std::numbers::pi / 180);
    const struct {
        const char* name;
        std::string shots;
        double height;
    } cases[] = {
        {"two rounds each", l[0] + r[0] + l[1] + r[1] + b + b, (height1 + height2) / 2},
        {"back, fore, fore, back", l[0] + r[0] + b + b + l[1] + r[1], (height1 + height2) / 2},
        {"a face for both targets", l[0] + bLeft + bRight + r[0] + l[1] + bLeft + bRight + r[1],
         (height1 + height2) / 2},
        {"three rounds", l[0] + r[0] + l[1] + r[1] + l[2] + r[2] + b + b + b,
         (height1 + height2 + height3) / 3},
        {"a shot repeated", l[0] + l[0] + r[0] + b + b, height1},
    };
    for (const auto& [name, shots, height] : cases) {
        const Book book(Station("S") + shots);
        EXPECT_THAT(book.Pairs(), ElementsAre("A>B")) << name;
        EXPECT_NEAR(book.rows.at(0).back.heightDifference, height - 1, 1e-6) << name;
        EXPECT_THAT(book.log, IsEmpty()) << name;
    }

    const Book book(Station("S") + l[0] + r[0] + l[1] + r[1] + r[1] + b + b); // taken again
    EXPECT_NEAR(book.rows.at(0).back.heightDifference, (height1 + height2) / 2 - 1, 1e-6);
    EXPECT_THAT(book.log, ElementsAre("测站 S 目标 A 盘左、盘右次数不等，重复的观测未采用"));
}

TEST(StationBook, APrismRaisedBetweenTheRoundsChangesNoHeight)
{
    // 0.291 m higher at 1000 m is one minute.
    const Book book(Station("S") +
                    "A,,0,90,1000,1.5\nA,,0,270,1000,1.5\n"
                    "A,,0,89.59,1000,1.7909\nA,,0,270.01,1000,1.7909\n" +
                    Round("B", ""));
    EXPECT_NEAR(book.rows.at(0).back.heightDifference, -1.5, 1e-4);
    EXPECT_THAT(book.log, ElementsAre(HasSubstr("目标 A 的觇高前后不一")));
    EXPECT_THAT(SumBookSections(book.rows).warnings, IsEmpty());
}

TEST(StationBook, ObservationsThatContradictEachOtherAreNamed)
{
    const std::string a = Round("A", ""), b = Round("B", "");
    const std::pair<const char*, std::string> cases[] = {
        {"a face on another mark", a + "B,,0,90,100,1.5\nB,,0,270.02,100,1.5\n"},
        {"a shot repeated since the first was bad", "A,,0,90.02,100,1.5\n" + a + b},
        {"a prism raised in secret", a + "A,,0,89.58,100,1.5\nA,,0,270.02,100,1.5\n" + b},
    };
    for (const auto& [name, shots] : cases)
        EXPECT_THAT(SumBookSections(Book(Station("S") + shots).rows).warnings,
                    ElementsAre("测站 S（A—B）的各次观测相差过大，可能照准或读数有误，请核实高差"))
            << name;
    const std::string hasty = "A,,0,90.001,100,1.5\nA,,0,269.595,100,1.5\n";
    const std::string besideAMark = "A,,0,90,8,1.5\nA,,0,269.58,8,1.5\n"; // 2 mm at the prism
    for (const std::string& good : {a + hasty, besideAMark})
        EXPECT_THAT(SumBookSections(Book(Station("S") + good + b).rows).warnings, IsEmpty());
}

TEST(StationBook, ARoundWithoutDistanceTakesThatOfTheOther)
{
    const std::string angles = "A,108,0,90,-9,1.5\nA,108,0,270,-9,1.5\n";
    for (const auto& shots : {Round("A", "108") + angles, angles + Round("A", "108")})
        EXPECT_DOUBLE_EQ(Book(shots).rows.at(0).back.horizontalDistance, 100);
}

TEST(StationBook, SectionsEndAtNewPointsWithALatinLetterAndAtTheLastOne)
{
    std::string hvs, back = "X";
    for (const char* fore : {"1", "基点甲", "BM2", "BM2", "7"}) { // each 50 m higher
        hvs += Station("S") + Round(back, "108") + Round(fore, "108", 60);
        back = fore == std::string("BM2") ? "9" : fore;
    }
    const auto sections =
        SumBookSections(Book(hvs + Station("S") + Round("Y", "108")).rows).sections;

    ASSERT_EQ(sections.size(), 2u);
    EXPECT_EQ(sections[0].endPoint, "BM2");
    EXPECT_NEAR(sections[0].forward.heightDifference, 150, 1e-9);
    EXPECT_NEAR(sections[0].forward.length, 3 * 186.60254, 1e-4);
    EXPECT_EQ(sections[1].endPoint, "7");
    EXPECT_NEAR(sections[1].forward.heightDifference, 100, 1e-9);
}

TEST(StationBook, AnotherLineInTheFileHasAStartOfItsOwn)
{
    const auto station = [](const std::string& back, const std::string& fore) {
        return Station("S") + Round(back, "108") + Round(fore, "108", 60);
    };
    for (const std::string start : {"BM7", "东桥"}) {
        const auto sums = SumBookSections(Book(station("BM1", "1") + station("1", "BM2") +
                                               station(start, "1") + station("1", "BM2"))
                                              .rows);
        ASSERT_EQ(sums.sections.size(), 2u);
        EXPECT_EQ(sums.sections[0].startPoint, "BM1");
        EXPECT_EQ(sums.sections[1].startPoint, start);
        EXPECT_EQ(sums.sections[1].endPoint, "BM2");
        EXPECT_NEAR(sums.sections[1].forward.heightDifference, 100, 1e-9);
        EXPECT_THAT(sums.warnings, IsEmpty());
    }
    // Whoever calls every back point "后" goes on.
    EXPECT_EQ(SumBookSections(Book(station("BM1", "前") + station("后", "BM2") +
                                   station("后", "前") + station("后", "BM3"))
                                  .rows)
                  .sections[1]
                  .startPoint,
              "");
}

TEST(HvsText, LosesNoDigitAndNamesWhatItSkips)
{
    const std::string text =
        "STATION,S,1.5,A,,0,0,0,0\r\nA,108,123.4567,271.2955,1234.567,1e-05\r\n";
    std::vector<std::string> warnings;
    EXPECT_EQ(FormatHvsText(ParseHvsText(text + "B,108,0,x,1,1\nB,108,0,9", warnings)), text);
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("B,108,0,x,1,1"), HasSubstr("B,108,0,9")));
}

TEST(CalculationData, TabulatesRoundsAndChainsASegment)
{
    const auto result = Algorithm::BuildCalculationData(
        Station("S") + "A,1081,0,88.3,100,1.5\nA,1081,0,271.295,100.015,1.5\n" +
            "B,108,0,90.001,100,1.5\nb,108,0,270.001,-9,1.5\n" + Round("side", "5") + Station("T") +
            Round("B", "108") + "C,1082,0,89.3,80,1.6\n",
        {.roundsPerGroup = 1});

    EXPECT_EQ(result.dataText, "HH,A,1.500,C,1.600,2\nA,88.30050,100.007,1.500\n"
                               "B,90.00000,100.000,1.500\nB,90.00000,100.000,1.500\n"
                               "C,89.30000,80.000,1.600\n");
    EXPECT_THAT(result.rows.at(0),
                ElementsAre("S", "1.500", "A", "1.500", "1", "88.3000", "271.2950", "10.0",
                            "88.3005", "100.000", "100.015", "", "", "", ""));
    EXPECT_THAT(result.rows.at(1),
                ElementsAre("S", "1.500", "A", "1.500", "", "", "", "", "88.3005", "100.007", "",
                            "99.973", "1.115", "", ""));
    EXPECT_THAT(result.warnings, ElementsAre("点 A 的对向斜距差 -0.015 米大于限差 0.01 米",
                                             "点 B 的 i 角指标差 -10.0 秒大于限差 9 秒"));
    EXPECT_EQ(result.message,
              "HVS 已转换为三角高程计算数据，groups=1, handbookRows=10, warnings=2");
}

TEST(CalculationData, WritesNoSegmentThatLacksASight)
{
    const std::string start = Round("A", "1081"), end = Round("C", "1082");
    const std::string blind = "B,108,0,90,-9,1.5\nB,108,0,270,-9,1.5\n";
    const std::pair<std::string, const char*> cases[] = {
        {end, "检测到孤立的 108 观测组，已忽略"},
        {start + Round("B", "108") + end, "测段 A 至 C 的前后视不成对，已忽略"},
        {start + blind + blind + end, "测段 A 至 C 的前后视不成对，已忽略"},
    };
    for (const auto& [hvs, warning] : cases) {
        const auto result = Algorithm::BuildCalculationData(hvs, {});
        EXPECT_EQ(result.message, "未能从 HVS 生成三角高程计算数据");
        EXPECT_THAT(result.warnings, testing::Contains(warning));
    }
    EXPECT_EQ(Algorithm::BuildCalculationData(" \n", {}).message, "HVS 文件内容为空");
    EXPECT_EQ(Algorithm::BuildCalculationData("x", {}).message, "HVS 文件中没有可用观测记录");
    EXPECT_FALSE(Algorithm::BuildCalculationData(start + end, {.roundsPerGroup = 0}).success);
    EXPECT_THAT(Algorithm::BuildCalculationData(start + end, {.singleFace = true}).dataText,
                testing::StartsWith("HH,A,1.500,C,1.500,1\nA,270.00000,"));
}

TEST(Segments, ReciprocalAndMultiStationHeightsAgreeWithComputationsByHand)
{
    const auto result = Algorithm::CalculateTriangleHeights(
        "HH,A,1.5,B,1.6,0\nx,60,100,1.4\nx,120,100,1.69\n"
        "HH,B,1.2,C,1.7,2\nx,120,100,9\nx,60,100,1.3\nx,90,50,1.4\nx,90,50,9\n",
        {});

    EXPECT_EQ(result.detailText, "A,B,50.0950,0.0100,86.6025,0.0000\nB,C,99.6000,0,273.2051,0\n");
    EXPECT_EQ(result.summaryText, "A,B,50.0950,0.0866\nB,C,99.6000,0.2732\n");
    EXPECT_TRUE(result.success);
    EXPECT_THAT(result.messages, IsEmpty());
}

TEST(Segments, ReportBrokenLimitsAndBrokenData)
{
    const std::string badHeader = "存在非 HH 头记录，已停止计算";
    const struct {
        const char* data;
        std::vector<std::string> messages;
        bool success;
    } cases[] = {
        {"HH,A,0,B,0,0\nx,90,1000,0.059\nx,90,1000.039,0", {}, true},
        {"HH,A,0,B,0,0\nx,90,1000,0.061\nx,90,1000.041,0",
         {"错误：A 至 B 高程往返差超限", "错误：A 至 B 距离往返差超限"},
         false},
        {"HH,A,0,B,0,1\nx,90,100,0\nx,90,111,0", {"警告：A 至 B 前后视距差超限"}, true},
        {"HH,A,0,B,0,0\nx,90,1,0", {"HH 模式 0 缺少往返观测行"}, false},
        {"HH,A,0,B,0,0\nx,90,1,0\nx,90", {"HH 模式 0 观测行格式不正确"}, false},
        {"HH,A,0,B,0,1\nx\nx,90,1,0", {"HH 模式多站观测行格式不正确", badHeader}, false},
        {"HH,A,0,B,0,2147483648\nx,90,1,0", {"HH 模式多站观测行不足"}, false},
        {"HH,A,0,B,0,-1", {badHeader}, false},
        {"HH,A,0,B,0,many", {badHeader}, false},
    };
    for (const auto& [data, messages, success] : cases) {
        const auto result = Algorithm::CalculateTriangleHeights(data, {});
        EXPECT_EQ(result.messages, messages) << data;
        EXPECT_EQ(result.success, success) << data;
    }
}
