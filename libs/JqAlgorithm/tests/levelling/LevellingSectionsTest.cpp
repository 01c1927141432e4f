#include "levelling/Dl502Sections.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace JqAlgorithm;
using namespace JqDomain;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Way {
    const char *back, *fore;
    double height;
};

std::vector<Dl502Station> Stations(const std::vector<Way>& ways, int observations)
{
    std::vector<Dl502Station> stations;
    for (const auto& [back, fore, height] : ways)
        for (int i = 0; i < observations; ++i) {
            const Dl502Reading from{back, 30, 1.5}, to{fore, 30, 1.5 - height};
            stations.push_back({from, from, to, to, int(stations.size()) + 1});
        }
    return stations;
}

/// Such as "BM1>BM2 0.450"; in a round trip of the mean of both runs.
std::vector<std::string> TextsOf(const LineSums& sums, int runs)
{
    std::vector<std::string> texts;
    std::string start;
    for (const LevellingSection& section : sums.sections) {
        if (!section.startPoint.empty())
            start = section.startPoint;
        const double height =
            (section.forward.heightDifference + section.backward.heightDifference) / runs;
        texts.push_back(start + '>' + section.endPoint + ' ' +
                        std::to_string(std::lround(height * 1000)));
        start = section.endPoint;
    }
    return texts;
}

} // namespace

TEST(LevellingSections, CountEachSetUpOnceAndNameThoseThatDontJoin)
{
    const Way first{"BM1", "1", 0.1}, second{"1", "2", 0.2}, last{"2", "BM2", 0.4};
    const Way spoiled{"1", "2", 0.9}, lastSpoiled{"2", "BM2", 0.9}, next{"BM2", "3", 0.8};
    const struct {
        const char* name;
        std::vector<Way> ways;
        std::vector<std::string> sections;
        std::string warning;
        bool isSimulated = false;
    } cases[] = {
        {"right", {first, second, last, next}, {"BM1>BM2 700", "BM2>3 800"}, ""},
        {"measured three times",
         {first, spoiled, spoiled, second, last},
         {"BM1>BM2 700"},
         "测站 4（1—2）为重测"},
        {"the section's end again",
         {first, second, lastSpoiled, last, next},
         {"BM1>BM2 700", "BM2>3 800"},
         "测站 4（2—BM2）为重测"},
        {"another line's start again",
         {{"BM2", "BM3", 0.8}, {"BM1", "1", 9}, first, second, last},
         {"BM2>BM3 800", "BM1>BM2 700"},
         "测站 3（BM1—1）为重测"},
        {"one missing",
         {first, last, next},
         {"BM1>BM2 500", "BM2>3 800"},
         "测站 2（2—BM2）的后视点不是上一测站的前视点"},
        {"the one before a mark missing",
         {first, second, next},
         {"BM1>2 300", "BM2>3 800"},
         "测站 2（1—2）止于转点"},
        {"simulated lines between points named by digits",
         {first, second, next},
         {"BM1>2 300", "BM2>3 800"},
         "",
         true},
        {"again, to another turning point",
         {first, {"BM1", "2", 0.2}, last},
         {"BM1>BM2 700"},
         "（BM1—2）的后视点不是上一测站的前视点"},
        {"a back point shared on purpose",
         {first, {"BM1", "2", 0.2}, last},
         {"BM1>BM2 700"},
         "",
         true},
        {"one name for all turning points",
         {{"BM1", "ZD", 0.1}, {"ZD", "ZD", 0.2}, {"ZD", "ZD", 0.2}, {"ZD", "BM2", 0.4}},
         {"BM1>ZD 100", "ZD>BM2 800"},
         ""},
        {"one name for all back points, another for all fore points",
         {{"BM1", "2", 0.1}, {"1", "2", 0.2}, {"1", "2", 0.3}, {"1", "BM2", 0.4}},
         {"BM1>BM2 1000"},
         "（1—2）、"},
        {"a way back", {first, {"1", "BM1", -0.1}}, {"BM1>BM1 0"}, ""},
        {"marks side by side", {{"A", "B", 1}, {"A", "C", 2}}, {"A>B 1000", "A>C 2000"}, ""},
    };
    for (const auto& [name, ways, sections, warning, isSimulated] : cases) {
        for (const int runs : {1, 2}) {
            SCOPED_TRACE(testing::Message() << name << ", runs: " << runs);
            const auto stations = Stations(ways, runs);
            const LineSums sums = runs == 1 ? SumOneWaySections(stations, isSimulated)
                                            : SumRoundTripSections(stations, isSimulated);
            EXPECT_EQ(TextsOf(sums, runs), sections);
            if (warning.empty())
                EXPECT_THAT(sums.warnings, ElementsAre());
            else
                EXPECT_THAT(sums.warnings, ElementsAre(HasSubstr(warning)));
        }
    }
}

