#pragma once

#include <QObject>
#include <QPointer>

namespace Terrolan {

class FlightLayerAdjustmentWorkbench;
class PointCloudController;
struct WorkbenchContext;

/// Opens the one dialog of the layering analysis and keeps its points the size of the workbench's.
class FlightLayerController : public QObject {
public:
    FlightLayerController(WorkbenchContext& context, PointCloudController& clouds);

private:
    void open();

    WorkbenchContext& m_context;
    PointCloudController& m_clouds;
    QPointer<FlightLayerAdjustmentWorkbench> m_dialog;
};

} // namespace Terrolan
