#pragma once

#include "osgb/GlobeOsgbLayers.h"
#include "osgb/MapOsgbLayers.h"

#include <functional>

namespace Terrolan {

/// The commands that load an oblique model into one of the three views.
class OsgbLayerController {
public:
    OsgbLayerController(WorkbenchContext& context, GlobeController& globe);

private:
    void chooseGlobeFolder();
    void chooseGlobeMetadata();
    void chooseGlobeIndex();
    void choosePlanarFolder();
    void chooseProjectedFolder();

    void loadOntoGlobe(const std::function<IndexedModel()>& makeModel, const QString& failureTitle,
                       const QString& status);
    void showOnGlobe(const IndexedModel& model, const QString& status);
    /// Asks where the metadata and the T47 set disagree. False when the user gives up.
    bool choosePlace(IndexedModel& model);
    /// What `load` throws is shown in a box.
    bool runLoad(const QString& failureTitle, const std::function<void()>& load);

    WorkbenchContext& m_context;
    GlobeOsgbLayers m_globeLayers;
    MapOsgbLayers m_mapLayers;
};

} // namespace Terrolan
