#include "coordinates/CoordinateToolController.h"

#include "coordinates/T47ParameterDialog.h"
#include "shell/WorkbenchContext.h"

#include <QMainWindow>

namespace Terrolan {

CoordinateToolController::CoordinateToolController(WorkbenchContext& context) : m_context(context)
{
    context.commands.bind(Command::CoordinateTransform,
                          [this] { openT47ParameterDialog(0, "已打开 T47 参数计算对话框"); });
}

void CoordinateToolController::openT47ParameterDialog(int page, const QString& message)
{
    T47ParameterDialog dialog(&m_context.window);
    dialog.showPage(page);
    dialog.exec();
    m_context.messages.report(message);
}

} // namespace Terrolan
