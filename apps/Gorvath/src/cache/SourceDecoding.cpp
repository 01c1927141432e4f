#include "cache/SourceDecoding.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "recordings/ReceiverFile.h"
#include "recordings/RtcmRecording.h"
#include "rinex/ObservationDecoder.h"

namespace Gorvath {
namespace {

constexpr int DayLength = 10; // "2024-05-01"

void DecodeRinex(const QString& path, const QString& kind, AssetWriter& asset,
                 const std::function<void(int)>& tick)
{
    constexpr int EpochsBetweenTicks = 512;
    JqIO::Gnss::FileCursor file(path.toStdString(), "无法读取观测文件：");
    const auto report = [&] { tick(file.Percent()); };
    report();
    if (kind == NavigationKind)
        return asset.Add(DecodeRinexNavigation(file, report));
    DecodeRinexObservations(file, [&, count = 0](const ObservationEpoch& epoch) mutable {
        if (++count % EpochsBetweenTicks == 0)
            report();
        asset.Add(epoch);
    });
}

void DecodeRtcm(const AssetSource& source, const QString& folder, AssetWriter& asset,
                const std::function<void(int)>& tick)
{
    const std::string noon = source.id.right(DayLength).toStdString() + "T12:00:00Z";
    RtcmRecording recording(source.path, folder, tick);
    recording.Convert(JqDomain::Gnss::UtcTextToGpsSeconds(noon));
    DecodeRinex(recording.ObservationPath(), ObservationKind, asset, tick);
    if (QFile::exists(recording.NavigationPath()))
        DecodeRinex(recording.NavigationPath(), NavigationKind, asset, tick);
}

} // namespace

std::vector<std::string> BlockKinds(const AssetSource& source)
{
    if (source.id.endsWith("-rinex1"))
        return {source.kind.toStdString()};
    return {ObservationKind, NavigationKind};
}

QJsonObject DecodeSource(const AssetSource& source, const QString& folder, AssetWriter& asset,
                         const std::function<void(int)>& tick)
{
    const auto& [id, path, kind, metadata] = source;
    if (id.endsWith("-gns2"))
        return DecodeReceiverFile(path, ReceiverFormat::Gns, metadata, asset, tick);
    if (id.endsWith("-hcn2"))
        return DecodeReceiverFile(path, ReceiverFormat::Hcn, metadata, asset, tick);
    const bool rtcm = id.size() > DayLength && id.chopped(DayLength).endsWith("-rtcm2-");
    Require(rtcm || id.endsWith("-rinex1"), "不支持的解算请求");
    if (rtcm)
        DecodeRtcm(source, folder, asset, tick);
    else
        DecodeRinex(path, kind, asset, tick);
    return metadata;
}

} // namespace Gorvath
