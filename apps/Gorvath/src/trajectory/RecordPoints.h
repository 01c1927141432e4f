#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// Solves a kinematic file once for all points that the request lists, since the few seconds on a
/// point don't fix by themselves. Each point gets a folder "point-<number>" with its own result, a
/// failure too. Returns the members of the asked one's, or throws the user's message.
QJsonObject SolveRecordPoints(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
