#pragma once

namespace Terrolan {

struct WorkbenchContext;

/// Binds the commands that belong to no controller.
void bindWindowCommands(WorkbenchContext& context);

} // namespace Terrolan