TEST(LevellingSections, TheWayBackChecksTheWayThere)
{
    const auto remarks = [](double back, const char* last) {
        const auto sums = SumOneWaySections(Stations({{"A", "1", 1},
                                                      {"1", "B", 1},
                                                      {"B", "C", 1},
                                                      {"C", "B", -1},
                                                      {"B", "2", -1},
                                                      {"2", last, back}},
                                                     1),
                                            false);
        EXPECT_EQ(sums.sections.size(), 4u);
        EXPECT_EQ(sums.sections[2].remark, "");
        return sums.warnings;
    };
    EXPECT_THAT(remarks(-1.016, "A"), testing::IsEmpty());
    EXPECT_THAT(remarks(-1.1, "A"),
                ElementsAre("测段 B—A（0.100 m）与先前测得的高差不符，请核实读数"));
    EXPECT_THAT(remarks(-1.1, "D"), testing::IsEmpty());
}

TEST(LevellingSections, WithNumberedTurningPointsMarksAreComparedWhereverTheLineGoesOn)
{
    const struct {
        std::vector<Way> book;
        const char* doubtful;
    } cases[] = {
        {{{"A", "1", 1},
          {"1", "2", 1},
          {"2", "B", 1},
          {"B", "3", 1},
          {"3", "C", 1},
          {"C", "4", -1},
          {"4", "B", -1.1},
          {"B", "5", 1},
          {"5", "D", 1}},
         "C—B"},
        {{{"A", "1", 1},
          {"1", "2", 1},
          {"2", "B", 1},
          {"A", "3", 1},
          {"3", "4", 1},
          {"4", "B", 1.1}},
         "A—B"},
    };
    for (const auto& [book, doubtful] : cases)
        EXPECT_THAT(SumOneWaySections(Stations(book, 1), false).warnings,
                    ElementsAre(HasSubstr(std::string(doubtful) + "（0.100 m）")));
}

TEST(LevellingSections, ANameThatComesAgainForAnotherTurningPointIsNoMistake)
{
    const std::vector<Way> books[] = {
        {{"A", "TP1", 1},
         {"TP1", "TP2", 1.3},
         {"TP2", "B", 0.2}, // a line of two sections
         {"B", "TP1", 1},
         {"TP1", "TP2", 0.4},
         {"TP2", "C", 0.2}},
        {{"101", "TP1", 1},
         {"TP1", "TP2", 1.3},
         {"TP2", "102", 0.2},
         {"102", "TP1", 1},
         {"TP1", "TP2", 0.4}},
        {{"A", "ZD", 1}, {"ZD", "B", 1.3}, {"B", "ZD", 0.7}, {"ZD", "C", 1}},
        {{"A", "ZD", 1}, {"ZD", "B", 1.3}, {"B", "ZD", -0.7}, {"ZD", "A", -1.601}}, // and back
    };
    for (const auto& book : books)
        EXPECT_THAT(SumOneWaySections(Stations(book, 1), false).warnings, testing::IsEmpty());
}

TEST(LevellingSections, OnlyTheDoubtfulOneHasARemarkAndLongListsAreCut)
{
    const auto sums =
        SumOneWaySections(Stations({{"A", "1", 1}, {"2", "B", 1}, {"B", "C", 1}}, 1), false);
    ASSERT_EQ(sums.sections.size(), 2u);
    EXPECT_EQ(sums.warnings, std::vector{sums.sections[0].remark});
    EXPECT_EQ(sums.sections[1].remark, "");

    std::vector<Way> jumps;
    for (int i = 0; i < 12; ++i)
        jumps.insert(jumps.end(), {{"1", "2", 1}, {"5", "6", 1}});
    EXPECT_THAT(SumOneWaySections(Stations(jumps, 1), false).warnings,
                ElementsAre(HasSubstr("等 23 站的后视点")));
}
