#pragma once

#include "gnss/ProcessingSettings.h"
#include "gnss/document/JsonText.h"

#include <QJsonObject>

namespace JqIO::Gnss {

QJsonObject ProcessingSettingsToJson(const JqDomain::Gnss::ProcessingSettings& settings);
void WriteProcessingSettings(const JsonTextWriter& member,
                             const JqDomain::Gnss::ProcessingSettings& settings);

/// Throws for another engine or template and for unknown options: they could be written, but not
/// read again.
void CheckProcessingSettings(const JqDomain::Gnss::ProcessingSettings& settings);

/// An empty object gives the defaults, and options that it doesn't name keep theirs. Throws as
/// that check does. Automatic screening always reads as on.
JqDomain::Gnss::ProcessingSettings ProcessingSettingsFromJson(const QJsonObject& object);

} // namespace JqIO::Gnss
