#include "raster/DomConversionTask.h"

#include "raster/DomCoordinateTransformWorkflow.h"
#include "text/Utf8.h"

namespace Drusket {

using namespace JqDomain;

DomConversionTask::DomConversionTask(const DomCoordinateTransformRequest& request, QObject* parent)
    : QObject(parent), m_request(request)
{
    setAutoDelete(false);
}

void DomConversionTask::run()
{
    const auto result = DeVozWorkflow::DomCoordinateTransformWorkflow::Transform(
        m_request,
        [this](const DomCoordinateTransformProgress& progress) {
            emit progressChanged(progress.percentage, ToQString(progress.message),
                                 progress.completed, progress.total);
        },
        [this] { return m_stopRequested.load(); });
    emit finished(result.success, result.canceled, ToQString(result.message),
                  ToQString(result.outputPath));
}

void DomConversionTask::requestStop()
{
    m_stopRequested = true;
    emit logMessage("DOM转换：正在请求停止当前任务");
}

} // namespace Drusket
