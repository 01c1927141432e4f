#include "baseline/SolverInput.h"

#include "ErrorText.h"
#include "Errors.h"
#include "baseline/ObservationFilter.h"
#include "gnss/AntennaHeights.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace Gorvath {
namespace {

using namespace JqDomain::Gnss;

constexpr double LowestMask = 0.01; // the solver takes 0 for "not given", and then 15°
constexpr double OldestUsableOrbit = 4 * 3600;

/// With the offset of each frequency known, the height counts to the antenna's bottom.
void TakeBandOffsets(const ObservationFile& file, StationInfo_t& station)
{
    const QJsonValue bottom =
        QJsonDocument::fromJson(QByteArray::fromStdString(file.antennaSnapshot))[u"bottomHeight"];
    if (!bottom.isDouble())
        return;
    const auto offsets = JqService::Gnss::ReadAntennaSnapshotModel(file).bottomFrequencyOffsets;
    if (!offsets.contains("L1") || !offsets.contains("L2"))
        return;
    station.antennaHeight = bottom.toDouble();
    station.pcoFreq1[2] = offsets.at("L1").up;
    station.pcoFreq2[2] = offsets.at("L2").up;
}

} // namespace

void AddSignal(const Measurement& measurement, EpochObs_t& epoch)
{
    const auto system = std::uint8_t(1 << measurement.satellite.system);
    SatelliteObs_t* satellite = epoch.satellites + std::max(epoch.satelliteCount, 1u) - 1;
    if (satellite->system != system || satellite->prn != measurement.satellite.prn) {
        if (epoch.satelliteCount == EpochObs_t::MaxSatellites)
            return;
        satellite = &epoch.satellites[epoch.satelliteCount++];
        satellite->system = system;
        satellite->prn = measurement.satellite.prn;
    }
    if (satellite->signalCount < SatelliteObs_t::MaxSignals)
        satellite->signalSlots[satellite->signalCount++] = {
            .phase = measurement.phase, .range = measurement.range, .code = measurement.code};
}

StationInfo_t SolverStation(const ObservationFile& file)
{
    const auto [east, north, up] = file.antennaDelta;
    Require(east == 0 && north == 0,
            "静态解算要求天线水平偏心（E、N）为 0，请核对观测文件头的 ANTENNA: DELTA H/E/N：" +
                file.name);
    StationInfo_t station{.antennaHeight = up};
    if (file.hasPosition)
        std::ranges::copy(file.position, station.position);
    TakeBandOffsets(file, station);
    return station;
}

void ApplySettings(const ProcessingSettings& settings, StaticConfig_t& config)
{
    RequireNoError(JqAlgorithm::Gnss::ValidateProcessingSettings(settings));
    const auto number = [&](const char* key) {
        return *JqAlgorithm::Gnss::OptionNumber(settings.options.at(key));
    };
    for (std::size_t system = 0; system < Systems.size(); ++system)
        config.useSystem[system] = (int(number("pos1-navsys")) & Systems[system].settingsBit) != 0;
    config.elevationMask = std::max(number("pos1-elmask"), LowestMask);
    const auto frequency = settings.options.find("static-frequency");
    const bool lc = frequency != settings.options.end() && frequency->second == "lc";
    config.modeRequest = lc ? LcMode : 0;
}

SolverEpochs::SolverEpochs(const CommonEpochs& epochs, const std::vector<ObservationEpoch>& station,
                           const StaticConfig_t& config, const ObservationFilter& filter)
    : m_epochs(epochs), m_station(station), m_config(config), m_filter(filter)
{
    for (const ObservationEpoch& epoch : station)
        m_times.push_back(epoch.time);
}

EpochFeed_t SolverEpochs::Feed() const
{
    const auto read = [](const void* self, std::int32_t index, EpochObs_t& record) {
        static_cast<const SolverEpochs*>(self)->Fill(index, record);
    };
    return {int(m_times.size()), m_times.data(), read, this};
}

void SolverEpochs::Fill(int index, EpochObs_t& record) const
{
    const double time = m_epochs.TimeOf(index);
    for (const Measurement& measurement : m_station[index].measurements) {
        if (m_config.useSystem[measurement.satellite.system] &&
            m_filter.Uses(measurement.satellite, time))
            AddSignal(measurement, record);
    }
}

BroadcastRecords LoadNavigation(const QJsonObject& request, Period period, StaticConfig_t& config,
                                const std::function<void()>& tick)
{
    BroadcastRecords records;
    std::size_t bestCoverage = 0;
    for (const QJsonValue id : request[u"navigation"].toArray()) {
        tick();
        const NavigationFile file =
            AssetReader(request, id.toString(), tick)
                .ReadNavigation(period.start - OldestUsableOrbit, period.end + OldestUsableOrbit);
        for (const NavigationRecord& record : file.records)
            records.Add(record);
        if (file.klobuchar && file.records.size() > bestCoverage) {
            bestCoverage = file.records.size();
            std::copy_n(file.klobuchar->begin(), 4, config.klobucharAlpha);
            std::copy_n(file.klobuchar->begin() + 4, 4, config.klobucharBeta);
        }
    }
    return records;
}

} // namespace Gorvath
