#pragma once

#include <QStringList>

namespace osg {
class Node;
}

namespace Terrolan {

class GlobeController;
struct IndexedModel;
struct LayerRestorePlan;
struct WorkbenchContext;

/// The oblique models on the globe. They come back from their index files at the next start.
class GlobeOsgbLayers {
public:
    GlobeOsgbLayers(WorkbenchContext& context, GlobeController& globe);

    struct [[nodiscard]] Attached {
        bool success = false;
        std::string message{}; ///< for the user, also after a success
    };
    /// Root tiles that can't be read are left out. An earlier copy goes, whatever the outcome.
    Attached attachObliqueDatasetToScene(const IndexedModel& model);

private:
    Attached placeOnGlobe(const IndexedModel& model);
    Attached restoreObliqueDataset(const QString& id);
    osg::Node* findDataset(const QString& id) const;
    bool setObliqueDatasetVisible(const QString& id, bool visible);
    bool removeObliqueDataset(const QString& id);
    bool zoomToObliqueDataset(const QString& id, const QString& label);
    QStringList restoreObliqueDatasets(const LayerRestorePlan& plan);
    void clearObliqueDatasets();

    WorkbenchContext& m_context;
    GlobeController& m_globe;
};

} // namespace Terrolan
