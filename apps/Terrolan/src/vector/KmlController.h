#pragma once

#include "MapExtent.h"
#include "jobs/BackgroundJob.h"
#include "layers/LayerId.h"
#include "vector/KmlRecords.h"

#include <osg/Matrixd>

#include <optional>

namespace Terrolan {

class GlobeController;
class VectorOverlays;
struct WorkbenchContext;

struct KmlLayer {
    LayerId id;
    QString name;
    bool visible = true;
    JqDomain::KmlImportRequest request; // for reloading
    JqDomain::KmlImportResult content;  // in the view's coordinates
};

/// The KML layers of all three views. They last as long as the window. A failed load or reload
/// changes nothing.
class KmlController {
public:
    KmlController(WorkbenchContext& context, GlobeController& globe, VectorOverlays& overlays);

    /// In the order of their loading.
    const std::vector<KmlLayer>& layers() const { return m_layers; }

private:
    using Show = std::function<void(JqDomain::KmlImportResult content)>;

    void selectAndLoadKmlFile(ViewKind view);
    /// On another thread. Only a success is shown.
    void read(const JqDomain::KmlImportRequest& request, const QString& failureTitle, Show show);
    ViewKind mapBeneath(ViewKind view) const;
    std::optional<JqDomain::KmlImportRequest>
    askForTarget(ViewKind view, const JqDomain::KmlImportResult& geographic);
    void addKmlLayer(ViewKind view, const JqDomain::KmlImportRequest& request,
                     JqDomain::KmlImportResult content);

    KmlLayer* findLayer(const LayerId& id);
    bool setLayerVisible(const LayerId& id, bool visible);
    bool removeKmlLayer(const LayerId& id);
    void reloadKmlLayer(const LayerId& id);
    bool zoomToKmlLayer(const LayerId& id, const QString& label);
    void showKmlLayerProperties(const LayerId& id);
    void updateOverlay(ViewKind view);
    /// At the heights where the view draws them.
    std::vector<JqDomain::KmlFeature> placedFeatures(const KmlLayer& layer) const;

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    VectorOverlays& m_overlays;
    std::vector<KmlLayer> m_layers;
    int m_nextNumber = 1;
    LayerId m_zoomedLayer;     ///< the projected view's, perhaps before its heights were read
    osg::Matrixd m_zoomedView; ///< just after that
    QString m_takenOver;       ///< what to say of the set when the file is there
    JqShared::BackgroundJob m_reading;
};

} // namespace Terrolan
