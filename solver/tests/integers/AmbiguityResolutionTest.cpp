#include "stages/CmbPeriodARSolver.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

using kerv::dMatrix;
using Values = std::vector<double>;

AmbRstInfoList Records(int count, int mode, int firstEpoch = 0)
{
    AmbRstInfoList records;
    for (int i = 0; i < count; ++i) {
        records.push_back({.satellite = i + 1,
                           .firstEpoch = firstEpoch,
                           .lastEpoch = firstEpoch + 99,
                           .mode = mode,
                           .meanElevation = 60.0 - i});
    }
    return records;
}

/// Uncorrelated ambiguities behind one common parameter.
FloatEstimate Uncorrelated(const Values& floats, double variance = 1)
{
    const std::size_t size = floats.size() + 1;
    FloatEstimate estimate{1, dMatrix(size, 1), dMatrix(size, size)};
    estimate.Q.SetIdentity();
    estimate.Q *= variance;
    std::ranges::copy(floats, estimate.x.Row(1));
    return estimate;
}

/// S by the search, R by rounding, H by the half-cycle search.
std::string FlagsOf(const ARProblem& problem)
{
    std::string text;
    for (const FixFlag flag : problem.fixFlags)
        text += "-SRH"[flag];
    return text;
}

TEST(ARProblem, LeavesDoubtfulAmbiguitiesOutOfTheSearch)
{
    using Change = void (*)(AmbRstInfoList&);
    const Change none = [](AmbRstInfoList&) {};
    const Change low = [](AmbRstInfoList& r) { r[0].meanElevation = 14; };
    const Change marked = [](AmbRstInfoList& r) { r[0].status = 1; };
    const struct {
        const char* name;
        int mode;
        double first; // the others lie near integers
        Change change;
        const char* flags;
    } cases[] = {
        {"all good", ModeL1, 12.1, none, "SSSSSSSS"},
        {"marked, near", ModeL1, 12.15, marked, "RSSSSSSS"},
        {"marked, far", ModeL1, 12.25, marked, "-SSSSSSS"},
        {"marked, wide lane", ModeLw, 12.35, marked, "RSSSSSSS"},
        {"low", ModeL1, 12.1, low, "RSSSSSSS"},
        {"elevation unknown", ModeL1, 12.1, [](AmbRstInfoList& r) { r[0].meanElevation = 0.3; },
         "SSSSSSSS"},
        {"GLONASS beside enough others", ModeL1, 12.1,
         [](AmbRstInfoList& r) { r[0].satellite = r[1].satellite = SatNo(SystemGlonass, 3); },
         "RRSSSSSS"},
        {"noisy ones go together", ModeL1, 12.48,
         [](AmbRstInfoList& r) { r[0].rms[0] = r[1].rms[0] = 0.022; }, "-RSSSSSS"},
        {"shorter arc an hour before", ModeL1, 12.1,
         [](AmbRstInfoList& r) {
             r[0].lastEpoch = 50;
             r[1].satellite = 1;
             r[1].startTime.second = 3600;
         },
         "RSSSSSSS"},
        {"shorter arc two hours before", ModeL1, 12.1,
         [](AmbRstInfoList& r) {
             r[0].lastEpoch = 50;
             r[1].satellite = 1;
             r[1].startTime.second = 7200;
         },
         "SSSSSSSS"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        AmbRstInfoList records = Records(8, c.mode);
        c.change(records);
        ARProblem problem(2, Uncorrelated({c.first, 1.02, 2, 2.97, 4, 5, 6, 7}), records);
        problem.rms = 0.01;
        ASSERT_TRUE(problem.Resolve());
        EXPECT_TRUE(problem.IsAccepted());
        EXPECT_EQ(FlagsOf(problem), c.flags);
        EXPECT_EQ(problem.fixedAmb(0, 0), c.flags[0] == '-' ? c.first : 12);
    }
}

TEST(ARProblem, DropsOnlyAFewUndecidedOnes)
{
    // With enough left out, any integers pass.
    const struct {
        int undecided;
        bool accepted;
    } cases[] = {{0, true}, {2, true}, {3, false}};
    for (const auto& c : cases) {
        Values floats{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
        for (int i = 0; i < c.undecided; ++i)
            floats[i] += 0.48;
        ARProblem problem(2, Uncorrelated(floats), Records(12, ModeL1));
        ASSERT_TRUE(problem.Resolve());
        EXPECT_EQ(problem.IsAccepted(), c.accepted) << c.undecided;
    }
}

TEST(ARProblem, RatioDoesNotGrowWithTheAmountOfData)
{
    for (const double variance : {1.0, 1e-6}) {
        ARProblem problem(1.8, Uncorrelated({0.45, 1, 2, 3}, variance), Records(4, ModeL1));
        ASSERT_TRUE(problem.Resolve());
        EXPECT_NEAR(problem.ratio, 0.55 * 0.55 / (0.45 * 0.45), 1e-9);
        EXPECT_FALSE(problem.IsAccepted());

        ARProblem atThreshold(problem.ratio, Uncorrelated({0.45, 1, 2, 3}, variance),
                              Records(4, ModeL1));
        ASSERT_TRUE(atThreshold.Resolve());
        EXPECT_FALSE(atThreshold.IsAccepted());
    }
}

TEST(ARProblem, FixesNothingOfTooFewOrSingularAmbiguities)
{
    ARProblem few(2, Uncorrelated({1, 2, 3}), Records(3, ModeL1));
    ARProblem singular(2, Uncorrelated({1, 2, 3, 4}, 0), Records(4, ModeL1));
    EXPECT_FALSE(few.Resolve());
    EXPECT_FALSE(singular.Resolve());
    EXPECT_EQ(FlagsOf(few) + FlagsOf(singular), "-------");
}

TEST(ARProblem, WideLaneCompletesOrFreesAPair)
{
    AmbRstInfoList records = Records(6, ModeL1L2);
    records[0].status = records[1].status = 1;
    ARProblem problem(2, Uncorrelated({10.1, 20.3, 3, 4, 5, 6, 7.3, 15.1, 1, 1, 1, 1}), records);
    ASSERT_TRUE(problem.Resolve());
    EXPECT_EQ(FlagsOf(problem), "RSSSSSSRSSSS");
    EXPECT_EQ(std::pair(problem.fixedAmb(6, 0), problem.fixedAmb(1, 0)), std::pair(7.0, 20.0));

    // The second value is weak and tied to the third pair, whose integers move it by a whole cycle
    // that the wide lanes do not see.
    FloatEstimate estimate = Uncorrelated({10, 20, 3.1, 4, 5, 6, 7, 15, 1.1, 1, 1, 1});
    estimate.Q(2, 2) = 100;
    estimate.Q(2, 3) = estimate.Q(3, 2) = estimate.Q(2, 9) = estimate.Q(9, 2) = 5;
    ARProblem contradicted(2, estimate, records);
    ASSERT_TRUE(contradicted.Resolve());
    EXPECT_EQ(FlagsOf(contradicted), "R-SSSSR-SSSS");
}

/// Periods that observe their ambiguities, and one common parameter whose true value is 0.
class Session {
public:
    Session() { equations.localCommon = 1; }

    /// `sight` of the common parameter lies in every ambiguity's observation; the period also
    /// observes the parameter itself, as `common`.
    void AddPeriod(const Values& truth, const Values& sight, double common)
    {
        const int n = int(truth.size());
        dMatrix design(n + 1, n + 1), observed(n + 1, 1);
        design(0, 0) = 0.02;
        observed(0, 0) = 0.02 * common;
        PeriodEquations period(n + 1);
        period.x0 = dMatrix(n + 1, 1);
        const AmbRstInfoList records = Records(n, ModeL1, 100 * int(equations.periods.size()));
        for (int i = 0; i < n; ++i) {
            design(i + 1, 0) = sight[i];
            design(i + 1, i + 1) = 1;
            period.x0(i + 1, 0) = std::round(truth[i]) + 3;
            observed(i + 1, 0) = truth[i] - period.x0(i + 1, 0);
            period.ambInfoIndex.push_back(equations.ambInfos.count());
            equations.ambInfos.push_back(records[i]);
        }
        period.normal = design.Transposed() * design;
        period.rhs = design.Transposed() * observed;
        equations.periods.push_back(period);
        equations.Solve();
    }

    MultiPeriodEq equations;
};

Values ValuesOf(const AmbRstInfoList& records)
{
    Values values;
    for (const AmbRstInfo& record : records)
        values.push_back(record.value[0]);
    return values;
}

TEST(MultiPeriodEq, GivesWhatSolvingAllPeriodsAtOnceGives)
{
    Session session;
    session.AddPeriod({1.2, 2.4}, {0.5, -1}, 0.3);
    session.AddPeriod({7.1, -3, 9.9}, {2, 0.1, 0.7}, -0.8);
    const std::vector<int> places[] = {{0, 1, 2}, {0, 3, 4, 5}};
    dMatrix whole(6, 6), rhs(6, 1);
    whole.SetIdentity();
    const dMatrix identity = std::exchange(whole, dMatrix(6, 6));
    for (const int p : {0, 1}) {
        const dMatrix pick = identity.SelectRows(places[p]);
        whole += pick.Transposed() * session.equations.periods[p].normal * pick;
        rhs += pick.Transposed() * session.equations.periods[p].rhs;
    }
    const dMatrix Q = Inverse(whole), x = Q * rhs;

    const PeriodEquations& second = session.equations.periods[1];
    const FloatEstimate estimate = session.equations.PeriodFloatSolution(second);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(estimate.x(i, 0), second.x0(i, 0) + x(places[1][i], 0), 1e-8);
        for (int j = 0; j < 4; ++j)
            EXPECT_NEAR(estimate.Q(i, j), Q(places[1][i], places[1][j]), 1e-6);
    }
    EXPECT_NEAR(session.equations.ReduceWeightedSum(100, &NormalEquations::rhs),
                100 - (rhs.Transposed() * x)(0, 0), 1e-8);
}

TEST(CmbPeriodARSolver, ASecondTryReplacesTheRejectedIntegers)
{
    // In the second period a whole cycle on every ambiguity looks like a change of position.
    Session session;
    session.AddPeriod({1, 2, 3, 4}, {0.13, -0.31, 0.22, 0.37}, 0.55);
    session.AddPeriod({5, 6, 7, 8}, {1, 1, 1, 1}, 0.55);
    const PeriodEquations& second = session.equations.periods[1];
    ARProblem alone(2, session.equations.PeriodFloatSolution(second),
                    session.equations.PeriodInfos(second));
    ASSERT_TRUE(alone.Resolve());
    ASSERT_FALSE(alone.IsAccepted());
    ASSERT_EQ(alone.fixedAmb(0, 0), 4);

    CmbPeriodARSolver solver(2, session.equations);
    ASSERT_TRUE(solver.Run());
    const AmbRstInfoList resolved = solver.Resolved();
    EXPECT_EQ(ValuesOf(resolved), (Values{1, 2, 3, 4, 5, 6, 7, 8}));
    EXPECT_EQ(std::tuple(resolved[5].system, resolved[5].prn, resolved[5].meanElevation),
              std::tuple(int(SystemGps), 2, 59.0));
}

TEST(CmbPeriodARSolver, HalfCyclesNeedAnAcceptedPeriod)
{
    Session session;
    session.AddPeriod({5, 3.49, 7, 8}, {0, 0, 0, 0}, 0);
    CmbPeriodARSolver alone(2, session.equations);
    ASSERT_TRUE(alone.Run());
    EXPECT_LT(alone.ratio(), 1.1);
    EXPECT_EQ(ValuesOf(alone.Resolved()), (Values{5, 3, 7, 8}));

    session.AddPeriod({1, 2, 3, 4}, {0.13, -0.31, 0.22, 0.37}, 0);
    CmbPeriodARSolver helped(2, session.equations);
    ASSERT_TRUE(helped.Run());
    EXPECT_EQ(helped.ratio(), 99);
    EXPECT_EQ(ValuesOf(helped.Resolved()), (Values{5, 3.5, 7, 8, 1, 2, 3, 4}));
}

} // namespace
} // namespace mostrane
