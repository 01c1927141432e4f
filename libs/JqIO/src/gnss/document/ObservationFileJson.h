#pragma once

#include "gnss/ObservationRecords.h"

#include <QJsonObject>

namespace JqIO::Gnss {

/// The form that project documents and the worker's requests share.
QJsonObject ObservationFileToJson(const JqDomain::Gnss::ObservationFile& file);

/// Throws for a file or occupation without identity, period or whole coordinates. A file with
/// occupations always reads as kinematic.
JqDomain::Gnss::ObservationFile ObservationFileFromJson(const QJsonObject& object);

} // namespace JqIO::Gnss
