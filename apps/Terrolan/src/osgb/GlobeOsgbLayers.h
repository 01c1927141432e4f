#pragma once

#include "jobs/BackgroundJob.h"
#include "osgb/ReadModel.h"

namespace osg {
class Node;
}

namespace Terrolan {

class GlobeController;
struct LayerTreeEntry;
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
    Attached attachObliqueDatasetToScene(const ReadModel& read);

private:
    Attached placeOnGlobe(const ReadModel& read);
    /// The dataset as its index file describes it. Throws when its files can't be found.
    IndexedModel savedDataset(const LayerId& id) const;
    /// Reads them on another thread; each is then shown if its box in the tree says so.
    void startRestore(std::vector<IndexedModel> models);
    void finishRestore(const ReadModel& read);
    osg::Node* findDataset(const LayerId& id) const;
    bool setObliqueDatasetVisible(const LayerId& id, bool visible);
    bool removeObliqueDataset(const LayerId& id);
    bool zoomToObliqueDataset(const LayerId& id, const QString& label);
    QList<LayerId> restoreObliqueDatasets(const QList<LayerTreeEntry>& saved);
    void clearObliqueDatasets();

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    JqShared::BackgroundJob m_restore;
    std::function<void()> m_zoomOnceRestored;
};

} // namespace Terrolan
