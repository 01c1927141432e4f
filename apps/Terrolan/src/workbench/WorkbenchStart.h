#pragma once

namespace Terrolan {

/// Names the application, points the geodata libraries at the data beside the program and opens
/// the file log. Before any thread starts.
void PrepareWorkbenchProcess();

} // namespace Terrolan
