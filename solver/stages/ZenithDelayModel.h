#pragma once

#include "stages/DoubleDifferences.h"

namespace mostrane {

/// The troposphere that the fixed Lc solution of a long baseline estimates for each span: a zenith
/// delay per station or their difference, and optionally two gradients. In every other solution it
/// has no parameters. The values live in the solver's zwdSpans.
class ZenithDelayModel {
public:
    static constexpr int MaxPerSpan = 4;
    using Partials = std::array<double, MaxPerSpan>;

    ZenithDelayModel(SolveData& data, int mode, bool withGradients);

    bool IsEstimated() const { return !m_parameters.empty(); }
    int PerSpan() const { return int(m_parameters.size()); }
    int SpanCount() const { return IsEstimated() ? m_spans.count() : 0; }
    /// Parameters are numbered span by span.
    int Count() const { return PerSpan() * SpanCount(); }
    /// -1 when nothing is estimated for the epoch.
    int SpanOf(int epochIndex) const;

    /// By the parameters of a span; zero beyond PerSpan().
    Partials PartialsOf(const DoubleDifference& row) const;
    /// What the present values of a span add to a double difference, in metres.
    double Delay(int span, const Partials& partials) const;
    void Apply(const kerv::dMatrix& increment, int firstRow);

    /// Zeroes the delays of the span whose rover minus base is largest, if no weather can do that.
    /// Returns that span, or -1.
    int ConstrainLargestZenithDelay();

private:
    SdZwdParaList& m_spans;
    bool m_perStation;
    bool m_withGradients;
    std::vector<double SdZwdPara::*> m_parameters;
};

} // namespace mostrane
