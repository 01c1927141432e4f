#pragma once

#include <QDateTime>
#include <QHash>
#include <QObject>
#include <QStringList>

namespace Terrolan {

class GlobeController;
struct LayerRestorePlan;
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
    bool setLocalTerrainVisible(const QString& id, bool visible);
    bool removeLocalTerrain(const QString& id);
    bool zoomToLocalTerrain(const QString& id, const QString& label);
    QStringList restoreLocalTerrainLayers(const LayerRestorePlan& plan);
    void renewChangedPackages();
    void log(const QString& text, const QString& path);

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    QHash<QString, QDateTime> m_renewals; // when the files had changed that were read anew
};

} // namespace Terrolan
