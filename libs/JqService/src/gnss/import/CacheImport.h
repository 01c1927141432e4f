#pragma once

#include "gnss/import/ImportSteps.h"

#include <QJsonArray>

namespace JqService::Gnss {

/// Has the worker build one cache for each job, and enters them among the project's independent
/// caches; their folder lasts as long as a copy of the project does. Throws the user's message.
/// What the worker says of a failure also goes into "logs/import-errors.log".
void RunCacheImport(JqDomain::Gnss::Project& project, const QJsonArray& jobs,
                    const ImportReporter& reporter);

} // namespace JqService::Gnss
