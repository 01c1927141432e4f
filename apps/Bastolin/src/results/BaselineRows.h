#pragma once

#include "tables/TableContent.h"
#include "window/GnssStateController.h"

// What the baseline table says.
namespace DuVazuVa {

namespace BaselineColumn {
enum : int {
    Id,
    Enabled,
    From,
    To,
    Mode,
    Start,
    End,
    Duration,
    Solution,
    Status,
    Ratio,
    Rms,
    Distance,
    Height,
    Delta,             // X, Y, Z
    Sigma = Delta + 3, // X, Y, Z
    Length = Sigma + 3,
    Residual, // X, Y, Z
    Limit = Residual + 3,
    Count,
};
} // namespace BaselineColumn

/// The project's baselines, then the tasks that have none.
std::vector<TableRow> MakeBaselineRows(const GnssStateController& state);

/// Writes into a row what its task says, and what the run that is going on says about the task.
void MergeTask(TableRow& row, const GnssStateController& state,
               const JqDomain::Gnss::BaselineTask& task,
               const JqDomain::Gnss::ObservationFile* rover);

} // namespace DuVazuVa
