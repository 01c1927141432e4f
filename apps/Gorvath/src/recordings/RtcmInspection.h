#pragma once

#include "worker/Exchange.h"

namespace Gorvath {

/// The operation "rtcm-inspect": finds the day of an RTCM 3 recording, and describes it. Returns
/// the members of its result, or throws the user's message.
QJsonObject InspectRtcmRecording(const QJsonObject& request, Exchange& exchange);

} // namespace Gorvath
