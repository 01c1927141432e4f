#pragma once

#include "gnss/Project.h"

#include <optional>
#include <string>

namespace JqAlgorithm::Gnss {

/// The user's message for the first fault, or an empty text.
std::string ValidateProcessingSettings(const JqDomain::Gnss::ProcessingSettings& settings);

/// The task's own settings if it has any, else the project's.
inline const JqDomain::Gnss::ProcessingSettings&
EffectiveProcessingSettings(const JqDomain::Gnss::Project& project,
                            const JqDomain::Gnss::BaselineTask& task)
{
    return task.hasOwnSettings ? task.processingSettings : project.processingSettings;
}

/// The seconds between the epochs that are used: the settings', or 10 when they name none.
inline double IntervalFloor(const JqDomain::Gnss::ProcessingSettings& settings)
{
    return settings.interval > 0 ? settings.interval : 10;
}

/// The finite number that the value of an option stands for.
std::optional<double> OptionNumber(const std::string& value);

} // namespace JqAlgorithm::Gnss
