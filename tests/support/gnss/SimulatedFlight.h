#pragma once

#include "TestFiles.h"
#include "gnss/SimulatedRinex.h"
#include "gnss/results/PpkTrajectoryReader.h"

#include <random>

namespace JqTest {

/// A drone that climbs 100 m and then flies strips at 10 m/s, and its base, as RINEX files with
/// known truth. No slip is flagged. Change the members before writing. A test needs GnssSimulator
/// in its links.txt, and a RealWorker to solve.
struct SimulatedFlight {
    using Receiver = GnssSimulator::Receiver;

    GnssSimulator::Scenario scenario{.duration = 180,
                                     .systems = GnssSimulator::Gps | GnssSimulator::Bds |
                                                GnssSimulator::Galileo};
    Receiver base{.mark = GnssSimulator::Site::At(30.500, 114.300, 32.418),
                  .seed = 1,
                  .signalMask = Signals,
                  .interval = 1,
                  .antennaHeight = 1.5};
    Receiver drone{.mark = base.mark.Neighbour({3000, 4000, 10}),
                   .seed = 2,
                   .signalMask = Signals,
                   .interval = 1,
                   .path = Strips};

    static constexpr unsigned Signals = GnssSimulator::GpsL1 | GnssSimulator::GpsL2 |
                                        GnssSimulator::BdsB1I | GnssSimulator::BdsB3I |
                                        GnssSimulator::GalileoE1 | GnssSimulator::GalileoE5b;

    static GnssSimulator::NorthEastUp Strips(double elapsed)
    {
        constexpr double ClimbEnd = 25, Speed = 10, Length = 300, Spacing = 40;
        constexpr double Period = 2 * (Length + Spacing) / Speed; // there and back
        if (elapsed < ClimbEnd)
            return {0, 0, 4 * elapsed};
        const double way = std::fmod(elapsed - ClimbEnd, Period) * Speed;
        const double pairs = std::floor((elapsed - ClimbEnd) / Period);
        const double north =
            way < Length ? way : std::clamp(2 * Length + Spacing - way, 0., Length);
        const double east =
            std::clamp(way - Length, 0., Spacing) + std::max(0., way - 2 * Length - Spacing);
        return {north, 2 * Spacing * pairs + east, 100};
    }

    /// Lets each satellite slip on a band of its own, so many times a minute in all.
    void addSlips(double perMinute)
    {
        std::mt19937 random(drone.seed);
        const auto draw = [&](int low, int high) { return low + int(random() % (high - low + 1)); };
        const int count = int(perMinute * scenario.duration / 60);
        for (int i = 0; i < count; ++i)
            drone.slips.push_back({.prn = draw(1, 45),
                                   .signalMask = draw(0, 1) ? GnssSimulator::FirstFrequencies
                                                            : ~GnssSimulator::FirstFrequencies,
                                   .after = double(draw(10, int(scenario.duration))),
                                   .cycles = double(draw(1, 20))});
    }

    /// The import finds the navigation file beside them.
    std::string writeBase(const QString& folder) const { return write(folder, "BASE", base); }
    std::string writeDrone(const QString& folder) const
    {
        return write(folder, "DJI_0001_PPKOBS", drone);
    }

    /// Of a trajectory file. The base was said to lie `baseShift` from its mark.
    struct Errors {
        int epochs = 0;
        int fixed = 0;
        double worst = 0;  // distance from the truth; this and the next of the fixed epochs
        double height = 0; // mean
    };
    Errors errorsOf(const std::string& trajectory,
                    const GnssSimulator::Vector& baseShift = {}) const
    {
        Errors errors;
        const double start = GnssSimulator::StampOf(scenario.start).seconds;
        for (const auto& epoch : JqIO::Gnss::ReadPpkTrajectory(trajectory)) {
            ++errors.epochs;
            if (epoch.status != 1)
                continue;
            ++errors.fixed;
            const GnssSimulator::Vector solved{epoch.x, epoch.y, epoch.z};
            const auto error = solved - drone.AntennaAt(epoch.time - start) - baseShift;
            errors.worst = std::max(errors.worst, error.Length());
            errors.height += error.Dot(drone.mark.up);
        }
        errors.height /= std::max(errors.fixed, 1);
        return errors;
    }

private:
    std::string write(const QString& folder, const std::string& name,
                      const Receiver& receiver) const
    {
        const GnssSimulator::Sky sky(scenario);
        WriteBytes(folder + "/BRDC0370.24p",
                   QByteArray::fromStdString(SimulatedNavigationFile(sky)));
        const QString path = folder + '/' + QString::fromStdString(name) + ".24o";
        WriteBytes(path, QByteArray::fromStdString(SimulatedObservationFile(sky, receiver, name)));
        return path.toStdString();
    }
};

} // namespace JqTest
