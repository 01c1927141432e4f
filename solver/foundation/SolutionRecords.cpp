#include "foundation/SolutionRecords.h"

namespace mostrane {
namespace {

template <class List>
const auto& Newest(const List& results, int mode)
{
    int index = results.count() - 1;
    while (index >= 0 && results[index].mode != mode)
        --index;
    return results[index];
}

} // namespace

void DoubleDifferenceResult::RefreshResidualStatistics()
{
    for (AmbRstInfo& ambiguity : ambiguities) {
        const Residual& series = residuals.Find(ambiguity.satellite);
        for (const int frequency : {0, 1}) {
            const SpanStatistics span =
                ResidualStats(series, frequency, ambiguity.startTime, ambiguity.endTime);
            ambiguity.mean[frequency] = span.mean;
            ambiguity.stdDev[frequency] = span.stdDev;
            ambiguity.rms[frequency] = span.rms;
        }
    }
}

const SolveResultFixed& ResultManage::GetFixedResult(int wantedMode) const
{
    return Newest(fixedResults, wantedMode);
}

} // namespace mostrane
