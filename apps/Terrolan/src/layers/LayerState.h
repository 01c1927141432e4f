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
/// After a failure the old file is still whole.
[[nodiscard]] bool SaveLayerState(const QString& path, const QList<LayerTreeEntry>& entries,
                                  QString* error = nullptr);

struct LayerConfiguration {
    QList<ImagerySource> sources;
    QList<LayerTreeEntry> entries; // without KML layers and drawings, which don't outlive a run
    QString imageryError;
    QString layerStateError;
};

/// Loads the `ImagerySourceManager`. Saved entries, if any, alone decide which sources are visible.
/// One without an id stands for the source of that name.
LayerConfiguration LoadLayerConfiguration(const QString& imageryPath, const QString& statePath);

} // namespace Terrolan
