#include "stages/ARProblem.h"

#include "stages/SolveConfig.h"
#include "stages/Tuning.h"

#include <utility>

namespace mostrane {

using kerv::dMatrix;

ARProblem::ARProblem(double ratioThreshold, FloatEstimate estimate, AmbRstInfoList records)
    : infos(std::move(records)),
      m_threshold(ratioThreshold > 0 ? ratioThreshold : SolveConfig().ratioThreshold),
      m_float(std::move(estimate))
{
    const std::size_t c = m_float.nCommon, a = m_float.x.Rows() - c;
    m_xa = m_float.x.SubMatrix(c, 0, a, 1);
    m_qaa = m_float.Q.SubMatrix(c, c, a, a);
    fixFlags.assign(a, NotFixed);
}

bool ARProblem::Resolve()
{
    if (AmbiguityCount() < tuning::FewestAmbiguities || AmbiguityCount() > tuning::MostAmbiguities)
        return false;
    bool searched = PartialFix();
    if (halfCycleAllowed && (!searched || ratio < tuning::SureRatio))
        searched = FullFixHalfCycle();
    if (!searched) {
        ratio = 1;
        std::ranges::fill(fixFlags, NotFixed);
        return false;
    }

    fixedAmb = m_candidates.best;
    m_accepted = PassesRatioTest();
    RoundTheRest();
    if (Mode() == ModeL1L2) {
        ARProblem wideLane = TransformToWideLane();
        if (wideLane.Resolve() && wideLane.IsAccepted())
            ApplyWideLane(wideLane);
    }
    if (IsAccepted())
        ConditionOnFixed();
    ratio = std::min(ratio, tuning::LargestRatio);
    return true;
}

std::vector<int> ARProblem::FixedIndices() const
{
    std::vector<int> indices;
    for (int i = 0; i < AmbiguityCount(); ++i) {
        if (fixFlags[i] != NotFixed)
            indices.push_back(i);
    }
    return indices;
}

bool ARProblem::PartialFix()
{
    std::ranges::fill(fixFlags, FixedBySearch);
    ExcludeMarkedAndLow();
    RemoveOverlappingArcs();
    ExcludeGlonass();
    if (!Search())
        return false;
    if (!PassesRatioTest() && ExcludeLargeResidual() && !Search())
        return false;
    return PassesRatioTest() || DropLowElevation();
}

bool ARProblem::FullFixHalfCycle()
{
    const auto found = LambdaSolveHalfCycle(m_xa, m_qaa);
    if (!found)
        return false;
    m_candidates = *found;
    ratio = found->Ratio();
    std::ranges::fill(fixFlags, FixedByHalfCycleSearch);
    return true;
}

bool ARProblem::Search()
{
    const auto found = LambdaSolveSubset(m_xa, m_qaa, FixedIndices());
    if (!found)
        return false;
    m_candidates = *found;
    ratio = found->Ratio();
    return true;
}

void ARProblem::Exclude(int record)
{
    fixFlags[record] = NotFixed;
    if (Mode() == ModeL1L2)
        fixFlags[record + infos.count()] = NotFixed;
}

void ARProblem::ExcludeMarkedAndLow()
{
    for (int i = 0; i < infos.count(); ++i) {
        const double elevation = infos[i].meanElevation;
        const bool known = std::abs(elevation) > 0.5; // 0 stands for none
        if (infos[i].status != 0 || (known && elevation < tuning::LowestSearched))
            Exclude(i);
    }
}

/// Of the arcs of one satellite that begin at nearly the same time, the longest stays.
void ARProblem::RemoveOverlappingArcs()
{
    const auto span = [this](int i) { return infos[i].lastEpoch - infos[i].firstEpoch; };
    for (int i = 0; i < infos.count(); ++i) {
        if (fixFlags[i] == NotFixed)
            continue;
        int survivor = i;
        for (int j = i + 1; j < infos.count(); ++j) {
            if (fixFlags[j] == NotFixed || infos[j].satellite != infos[i].satellite ||
                std::abs(Epoch::DiffSeconds(infos[j].startTime, infos[i].startTime)) >
                    tuning::SameArcTime)
                continue;
            Exclude(span(survivor) < span(j) ? std::exchange(survivor, j) : j);
        }
    }
}

/// Between receivers of two makers its phases are shifted from channel to channel, which integers
/// may take for cycles. Where the others suffice, GLONASS waits for the rounding.
void ARProblem::ExcludeGlonass()
{
    std::vector<int> glonass;
    int others = 0;
    for (int i = 0; i < infos.count(); ++i) {
        if (SatSys(infos[i].satellite) == SystemGlonass)
            glonass.push_back(i);
        else
            others += fixFlags[i] != NotFixed;
    }
    if (others >= tuning::EnoughWithoutGlonass)
        std::ranges::for_each(glonass, [this](int record) { Exclude(record); });
}

/// Returns whether it excluded any.
bool ARProblem::ExcludeLargeResidual()
{
    const double limit = tuning::DoubtfulArcFactor * std::max(rms, tuning::LeastRms);
    bool excluded = false;
    for (int i = 0; i < infos.count(); ++i) {
        if (fixFlags[i] != NotFixed && infos[i].rms[0] > limit) {
            Exclude(i);
            excluded = true;
        }
    }
    return excluded;
}

/// Returns false when a search failed.
bool ARProblem::DropLowElevation()
{
    if (!IsPositiveDefinite(m_qaa))
        return true;
    const int maxDrops = std::min(int(tuning::LargestDroppedShare * AmbiguityCount()),
                                  AmbiguityCount() - tuning::FewestAfterDropping);
    for (int drops = 0; drops < maxDrops && !PassesRatioTest(); ++drops) {
        const int lowest = LowestUndecided();
        if (lowest < 0)
            break;
        fixFlags[lowest] = NotFixed;
        if (!Search())
            return false;
    }
    return true;
}

/// Among the ambiguities on which the two best candidates disagree; -1 without one. Those of a
/// second frequency have no record, so they count as lying on the horizon and go first.
int ARProblem::LowestUndecided() const
{
    int lowest = -1;
    for (const int i : FixedIndices()) {
        if (m_candidates.best(i, 0) != m_candidates.second(i, 0) &&
            (lowest < 0 || infos[i].meanElevation < infos[lowest].meanElevation))
            lowest = i;
    }
    return lowest;
}

void ARProblem::RoundTheRest()
{
    const double tolerance =
        Mode() == ModeLw ? tuning::WideLaneRoundingTolerance : tuning::RoundingTolerance;
    for (int i = 0; i < AmbiguityCount(); ++i) {
        const double nearest = std::round(fixedAmb(i, 0));
        if (fixFlags[i] == NotFixed && std::abs(fixedAmb(i, 0) - nearest) < tolerance) {
            fixedAmb(i, 0) = nearest;
            fixFlags[i] = FixedByRounding;
        }
    }
}

/// First minus second frequency of every pair, in the order of the records.
ARProblem ARProblem::TransformToWideLane() const
{
    const int c = m_float.nCommon, pairs = infos.count();
    dMatrix difference(c + pairs, c + 2 * pairs);
    for (int i = 0; i < c + pairs; ++i) {
        difference(i, i) = 1;
        if (i >= c)
            difference(i, i + pairs) = -1;
    }
    AmbRstInfoList records = infos;
    for (AmbRstInfo& record : records) {
        record.mode = ModeLw;
        record.rms = {std::hypot(record.rms[0], record.rms[1]), 0};
    }
    return {m_threshold,
            {c, difference * m_float.x, difference * m_float.Q * difference.Transposed()},
            std::move(records)};
}

/// A fixed wide lane completes a pair of which one is fixed, and frees a pair that contradicts it.
void ARProblem::ApplyWideLane(const ARProblem& wideLane)
{
    for (const int first : wideLane.FixedIndices()) {
        const int second = first + infos.count();
        const double difference = wideLane.fixedAmb(first, 0);
        if (fixFlags[first] != NotFixed && fixFlags[second] != NotFixed) {
            if (std::abs(fixedAmb(first, 0) - fixedAmb(second, 0) - difference) >
                tuning::SameInteger)
                Exclude(first);
        } else if (fixFlags[first] != NotFixed) {
            fixedAmb(second, 0) = fixedAmb(first, 0) - difference;
            fixFlags[second] = FixedBySearch;
        } else if (fixFlags[second] != NotFixed) {
            fixedAmb(first, 0) = fixedAmb(second, 0) + difference;
            fixFlags[first] = FixedBySearch;
        }
    }
}

void ARProblem::ConditionOnFixed()
{
    const std::size_t c = m_float.nCommon;
    fixedCommon = m_float.x.SubMatrix(0, 0, c, 1);
    fixedCommonCov = m_float.Q.SubMatrix(0, 0, c, c);
    const std::vector<int> fixed = FixedIndices();
    if (fixed.empty())
        return;
    const dMatrix qac = m_float.Q.SubMatrix(c, 0, AmbiguityCount(), c).SelectRows(fixed);
    const dMatrix qaa = m_qaa.SelectRows(fixed).Transposed().SelectRows(fixed);
    const dMatrix gain = qac.Transposed() * Inverse(qaa);
    fixedCommon -= gain * (m_xa - fixedAmb).SelectRows(fixed);
    fixedCommonCov -= gain * qac;
}

} // namespace mostrane
