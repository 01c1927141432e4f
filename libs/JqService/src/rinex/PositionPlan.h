#pragma once

#include "coordinates/CoordinateRecords.h"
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
    bool lacksPoints = true;          // no file has a control point of its name
    std::vector<std::string> doubts;  // about items
};

/// Which position each file is to state: its control point's, or `atPhaseCentre` the one that lies
/// the antenna height above it.
PositionPlan PlanPositions(const std::vector<JqDomain::RinexControlPoint>& points,
                           const std::vector<NamedObservation>& observations, bool atPhaseCentre);

/// Geocentric.
JqDomain::UCoordinatePoint PositionOf(const JqDomain::PositionUpdateItem& item);

/// Why the file's header doesn't state the position that it is to state. Empty when it does, or
/// when there are no control points at all.
std::string DescribeOtherPosition(const std::vector<JqDomain::RinexControlPoint>& points,
                                  const NamedObservation& observation, bool atPhaseCentre);

} // namespace JqService
