#include "layers/GlobeLayerOrder.h"

#include "imagery/ImagerySource.h"

namespace Terrolan {

QString GlobeSceneLayerName(const LayerId& id)
{
    if (id.kind == LayerKind::Terrain)
        return "__local_jqt_elevation:" + id.source;
    if (id.kind != LayerKind::Online || !ImagerySources().findSource(id.source))
        return {};
    return id.source == TiandituTerrainKey ? TiandituTerrainSceneName : id.source;
}

QStringList BuildGlobeLayerOrder(const QList<LayerTreeEntry>& entries,
                                 const std::function<bool(const QString& name)>& sceneHasLayer)
{
    QStringList annotations;
    QStringList imagery;
    QStringList elevation;
    for (const LayerTreeEntry& entry : entries) {
        const QString name = GlobeSceneLayerName(entry.id);
        const bool comesAndGoes = entry.id.source == TiandituTerrainKey;
        if (!entry.visible || name.isEmpty() || !(comesAndGoes || sceneHasLayer(name)))
            continue;
        if (entry.category == "annotation")
            annotations << name;
        else if (entry.category == "imagery")
            imagery << name;
        else
            elevation << name;
    }
    return annotations + imagery + elevation;
}

QStringList BuildGlobeModelOrder(const QList<LayerTreeEntry>& entries)
{
    QStringList paths;
    for (const LayerTreeEntry& entry : entries)
        if (entry.id.kind == LayerKind::Osgb)
            paths << entry.id.source;
    return paths;
}

} // namespace Terrolan
