#pragma once

#include "gnss/import/ImportSteps.h"

#include <QJsonArray>

namespace JqService::Gnss {

/// Asset id -> the user's reason.
using AssetFailures = std::map<std::string, std::string>;

/// Has the worker build one cache for each job, and enters them among the project's independent
/// caches; their folder lasts as long as a copy of the project does. Returns the sources that it
/// couldn't read, and throws the user's message when the whole run fails. What the worker says of
/// failures also goes into "logs/import-errors.log".
AssetFailures RunCacheImport(JqDomain::Gnss::Project& project, const QJsonArray& jobs,
                             const ImportReporter& reporter);

} // namespace JqService::Gnss
