#pragma once

#include "stages/Lambda.h"
#include "stages/MultiPeriodEq.h"

namespace mostrane {

enum FixFlag : int { NotFixed, FixedBySearch, FixedByRounding, FixedByHalfCycleSearch };

/// The ambiguities of one period on their way to integers. Doubtful ones are left out of the
/// search, and a few more until the ratio test passes; those are then rounded where the others put
/// them near an integer.
class ARProblem {
public:
    /// One record per ambiguity, in mode L1L2 per pair. A threshold of 0 or less means the usual
    /// one.
    ARProblem(double ratioThreshold, FloatEstimate estimate, AmbRstInfoList records);

    double rms = NoResidual; // of the float solution; ambiguities far above it are doubtful
    bool halfCycleAllowed = false;

    /// False when there are too few or too many ambiguities, or a search failed;
    /// nothing is fixed then. True also when the best integers did not pass the ratio test.
    bool Resolve();

    bool IsAccepted() const { return m_accepted; }

    // The outcome.
    AmbRstInfoList infos;
    double ratio = 1; // at most 99
    std::vector<FixFlag> fixFlags;
    kerv::dMatrix fixedAmb;                    // float values where the flag is NotFixed
    kerv::dMatrix fixedCommon, fixedCommonCov; // given the integers; only when accepted

private:
    int Mode() const { return infos[0].mode; }
    int AmbiguityCount() const { return int(fixFlags.size()); }
    bool PassesRatioTest() const { return ratio > m_threshold; }
    std::vector<int> FixedIndices() const;

    bool PartialFix();
    bool FullFixHalfCycle();
    bool Search();
    void Exclude(int record);
    void ExcludeMarkedAndLow();
    void RemoveOverlappingArcs();
    void ExcludeGlonass();
    bool ExcludeLargeResidual();
    bool DropLowElevation();
    int LowestUndecided() const;

    void RoundTheRest();
    ARProblem TransformToWideLane() const;
    void ApplyWideLane(const ARProblem& wideLane);
    void ConditionOnFixed();

    double m_threshold;
    FloatEstimate m_float;
    kerv::dMatrix m_xa, m_qaa;      // the ambiguities' part of it
    IntegerCandidates m_candidates; // of the last search
    bool m_accepted = false;
};

} // namespace mostrane
