#include "FieldPair.h"

#include "baseline/SolverInput.h"
#include "baseline/StationPosition.h"
#include "rinex/ObservationDecoder.h"

#include <algorithm>

using namespace GnssSimulator;

namespace {

std::vector<Gorvath::ObservationEpoch> ReadEpochs(const std::string& path)
{
    std::vector<Gorvath::ObservationEpoch> epochs;
    JqIO::Gnss::FileCursor file(path, "unreadable: " + path);
    Gorvath::DecodeRinexObservations(
        file, [&](const Gorvath::ObservationEpoch& epoch) { epochs.push_back(epoch); });
    return epochs;
}

std::vector<EpochObs_t> InSolverForm(const std::vector<Gorvath::ObservationEpoch>& epochs)
{
    std::vector<EpochObs_t> records;
    for (const Gorvath::ObservationEpoch& epoch : epochs) {
        EpochObs_t& record = records.emplace_back();
        record.time = epoch.time;
        for (const Gorvath::Measurement& measurement : epoch.measurements)
            Gorvath::AddSignal(measurement, record);
    }
    return records;
}

/// Good enough for the direction in which it is seen.
Vector GpsPosition(const KeplerElements_t& k, const TimeStamp& time)
{
    const double fromToe = double(time.seconds) - double(k.toc.seconds);
    const double axis = k.sqrtA * k.sqrtA;
    const double mean = k.m0 + (std::sqrt(3.986005e14 / axis) / axis + k.deltaN) * fromToe;
    double anomaly = mean;
    for (int round = 0; round < 10; ++round)
        anomaly = mean + k.e * std::sin(anomaly);
    const Vector ellipse{axis * (std::cos(anomaly) - k.e),
                         axis * std::sqrt(1 - k.e * k.e) * std::sin(anomaly), 0};
    const double node = k.omega0 + (k.omegaDot - EarthSpin) * fromToe - EarthSpin * k.toe;
    return ellipse.AboutZ(k.omega).AboutX(k.i0).AboutZ(node);
}

} // namespace

StationInfo_t StationAt(const Site& mark)
{
    return {.position = {mark.position.x, mark.position.y, mark.position.z}};
}

FieldPair::FieldPair(const std::string& basePath, const std::string& roverPath,
                     const std::string& navigationPath)
{
    JqIO::Gnss::FileCursor file(navigationPath, "unreadable: " + navigationPath);
    for (const Gorvath::NavigationRecord& record : Gorvath::DecodeRinexNavigation(file).records)
        navigation.Add(record);
    StaticConfig_t config;
    StaticAPI().InitSolveConfig(config);
    const auto read = [&](const std::string& path, std::vector<EpochObs_t>& records) {
        const auto epochs = ReadEpochs(path);
        records = InSolverForm(epochs);
        const auto position = Gorvath::PositionFromRanges(epochs, navigation, config).value();
        return Site::At(Vector{position[0], position[1], position[2]});
    };
    baseMark = read(basePath, base);
    roverMark = read(roverPath, rover);
    // The vector of the whole hour is the truth for its parts.
    config.base = StationAt(baseMark);
    config.rover = StationAt(roverMark);
    StaticAPI solver;
    StaticResult_t result{};
    (void)solver.StaticSolveRun(config, {{int(base.size()), base.data()}},
                                {{int(rover.size()), rover.data()}}, navigation.View(), result);
    const double(&fixed)[3] = result.fixedSolution.solution.roverPosition;
    roverMark = Site::At(Vector{fixed[0], fixed[1], fixed[2]});
    solver.FreeStaticResult(result);
}

std::vector<EpochObs_t>
FieldPair::RoverOn(const std::function<NorthEastUp(double elapsed)>& path) const
{
    constexpr std::uint8_t FirstOfL2 = 10;
    constexpr double L1 = LightSpeed / 1575.42e6, L2 = LightSpeed / 1227.6e6;
    std::vector<EpochObs_t> moved = rover;
    for (EpochObs_t& epoch : moved) {
        const Vector shift =
            roverMark.Offset(path(double(epoch.time.seconds - rover[0].time.seconds))).position -
            roverMark.position;
        for (SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount)) {
            const auto age = [&](const GpsNavRecord_t& record) {
                return record.elements.prn == satellite.prn
                           ? std::abs(double(record.elements.toc.seconds - epoch.time.seconds))
                           : 1e9;
            };
            const auto record = std::ranges::min_element(navigation.gps, {}, age);
            const Vector sight = GpsPosition(record->elements, epoch.time) - roverMark.position;
            const double longer = -sight.Dot(shift) / sight.Length();
            for (SignalObs_t& signal : std::span(satellite.signalSlots, satellite.signalCount)) {
                signal.range += signal.range != 0 ? longer : 0;
                signal.phase +=
                    signal.phase != 0 ? longer / (signal.code < FirstOfL2 ? L1 : L2) : 0;
            }
        }
    }
    return moved;
}
