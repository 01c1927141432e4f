#include "stages/ZenithDelayModel.h"

namespace mostrane {

ZenithDelayModel::ZenithDelayModel(SolveData& data, int mode, bool withGradients)
    : m_spans(data.zwdSpans), m_perStation(data.twoStationFlag), m_withGradients(withGradients)
{
    if (mode != ModeLc || !data.zenithDelayEstimation)
        return;
    if (m_perStation)
        m_parameters = {&SdZwdPara::roverDelay, &SdZwdPara::baseDelay};
    else
        m_parameters = {&SdZwdPara::differencedDelay};
    if (withGradients) {
        m_parameters.push_back(&SdZwdPara::northGradient);
        m_parameters.push_back(&SdZwdPara::eastGradient);
    }
}

int ZenithDelayModel::SpanOf(int epochIndex) const
{
    int span = SpanCount() - 1;
    while (span >= 0 &&
           (epochIndex < m_spans[span].firstEpoch || epochIndex > m_spans[span].lastEpoch))
        --span;
    return span;
}

ZenithDelayModel::Partials ZenithDelayModel::PartialsOf(const DoubleDifference& row) const
{
    const SatModel &own = row.own.model, &reference = row.reference->model;
    Partials partials{};
    auto next = partials.begin();
    *next++ = own.roverWetMapping - reference.roverWetMapping;
    if (m_perStation)
        *next++ = reference.baseWetMapping - own.baseWetMapping;
    if (m_withGradients) {
        *next++ = own.northGradientMapping - reference.northGradientMapping;
        *next++ = own.eastGradientMapping - reference.eastGradientMapping;
    }
    return partials;
}

double ZenithDelayModel::Delay(int span, const Partials& partials) const
{
    double delay = 0;
    for (int i = 0; i < PerSpan(); ++i)
        delay += partials[i] * m_spans[span].*m_parameters[i];
    return delay;
}

void ZenithDelayModel::Apply(const kerv::dMatrix& increment, int firstRow)
{
    for (int i = 0; i < Count(); ++i)
        m_spans[i / PerSpan()].*m_parameters[i % PerSpan()] += increment(firstRow + i, 0);
}

int ZenithDelayModel::ConstrainLargestZenithDelay()
{
    int worst = -1;
    double largest = tuning::LargestDelayDifference;
    for (int span = 0; span < SpanCount(); ++span) {
        const SdZwdPara& values = m_spans[span];
        const double size =
            std::abs(m_perStation ? values.roverDelay - values.baseDelay : values.differencedDelay);
        if (size > largest) {
            largest = size;
            worst = span;
        }
    }
    if (worst >= 0)
        m_spans[worst].roverDelay = m_spans[worst].baseDelay = m_spans[worst].differencedDelay = 0;
    return worst;
}

} // namespace mostrane
