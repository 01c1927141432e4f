#pragma once

#include "gnss/BaselineTaskRecords.h"
#include "gnss/ObservationRecords.h"

#include <QJsonObject>

namespace Gorvath {

/// What a request says of a kinematic file and its base.
struct TrajectoryTask {
    /// Refers to the request. Throws the user's message for a task that can't be solved.
    explicit TrajectoryTask(const QJsonObject& request);

    const QJsonObject& request;
    JqDomain::Gnss::ObservationFile base;
    JqDomain::Gnss::ObservationFile rover;
    JqDomain::Gnss::ProcessingSettings settings;
    std::vector<JqDomain::Gnss::ObservationSelection> selections;

    /// Of a setting that is a number.
    double Option(const char* key) const;
    /// What the ratio of a fixed epoch has reached.
    double RatioThreshold() const { return Option("pos2-arthres"); }
};

} // namespace Gorvath
