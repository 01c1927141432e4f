#include "recordings/ReceiverFile.h"

#include "baseline/StationPosition.h"
#include "gnss/document/LenientJson.h"
#include "recordings/ReceiverObservations.h"
#include "recordings/ReceiverOrbits.h"

#include <mutex>

namespace Gorvath {
namespace {

using namespace JqIO::Gnss;

constexpr std::size_t EpochsForPosition = 100;

std::map<int, int> GlonassChannels(const std::vector<NavigationRecord>& orbits)
{
    constexpr std::size_t ChannelPlace = 10;
    std::map<int, int> channels;
    for (const NavigationRecord& record : orbits)
        if (Systems[record.satellite.system].letter == 'R')
            channels[record.satellite.prn] = int(record.values[ChannelPlace]);
    return channels;
}

std::optional<std::array<double, 3>> ComputePosition(std::span<const ObservationEpoch> epochs,
                                                     const std::vector<NavigationRecord>& orbits)
{
    static std::mutex solver; // it keeps one set of orbits for the process
    const std::scoped_lock lock(solver);
    BroadcastRecords records;
    for (const NavigationRecord& record : orbits)
        records.Add(record);
    StaticConfig_t config{};
    std::ranges::fill(config.useSystem, 1);
    return PositionFromRanges(epochs, records, config);
}

} // namespace

QJsonObject DecodeReceiverFile(const QString& path, ReceiverFormat format, QJsonObject metadata,
                               AssetWriter& asset, const std::function<void(int)>& tick)
{
    const bool hcn = format == ReceiverFormat::Hcn;
    std::vector<NavigationRecord> orbits = ReadReceiverOrbits(path.toStdString(), tick);
    ReceiverObservations decoder(hcn ? HcnSignalName : GnsSignalName, GlonassChannels(orbits));
    std::vector<ObservationEpoch> first;
    FileCursor file(path.toStdString(), "无法读取观测文件：");
    ObservationEpoch epoch;
    int count = 0;
    for (RawFrame frame; FindFrame(file, frame);) {
        if (++count % 1024 == 0)
            tick(file.Percent());
        if (!decoder.Decode(frame, epoch))
            continue;
        asset.Add(epoch);
        if (first.size() < EpochsForPosition)
            first.push_back(epoch);
    }

    if (!metadata.value(u"hasPosition").toBool()) {
        if (const auto position = ComputePosition(first, orbits)) {
            metadata["hasPosition"] = true;
            metadata["position"] = NumbersToJson(*position);
            metadata[hcn ? "hcnPositionSource" : "gnsPositionSource"] = "single-point";
        }
    }
    asset.Add({.records = std::move(orbits), .klobuchar = {}});
    metadata[hcn ? "hcnImportVersion" : "gnsImportVersion"] = 2;
    if (hcn)
        metadata["hcnPositionAttempted"] = true;
    return metadata;
}

} // namespace Gorvath
