#pragma once

namespace Terrolan {

struct WorkbenchContext;

/// Binds the commands that belong to no controller.
void BindWindowCommands(WorkbenchContext& context);

} // namespace Terrolan
