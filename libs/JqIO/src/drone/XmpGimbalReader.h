#pragma once

#include "drone/DjiFlightRecords.h"

#include <QString>

#include <string_view>

namespace JqIO {

/// Camera model, gimbal angles and place from the XMP packet of a JPEG photo, and its time from
/// Exif; only the file's head is read. Whatever goes wrong leaves `valid` false. Any thread may
/// call.
JqDomain::DjiGimbalAngles ReadXmpGimbalAngles(const QString& photoPath);

/// The value of the first name="value" in the packet, or an empty text.
std::string_view XmpAttributeValue(std::string_view packet, std::string_view name);

} // namespace JqIO
