#pragma once

#include "gnss/import/ImportSteps.h"

// Observation and navigation files are processed only through their caches: assets named after the
// source's SHA-256 and its decoder. Both functions throw the user's message, perhaps half way, so
// give them a working copy.
namespace JqService::Gnss {

/// Reads changed sources again, and has the worker build every cache that is missing, damaged or
/// outdated. Sources in `known` were just hashed and aren't hashed again. A source that can't be
/// used is returned, and keeps the cache that it had.
SourceFailures UpdateObservationCaches(JqDomain::Gnss::Project& project, const Fingerprints& known,
                                       const ImportReporter& reporter);

/// Checks every block of the stored caches, without a look at any source. The status of a file
/// whose cache is missing, damaged or too old says so (HasDamagedCache).
void VerifyObservationCaches(JqDomain::Gnss::Project& project, const ImportReporter& reporter);

} // namespace JqService::Gnss
