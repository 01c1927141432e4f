#include "recordings/RtcmInspection.h"

#include "gnss/document/LenientJson.h"
#include "gnss/observations/ObservationFileReader.h"
#include "recordings/RtcmRecording.h"
#include "rinex/NavigationDecoder.h"
#include "rinex/ObservationDecoder.h"

namespace Gorvath {
namespace {

struct CollectionDate {
    double gps = 0; // 0: unknown
    const char* source = "";
};

CollectionDate FindDate(const QJsonObject& request, const RtcmRecording& recording)
{
    if (const double given = request[u"dateAnchorGps"].toDouble(); given > 0)
        return {given, "指定日期"};
    if (recording.WeekFromOrbits() > 0)
        return {recording.WeekFromOrbits(), "由星历确定"};
    return {request[u"dateHintGps"].toDouble(), "取自工程内其他观测"};
}

bool HasOrbits(const QString& navigationPath)
{
    if (!QFile::exists(navigationPath))
        return false;
    JqIO::Gnss::FileCursor file(navigationPath.toStdString(), "无法读取星历：");
    return !DecodeRinexNavigation(file).records.empty();
}

/// The smallest step between epochs, which the converter doesn't tell.
double Interval(const QString& observationPath)
{
    JqIO::Gnss::FileCursor file(observationPath.toStdString(), "无法读取观测文件：");
    double interval = 0, last = 0;
    DecodeRinexObservations(file, [&](const ObservationEpoch& epoch) {
        const double time = SecondsOf(epoch.time);
        const double step = std::round((time - last) * 1000) / 1000;
        if (last > 0 && step > 0 && (interval == 0 || step < interval))
            interval = step;
        last = time;
    });
    return interval;
}

} // namespace

QJsonObject InspectRtcmRecording(const QJsonObject& request, Exchange& exchange)
{
    RtcmRecording recording(request[u"path"].toString(), exchange.Path("."),
                            [&](int) { exchange.ThrowIfCanceled(); });
    const CollectionDate date = FindDate(request, recording);
    if (date.gps <= 0)
        return {{"needsDate", true}, {"message", "文件内没有 GPS 星历，无法确定采集日期"}};

    recording.Convert(date.gps);
    JqDomain::Gnss::ObservationFile file;
    (void)JqIO::Gnss::ReadObservationFile(
        recording.ObservationPath().toStdString(), file, [&] { return exchange.IsCanceled(); },
        "not needed");
    return {{"startGps", file.startGps},
            {"endGps", file.endGps},
            {"interval", Interval(recording.ObservationPath())},
            {"hasPosition", file.hasPosition},
            {"position", JqIO::Gnss::NumbersToJson(file.position)},
            {"dateAnchorGps", date.gps},
            {"dateSource", date.source},
            {"decodeErrors", recording.DamagedCount()},
            {"hasNavigation", HasOrbits(recording.NavigationPath())}};
}

} // namespace Gorvath
