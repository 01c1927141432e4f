#pragma once

#include "layers/LayerTreeEntry.h"

#include <QStringList>

#include <functional>

namespace Terrolan {

inline const QString TiandituTerrainSceneName = "__tianditu_ter_elevation";

/// What the globe's scene calls the layer of an online source or a local terrain; else empty.
QString GlobeSceneLayerName(const LayerId& id);

/// The scene names of the visible layers, topmost first: annotations, imagery, elevation. Layers
/// that the scene doesn't hold are left out, except for the Tianditu terrain, which comes and goes
/// with the camera's height.
QStringList BuildGlobeLayerOrder(const QList<LayerTreeEntry>& entries,
                                 const std::function<bool(const QString& name)>& sceneHasLayer);

/// The dataset paths of all listed models, topmost first.
QStringList BuildGlobeModelOrder(const QList<LayerTreeEntry>& entries);

} // namespace Terrolan
