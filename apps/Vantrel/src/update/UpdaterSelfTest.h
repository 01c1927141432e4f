#pragma once

namespace Vantrel {

/// Checks paths, versions and manifests, then plans, installs and rolls back in a temporary folder.
/// Needs no display and no network. Returns 0, or 60 to 66 for the stage that failed.
int RunUpdaterSelfTest();

} // namespace Vantrel
