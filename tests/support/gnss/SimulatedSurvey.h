#pragma once

#include "TestFiles.h"
#include "gnss/SimulatedRinex.h"

#include <array>
#include <map>

namespace JqTest {

/// One session on five stations, 1.6 to 5.3 km apart, as RINEX files with known truth. Change the
/// members before writing. As it comes, it is the job in samples/Bastolin/静态观测, so the control
/// points there fit. A test needs GnssSimulator in its links.txt, and a RealWorker to solve.
struct SimulatedSurvey {
    GnssSimulator::Scenario scenario{.start = GnssSimulator::Scenario().start + 600,
                                     .duration = 2400,
                                     .systems = GnssSimulator::Gps | GnssSimulator::Bds};
    std::map<std::string, GnssSimulator::Receiver> stations = {
        {"GP01", Station(1, 30.500, 114.300, 32.418, 1.523)},
        {"GP02", Station(2, 30.526, 114.309, 47.905, 1.386)},
        {"GP03", Station(3, 30.521, 114.343, 28.662, 1.671)},
        {"GP04", Station(4, 30.493, 114.338, 61.237, 1.204)},
        {"GP05", Station(5, 30.509, 114.321, 39.750, 1.458)},
    };

    /// Returns the observation files. The import finds the navigation file beside them.
    std::vector<std::string> writeTo(const QString& folder) const
    {
        const GnssSimulator::Sky sky(scenario);
        const auto write = [&](const std::string& name, const std::string& text) {
            const QString path = folder + '/' + QString::fromStdString(name);
            WriteBytes(path, QByteArray::fromStdString(text));
            return path.toStdString();
        };
        write("BRDC0370.24p", SimulatedNavigationFile(sky));
        std::vector<std::string> paths;
        for (const auto& [name, receiver] : stations)
            paths.push_back(
                write(name + "0370.24o", SimulatedObservationFile(sky, receiver, name)));
        return paths;
    }

    /// How far a solved vector is from the true one between the marks.
    double errorOf(const std::string& from, const std::string& to,
                   const std::array<double, 3>& delta) const
    {
        const auto truth = stations.at(to).mark.position - stations.at(from).mark.position;
        return (GnssSimulator::Vector{delta[0], delta[1], delta[2]} - truth).Length();
    }

    static GnssSimulator::Receiver Station(unsigned seed, double latitude, double longitude,
                                           double height, double antennaHeight)
    {
        using namespace GnssSimulator;
        return {.mark = Site::At(latitude, longitude, height),
                .seed = seed,
                .signalMask = GpsL1 | GpsL2 | BdsB1I | BdsB3I,
                .antennaHeight = antennaHeight};
    }
};

} // namespace JqTest
