#pragma once

#include "layers/LayerId.h"

#include <QDateTime>
#include <QHash>
#include <QObject>

namespace Terrolan {

class GlobeController;
struct LayerTreeEntry;
struct WorkbenchContext;

/// The globe's local terrain packages (.jdem): the command "地形", their items in the tree and
/// their return at the next start. A package whose file has changed, in the converter or elsewhere,
/// is read anew when the user comes back to the window.
class TerrainLayerController : public QObject {
public:
    TerrainLayerController(WorkbenchContext& context, GlobeController& globe);

    /// Shows a package that is loaded already. A failure is logged, its cause also put into
    /// `reason`.
    bool loadLocalJqtTerrain(const QString& path, QString* reason = nullptr);

private:
    void chooseFile();
    bool setLocalTerrainVisible(const LayerId& id, bool visible);
    bool removeLocalTerrain(const LayerId& id);
    bool zoomToLocalTerrain(const LayerId& id, const QString& label);
    QList<LayerId> restoreLocalTerrainLayers(const QList<LayerTreeEntry>& saved);
    void renewChangedPackages();
    void log(const QString& text, const QString& path);

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    QHash<QString, QDateTime> m_renewals; // when the files had changed that were read anew
};

} // namespace Terrolan
