#include "lineedit/PickQuery.h"

#include "shell/ViewArea.h"

#include <algorithm>

namespace Terrolan {

double PickTolerance(double unitsPerPixel)
{
    return std::max(10 * unitsPerPixel, 0.5);
}

std::optional<PickQuery> BuildPlanarPickQuery(const ViewArea& views, QPointF position,
                                              double height)
{
    const auto& visibleExtent = views.hooks(ViewKind::Planar).visibleExtent;
    const auto extent = visibleExtent ? visibleExtent() : std::nullopt;
    const QSize pixels = views.window(ViewKind::Planar)->size();
    if (!extent || pixels.isEmpty())
        return std::nullopt;
    const double eastPerPixel = extent->Width() / pixels.width();
    const double northPerPixel = extent->Height() / pixels.height();
    return PickQuery{{extent->minX + eastPerPixel * position.x(),
                      extent->maxY - northPerPixel * position.y(), height},
                     PickTolerance(std::max(eastPerPixel, northPerPixel))};
}

} // namespace Terrolan
