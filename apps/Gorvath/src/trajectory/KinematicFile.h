#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// Solves the way of a moving receiver. Returns the members of the result, or throws the user's
/// message.
QJsonObject SolveKinematicFile(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
