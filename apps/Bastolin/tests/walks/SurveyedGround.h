#pragma once

#include "coordinates/GaussKrugerProjector.h"
#include "gnss/LocalFrame.h"
#include "gnss/SimulatedNetwork.h"

#include <QString>

#include <cmath>
#include <complex>
#include <functional>
#include <set>

namespace JqTest {

struct Site {
    unsigned number = 1;
    double precision = 0.004; // of the client's list
    bool isLong = false;      // a road, with the known points at its beginning
    bool hasBump = false;     // the geoid has one at P5, which only levelling shows
};

/// How the client's coordinates lie on the Earth.
struct ClientSystem {
    using Triple = JqDomain::Gnss::Triple;
    using Place = std::complex<double>; // north and east

    static double GentleUndulation(const Triple& at)
    {
        return 14.25 + 0.3 * (at[0] - 30.5) + 0.2 * (at[1] - 114.3);
    }

    double meridian = 114;
    double planeHeight = 0;
    Place centre, home; // a point of the plane, and what he calls it
    Place turn = 1;     // about that point, and a scale
    std::function<double(const Triple&)> undulation = GentleUndulation; // of the geoid
};

/// Some points with the client's grid and heights on them, and what surveyors carry home: field
/// files, lists of known points, positions. Knows nothing of any program.
class SurveyedGround {
public:
    using Triple = JqDomain::Gnss::Triple;

    SurveyedGround(const Site& place) : SurveyedGround(place, recipeOf(place), systemOf(place)) {}
    SurveyedGround(const Site& place, const NetworkRecipe& recipe, ClientSystem system)
        : site(place), client(std::move(system)), network(recipe)
    {
        for (auto& baseline : network.project.importedBaselines)
            (baseline.from == LateStation || baseline.to == LateStation ? m_later : m_observed)
                .push_back(baseline);
    }

    // What is true

    Triple position(const std::string& name) const
    {
        return JqAlgorithm::Gnss::ToGeodetic(network.truth.at(name), {});
    }
    /// North, east and the ellipsoidal height, on a plane without further parameters.
    Triple onPlane(const std::string& name, double meridian, double height) const
    {
        const auto at = position(name);
        return JqAlgorithm::Gnss::ToTriple(JqAlgorithm::GaussKrugerForward(
            {at[0], at[1], at[2]}, JqDomain::MakeGaussProjectionSettings(meridian, height)));
    }
    /// As the client has it.
    Triple onGrid(const std::string& name) const
    {
        const auto at = position(name);
        const auto plane = onPlane(name, client.meridian, client.planeHeight);
        const auto place =
            client.home + client.turn * (ClientSystem::Place(plane[0], plane[1]) - client.centre);
        return {place.real(), place.imag(),
                at[2] - client.undulation(at) + (isBump(name) ? 0.25 : 0)};
    }
    /// On a plane that needs parameters.
    bool isLocal() const { return client.home != client.centre; }
    bool isBump(const std::string& name) const { return site.hasBump && name == "P5"; }
    /// The points that the client knows, those first that a surveyor would take first.
    std::vector<std::string> knownPoints() const
    {
        if (site.isLong)
            return {"P1", "P11", "P2", "P10", "P5"};
        return {"P1", "P9", "P3", "P7", "P5"};
    }

    // What the surveyor has of it

    /// From the client's office, good to some millimetres: the same whenever he looks it up.
    Triple listed(const std::string& name) const
    {
        const auto slip = listSlips.find(name);
        return slip == listSlips.end() ? rounded(onGrid(name), name) : slip->second;
    }
    /// From an RTK receiver, good to a centimetre.
    Triple measured(const std::string& name) const { return shifted(name, 0.008); }
    /// From a telephone.
    Triple rough(const std::string& name) const { return shifted(name, 3); }

