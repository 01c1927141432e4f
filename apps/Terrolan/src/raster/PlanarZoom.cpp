#include "raster/PlanarZoom.h"

#include "planar/OsgPlanarWidget.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

namespace {

double LongerSide(const MapExtent& extent)
{
    return std::max(extent.Width(), extent.Height());
}

void AnnounceMove(WorkbenchContext& context)
{
    context.views.bringToFront(ViewKind::Planar);
    context.views.reportCameraMoved(ViewKind::Planar);
}

} // namespace

bool IsSpeckIn(const MapExtent& all, const MapExtent& layer)
{
    return LongerSide(all) > 100 * LongerSide(layer);
}

void ZoomToPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label)
{
    context.views.view<OsgPlanarWidget>().fitExtent(extent);
    AnnounceMove(context);
    context.messages.appendLog(QString("已缩放至图层位置：%1").arg(label));
}

void ShowLoadedPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label)
{
    auto& view = context.views.view<OsgPlanarWidget>();
    if (IsSpeckIn(view.scene().dataExtent().value_or(extent), extent)) {
        view.fitExtent(extent);
        context.messages.appendLog(
            QString("其他图层相距很远或范围很大，视图只显示新图层：%1").arg(label));
    } else {
        view.zoomToFullExtent();
    }
    AnnounceMove(context);
}

} // namespace Terrolan
