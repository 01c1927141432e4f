#include "layers/GlobeLayerOrder.h"

#include "imagery/ImagerySource.h"
#include "layers/LayerIds.h"

namespace Terrolan {

QString GlobeSceneLayerName(const QString& id)
{
    if (IsLocalTerrainLayerId(id))
        return "__local_jqt_elevation:" + CleanLayerPath(LocalTerrainPathFromLayerId(id));
    if (!ImagerySources().findSource(id))
        return {};
    return IsTiandituTerrainLayerId(id) ? TiandituTerrainSceneName : id;
}

QStringList BuildGlobeLayerOrder(const QList<LayerTreeEntry>& entries,
                                 const std::function<bool(const QString& name)>& sceneHasLayer)
{
    QStringList annotations;
    QStringList imagery;
    QStringList elevation;
    for (const LayerTreeEntry& entry : entries) {
        const QString name = GlobeSceneLayerName(entry.sourceId);
        const bool comesAndGoes = IsTiandituTerrainLayerId(entry.sourceId);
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
        if (IsGlobeOsgbLayerId(entry.sourceId) && entry.category == "model")
            paths << CleanLayerPath(GlobeOsgbPathFromLayerId(entry.sourceId));
    return paths;
}

} // namespace Terrolan
