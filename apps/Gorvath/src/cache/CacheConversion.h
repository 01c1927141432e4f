#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// The operation "cache-import": turns RINEX files into one database each, several at a time.
/// Returns the members of its result, or throws the user's message.
QJsonObject ConvertToCaches(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
