#include "gnss/GnssProcessingService.h"
#include "gnss/GpsTime.h"
#include "gnss/baselines/WorkerProcess.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/observations/ObservationFileReader.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqService {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using JqShared::CancelCallback;

namespace {

constexpr char CanceledText[] = "导入已取消";

std::string UtcDay(double gpsSeconds)
{
    return GpsSecondsToUtcText(gpsSeconds).substr(0, 10);
}

/// A time of the one day on which all of the project's observations start, or 0.
double DateHint(const Project& project)
{
    std::map<std::string, double> days;
    for (const ObservationFile& file : project.files) {
        if (file.startGps > 0)
            days[UtcDay(file.startGps)] = file.startGps;
    }
    return days.size() == 1 ? days.begin()->second : 0;
}

WorkerAnswer Inspect(const Project& project, const QFileInfo& source, double dateAnchorGps,
                     const CancelCallback& cancel)
{
    Require(std::isfinite(dateAnchorGps) && dateAnchorGps >= 0, "RTCM3 采集日期无效");
    Require(!project.projectFilePath.empty(), "请先创建或打开工程");
    const auto probe = CreateProjectWorkDirectory(ProjectFolder(project).Path("temp").toStdString(),
                                                  "rtcm-probe-", true);
    const QString folder = ToQString(*probe);

    QJsonObject request = NewWorkerRequest("rtcm-inspect");
    request["path"] = source.absoluteFilePath();
    request["dateAnchorGps"] = dateAnchorGps;
    request["dateHintGps"] = DateHint(project);
    WriteRequestFile(folder + "/request.json", request, "无法保存 RTCM3 探测请求",
                     "RTCM3 探测请求写入失败");

    const WorkerAnswer answer = RunWorker({.folder = folder,
                                           .notStartedText = "无法启动 RTCM3 解码进程",
                                           .canceledText = CanceledText,
                                           .cancel = cancel});
    Require(answer.hasResult, "RTCM3 解码进程未返回结果");
    Require(answer.Succeeded(), answer.MessageOr("RTCM3 解码失败"));
    return answer;
}

ObservationFile DescribeRecording(const QFileInfo& source, const QJsonObject& result)
{
    ObservationFile file;
    file.id = JqShared::NewUuid().toStdString();
    file.path = source.absoluteFilePath().toStdString();
    file.name = source.fileName().toStdString();
    file.station = source.completeBaseName().toStdString();
    if (file.station.empty())
        file.station = file.name;
    file.mode = ObservationMode::Kinematic;
    file.version = RtcmVersion;
    file.timeSystem = "GPS";
    file.startGps = result[u"startGps"].toDouble();
    file.endGps = result[u"endGps"].toDouble();
    // A project that held a file without a period could not be opened again.
    Require(IsValidGpsPeriod(file.startGps, file.endGps), "RTCM3 解码失败");
    file.interval = result[u"interval"].toDouble();
    file.startUtc = GpsSecondsToUtcText(file.startGps);
    file.endUtc = GpsSecondsToUtcText(file.endGps);
    file.hasPosition = result[u"hasPosition"].toBool();
    for (int axis = 0; axis < 3; ++axis)
        file.position[axis] = result[u"position"][axis].toDouble();
    file.fingerprint = ComputeFileFingerprint(file.path);
    file.originalHeader = "RTCM3 原始观测；解码日期（UTC） " +
                          UtcDay(result[u"dateAnchorGps"].toDouble()) + "；" +
                          result[u"dateSource"].toString().toStdString();
    file.status = result[u"decodeErrors"].toInt() > 0 ? "已读取；存在解码失败帧" : "已读取";
    if (result[u"hasNavigation"].toBool())
        file.navigation = {file.path};
    return file;
}

} // namespace

ObservationFile GnssProcessingService::ReadRtcmObservation(const Project& project,
                                                           const std::string& path,
                                                           const CancelCallback& cancel,
                                                           double dateAnchorGps,
                                                           const RtcmDateCallback& askDate)
{
    const QFileInfo source(ToQString(path));
    const WorkerAnswer answer = Inspect(project, source, dateAnchorGps, cancel);
    if (!answer.result[u"needsDate"].toBool())
        return DescribeRecording(source, answer.result);

    const std::string question = answer.MessageOr("未能确定 RTCM3 采集日期");
    Require(askDate, question);
    JqShared::ThrowIfCanceled(cancel, CanceledText);
    const double date = askDate(path, question);
    if (date == 0 || JqShared::IsCanceled(cancel))
        throw JqShared::Canceled(CanceledText);
    return ReadRtcmObservation(project, path, cancel, date);
}

} // namespace JqService
