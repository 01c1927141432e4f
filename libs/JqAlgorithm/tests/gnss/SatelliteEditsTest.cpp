#include "gnss/baselines/SatelliteEdits.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using JqAlgorithm::Gnss::ApplySatelliteEdit;
using Selections = std::vector<JqDomain::Gnss::ObservationSelection>;

TEST(SatelliteEdits, CutAndJoinPeriodsInMilliseconds)
{
    const struct {
        const char* satellite;
        const char* operation;
        double start;
        double end;
        Selections after;
    } steps[] = {
        {"G05", "exclude", 1100, 1400, {{"G05", true, {{1100, 1400}}}}},
        {"G05", "exclude", 1400.001, 1460, {{"G05", true, {{1100, 1460}}}}},
        {"G05", "restore", 1200, 1300, {{"G05", true, {{1100, 1199.999}, {1300.001, 1460}}}}},
        {"G05", "restore", 1000, 1350, {{"G05", true, {{1350.001, 1460}}}}},
        {"G05", "disable", 1000, 1000, {{"G05", false, {{1350.001, 1460}}}}},
        {"G05", "keep-only", 1500, 1600, {{"G05", true, {{1000, 1499.999}, {1600.001, 2000}}}}},
        {"G05", "exclude", 1500, 1600, {{"G05", true, {{1000, 2000}}}}},
        {"C21", "disable", 1000, 2000, {{"C21", false, {}}, {"G05", true, {{1000, 2000}}}}},
        {"G05", "keep-only", 1000, 2000, {{"C21", false, {}}}},
        {"C21", "enable", 1000, 2000, {}},
    };
    Selections selections;
    for (const auto& s : steps) {
        EXPECT_EQ(
            ApplySatelliteEdit(selections, s.satellite, s.operation, s.start, s.end, 1000, 2000),
            "");
        ASSERT_EQ(selections, s.after) << &s - steps;
    }
}

TEST(SatelliteEdits, RoundingNeverLeavesTheWindow)
{
    const double start = 1714550868.0004;
    const double end = start + 60.0002;
    Selections selections;
    EXPECT_EQ(ApplySatelliteEdit(selections, "G05", "exclude", start, start, start, end), "");
    EXPECT_EQ(selections, Selections{});
    EXPECT_EQ(ApplySatelliteEdit(selections, "G05", "exclude", start, end, start, end), "");
    EXPECT_EQ(selections, (Selections{{"G05", true, {{start, end}}}}));
}

TEST(SatelliteEdits, ARefusedEditChangesNothing)
{
    const Selections before{{"G05", false, {}}};
    Selections selections = before;
    const auto edit = [&](const char* satellite, const char* operation, double start) {
        return ApplySatelliteEdit(selections, satellite, operation, start, 1500, 1000, 2000);
    };
    EXPECT_EQ(edit("G00", "enable", 1000), "卫星编号无效");
    EXPECT_EQ(edit("G07", "drop", 1000), "观测编辑操作无效");
    for (const double start : {999.9, 1501.0, double(NAN)})
        EXPECT_EQ(edit("G05", "enable", start), "请选择本条基线范围内的有效起止时间");
    EXPECT_EQ(selections, before);
}

} // namespace
