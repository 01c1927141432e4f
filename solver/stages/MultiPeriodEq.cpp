#include "stages/MultiPeriodEq.h"

namespace mostrane {

using kerv::dMatrix;

int MultiPeriodEq::ParamCount() const
{
    int count = localCommon;
    for (const PeriodEquations& period : periods)
        count += int(period.normal.Rows()) - localCommon;
    return count;
}

void MultiPeriodEq::Solve()
{
    const std::size_t c = localCommon;
    dMatrix reducedNormal(c, c), reducedRhs(c, 1);
    for (PeriodEquations& period : periods) {
        const std::size_t a = period.normal.Rows() - c;
        const dMatrix nac = period.normal.SubMatrix(c, 0, a, c);
        period.periodAmbInverse = Inverse(period.normal.SubMatrix(c, c, a, a));
        period.periodCross = period.periodAmbInverse * nac * -1;
        const dMatrix elimination = period.periodCross.Transposed();
        reducedNormal += period.normal.SubMatrix(0, 0, c, c) + elimination * nac;
        reducedRhs +=
            period.rhs.SubMatrix(0, 0, c, 1) + elimination * period.rhs.SubMatrix(c, 0, a, 1);
    }
    qCommon = Inverse(reducedNormal);

    const dMatrix common = qCommon * reducedRhs;
    for (PeriodEquations& period : periods) {
        const std::size_t a = period.normal.Rows() - c;
        period.increment = dMatrix(c + a, 1);
        period.increment.SetSubMatrix(0, 0, common);
        period.increment.SetSubMatrix(c, 0,
                                      period.periodAmbInverse * period.rhs.SubMatrix(c, 0, a, 1) +
                                          period.periodCross * common);
    }
}

double MultiPeriodEq::ReduceWeightedSum(double sum, dMatrix NormalEquations::*rightSide) const
{
    for (const PeriodEquations& period : periods)
        sum -= ((period.*rightSide).Transposed() * period.increment)(0, 0);
    return std::max(sum, 1e-12);
}

FloatEstimate MultiPeriodEq::PeriodFloatSolution(const PeriodEquations& period) const
{
    const std::size_t c = localCommon, size = period.normal.Rows();
    const dMatrix qac = period.periodCross * qCommon;
    dMatrix Q(size, size);
    Q.SetSubMatrix(0, 0, qCommon);
    Q.SetSubMatrix(c, 0, qac);
    Q.SetSubMatrix(0, c, qac.Transposed());
    Q.SetSubMatrix(c, c, period.periodAmbInverse + qac * period.periodCross.Transposed());
    return {localCommon, period.x0 + period.increment, std::move(Q)};
}

AmbRstInfoList MultiPeriodEq::PeriodInfos(const PeriodEquations& period) const
{
    AmbRstInfoList infos;
    for (const int index : period.ambInfoIndex)
        infos.push_back(ambInfos[index]);
    return infos;
}

} // namespace mostrane
