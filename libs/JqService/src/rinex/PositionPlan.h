#pragma once

#include "rinex/RinexRecords.h"

namespace JqService {

/// An observation file with the point name and antenna height that its user gave it.
struct NamedObservation {
    JqDomain::RinexObservationInfo file;
    std::string pointName;
    std::string antennaHeight; // as typed
};

struct PositionPlan {
    std::vector<JqDomain::PositionUpdateItem> items;
    std::vector<std::string> leftOut; // why, one for each file
    std::vector<std::string> doubts;  // about items
};

/// Which position each file is to state: its control point's, or `atPhaseCentre` the one that lies
/// the antenna height above it.
PositionPlan PlanPositions(const std::vector<JqDomain::RinexControlPoint>& points,
                           const std::vector<NamedObservation>& observations, bool atPhaseCentre);

/// Whether the file's header states another position than the control points of its name.
bool ContradictsControlPoint(const std::vector<JqDomain::RinexControlPoint>& points,
                             const NamedObservation& observation);

} // namespace JqService
