#pragma once

#include "FindRecord.h"
#include "tables/ControlPointTexts.h"

namespace DuVazuVa {

/// A column of check boxes in the control table.
struct SwitchColumn {
    int column;
    const char* name;
    bool ofTarget; // only points with this target coordinate have it
    bool horizontal;
    std::optional<bool> JqWorkflow::ControlConstraintBatch::*pending;

    bool appliesTo(const JqDomain::Gnss::ControlPoint& point) const
    {
        return !ofTarget || (point.hasTarget && (horizontal || point.hasTargetHeight));
    }
    bool isOn(const JqDomain::Gnss::ControlPoint& point) const
    {
        if (ofTarget)
            return point.hasTarget && (horizontal ? point.targetHorizontal : point.targetVertical);
        return horizontal ? ConstrainsHorizontally(point) : ConstrainsVertically(point);
    }
};

inline constexpr SwitchColumn SwitchColumns[] = {
    {1, "水平约束", false, true, &JqWorkflow::ControlConstraintBatch::horizontal},
    {2, "高程约束", false, false, &JqWorkflow::ControlConstraintBatch::vertical},
    {6, "目标平面", true, true, &JqWorkflow::ControlConstraintBatch::targetHorizontal},
    {7, "目标高程", true, false, &JqWorkflow::ControlConstraintBatch::targetVertical},
};

/// Null for any other column.
inline const SwitchColumn* FindSwitch(int column)
{
    return JqShared::FindRecord(SwitchColumns, &SwitchColumn::column, column);
}

} // namespace DuVazuVa
