#pragma once

namespace Terrolan {

class ViewArea;

/// Makes the three views and ties their callbacks to the view area.
void addWorkbenchViews(ViewArea& views);

} // namespace Terrolan
