#pragma once

#include "Errors.h"
#include "drone/DroneFiles.h"
#include "gnss/SimulatedRinex.h"
#include "gnss/results/PpkTrajectoryReader.h"

#include <QDir>
#include <QFile>

#include <random>

namespace JqTest {

/// A drone that climbs 100 m and then flies strips at 10 m/s, and its base, as RINEX files with
/// known truth. No slip is flagged. Change the members before writing; as it comes, it is the job
/// in samples/Bastolin/无人机航飞. A test needs GnssSimulator in its links.txt, and a RealWorker to
/// solve.
struct SimulatedFlight {
    using Receiver = GnssSimulator::Receiver;

    GnssSimulator::Scenario scenario{.duration = 150,
                                     .systems = GnssSimulator::Gps | GnssSimulator::Bds};
    Receiver base{.mark = GnssSimulator::Site::At(30.500, 114.300, 32.418),
                  .seed = 1,
                  .signalMask = Signals,
                  .interval = 5,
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

    /// Lets satellites slip on both bands at once, so many times a minute in all. Half of the slips
    /// are as long on one band as on the other, to some centimetres.
    void addSlipsOnBothBands(double perMinute)
    {
        constexpr std::pair<int, int> Alike[] = {{4, 3}, {5, 4}, {9, 7}};
        std::mt19937 random(drone.seed);
        const auto draw = [&](int low, int high) { return low + int(random() % (high - low + 1)); };
        const int count = int(perMinute * scenario.duration / 60);
        for (int i = 0; i < count; ++i) {
            const int prn = draw(1, 45);
            const double after = draw(10, int(scenario.duration));
            const std::pair<int, int> any{draw(1, 20), draw(1, 20)};
            const auto& [first, second] = i % 2 ? any : Alike[draw(0, 2)];
            drone.slips.push_back({prn, GnssSimulator::FirstFrequencies, after, double(first)});
            drone.slips.push_back({prn, ~GnssSimulator::FirstFrequencies, after, double(second)});
        }
    }

    /// Lets each satellite slip at the base once in two hours, on both bands.
    void addSlipsAtBase()
    {
        std::mt19937 random(base.seed);
        for (const unsigned system :
             {Signals & (GnssSimulator::GpsL1 | GnssSimulator::GpsL2),
              Signals & (GnssSimulator::BdsB1I | GnssSimulator::BdsB3I),
              Signals & (GnssSimulator::GalileoE1 | GnssSimulator::GalileoE5b)}) {
            for (int prn = 1; prn <= 64; ++prn) {
                const double after = double(random() % 7200);
                const unsigned first = system & GnssSimulator::FirstFrequencies;
                base.slips.push_back({prn, first, after, double(1 + random() % 20)});
                base.slips.push_back({prn, system & ~first, after, double(1 + random() % 20)});
            }
        }
    }

    /// With a navigation file beside it. Its header has the mark's position.
    std::string writeBase(const QString& folder) const
    {
        Save(folder + "/BRDC0370.24p",
             QByteArray::fromStdString(SimulatedNavigationFile(GnssSimulator::Sky(scenario))));
        return write(folder, "BASE", base, "BASE0370.24o");
    }
    std::string writeDrone(const QString& folder) const
    {
        return write(folder, "DJI", drone, "DJI_202402061000_001_PPKOBS.obs");
    }

    /// About every five seconds from the end of the climb, between the epochs. A drone doesn't
    /// turn on the spot, so there are none where this one does.
    std::vector<double> exposures() const
    {
        std::vector<double> times;
        for (double time = 30.073; time < scenario.duration - 1; time += 5.1) {
            const auto before = drone.AntennaAt(time - 1), after = drone.AntennaAt(time + 1);
            if (((before + after) * 0.5 - drone.AntennaAt(time)).Length() < 0.001)
                times.push_back(time);
        }
        return times;
    }
    /// The camera hangs 190 mm below the antenna, 30 mm to its north and 20 mm to its west.
    GnssSimulator::Vector cameraAt(double elapsed) const
    {
        const auto& mark = drone.mark;
        return drone.AntennaAt(elapsed) + mark.north * 0.030 - mark.east * 0.020 - mark.up * 0.190;
    }
    /// A drone's folder: observations, exposures and photos.
    void writeFlightFolder(const QString& folder) const
    {
        writeDrone(folder);
        QByteArray mrk;
        int number = 0;
        for (const double time : exposures()) {
            const double ofWeek = std::fmod(scenario.start, GnssSimulator::Week) + time;
            mrk +=
                QString::asprintf("%d\t%.6f\t[%d]\t   30,N\t  -20,E\t  190,V\t30.5,Lat\t114.3,Lon\t"
                                  "140,Ellh\t0.01, 0.01, 0.02\t50,Q\n",
                                  ++number, ofWeek, GnssSimulator::OriginWeek)
                    .toUtf8();
            Save(folder + QString::asprintf("/DJI_20240206100000_%04d_V.JPG", number),
                 DronePhoto());
        }
        Save(folder + "/DJI_202402061000_001_Timestamp.MRK", mrk);
    }

    /// Of a trajectory file. The base was said to lie `baseShift` from its mark.
    struct Errors {
        int epochs = 0;
        int fixed = 0;
        double worst = 0;      // distance from the truth; this and the next of the fixed epochs
        double height = 0;     // mean
        double worstPoint = 0; // of the means of 30 epochs, as at a record point
    };
    Errors errorsOf(const std::string& trajectory,
                    const GnssSimulator::Vector& baseShift = {}) const
    {
        constexpr int Stay = 30;
        Errors errors;
        GnssSimulator::Vector sum;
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
            sum = sum + error;
            if (errors.fixed % Stay == 0)
                errors.worstPoint =
                    std::max(errors.worstPoint, (std::exchange(sum, {}) * (1. / Stay)).Length());
        }
        errors.height /= std::max(errors.fixed, 1);
        return errors;
    }

private:
    /// Benchmarks lack the helpers of tests.
    static void Save(const QString& path, const QByteArray& bytes)
    {
        QFile file(path);
        Require(QDir().mkpath(QFileInfo(path).path()) && file.open(QFile::WriteOnly) &&
                    file.write(bytes) == bytes.size(),
                "can't write " + path);
    }

    std::string write(const QString& folder, const std::string& station, const Receiver& receiver,
                      const QString& name) const
    {
        const std::string text = SimulatedObservationFile(GnssSimulator::Sky(scenario), receiver,
                                                          station, &receiver == &base);
        Save(folder + '/' + name, QByteArray::fromStdString(text));
        return (folder + '/' + name).toStdString();
    }
};

} // namespace JqTest
