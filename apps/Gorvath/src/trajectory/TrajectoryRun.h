#pragma once

#include "baseline/CommonEpochs.h"
#include "gnss/BaselineTaskRecords.h"
#include "gnss/ObservationRecords.h"
#include "trajectory/SolvedEpochs.h"
#include "worker/Exchange.h"

namespace Gorvath {

/// What a request says of a kinematic file and its base.
struct TrajectoryTask {
    explicit TrajectoryTask(const QJsonObject& request);

    const QJsonObject& request;
    JqDomain::Gnss::ObservationFile base;
    JqDomain::Gnss::ObservationFile rover;
    JqDomain::Gnss::ProcessingSettings settings;
    std::vector<JqDomain::Gnss::ObservationSelection> selections;

    /// What the ratio of a fixed epoch has reached.
    double RatioThreshold() const;
};

struct Trajectory {
    std::vector<SolvedEpoch> epochs; // never empty
    int observedEpochs = 0;          // of the rover
    QString configuration;
};

/// Where the rover's antenna was at each of its epochs in the period. Leaves "trajectory.pos",
/// "solution.pos" and "effective.conf" in the exchange folder, or throws the user's message.
Trajectory SolveTrajectory(const TrajectoryTask& task, Period period, Exchange& exchange);

/// The name and version of the program behind it.
inline constexpr char TrajectoryEngine[] = "RTKLIB 2.4.3 b34";

} // namespace Gorvath
