#include "worker/Worker.h"

#include "Errors.h"
#include "baseline/ArcPlot.h"
#include "baseline/StaticBaseline.h"
#include "cache/CacheConversion.h"
#include "gnss/baselines/WorkerRequest.h"
#include "recordings/RtcmInspection.h"
#include "text/Utf8.h"
#include "trajectory/KinematicFile.h"
#include "worker/Exchange.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>

#include <iostream>

namespace Gorvath {
namespace {

constexpr char UnsupportedText[] = "不支持的解算请求";
constexpr char NoRecordPointsText[] = "当前解算程序不支持记录点解算";

QJsonObject Failure(const std::string& message)
{
    return {{"success", false}, {"message", ToQString(message)}};
}

QJsonObject ReadRequest(const QString& path)
{
    QFile file(path);
    Require(file.open(QIODevice::ReadOnly), "无法读取解算请求：" + path);
    const QJsonObject request = QJsonDocument::fromJson(file.readAll()).object();
    Require(request[u"protocol"].toInt() == JqIO::Gnss::WorkerProtocolVersion, UnsupportedText);
    return request;
}

/// The other tasks of a group start no worker: each looks for its answer in a folder.
void RefuseRecordPoints(const QJsonArray& occupations, const Exchange& exchange)
{
    for (const QJsonValue occupation : occupations) {
        const QString folder =
            exchange.Path(QString("point-%1").arg(occupation[u"recordIndex"].toInt()));
        QDir().mkpath(folder);
        SaveOutput(folder + "/result.json", Failure(NoRecordPointsText));
    }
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
        RefuseRecordPoints(request[u"ppkOccupations"].toArray(), exchange);
    ThrowRuntimeError(mode == "ppk-point" ? NoRecordPointsText : UnsupportedText);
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
        (void)JqShared::Attempt(nullptr, [&] { SaveOutput(resultPath, Failure(error)); });
    }
    return served;
}

} // namespace Gorvath