    /// All that has been observed up to now, as the field software solves it. Positions, if any,
    /// are those of the receivers.
    std::string fieldFile(bool hasPositions) const
    {
        QString text = "[General]\nGPSVectors=MarkToMark\nAngularUnits=Degrees\n"
                       "CoordinateUnits=Meters\nElevationHeightUnits=Meters\n"
                       "ProjCoordinateSystem=CGCS2000\n[Stations]\n";
        std::set<std::string> stations;
        for (const auto& baseline : m_observed)
            stations.insert({baseline.from, baseline.to});
        for (const auto& name : stations) {
            auto at = shifted(name, 2);
            at = {at[0] + receiverOffset[0] / 111000, at[1] + receiverOffset[1] / 95700,
                  at[2] + receiverOffset[2]};
            text += hasPositions ? QString("Station=2::%1:%2:%3:%4\n")
                                       .arg(name.c_str())
                                       .arg(at[0], 0, 'f', 10)
                                       .arg(at[1], 0, 'f', 10)
                                       .arg(at[2], 0, 'f', 3)
                                 : QString("Station=2::%1:?:?:?\n").arg(name.c_str());
        }
        text += "[GPS]\n";
        for (const auto& baseline : m_observed)
            text += vectorLine(baseline);
        return text.toStdString();
    }
    /// The client's T47 file, computed from marks within some kilometres of P5. Its heights follow
    /// no geoid, its height or its slope.
    enum class FileHeights { None, Constant, Plane };
    std::string parameterFile(FileHeights heights, double reach) const
    {
        const Place shift = client.home - client.turn * client.centre + parameterError;
        QString text = QString("[parameters4]\nCX=%1\nCY=%2\nRa=%3\nKm=%4\n\n")
                           .arg(shift.real(), 0, 'g', 17)
                           .arg(shift.imag(), 0, 'g', 17)
                           .arg(std::arg(client.turn), 0, 'g', 17)
                           .arg(std::abs(client.turn), 0, 'g', 17);
        text += heights == FileHeights::None ? QString("[parametersH]\nType=0\na=0\n\n")
                                             : heightFit(heights, reach);
        const int minutes = int(std::lround(client.meridian * 60));
        return (text + QString("[T47]\nModel=4\nCentralMeridian=\"%1:%2:00.00000E\"\n"
                               "ProjectionHeight=%3\nComputed=1\nFormatVersion=3\n")
                           .arg(minutes / 60)
                           .arg(minutes % 60, 2, 10, QChar('0'))
                           .arg(client.planeHeight))
            .toStdString();
    }

    /// The station that was missing, and some sides once more.
    void observeAnotherDay()
    {
        m_observed.insert(m_observed.end(), m_later.begin(), m_later.end());
        m_later.clear();
        for (const auto& [from, to] : {std::pair("P1", "P5"), std::pair("P5", "P3")})
            m_observed.push_back(network.AddBaseline(from, to));
    }

    static constexpr char LateStation[] = "P8";
    const Site site;
    const ClientSystem client;
    /// An antenna height is noted wrongly by so much.
    std::map<std::string, double> antennaSlips;
    /// What he reads or types instead of a point's values.
    std::map<std::string, Triple> listSlips;
    /// All receivers are off by so much, north, east and up, and each by some metres of its own.
    Triple receiverOffset{};
    /// The client's parameters were computed from marks that aren't perfect.
    std::complex<double> parameterError;
    SimulatedNetwork network;

private:
    using Place = ClientSystem::Place;

