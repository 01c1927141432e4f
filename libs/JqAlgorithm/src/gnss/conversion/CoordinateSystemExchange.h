#pragma once

#include "coordinates/T47Records.h"
#include "gnss/Project.h"

// A project's source ellipsoid and target system as a T47 parameter set, and back.
namespace JqAlgorithm::Gnss {

/// The first fault of either as a sentence for the user, or an empty text. The target system
/// needn't be configured.
std::string ValidateCoordinateSettings(const JqDomain::Gnss::Project& project);

/// What the set doesn't hold stays as it is. Throws the user's message and then changes nothing.
void ApplyT47Settings(const JqDomain::T47ParameterSet& set, JqDomain::Gnss::Project& project);

/// Throws the user's message.
JqDomain::T47ParameterSet MakeT47Settings(const JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss
