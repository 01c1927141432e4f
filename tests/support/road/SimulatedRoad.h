#pragma once

#include "TestFiles.h"

#include <cmath>
#include <optional>
#include <random>
#include <vector>

namespace JqTest {

struct Pose {
    double north = 0, east = 0, azimuth = 0;
};

/// Its curvature, positive to the right, changes evenly.
struct Element {
    double length = 0, from = 0, to = 0;
};

inline Pose Follow(const Pose& start, const Element& element, double distance)
{
    constexpr int Steps = 200; // of Simpson's rule
    if (element.length == 0)
        return start;
    const double change = (element.to - element.from) / element.length;
    const auto azimuthAt = [&](double s) {
        return start.azimuth + s * (element.from + change * s / 2);
    };
    Pose pose{start.north, start.east, azimuthAt(distance)};
    for (int i = 0; i <= Steps; ++i) {
        const double weight = (i % Steps == 0 ? 1 : i % 2 ? 4 : 2) * distance / (3 * Steps);
        const double azimuth = azimuthAt(distance * i / Steps);
        pose.north += weight * std::cos(azimuth);
        pose.east += weight * std::sin(azimuth);
    }
    return pose;
}

/// A designed road. Stations run on without jumps, unless they are written with their section.
class SimulatedRoad {
public:
    struct Break {
        double place = 0, jump = 0; // station, and by how much the numbers fall there
    };
    struct Bend { // of the profile
        double station = 0, height = 0, radius = 0;
    };

    explicit SimulatedRoad(unsigned seed) : m_random(seed)
    {
        start = {9000, 7000, uniform(0, 6)};
        firstStation = draw(0, 1) ? std::round(uniform(0, 3000)) : 0;
        for (int curves = draw(1, 3); curves > 0; --curves)
            addCurve();
        elements.push_back({std::round(uniform(300, 600))}); // a straight
        Pose pose = start;
        double station = firstStation;
        for (const Element& element : elements) {
            starts.push_back({station, pose});
            pose = Follow(pose, element, element.length);
            station += element.length;
        }
        end = station;
        for (int i = 0, count = draw(0, 2); i < count; ++i)
            breaks.push_back({std::round(firstStation + (0.3 + 0.3 * i) * (end - firstStation)),
                              (draw(0, 1) ? 1 : -1) * std::round(uniform(1, 80))});
        for (station = firstStation; station < end - 150; station += std::round(uniform(150, 400)))
            bends.push_back({station, std::round(uniform(30, 42) * 100) / 100, 500});
        bends.push_back({end, 40, 0});
    }

    std::optional<Pose> at(double station) const
    {
        if (station < firstStation - 0.002 || station > end + 0.002)
            return {};
        std::size_t i = starts.size() - 1;
        while (i > 0 && starts[i].first > station)
            --i;
        return Follow(starts[i].second, elements[i], station - starts[i].first);
    }

    double heightAt(double station) const
    {
        std::size_t i = 1;
        while (i + 1 < bends.size() && bends[i].station < station)
            ++i;
        const double height = bends[i - 1].height + grade(i) * (station - bends[i - 1].station);
        for (std::size_t k : {i - 1, i})
            if (k > 0 && k + 1 < bends.size()) {
                const double turn = grade(k + 1) - grade(k);
                const double tangent = std::abs(turn) * bends[k].radius / 2;
                const double inside = tangent - std::abs(station - bends[k].station);
                if (inside > 0)
                    return height + std::copysign(inside * inside / (2 * bends[k].radius), turn);
            }
        return height;
    }

    // Station numbers

    double numberAt(std::size_t section, double station) const
    {
        for (std::size_t i = 0; i < section; ++i)
            station -= breaks[i].jump;
        return station;
    }
    /// "B120.000"; without breaks "120.000".
    double stationOf(const QString& text) const
    {
        const bool lettered = !breaks.empty();
        const std::size_t section = lettered ? text[0].unicode() - 'A' : 0;
        return text.mid(lettered).toDouble() - numberAt(section, 0);
    }
    QString textOf(double station) const
    {
        std::size_t section = 0;
        while (section < breaks.size() && breaks[section].place < station)
            ++section;
        return (breaks.empty() ? QString() : QString(QChar('A' + int(section)))) +
               QString::number(numberAt(section, station), 'f', 3);
    }
    /// All places whose number says so, in whichever section.
    std::vector<double> placesOf(double number) const
    {
        std::vector<double> places;
        for (std::size_t section = 0; section <= breaks.size(); ++section) {
            const double station = number - numberAt(section, 0);
            const double from = section == 0 ? firstStation : breaks[section - 1].place;
            const double to = section == breaks.size() ? end : breaks[section].place;
            if (station >= from - 0.002 && station <= to + 0.002)
                places.push_back(station);
        }
        return places;
    }

    Pose start;
    double firstStation = 0, end = 0;
    std::vector<Element> elements;
    std::vector<std::pair<double, Pose>> starts; // of the elements
    std::vector<Break> breaks;
    std::vector<Bend> bends;

private:
    int draw(int low, int high) { return low + int(m_random() % (high - low + 1)); }
    double uniform(double low, double high)
    {
        return std::uniform_real_distribution(low, high)(m_random);
    }
    double grade(std::size_t i) const
    {
        return (bends[i].height - bends[i - 1].height) / (bends[i].station - bends[i - 1].station);
    }

