#include "vector/MapSystem.h"

#include "PlaneDeclaration.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

std::string SystemOfMap(const WorkbenchContext& context, ViewKind map)
{
    for (const LayerTreeEntry& layer : context.layers.entries(map))
        if (const std::string system = layer.visible ? context.layers.systemOf(layer.id) : "";
            !system.empty())
            return system;
    return {};
}

QString UtmNote(const WorkbenchContext& context, ViewKind map)
{
    const int zone = DeVozIO::DeclaredUtmZone(SystemOfMap(context, map));
    return zone ? QString("坐标在 UTM %1 带，不是高斯平面坐标").arg(zone) : QString();
}

} // namespace Terrolan
