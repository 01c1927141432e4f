#pragma once

#include "layers/LayerId.h"

#include <QObject>
#include <QTimer>

namespace Terrolan {

class EarthScene;
class GlobeController;
struct LayerTreeEntry;
struct WorkbenchContext;

/// The globe's online layers, by the keys of their sources: the menu "天地图", their items in the
/// tree and their return at the next start.
///
/// The Tianditu terrain is on the globe only from tile level 10 on, where it is worth its
/// download, and starts no request until the camera has rested for 600 ms.
class OnlineLayerController : public QObject {
    Q_OBJECT

public:
    OnlineLayerController(WorkbenchContext& context, GlobeController& globe);

    /// Connects or disconnects; a failure is logged.
    void switchOnlineLayer(const QString& key, bool on);

private:
    /// Which levels the terrain is connected for.
    enum class TerrainBand { Undecided, Off, Coarse, Fine };

    EarthScene& scene() const;
    bool connectOnlineLayer(const QString& key);
    bool disconnectOnlineLayer(const QString& key);
    bool setOnlineLayerVisible(const LayerId& id, bool visible);
    bool putOnGlobe(const QString& key);
    void updateOnlineLayerActions();
    void restoreDefaultLayers();
    void restoreGlobeOnlineLayers(const QList<LayerTreeEntry>& saved);

    void scheduleTiandituTerrainConnect(int delayMs);
    void pauseTiandituTerrainFetch();
    void connectTerrainForLevel();
    bool takeTerrainOff(TerrainBand band);

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    QTimer m_terrainTimer;
    TerrainBand m_terrainBand = TerrainBand::Undecided;
};

} // namespace Terrolan
