#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// The operation "cache-import": turns observation and navigation files into one database each,
/// several at a time. Returns the members of its result, which also names the files that couldn't
/// be read. Throws only what concerns all of them.
QJsonObject ConvertToCaches(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
