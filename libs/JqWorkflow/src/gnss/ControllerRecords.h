#pragma once

#include "gnss/Project.h"
#include "gnss/QualityCheckRecords.h"
#include "gnss/TrajectoryRecords.h"

#include <memory>
#include <optional>

namespace JqWorkflow {

/// Never changed once made, so a job may keep it while the controller moves on.
using SharedQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

/// A project that a job has read and checked. For a preview, `success` and `project` are enough.
struct [[nodiscard]] OpenedProject {
    bool success = false;
    bool canceled = false;
    std::string message{};
    JqDomain::Gnss::Project project{};
    SharedQuality observationQuality{}; // null stands for empty checks
    SharedQuality processingQuality{};
    std::vector<JqDomain::Gnss::PpkTrajectory> trajectories{}; // for the window to take
};

/// Switches for all control points at once. One without a value is left as each point has it.
struct ControlConstraintBatch {
    std::optional<bool> horizontal{};
    std::optional<bool> vertical{};
    std::optional<bool> targetHorizontal{};
    std::optional<bool> targetVertical{};

    bool IsEmpty() const
    {
        return !horizontal && !vertical && !targetHorizontal && !targetVertical;
    }

    /// A switched constraint makes the point weighted, or excluded when neither is left.
    void ApplyTo(JqDomain::Gnss::ControlPoint& point) const;
};

enum class CoordinateExportKind { Stations = 0, PpkPoints = 1 };

} // namespace JqWorkflow
