#pragma once

#include "gnss/Project.h"

#include <string>

namespace JqService::Gnss {

/// Takes the antenna and precise files that the settings name into the project. Returns the first
/// error, or an empty text.
[[nodiscard]] std::string
CacheProcessingAttachments(JqDomain::Gnss::Project& project,
                           const JqDomain::Gnss::ProcessingSettings& settings);

} // namespace JqService::Gnss
