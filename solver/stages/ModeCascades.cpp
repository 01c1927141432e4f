#include "stages/CmbPeriodARSolver.h"
#include "stages/ModeStates.h"
#include "stages/StaticSolve.h"

namespace mostrane {
namespace {

/// The three steps of one mode. Each writes its outcome into the solver's state; a step that a
/// stop broke off writes nothing.
class Cascade {
public:
    Cascade(StaticSolve& solve, int mode) : m_solve(solve), m_mode(mode), m_states(StatesOf(mode))
    {
    }

    /// The last code written, or 0 when a stop broke a step off.
    int outcome() const { return m_outcome; }
    bool passedRatioTest() const { return m_passed; }

    bool SolveFloat()
    {
        return Report(m_solve.SolveFloat(m_mode), m_states.floatSucceeded, m_states.floatFailed);
    }

    bool FixAmbiguities()
    {
        SolveResultFixed fixed;
        const bool resolved = !m_solve.IsStopped() && m_solve.ResolveAmbiguities(m_mode, fixed);
        return Fix(resolved, std::move(fixed));
    }

    /// The best integers are tried even when they fail the ratio test: the caller sees the ratio.
    bool Fix(bool resolved, SolveResultFixed fixed)
    {
        m_passed = resolved && fixed.ratio > m_solve.config.ratioThreshold;
        if (!Report(resolved, m_passed ? m_states.ambiguitySucceeded : m_states.ambiguityFailed,
                    m_states.ambiguityError))
            return false;
        // Nearby stations share the air's gradients; estimating them costs short sessions dear.
        constexpr double SharedGradients = 10000;
        const double length = (m_solve.roverPosition - m_solve.basePosition).Length();
        const bool withGradients = m_mode == ModeLc && length > SharedGradients;
        return Report(m_solve.SolveFixed(m_mode, std::move(fixed), withGradients),
                      m_states.fixedSucceeded, m_states.fixedFailed);
    }

private:
    bool Report(bool succeeded, int success, int failure)
    {
        m_outcome = succeeded ? success : m_solve.IsStopped() ? STATIC_NOT_SOLVED : failure;
        if (m_outcome != STATIC_NOT_SOLVED)
            m_solve.state.store(m_outcome, std::memory_order_relaxed);
        return succeeded;
    }

    StaticSolve& m_solve;
    int m_mode;
    ModeStates m_states;
    int m_outcome = STATIC_NOT_SOLVED;
    bool m_passed = false;
};

/// Of the phases behind a float solution, how many agree with the integers. Not those of GLONASS,
/// which the receivers of two makers measure differently.
double ExplainedShare(const SolveResultFixed& fixed, const SolveResultFloat& floating)
{
    double explained = 0, all = 0;
    for (const AmbRstInfo& arc : fixed.ambiguities)
        if (SatSys(arc.satellite) != SystemGlonass)
            explained += arc.used[0];
    for (const AmbRstInfo& arc : floating.ambiguities)
        if (SatSys(arc.satellite) != SystemGlonass)
            all += arc.used[0] + arc.rejected[0];
    return all > 0 ? explained / all : 1;
}

} // namespace

int StaticSolve::SolveModeCascade()
{
    const int solutionMode = mode;
    SolveResultFixed fromBoth;
    const bool pairsResolved = pairsFrequencies && ResolvePairs(fromBoth);
    Cascade cascade(*this, solutionMode);
    if (!cascade.SolveFloat())
        return cascade.outcome();

    // Over long distances the ionosphere hides the integers of a single frequency.
    const bool singleFrequency = solutionMode == ModeL1 || solutionMode == ModeL2;
    if (singleFrequency &&
        (roverPosition - basePosition).Length() >= config.singleFreqArMaxBaseline)
        return cascade.outcome();
    if (pairsResolved ? cascade.Fix(true, std::move(fromBoth)) : cascade.FixAmbiguities())
        RefuseDoubtfulFix();
    return cascade.outcome();
}

int StaticSolve::SolveLcCascade()
{
    state = STATIC_LW_FLOAT_FAILED; // until it has succeeded; shows a watcher that it has begun
    Cascade wideLane(*this, ModeLw);
    if (!wideLane.SolveFloat())
        return STATIC_LW_FLOAT_FAILED;
    wideLane.FixAmbiguities();
    if (!wideLane.passedRatioTest() || wideLane.outcome() == STATIC_NOT_SOLVED)
        return wideLane.outcome();

    Cascade ionosphereFree(*this, ModeLc);
    if (ionosphereFree.SolveFloat() && ionosphereFree.FixAmbiguities())
        RefuseDoubtfulFix();
    return ionosphereFree.outcome();
}

void StaticSolve::RefuseDoubtfulFix()
{
    results.fixedResults.back().doubt = DoubtAbout(results.fixedResults.back());
}

STATIC_FIX_DOUBT StaticSolve::DoubtAbout(const SolveResultFixed& fixed) const
{
    // Few satellites leave the height open even with the right integers.
    constexpr double LargestSigma = 0.05;
    if (fixed.positionSigma > LargestSigma)
        return STATIC_FIX_LOOSE;

    // In a short session the integers may be wrong; the long wave of the wide lane is rarely fixed
    // wrongly, and shows it.
    constexpr double WideLaneNoise = 0.15, WideLaneIonosphere = 5e-6;
    const XYZPosition difference = fixed.baseline - results.GetFixedResult(ModeLw).baseline;
    if (fixed.mode == ModeLc && isShort &&
        difference.Length() > WideLaneNoise + WideLaneIonosphere * fixed.length)
        return STATIC_FIX_OFF_FROM_WIDE_LANE;

    // Where the ionosphere differs between the stations, wrong integers pass: with residuals that
    // neither walls nor noise leave (10 mm) they reach ratios of 2.5, and higher ones where they
    // fit only some of the satellites. All by trial: `Benchmark.fixes`, "waves".
    constexpr double CalmRms = 0.015, RatioForLargeResiduals = 3;
    const double share = ExplainedShare(fixed, results.floatResults.back());
    const bool isRough = (fixed.rms > CalmRms && fixed.ratio < RatioForLargeResiduals) ||
                         (isShort && fixed.ratio * share * share <= config.ratioThreshold);
    if (fixed.mode == ModeL1 && isRough)
        return STATIC_FIX_IN_ROUGH_IONOSPHERE;
    return STATIC_FIX_TRUSTED;
}

bool StaticSolve::ResolvePairs(SolveResultFixed& fixed)
{
    if (!SolveFloat(ModeL1L2) || IsStopped() || !ResolveAmbiguities(ModeL1L2, fixed))
        return false;
    fixed.mode = ModeL1;
    for (AmbRstInfo& record : fixed.ambiguities) {
        record.mode = ModeL1;
        record.value[1] = record.status2 = 0;
    }
    return true;
}

bool StaticSolve::ResolveAmbiguities(int solutionMode, SolveResultFixed& fixed) const
{
    try {
        CmbPeriodARSolver solver(config.ratioThreshold, equations);
        const bool resolved = solver.Run();
        fixed.mode = solutionMode;
        fixed.ratio = solver.ratio();
        fixed.ambiguities = solver.Resolved();
        return resolved;
    } catch (const kerv::matrix_error&) {
        return false;
    }
}

} // namespace mostrane
