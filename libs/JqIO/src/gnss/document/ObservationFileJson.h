#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/document/JsonText.h"

#include <QJsonObject>

namespace JqIO::Gnss {

// Project documents and the worker's requests share this form.

QJsonObject ObservationFileToJson(const JqDomain::Gnss::ObservationFile& file);
void WriteObservationFile(const JsonTextWriter& member,
                          const JqDomain::Gnss::ObservationFile& file);

/// Throws for a file or occupation without identity, period or whole coordinates: it could be
/// written, but not read again.
void CheckObservationFile(const JqDomain::Gnss::ObservationFile& file);

/// Throws as that check does. A file with
/// occupations always reads as kinematic.
JqDomain::Gnss::ObservationFile ObservationFileFromJson(const QJsonObject& object);

} // namespace JqIO::Gnss
