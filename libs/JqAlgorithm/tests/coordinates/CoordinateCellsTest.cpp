#include "coordinates/CoordinateCells.h"

#include "coordinates/ParameterSummary.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

TEST(CoordinateCells, KindOfAPair)
{
    using enum CoordinatePairKind;
    const struct {
        const char *first, *second;
        CoordinatePairKind kind;
    } cases[] = {
        {" 31.2 ", "118.4", Geodetic},  {"31°14′04″", "118:24:00E", Geodetic},
        {"91", "118", Plane},           {"3457826.3", "633383.7", Plane},
        {"95:00:00", "118", Undecided}, {"3457826N", "633383E", Undecided},
        {"纬度B", "经度L", Undecided},  {"", "118", Undecided},
    };
    for (const auto& c : cases)
        EXPECT_EQ(DetectCoordinatePairKind(c.first, c.second), c.kind) << c.first;
}

TEST(CoordinateCells, KindOfColumns)
{
    using enum CoordinateKind;
    const TextRow geodetic{"A", "31.2", "118.4", "50"};
    const TextRow plane{"B", "3457826.3", "633383.7", "50"};
    const TextRow farNorth{"C", "6100000", "500000", "50"};
    const TextRow planeCaptions{"点号", "北坐标X", "东坐标Y", "高程Z"};
    const struct {
        const char* what;
        TextRows rows;
        std::optional<CoordinateKind> kind;
    } cases[] = {
        {"degrees in two notations", {geodetic, {"B", "31:14:04N", "118:24:00E", "9"}}, Geodetic},
        {"short and wordy rows pass", {{"title"}, {"id", "x", "y", "z"}, plane}, Plane},
        {"geocentric", {{"A", "-2248562.2", "5050353.3", "3170398.7"}}, Geocentric},
        {"mixed", {geodetic, plane}, {}},
        {"61 minutes", {{"A", "31:61:00", "118:00:00", "9"}}, {}},
        {"ambiguous radius", {farNorth}, {}},
        {"captions settle it", {planeCaptions, farNorth}, Plane},
        {"captions make small numbers a plane", {planeCaptions, geodetic}, Plane},
        {"captions contradicted", {{"name", "Lat", "Lon", "H"}, plane}, {}},
        {"captions alone", {planeCaptions}, {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(DetectTableCoordinateKind(c.rows, 1), c.kind) << c.what;
}

TEST(CoordinateCells, PointPairsAreSortedOutAndCounted)
{
    const auto pairs = ParsePointPairRows({{"点号", "B", "L", "H", "x", "y", "h"},
                                           {"A", "31:10:00", "118:20:00", "5", "10", "20", "3"},
                                           {"B", "3457826", "633383", "5", "1", "2", "3", "FALSE"},
                                           {"C", "31", "118", "5", "", "2", "3"},
                                           {"D", "31", "118", "5", "31:10:00", "2", "3"},
                                           {"E", "31", "118", "high", "1", "2", "3"},
                                           {"F", "31", "118"}},
                                          CoordinatePairKind::Undecided, CoordinatePairKind::Plane);
    EXPECT_EQ(pairs.rows, (TextRows{{"A", "31:10:00", "118:20:00", "5", "10", "20", "3", "1"},
                                    {"B", "3457826", "633383", "5", "1", "2", "3", "0"}}));
    EXPECT_EQ(PointPairSummaryText(pairs.counts),
              "有效 2 行，目标列为空 1 行，解析失败 2 行，列数不足 1 行");
}

TEST(ParameterSummary, NamesTheCoefficientsAndConvertsTheirUnits)
{
    const auto tgo = MakeFourParameterSet({.CX = 1.5, .Type = HeightFittingType::Tgo, .e = 7});
    EXPECT_THAT(FormatParameterSummary(tgo), testing::StartsWith("X=1.500000000000\nY=0.0"));
    EXPECT_THAT(FormatParameterSummary(tgo), testing::EndsWith("\nY0=7.000000000000"));
    EXPECT_THAT(FormatParameterSummary(MakeSevenParameterSet({.RZ = 1e-6, .Km = 2e-6})),
                testing::EndsWith("\nRZ=0.206264806247 角秒\nK=2.000000000000 ppm"));
    EXPECT_THAT(
        FormatParameterSummary(MakeFourParameterSet({.Type = 2, .a = 1.25e-11, .f = -160.5})),
        testing::EndsWith("\nA=1.25000000000e-11\nB=0.000000000\nC=0.000000000\nD=0.000000000"
                          "\nE=0.000000000\nF=-160.500000000"));
    for (int type = 0; type < 4; ++type)
        EXPECT_EQ(HeightFittingIndexOf(MakeFourParameterSet({.Type = type})), type);
}

} // namespace
