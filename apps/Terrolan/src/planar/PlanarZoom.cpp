#include "planar/PlanarZoom.h"

#include "planar/OsgPlanarWidget.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

void ZoomToPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label)
{
    context.views.bringToFront(ViewKind::Planar);
    context.views.view<OsgPlanarWidget>().fitExtent(extent);
    context.views.reportCameraMoved(ViewKind::Planar);
    context.messages.appendLog(QString("已缩放至图层位置：%1").arg(label));
}

} // namespace Terrolan