    QString heightFit(FileHeights heights, double reach) const
    {
        const auto middle = position("P5");
        const auto placeOf = [this](const Triple& at) {
            const auto place = JqAlgorithm::Gnss::ToTriple(JqAlgorithm::GaussKrugerForward(
                {at[0], at[1], at[2]},
                JqDomain::MakeGaussProjectionSettings(client.meridian, client.planeHeight)));
            return Place(place[0], place[1]);
        };
        const double degrees = reach / 111;
        Place rise[2], along[2]; // between opposite marks, south to north and west to east
        double level = 0;
        for (std::size_t i = 0; i < 2; ++i) {
            auto from = middle, to = middle;
            from[i] -= degrees;
            to[i] += degrees;
            along[i] = placeOf(to) - placeOf(from);
            rise[i] = client.undulation(from) - client.undulation(to); // of H - h
            level -= (client.undulation(from) + client.undulation(to)) / 4;
        }
        if (heights == FileHeights::Constant)
            return QString("[parametersH]\nType=0\na=%1\n\n").arg(level, 0, 'g', 17);
        const double area = (std::conj(along[0]) * along[1]).imag();
        const double north =
            (rise[0].real() * along[1].imag() - rise[1].real() * along[0].imag()) / area;
        const double east =
            (rise[1].real() * along[0].real() - rise[0].real() * along[1].real()) / area;
        const Place centre = placeOf(middle);
        return QString("[parametersH]\nType=3\na=%1\nb=%2\nc=%3\nd=%4\ne=%5\n\n")
            .arg(level, 0, 'g', 17)
            .arg(1000 * north, 0, 'g', 17)
            .arg(1000 * east, 0, 'g', 17)
            .arg(centre.real(), 0, 'g', 17)
            .arg(centre.imag(), 0, 'g', 17);
    }
    static NetworkRecipe recipeOf(const Site& site)
    {
        if (site.isLong)
            return {.rows = 2, .columns = 9, .spacing = 1000, .seed = site.number};
        return {.spacing = std::array{600., 1500., 4000.}[site.number / 3 % 3],
                .seed = site.number};
    }
    static ClientSystem systemOf(const Site& site)
    {
        if (site.number % 3 == 2)
            return {.centre = {3376000, 529000},
                    .home = {20000, 30000},
                    .turn = std::polar(1 + 2e-5, 0.013)};
        return {.planeHeight = site.number % 3 == 1 ? 400. : 0.};
    }

    /// Each point has errors of its own, which stay.
    Triple errors(const std::string& name, double sigma) const
    {
        std::mt19937 random(site.number * 1000 + unsigned(std::stoi(name.substr(1))) * 7 +
                            unsigned(sigma * 1000));
        std::uniform_real_distribution<> error(-1.7 * sigma, 1.7 * sigma);
        return {error(random), error(random), error(random)};
    }
    Triple shifted(const std::string& name, double sigma) const
    {
        auto at = position(name);
        const auto error = errors(name, sigma);
        return {at[0] + error[0] / 111000, at[1] + error[1] / 95700, at[2] + error[2]};
    }
    Triple rounded(Triple values, const std::string& name) const
    {
        const auto error = errors(name, site.precision);
        for (std::size_t i = 0; i < 3; ++i)
            values[i] = std::round((values[i] + error[i]) * 1000) / 1000;
        return values;
    }

    double slipOf(const std::string& name) const
    {
        const auto slip = antennaSlips.find(name);
        return slip == antennaSlips.end() ? 0 : slip->second;
    }
    QString vectorLine(const JqDomain::Gnss::Baseline& baseline) const
    {
        using namespace JqAlgorithm::Gnss;
        const auto up = [this](const std::string& name) {
            const auto& at = network.truth.at(name);
            return slipOf(name) / Length(at) * at;
        };
        const auto delta = baseline.delta + up(baseline.to) - up(baseline.from);
        QString line = QString("Vector=::%1:%2").arg(baseline.from.c_str(), baseline.to.c_str());
        for (const double value : delta)
            line += ':' + QString::number(value, 'f', 5);
        for (const double value : baseline.covariance)
            line += ':' + QString::number(value, 'g', 9);
        const auto time = [](const std::string& text) { // 2024-03-01T05:00:00
            const auto date = QString::fromStdString(text);
            return date.sliced(8, 2) + ' ' + date.sliced(5, 2) + ' ' + date.first(4) + ':' +
                   date.sliced(11).replace(':', ' ');
        };
        return line + "::::?:?::" + time(baseline.observationStart) + ':' +
               time(baseline.observationEnd) + '\n';
    }

    std::vector<JqDomain::Gnss::Baseline> m_observed, m_later;
};

} // namespace JqTest
