#pragma once

#include "gnss/ProcessingSettings.h"

#include <QJsonObject>

namespace JqIO::Gnss {

QJsonObject ProcessingSettingsToJson(const JqDomain::Gnss::ProcessingSettings& settings);

/// An empty object gives the defaults, and options that it doesn't name keep theirs. Throws for
/// another engine or template and for unknown options. Automatic screening always reads as on.
JqDomain::Gnss::ProcessingSettings ProcessingSettingsFromJson(const QJsonObject& object);

} // namespace JqIO::Gnss
