#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// Solves the vector from the base's mark to the rover's, and leaves its residual plot and
/// "effective.conf" in the exchange folder. Returns the members of the result, for a float solution
/// too, or throws the user's message.
QJsonObject SolveStaticBaseline(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
