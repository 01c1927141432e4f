#include "stages/CmbPeriodARSolver.h"

namespace mostrane {
namespace {

using kerv::dMatrix;

/// The class of a pair's second frequency also tells how it was fixed.
int SecondStatus(int status, FixFlag flag)
{
    if (flag == FixedByHalfCycleSearch)
        return 5;
    return flag == FixedByRounding && status != 1 ? 2 : status;
}

AmbRstInfo FixedRecord(const AmbRstInfo& floating, double value)
{
    AmbRstInfo record{.status = floating.status,
                      .fixedMarker = 1,
                      .satellite = floating.satellite,
                      .firstEpoch = floating.firstEpoch,
                      .lastEpoch = floating.lastEpoch,
                      .startTime = floating.startTime,
                      .endTime = floating.endTime,
                      .mode = floating.mode,
                      .value = {value, 0},
                      .meanElevation = floating.meanElevation};
    record.system = SatSys(record.satellite, &record.prn);
    return record;
}

} // namespace

CmbPeriodARSolver::CmbPeriodARSolver(double ratioThreshold, const MultiPeriodEq& equations)
    : m_threshold(ratioThreshold), m_equations(equations)
{
}

bool CmbPeriodARSolver::Run()
{
    bool searched = false;
    for (const PeriodEquations& period : m_equations.periods) {
        ARProblem& problem = m_problems.emplace_back(
            m_threshold, m_equations.PeriodFloatSolution(period), m_equations.PeriodInfos(period));
        problem.rms = m_equations.rms;
        searched = problem.Resolve() || searched;
        m_ratio = std::max(m_ratio, problem.ratio);
    }

    std::vector<const ARProblem*> accepted;
    for (const ARProblem& problem : m_problems) {
        if (problem.IsAccepted())
            accepted.push_back(&problem);
    }
    for (std::size_t p = 0; p < m_problems.size() && !accepted.empty(); ++p) {
        if (m_problems[p].IsAccepted())
            continue;
        ARProblem secondTry = ResolveWithFixedPeriods(m_equations.periods[p], accepted);
        if (secondTry.IsAccepted())
            m_problems[p] = std::move(secondTry);
    }
    return searched;
}

/// The common parameters of every accepted period enter as observations with their covariance.
ARProblem
CmbPeriodARSolver::ResolveWithFixedPeriods(const PeriodEquations& period,
                                           std::span<const ARProblem* const> accepted) const
{
    const int c = m_equations.localCommon;
    dMatrix commonNormal = period.normal.SubMatrix(0, 0, c, c);
    dMatrix commonRhs = period.rhs.SubMatrix(0, 0, c, 1);
    for (const ARProblem* other : accepted) {
        const dMatrix weight = Inverse(other->fixedCommonCov);
        commonNormal += weight;
        commonRhs += weight * (other->fixedCommon - period.x0.SubMatrix(0, 0, c, 1));
    }
    dMatrix normal = period.normal, rhs = period.rhs;
    normal.SetSubMatrix(0, 0, commonNormal);
    rhs.SetSubMatrix(0, 0, commonRhs);

    const dMatrix Q = Inverse(std::move(normal));
    ARProblem problem(m_threshold, {c, period.x0 + Q * rhs, Q}, m_equations.PeriodInfos(period));
    problem.halfCycleAllowed = true;
    problem.Resolve();
    return problem;
}

AmbRstInfoList CmbPeriodARSolver::Resolved() const
{
    AmbRstInfoList resolved;
    for (const ARProblem& problem : m_problems) {
        for (int i = 0; i < problem.infos.count(); ++i) {
            if (problem.fixFlags[i] == NotFixed)
                continue;
            AmbRstInfo record = FixedRecord(problem.infos[i], problem.fixedAmb(i, 0));
            if (m_equations.mode == ModeL1L2) {
                const int second = i + problem.infos.count();
                if (problem.fixFlags[second] == NotFixed)
                    continue;
                record.value[1] = problem.fixedAmb(second, 0);
                record.status2 = SecondStatus(record.status, problem.fixFlags[second]);
            }
            resolved.push_back(record);
        }
    }
    return resolved;
}

} // namespace mostrane
