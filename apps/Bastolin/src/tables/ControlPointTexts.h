#pragma once

#include "window/GnssStateController.h"

// What the control page and the property panel say about a control point.
namespace DuVazuVa {

/// Weighted or fixed, with that component switched on.
bool ConstrainsHorizontally(const JqDomain::Gnss::ControlPoint& point);
bool ConstrainsVertically(const JqDomain::Gnss::ControlPoint& point);
bool ConstrainsAnyComponent(const JqDomain::Gnss::ControlPoint& point);

/// What the program has computed for a control point is shown grey, with this tool tip.
inline constexpr char ComputedValueTip[] =
    "由程序算出，随自由网更新，不参与约束和求参数。有已知值时请在属性里填写；没有已知 X、Y 的点，"
    "手工定权后按现在的经纬度和大地高固定";

/// The point's target, with what its station has now in place of computed values.
JqDomain::Gnss::Triple PresentTarget(const GnssStateController& state,
                                     const JqDomain::Gnss::ControlPoint& point);

QString ControlUseText(JqDomain::Gnss::ControlPointUse use);

/// Null unless it is current and no header click on 平控 or 高控 waits.
const JqDomain::Gnss::ControlScreeningResult* CurrentScreening(const GnssStateController& state);
/// The point's entry in that screening, or null.
const JqDomain::Gnss::ControlScreeningEntry*
FindControlScreening(const GnssStateController& state, const JqDomain::Gnss::ControlPoint& point);
/// That of the screening of the present inputs, also of a failed one; empty while there is none.
QString ScreeningMessage(const GnssStateController& state);
QString ControlScreeningStatusText(const GnssStateController& state,
                                   const JqDomain::Gnss::ControlPoint& point);

} // namespace DuVazuVa
