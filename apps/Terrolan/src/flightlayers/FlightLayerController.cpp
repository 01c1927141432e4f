#include "flightlayers/FlightLayerController.h"

#include "flightlayers/FlightLayerAdjustmentWorkbench.h"
#include "pointcloud/PointCloudController.h"
#include "shell/WorkbenchContext.h"

#include <QMainWindow>

namespace Terrolan {

FlightLayerController::FlightLayerController(WorkbenchContext& context,
                                             PointCloudController& clouds)
    : m_context(context), m_clouds(clouds)
{
    context.commands.bind(Command::FlightStripAdjustment, [this] { open(); });
    context.shutdown.addStep(ShutdownStep::LeaveTools, [this] {
        if (m_dialog) {
            m_dialog->hide();
            m_dialog->deleteLater(); // one of its message boxes may still be open
        }
    });
}

void FlightLayerController::open()
{
    if (!m_dialog) {
        m_dialog = new FlightLayerAdjustmentWorkbench(&m_context.window);
        m_dialog->setPointSize(m_clouds.pointSize());
        connect(&m_clouds, &PointCloudController::pointSizeChanged, m_dialog,
                &FlightLayerAdjustmentWorkbench::setPointSize);
    }
    if (!m_dialog->isVisible()) {
        m_dialog->showMaximized();
        m_context.messages.showStatus("已打开航带平差工作台");
    }
    m_dialog->raise();
    m_dialog->activateWindow();
}

} // namespace Terrolan