    /// Straight, spiral, arc, spiral; only the arc is always there. Some spirals lead into another
    /// arc, before which there is neither a straight nor a spiral.
    void addCurve()
    {
        const auto radius = [&] { return std::round(uniform(80, 900)); };
        const auto spiral = [&] { return draw(0, 3) ? std::round(uniform(30, 90)) : 0; };
        const int side = draw(0, 1) ? 1 : -1;
        double bend = side / radius();
        elements.push_back({draw(0, 3) ? std::round(uniform(30, 300)) : 0});
        elements.push_back({spiral(), 0, bend});
        elements.push_back({std::round(uniform(20, 200)), bend, bend});
        if (draw(0, 3) == 0) {
            const double next = side / (radius() + 1000);
            elements.insert(elements.end(),
                            {{50, bend, next}, {}, {}, {std::round(uniform(20, 200)), next, next}});
            bend = next;
        }
        elements.push_back({spiral(), bend, 0});
    }

    std::mt19937 m_random;
};

/// A road's files as the design program writes them.
class RoadFiles {
public:
    RoadFiles(const SimulatedRoad& road, const TempFolder& folder, const QString& name)
    {
        folder.write(name + ".prj", projectOf(road, name));
        folder.write(name + ".pm", planOf(road));
        folder.write(name + ".jd", intersectionsOf(road));
        QByteArray profile = "HINTCAD5.83_ZDM_SHUJU\n" + QByteArray::number(road.bends.size());
        for (const auto& [station, height, radius] : road.bends)
            profile += "\n" + road.textOf(station).toUtf8() + numbers({height, radius, 0, 0});
        folder.write(name + ".zdm", profile + "\n");
    }

private:
    static QByteArray numbers(std::initializer_list<double> values)
    {
        QByteArray text;
        for (const double value : values)
            text += ' ' + QByteArray::number(value, 'f', 9);
        return text;
    }
    static double radius(double curvature)
    {
        return curvature == 0 ? 9999 : std::abs(1 / curvature);
    }

    static QByteArray projectOf(const SimulatedRoad& road, const QString& name)
    {
        QString text = QString("HINTCAD6.00_PRJ_SHUJU\n101 = .\\%1.pm\n102 = .\\%1.jd\n"
                               "104 = .\\%1.zdm\n")
                           .arg(name);
        for (std::size_t i = 0; i < road.breaks.size(); ++i)
            text += QString("40%1 = %2=%3\n")
                        .arg(i + 1)
                        .arg(road.numberAt(i, road.breaks[i].place), 0, 'f', 3)
                        .arg(road.numberAt(i + 1, road.breaks[i].place), 0, 'f', 3);
        return text.toUtf8();
    }

    static QByteArray planOf(const SimulatedRoad& road)
    {
        QByteArray text =
            "HINTCAD5.83_PM_SHUJU_PM\n" + QByteArray::number(road.elements.size()) + "\n1\n";
        for (std::size_t i = 0; i < road.elements.size(); ++i) {
            const auto& [length, from, to] = road.elements[i];
            const auto& [station, pose] = road.starts[i];
            const Pose end = Follow(pose, road.elements[i], length);
            const double bend = from + to;
            const double parameter = from == to ? 0 : std::sqrt(length / std::abs(to - from));
            text += (bend < 0 ? "-1" : "1") +
                    numbers({0, length, parameter, radius(from), radius(to)}) +
                    (bend == 0    ? " 1"
                     : from == to ? " 3"
                                  : " 21") +
                    "\n" + numbers({pose.north, pose.east, 0, 0, end.north, end.east, 0, 0}) +
                    "\n" + numbers({station, station + length, pose.azimuth, end.azimuth}) + "\n";
        }
        return text;
    }

    /// Four elements and the end for each intersection point; the road's start and end are such,
    /// too.
    static QByteArray intersectionsOf(const SimulatedRoad& road)
    {
        const auto block = [&](const Element& straight, double azimuth, const Element& in,
                               const Element& arc, const Element& out, double end) {
            const Pose pose = *road.at(end);
            return "0\n" + numbers({0, in.length, 0, 0, 0, arc.length, 0, 0, out.length, 0}) +
                   "\n" +
                   numbers({0, arc.from, azimuth, 0, straight.length,
                            end - in.length - arc.length - out.length, 0, 0, 0, end}) +
                   "\n0\n0\n0\n" + numbers({0, 0, 0, 0, radius(in.from), radius(in.to)}) +
                   "\n0\n0\n" + numbers({0, 0, 0, 0, radius(arc.from)}) + "\n0\n0\n" +
                   numbers({0, 0, 0, 0, radius(out.from), radius(out.to)}) + "\n" +
                   numbers({0, 0, 0, 0, pose.north, pose.east}) + "\n0\n";
        };
        const auto& parts = road.elements;
        QByteArray text = "HINTCAD5.83_PM_SHUJU_JD\n" + QByteArray::number(parts.size() / 4 + 2) +
                          "\n" + block({}, 0, {}, {}, {}, road.firstStation);
        for (std::size_t i = 0; i + 4 < parts.size(); i += 4)
            text += block(parts[i], road.starts[i].second.azimuth, parts[i + 1], parts[i + 2],
                          parts[i + 3], road.starts[i + 4].first);
        return text + block(parts.back(), road.starts.back().second.azimuth, {}, {}, {}, road.end);
    }
};

} // namespace JqTest
