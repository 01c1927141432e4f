#include "foundation/ParameterRecords.h"
#include "foundation/PeriodRecords.h"
#include "foundation/SolutionRecords.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

TEST(RecordList, AnIndexOutsideReadsTheDefaultAndErasesNothing)
{
    StaticPeriodList periods;
    for (int i = 0; i < 100; ++i)
        periods.push_back({.firstEpoch = i});
    periods.erase(-1);
    periods.erase(100);
    periods.erase(0);
    periods.KeepFirst72();
    EXPECT_EQ(periods.back().firstEpoch, 72);
    EXPECT_EQ(periods[-1].firstEpoch, -1);
    EXPECT_EQ(periods[72].firstEpoch, -1);
}

TEST(ParameterRecords, AmbiguitiesSortBySpanThenSatellite)
{
    AmbiguityParaList list;
    for (const AmbiguityPara& arc :
         {AmbiguityPara{0, 3, 20, 60}, {0, 40, 10, 50}, {0, 12, 10, 50}, {0, 55, 10, 30}})
        list.push_back(arc);
    list.Sort();
    EXPECT_EQ(std::tuple(list[0].satellite, list[1].satellite, list[2].satellite),
              std::tuple(55, 12, 40));
}

TEST(PeriodRecords, BothViewsOfABdsSatelliteAreBarredTogether)
{
    PeriodRefsat window;
    for (const int sat : {SatNo(SystemBds, 30), 0, -5, 999})
        window.Bar(sat);
    EXPECT_TRUE(window.IsBarred(SatNo(SystemBds3, 12)));
    EXPECT_FALSE(window.IsBarred(SatNo(SystemBds, 12)) || window.IsBarred(0));
}

TEST(TDResidualList, KeepsTheLatestSamplePerEpochInHundredths)
{
    TDResidualList log;
    log.Add(5, 1, {}, 7, 6, 6, 3, 3);
    log.Add(5, 1, {}, 8, 7, 7, 1.2e8, -1.2e8);
    log.Add(5, 1, {}, 7, 6, 6, 0.125, -0.125);
    log.Add(SatNo(SystemQzss, 1), 1, {}, 7, 6, 6, 1, 1);

    const auto& samples = log.Find(5).samples;
    ASSERT_EQ(samples.count(), 2);
    EXPECT_EQ(std::pair(samples[0].residual1, samples[0].residual2),
              std::pair(INT32_MAX, INT32_MIN));
    EXPECT_EQ(std::pair(samples[1].residual1, samples[1].residual2), std::pair(13, -12));
    EXPECT_EQ(log.Find(SatNo(SystemQzss, 1)).count(), 0);
}

TEST(SolutionRecords, StatisticsCoverEachAmbiguitysOwnSpan)
{
    SolveResultFloat result;
    result.residuals.AddSatResidual(1, 9, {0, 30}, -0.00009);
    for (const auto& [second, metres] :
         {std::pair(0, 0.5), {30, 0.00109}, {60, 0.00709}, {90, 0.5}})
        result.residuals.AddSatResidual(0, 4, {0, second}, metres);
    for (const int sat : {4, 9, 11})
        result.ambiguities.push_back({.satellite = sat, .startTime = {0, 30}, .endTime = {0, 60}});
    result.RefreshResidualStatistics();

    EXPECT_DOUBLE_EQ(result.ambiguities[0].mean[0], 0.004);
    EXPECT_DOUBLE_EQ(result.ambiguities[0].stdDev[0], 0.003);
    EXPECT_DOUBLE_EQ(result.ambiguities[0].rms[0], 0.005);
    EXPECT_EQ(result.ambiguities[1].rms, (std::array{999.0, 0.0}));
    EXPECT_EQ(result.ambiguities[2].mean, (std::array{999.0, 999.0}));
    EXPECT_EQ(result.residuals.at(0).satellite, 9);
}

TEST(SolutionRecords, TheStoreGivesTheNewestOfAMode)
{
    ResultManage store;
    for (const int mode : {ModeLw, ModeLw, ModeLc}) {
        SolveResultFixed& result = store.fixedResults.push_back({});
        result.mode = mode;
        result.ratio = store.fixedResults.count();
    }
    EXPECT_EQ(store.GetFixedResult(ModeLw).ratio, 2);
    EXPECT_EQ(store.GetFixedResult(ModeL1).mode, ModeNone);
}

} // namespace
} // namespace mostrane
