#include "baseline/ArcPlot.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "text/Utf8.h"

#include <QJsonArray>

#include <map>

namespace Gorvath {
namespace {

constexpr int LastPlottedBand = 4; // the file has no number for the fifth, B2a
constexpr double LongestGapInIntervals = 1.5;

struct Track {
    std::string_view signal;
    std::vector<Period> arcs;
};

/// By satellite and band.
using Tracks = std::map<Satellite, std::map<int, Track>>;

Tracks FindTracks(const CommonEpochs& epochs)
{
    Tracks tracks;
    for (std::size_t i = 0; i < epochs.size(); ++i) {
        std::array<std::array<std::bitset<256>, BandCount + 1>, Systems.size()> atBase;
        for (const Measurement& m : epochs.base[i].measurements)
            atBase[m.satellite.system][SignalOf(m.code).band][m.satellite.prn] = m.phase != 0;

        const double time = epochs.TimeOf(i);
        for (const Measurement& m : epochs.rover[i].measurements) {
            const auto [band, name] = SignalOf(m.code);
            if (m.phase == 0 || band > LastPlottedBand ||
                !atBase[m.satellite.system][band][m.satellite.prn])
                continue;
            auto& [signal, arcs] = tracks[m.satellite][band];
            signal = name;
            if (arcs.empty() || time - arcs.back().end > LongestGapInIntervals * epochs.interval)
                arcs.push_back({time, time});
            arcs.back().end = time;
        }
    }
    return tracks;
}

QJsonArray ArcsToJson(const std::map<int, Track>& bands)
{
    QJsonArray arcs;
    for (const auto& [band, track] : bands)
        for (const Period& arc : track.arcs)
            arcs.append(QJsonObject{{"startGps", arc.start},
                                    {"endGps", arc.end},
                                    {"frequency", band},
                                    {"signal", ToQString(track.signal)}});
    return arcs;
}

} // namespace

Period RequestedPeriod(const QJsonObject& request)
{
    const Period period{request[u"startGps"].toDouble(), request[u"endGps"].toDouble()};
    Require(JqDomain::Gnss::IsValidGpsPeriod(period.start, period.end), "处理时段内无共同观测历元");
    return period;
}

QJsonObject ArcPlot(const QJsonObject& request, const CommonEpochs& epochs)
{
    QJsonArray satellites;
    for (const auto& [satellite, bands] : FindTracks(epochs))
        satellites.append(
            QJsonObject{{"satellite", satellite.Name()}, {"arcs", ArcsToJson(bands)}});
    return {{"version", 1},
            {"taskId", request[u"taskId"].toString()},
            {"startGps", epochs.period.start},
            {"endGps", epochs.period.end},
            {"interval", epochs.interval},
            {"satellites", satellites},
            {"residualFile", ""}};
}

QJsonObject PlotObservations(const QJsonObject& request, const Exchange& exchange)
{
    const auto heedCancel = [&] { exchange.ThrowIfCanceled(); };
    const AssetReader base(request, request[u"baseId"].toString(), heedCancel);
    const AssetReader rover(request, request[u"roverId"].toString(), heedCancel);
    const CommonEpochs epochs =
        ReadCommonEpochs(base, rover, RequestedPeriod(request), request[u"interval"].toDouble());
    Require(epochs.size() > 0, "处理时段内无共同观测历元");
    return ArcPlot(request, epochs);
}

} // namespace Gorvath
