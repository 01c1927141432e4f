#pragma once

#include "forms/JobData.h"
#include "jobs/BackgroundJob.h"
#include "osgb/GlobeOsgbLayers.h"
#include "osgb/MapOsgbLayers.h"

#include <functional>
#include <optional>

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

    /// `setsJob` is that of the project's set, if it places the model now.
    void loadOntoGlobe(const FindModel& findModel, const QString& failureTitle,
                       const QString& status,
                       const std::optional<RoVuzizUi::JobData>& setsJob = {});
    void showOnGlobe(const ReadModel& read, const QString& status);
    /// Reads the model on another thread, then calls `show`. What either throws is shown in a box.
    void startLoad(const QString& failureTitle, const FindModel& findModel,
                   const std::function<void(ReadModel&)>& show);
    /// Asks where the metadata and the T47 set disagree. False when the user gives up.
    bool choosePlace(IndexedModel& model);

    WorkbenchContext& m_context;
    GlobeOsgbLayers m_globeLayers;
    MapOsgbLayers m_mapLayers;
    JqShared::BackgroundJob m_load;
};

} // namespace Terrolan
