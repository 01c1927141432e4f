#pragma once

namespace Terrolan {

struct Controllers;
struct WorkbenchContext;

/// Has the planar and the projected view say how to fill them, while they show no layer, no merge
/// and no line being drawn. A hint is a small window on top of its view, so `captureImage` doesn't
/// see it, and the mouse goes through it.
void AddEmptyViewHints(WorkbenchContext& context, const Controllers& controllers);

} // namespace Terrolan
