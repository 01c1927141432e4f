#include "vector/MapSystem.h"

#include "PlaneDeclaration.h"
#include "osgb/OsgbDatasetIndexService.h"
#include "pointcloud/LasConversionService.h"
#include "raster/DomCoordinateTransformer.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

namespace {

/// Empty when the layer's file doesn't say, or there are several.
std::string DeclaredSystemOf(const LayerId& layer)
{
    const std::string path = layer.source.toStdString();
    switch (layer.kind) {
    case LayerKind::Dom:
    case LayerKind::Dsm:
        return DeVozIO::DomCoordinateTransformer::DeclaredSystem(path);
    case LayerKind::Osgb:
        return DeVozService::OsgbDatasetIndexService::loadIndex(layer.source).index.srs;
    case LayerKind::Las: {
        std::string system;
        const auto read = [&] {
            system = DeVozService::LasConversionService::DeclaredSystem(path);
        };
        return JqShared::Attempt(nullptr, read) ? system : "";
    }
    default:
        return {};
    }
}

} // namespace

std::string SystemOfMap(const WorkbenchContext& context, ViewKind map)
{
    for (const LayerTreeEntry& layer : context.layers.entries(map))
        if (const std::string system = layer.visible ? DeclaredSystemOf(layer.id) : "";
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
