#pragma once

namespace Terrolan {

class ViewArea;

/// Makes the three views and ties their callbacks to the view area.
void AddWorkbenchViews(ViewArea& views);

} // namespace Terrolan
