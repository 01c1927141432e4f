#include "worker/Worker.h"

#include "Errors.h"
#include "baseline/ArcPlot.h"
#include "baseline/StaticBaseline.h"
#include "cache/CacheConversion.h"
#include "gnss/baselines/WorkerRequest.h"
#include "recordings/RtcmInspection.h"
#include "trajectory/KinematicFile.h"
#include "trajectory/RecordPoints.h"
#include "worker/Exchange.h"

#include <QFileInfo>
#include <QJsonDocument>

#include <iostream>

namespace Gorvath {
namespace {

constexpr char UnsupportedText[] = "不支持的解算请求";

QJsonObject ReadRequest(const QString& path)
{
    QFile file(path);
    Require(file.open(QIODevice::ReadOnly), "无法读取解算请求：" + path);
    const QJsonObject request = QJsonDocument::fromJson(file.readAll()).object();
    Require(request[u"protocol"].toInt() == JqIO::Gnss::WorkerProtocolVersion, UnsupportedText);
    return request;
}

QJsonObject Perform(const QJsonObject& request, Exchange& exchange)
{
    const QString operation = request[u"operation"].toString();
    if (operation == "cache-import")
        return ConvertToCaches(request, exchange);
    if (operation == "observation-plot")
        return PlotObservations(request, exchange);
    if (operation == "rtcm-inspect")
        return InspectRtcmRecording(request, exchange);
    Require(operation.isEmpty(), UnsupportedText);

    const QString mode = request[u"solutionMode"].toString();
    if (mode == "auto")
        return SolveStaticBaseline(request, exchange);
    if (mode == "kinematic")
        return SolveKinematicFile(request, exchange);
    if (mode == "ppk-point")
        return SolveRecordPoints(request, exchange);
    ThrowRuntimeError(UnsupportedText);
}

} // namespace

bool ServeRequest(const QString& requestPath, const QString& resultPath)
{
    std::string error;
    const bool served = JqShared::Attempt(&error, [&] {
        Exchange exchange(QFileInfo(resultPath).absolutePath());
        const QJsonObject request = ReadRequest(requestPath);
        exchange.ThrowIfCanceled();
        QJsonObject result = Perform(request, exchange);
        result["success"] = true;
        result["message"] = result.value(u"message").toString();
        SaveOutput(resultPath, result);
    });
    if (!served) {
        std::cerr << error << '\n';
        (void)JqShared::Attempt(nullptr, [&] { SaveOutput(resultPath, FailureResult(error)); });
    }
    return served;
}

} // namespace Gorvath
