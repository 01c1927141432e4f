#pragma once

#include "gnss/Project.h"
#include "gnss/document/JsonText.h"

#include <QJsonObject>

/// The "processing" member of the project JSON. The worker's requests use the same forms for
/// files, settings and selections. Writing never fails. Reading is lenient (a member that is
/// missing or of another type is empty, 0 or false) but throws the user's message for what the
/// program could not work with. Paths pass through unchanged. No state: any thread may call.
namespace JqIO::Gnss {

void WriteProcessingDocument(const JsonTextWriter& member, const JqDomain::Gnss::Project& project);

/// Throws what reading would throw, if these records were written.
void CheckProcessingRecords(const JqDomain::Gnss::Project& project);

/// Needs `project.history` read first: older documents keep only there which baselines the user
/// switched by hand. After a failure the project is partly filled and must be dropped.
void ReadProcessingDocument(const QJsonObject& processing, JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
