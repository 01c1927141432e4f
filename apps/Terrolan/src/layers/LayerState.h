#pragma once

#include "imagery/ImagerySource.h"
#include "layers/LayerTreeEntry.h"

// The globe's layer list between two runs: "layer_state.json".
namespace Terrolan {

/// The first that exists of "data/<name>" and "config/<name>" beside the program; else the place
/// in the source tree, whether it exists or not.
QString ResolveConfigFilePath(const QString& name);

/// Entries without a name are left out.
QList<LayerTreeEntry> LoadLayerState(const QString& path, QString* error = nullptr);
/// Entries without an id are left out. After a failure the old file is still whole.
[[nodiscard]] bool SaveLayerState(const QString& path, const QList<LayerTreeEntry>& entries,
                                  QString* error = nullptr);

struct LayerConfiguration {
    QList<ImagerySource> sources;
    QList<LayerTreeEntry> entries; // without KML layers and drawings, which don't outlive a run
    QString imageryError;
    QString layerStateError;
};

/// Loads the `ImagerySourceManager`. Saved entries, if any, alone decide which sources are visible.
LayerConfiguration LoadLayerConfiguration(const QString& imageryPath, const QString& statePath);

struct OnlineLayerRestoreItem {
    QString key;
    QString name; // as configured now
    bool visible = false;
    bool isTiandituTerrain = false;
};

struct LocalTerrainRestoreItem {
    QString layerId;
    QString packagePath;
    bool visible = false;
};

struct OsgbRestoreItem {
    QString layerId;
    QString name;
    QString indexPath;
    bool visible = false;
};

struct LayerRestorePlan {
    QList<OnlineLayerRestoreItem> onlineLayers;
    QList<LocalTerrainRestoreItem> localTerrains;
    QList<OsgbRestoreItem> osgbModels;
};

/// Drops what can't come back, such as a source that is no longer configured.
LayerRestorePlan BuildLayerRestorePlan(const QList<LayerTreeEntry>& entries);

} // namespace Terrolan
