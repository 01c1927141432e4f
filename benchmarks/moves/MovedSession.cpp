#include "MovedSession.h"

#include "SessionVariety.h"

#include <algorithm>
#include <memory>

using namespace GnssSimulator;

namespace {

using Path = std::function<NorthEastUp(double elapsed)>;

/// Seen from the mark. People walk at 1 m/s.
Path PathOf(const Case& trial, int session, double moment)
{
    if (trial.manner == Manner::Still)
        return [](double) { return NorthEastUp(); };
    const double bearing = Varied(0, FullTurn, session, 20), slope = Varied(-0.8, 0.8, session, 21);
    const auto along = [=](double way) {
        const double level = way * std::cos(slope);
        return NorthEastUp{level * std::cos(bearing), level * std::sin(bearing),
                           way * std::sin(slope)};
    };
    const double size = trial.size;
    const auto walked = [=](double elapsed) { return std::clamp(elapsed - moment, 0.0, size); };
    switch (trial.manner) {
    case Manner::CarriedOff:
        return [=](double elapsed) { return along(std::max(elapsed - moment, 0.0)); };
    case Manner::CarriedIn:
        return [=](double elapsed) { return along(std::max(moment - elapsed, 0.0)); };
    case Manner::TakenAlong:
        return [=](double elapsed) { return along(walked(elapsed)); };
    case Manner::Unpacked:
        return [=](double elapsed) { return along(size - walked(elapsed)); };
    default:
        return [=](double elapsed) { return along(elapsed < moment ? 0 : size); };
    }
}

double SecondsBetween(const EpochObs_t& from, const EpochObs_t& to)
{
    return double(to.time.seconds - from.time.seconds) + to.time.fraction - from.time.fraction;
}

/// Removes the epochs from one time to another.
void Drop(std::vector<EpochObs_t>& epochs, double from, double to)
{
    const TimeStamp start = epochs.front().time;
    std::erase_if(epochs, [&](const EpochObs_t& epoch) {
        const double elapsed = double(epoch.time.seconds - start.seconds);
        return elapsed >= from && elapsed < to;
    });
}

/// From a moment on, for a share of the satellites.
void CountCyclesAnew(std::vector<EpochObs_t>& rover, double moment, double share, int session)
{
    for (EpochObs_t& epoch : rover) {
        if (SecondsBetween(rover[0], epoch) < moment)
            continue;
        for (SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount)) {
            const int purpose = 1000 * satellite.system + 10 * satellite.prn;
            if (Varied(0, 1, session, purpose) > share)
                continue;
            for (SignalObs_t& signal : std::span(satellite.signalSlots, satellite.signalCount)) {
                const int count = purpose + 7919 * signal.code;
                signal.phase +=
                    signal.phase != 0 ? std::round(Varied(-1e5, 1e5, session, count)) : 0;
            }
        }
    }
}

template <class Values>
auto OneOf(const Values& values, int session, int purpose)
{
    return values[std::size_t(Varied(0, double(std::size(values)), session, purpose))];
}

} // namespace

MovedSession::MovedSession(const Case& trial, int session, const FieldPair* hour)
    : number(session), minutes(std::floor(Varied(8, hour ? 59 : 61, session, 14))),
      moment(60 * minutes * Varied(trial.from, trial.to, session, 15))
{
    StaticAPI().InitSolveConfig(config);
    if (hour)
        Cut(trial, *hour);
    else
        Simulate(trial);
    if (trial.manner == Manner::Shaken)
        CountCyclesAnew(rover, moment, 0.5, number);
    if (trial.manner == Manner::Restarted) {
        CountCyclesAnew(rover, moment, 1, number);
        Drop(rover, moment, moment + 60 * trial.longestPause * Varied(-0.7, 1, number, 22));
    }
}

void MovedSession::Simulate(const Case& trial)
{
    const double interval = OneOf(std::array{5.0, 15.0, 30.0}, number, 10);
    const unsigned systems =
        OneOf(std::array<unsigned, 3>{Gps, Gps | Bds, Gps | Bds | Galileo}, number, 11);
    const double length = 1000 * OneOf(std::array{0.3, 2.0, 5.0, 9.0, 15.0, 25.0}, number, 12);
    const double bearing = Varied(0, FullTurn, number, 4);
    const double start = 30 * std::floor(Varied(0, 2880, number, 1));
    const Site baseMark = Site::At(Varied(22, 48, number, 2), Varied(80, 130, number, 3), 40);
    const Sky sky({.start = TimeOf(OriginWeek, 2 * Day + start),
                   .duration = minutes * 60,
                   .systems = systems,
                   .wave = trial.isDisturbed ? WaveAbove(baseMark, number) : IonosphereWave{}});
    mark = baseMark.Neighbour({length * std::cos(bearing), length * std::sin(bearing), 10});
    Receiver atBase{.mark = baseMark, .seed = 2 * unsigned(number) + 1, .interval = interval};
    Receiver atRover{.mark = mark,
                     .seed = atBase.seed + 1,
                     .interval = interval,
                     .reflections = OneOf(std::array{0.0, Wall / 2, Wall}, number, 13),
                     .path = PathOf(trial, number, moment)};
    if (trial.isLowCost) {
        for (Receiver* receiver : {&atBase, &atRover}) {
            receiver->signalMask = FirstFrequencies;
            receiver->codeNoise = 1.5;
        }
    }
    if (trial.hidden > 0)
        StandUnderTrees(atRover, trial.hidden, sky.scenario().duration, number);

    base = sky.Observe(atBase).epochs;
    rover = sky.Observe(atRover).epochs;
    navigation = [records = std::make_shared<Navigation>(sky.Broadcast())] {
        return records->View();
    };
    config.base = atBase.Station();
    config.rover = atRover.Station({2, -1, 3});
    config.interval = interval;
}

void MovedSession::Cut(const Case& trial, const FieldPair& hour)
{
    const double last = SecondsBetween(hour.base.front(), hour.base.back());
    const double start = 30 * std::floor(Varied(0, (last - minutes * 60) / 30, number, 1));
    const Path path = PathOf(trial, number, moment);
    base = hour.base;
    rover = hour.RoverOn([&](double elapsed) { return path(elapsed - start); });
    for (std::vector<EpochObs_t>* station : {&base, &rover}) {
        Drop(*station, start + minutes * 60 + 1, HUGE_VAL);
        Drop(*station, 0, start - 1);
    }
    navigation = [records = std::make_shared<Gorvath::BroadcastRecords>(hour.navigation)] {
        return records->View();
    };
    mark = hour.roverMark;
    config.base = StationAt(hour.baseMark);
    config.rover = StationAt(hour.roverMark);
}
