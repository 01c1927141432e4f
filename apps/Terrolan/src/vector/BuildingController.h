#pragma once

#include "jobs/BackgroundJob.h"
#include "layers/LayerId.h"
#include "vector/BuildingRecords.h"

#include <optional>

namespace Terrolan {

class OsgPlanarWidget;
class PlanarRasterController;
struct ViewEvent;
struct WorkbenchContext;

/// Takes building outlines and walls from a surface model of the planar view, inside a polygon or
/// over all of it, one run at a time. The last successful run's result is a layer and can be
/// exported; a failed or cancelled run leaves it as it is.
class BuildingController : public QObject {
public:
    BuildingController(WorkbenchContext& context, PlanarRasterController& rasters);

    bool isRunning() const { return m_job.isRunning(); }
    const JqDomain::BuildingExtractionResult& result() const { return m_result; }

private:
    struct PolygonSelection {
        LayerId dsm;
        std::vector<JqDomain::CoordinatePoint> vertices;
    };

    std::optional<LayerId> findDsm(const QString& logLineWithout);
    void beginBuildingPolygonSelection();
    bool handle(const ViewEvent& event);
    void finishBuildingPolygon();
    void endSelection();
    void startFullDsmBuildingExtraction();
    void startBuildingExtraction(const LayerId& dsm,
                                 std::vector<JqDomain::CoordinatePoint> polygon);
    void finishBuildingExtraction(JqDomain::BuildingExtractionResult result);
    void cancelBuildingExtraction();

    bool hasResult() const { return !m_result.buildings.empty() || !m_result.walls.empty(); }
    bool isUnsaved() const { return hasResult() && !m_exported; }
    void setResult(JqDomain::BuildingExtractionResult result);
    bool setResultVisible(bool visible);
    bool removeResult();
    bool zoomToBuildingExtractionResult(const QString& label);
    void exportBuildingExtractionDxf();
    void updateBuildingActions();

    WorkbenchContext& m_context;
    PlanarRasterController& m_rasters;
    OsgPlanarWidget& m_view;
    std::optional<PolygonSelection> m_selection;
    JqDomain::BuildingExtractionResult m_result;
    bool m_exported = false;
    int m_percent = 0;
    bool m_cancelRequested = false;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
