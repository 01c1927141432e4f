#pragma once

#include "gnss/BaselineTaskRecords.h"
#include "gnss/document/JsonText.h"

#include <QJsonArray>

namespace JqIO::Gnss {

QJsonArray
ObservationSelectionsToJson(const std::vector<JqDomain::Gnss::ObservationSelection>& selections);

/// Writes them as the member "observationSelections".
void WriteObservationSelections(
    const JsonTextWriter& member,
    const std::vector<JqDomain::Gnss::ObservationSelection>& selections);

/// Throws unless every member has its type and the list passes ValidateObservationSelections.
std::vector<JqDomain::Gnss::ObservationSelection>
ObservationSelectionsFromJson(const QJsonArray& array);

} // namespace JqIO::Gnss
