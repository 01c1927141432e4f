#pragma once

#include "window/GnssStateController.h"

// What the control page and the property panel say about a control point.
namespace DuVazuVa {

/// Weighted or fixed, with that component switched on.
bool ConstrainsHorizontally(const JqDomain::Gnss::ControlPoint& point);
bool ConstrainsVertically(const JqDomain::Gnss::ControlPoint& point);
bool ConstrainsAnyComponent(const JqDomain::Gnss::ControlPoint& point);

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
