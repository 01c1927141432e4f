#pragma once

#include "drone/DjiFlightRecords.h"

#include <QString>

#include <string_view>

namespace JqIO {

/// Camera model and gimbal angles from the XMP packet of a JPEG photo; only the file's head is
/// read. Whatever goes wrong leaves `valid` false. Any thread may call.
JqDomain::DjiGimbalAngles ReadXmpGimbalAngles(const QString& photoPath);

/// The value of the first name="value" in the packet, or an empty text.
std::string_view XmpAttributeValue(std::string_view packet, std::string_view name);

} // namespace JqIO
