#include "tables/ControlPointTexts.h"

#include "FindRecord.h"
#include "gnss/ObservedNetwork.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

bool ConstraintsArePending(const GnssStateController& state)
{
    return state.pendingConstraints().horizontal || state.pendingConstraints().vertical;
}

} // namespace

bool ConstrainsHorizontally(const ControlPoint& point)
{
    return JqAlgorithm::Gnss::IsConstraint(point) && point.horizontal;
}

bool ConstrainsVertically(const ControlPoint& point)
{
    return JqAlgorithm::Gnss::IsConstraint(point) && point.vertical;
}

bool ConstrainsAnyComponent(const ControlPoint& point)
{
    return ConstrainsHorizontally(point) || ConstrainsVertically(point);
}

Triple PresentTarget(const GnssStateController& state, const ControlPoint& point)
{
    if (!point.hasComputedPlace && !point.hasComputedHeight)
        return point.target;
    Triple target = point.target;
    const auto& stations = state.controller().StationCoordinateRows(); // by name
    const auto station =
        std::ranges::lower_bound(stations, point.id, std::less(), &CoordinateRow::name);
    if (station == stations.end() || station->name != point.id)
        return target;
    if (point.hasComputedPlace && station->plane)
        std::ranges::copy(*station->plane, target.begin());
    if (point.hasComputedHeight && point.hasTargetHeight && station->targetHeight)
        target[2] = *station->targetHeight;
    return target;
}

QString ControlUseText(ControlPointUse use)
{
    switch (use) {
    case ControlPointUse::Weighted:
        return "带权约束";
    case ControlPointUse::Fixed:
        return "固定约束";
    case ControlPointUse::Check:
        return "仅检查";
    default:
        return "不参与";
    }
}

const ControlScreeningResult* CurrentScreening(const GnssStateController& state)
{
    const auto& controller = state.controller();
    return controller.HasCurrentScreening() && !ConstraintsArePending(state)
               ? &controller.ScreeningResult()
               : nullptr;
}

const ControlScreeningEntry* FindControlScreening(const GnssStateController& state,
                                                  const ControlPoint& point)
{
    const ControlScreeningResult* screening = CurrentScreening(state);
    if (!screening)
        return nullptr;
    return JqShared::FindRecord(screening->entries, &ControlScreeningEntry::name, point.id);
}

QString ScreeningMessage(const GnssStateController& state)
{
    const ControlScreeningResult& screening = state.controller().ScreeningResult();
    return screening.revision == state.controller().ObservationRevision()
               ? ToQString(screening.message)
               : QString();
}

QString ControlScreeningStatusText(const GnssStateController& state, const ControlPoint& point)
{
    if (ConstraintsArePending(state))
        return "正在更新选择…";
    if (!ConstrainsAnyComponent(point))
        return "不参与";
    if (const ControlScreeningResult* screening = CurrentScreening(state))
        return ScreeningStateText(*screening, FindControlScreening(state, point));
    return ScreeningMessage(state).isEmpty() ? "正在计算残差…" : "无法计算";
}

} // namespace DuVazuVa
