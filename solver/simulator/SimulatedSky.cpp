#include "simulator/SimulatedSky.h"

namespace GnssSimulator {
namespace {

constexpr int BdsWeekOrigin = 1356;

/// The whole multiples of `step`, shifted by `phase`, that cover a session with a margin.
std::vector<double> Grid(const Scenario& scenario, double step, double margin, double phase = 0)
{
    std::vector<double> times;
    const double end = scenario.start + scenario.duration + margin;
    for (double t = std::floor((scenario.start - margin) / step) * step; t < end + step; t += step)
        times.push_back(t + phase);
    return times;
}

template <class Record>
void AddRecords(std::vector<Record>& records, const Satellite& satellite, const Scenario& scenario,
                double step)
{
    for (const double time : Grid(scenario, step, 60)) {
        Record& record = records.emplace_back();
        record.elements = satellite.Elements(time);
        record.week = OriginWeek + int(std::floor(time / Week)) -
                      (satellite.system == Bds ? BdsWeekOrigin : 0);
        record.transmissionTime = record.elements.toe;
    }
}

PreciseSample_t* NextSample(PreciseBlock_t& block, System system)
{
    switch (system) {
    case Gps:
        return &block.gps[block.gpsCount++];
    case Glonass:
        return &block.glonass[block.glonassCount++];
    case Bds:
        return &block.bds[block.bdsCount++];
    case Galileo:
        return &block.galileo[block.galileoCount++];
    default:
        return nullptr;
    }
}

} // namespace

std::span<const SignalInfo> Signals()
{
    static constexpr SignalInfo Table[] = {
        {GpsL1, Gps, 1, "1C", 1575.42},
        {GpsL2, Gps, 16, "2W", 1227.60},
        {GpsL5, Gps, 21, "5Q", 1176.45},
        {GlonassG1, Glonass, 30, "1C", 1602, 0.5625},
        {GlonassG2, Glonass, 36, "2P", 1246, 0.4375},
        {BdsB1I, Bds, 150, "2I", 1561.098},
        {BdsB2I, Bds, 164, "7I", 1207.14},
        {BdsB3I, Bds, 173, "6I", 1268.52},
        {BdsB1C, Bds, 154, "1P", 1575.42},
        {BdsB2a, Bds, 162, "5P", 1176.45},
        {GalileoE1, Galileo, 62, "1C", 1575.42},
        {GalileoE5a, Galileo, 66, "5Q", 1176.45},
        {GalileoE5b, Galileo, 69, "7Q", 1207.14},
        {QzssL1, Qzss, 120, "1C", 1575.42},
        {QzssL2, Qzss, 128, "2L", 1227.60},
        {QzssL5, Qzss, 131, "5Q", 1176.45},
    };
    return Table;
}

StationInfo_t Receiver::Station(const NorthEastUp& error) const
{
    const Vector p = mark.Offset(error).position;
    return {{p.x, p.y, p.z}, {0, 0, firstOffset}, {0, 0, secondOffset}, antennaHeight};
}

EpochFeed_t Observations::Feed()
{
    m_times.clear();
    for (const EpochObs_t& epoch : epochs)
        m_times.push_back(epoch.time);
    const auto read = [](const void* self, std::int32_t index, EpochObs_t& epoch) {
        epoch = static_cast<const Observations*>(self)->epochs[index];
    };
    return {std::int32_t(epochs.size()), m_times.data(), read, this};
}

NavBodyData_Static_t Navigation::BodyView()
{
    return {{int(gps.size()), int(glonass.size()), int(bds.size()), int(galileo.size()),
             int(qzss.size())},
            {gps.data(), glonass.data(), bds.data(), galileo.data(), qzss.data()}};
}

StaticNav_t Navigation::View()
{
    const NavBodyData_Static_t body = BodyView();
    StaticNav_t nav{};
    std::copy(std::begin(body.count), std::end(body.count), nav.count);
    nav.records = body.records;
    nav.preciseBlockCount = int(precise.size());
    nav.preciseBlocks = precise.data();
    return nav;
}

Sky::Sky(const Scenario& scenario)
    : m_scenario(scenario),
      m_satellites(Satellite::Constellation(scenario.systems, scenario.start,
                                            scenario.start + scenario.duration))
{
}

Navigation Sky::Broadcast() const
{
    Navigation out;
    for (const Satellite& satellite : m_satellites) {
        if (satellite.system == Gps)
            AddRecords(out.gps, satellite, m_scenario, 2 * Hour);
        else if (satellite.system == Qzss)
            AddRecords(out.qzss, satellite, m_scenario, Hour);
        else if (satellite.system == Bds)
            AddRecords(out.bds, satellite, m_scenario, Hour);
        else if (satellite.system == Galileo)
            AddRecords(out.galileo, satellite, m_scenario, Hour / 2);
        else
            for (const double utc : Grid(m_scenario, Hour / 2, 60, Hour / 4))
                out.glonass.push_back(satellite.GlonassRecord(utc));
    }
    return out;
}

Navigation Sky::Precise() const
{
    Navigation out;
    for (const double time : Grid(m_scenario, Hour / 4, 2 * Hour)) {
        PreciseBlock_t& block = out.precise.emplace_back();
        for (const Satellite& satellite : m_satellites) {
            if (PreciseSample_t* sample = NextSample(block, satellite.system)) {
                const Vector p = satellite.Position(time);
                *sample = {{static_cast<std::uint8_t>(satellite.system), satellite.prn},
                           StampOf(time),
                           {p.x, p.y, p.z},
                           satellite.SteadyClock(time),
                           {}};
            }
        }
    }
    return out;
}

SolConfig_t Sky::Config() const
{
    SolConfig_t config{};
    config.elevationMask = 15;
    config.interval = 30;
    for (int slot = 0; slot < 5; ++slot)
        config.useSystem[slot] = int(m_scenario.systems >> slot & 1);
    config.minPeriodEpochs = 10;
    config.singleFreqMaxBaseline = 10000;
    config.singleFreqArMaxBaseline = 30000;
    config.outlierFactor = 3.5;
    config.slipCeiling = 0.25;
    config.ratioThreshold = 1.8;
    config.phaseNoise = 0.01;
    config.periodLength = 7200;
    config.tropoModel = 1;
    config.pressure = 1013.25;
    config.temperature = 15;
    config.humidity = 50;
    config.galileoFreq1 = 1;
    config.galileoFreq2 = 2;
    config.bdsFreq1 = 1;
    config.bdsFreq2 = 3;
    config.twoStationZenithDelay = 1;
    return config;
}

} // namespace GnssSimulator
