#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/adjustment/NetworkInput.h"

namespace JqAlgorithm::Gnss {

/// The controls as an adjustment takes them. What the program computed for a station, its position
/// or its place on the plane, may be metres off: it holds a network only where nothing is known.
std::vector<JqDomain::Gnss::ControlPoint> HoldingControls(const NetworkInput& input);

/// Names the controls that hold less in a constrained adjustment than `given` says, and why.
std::vector<std::string>
DescribeReleasedControls(std::span<const JqDomain::Gnss::ControlPoint> given,
                         std::span<const JqDomain::Gnss::ControlPoint> holding,
                         JqDomain::Gnss::AdjustmentMode mode);

/// Says so in the message of a failed result: they may be what it lacks.
template <class Result>
void BlameReleasedControls(const std::vector<std::string>& released, Result& result)
{
    for (const std::string& note : released)
        if (!result.valid && !result.canceled)
            result.message += "。" + note;
}

} // namespace JqAlgorithm::Gnss
