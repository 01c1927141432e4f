#pragma once

#include "GdalSetup.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "trajectory/EastNorth.h"

#include <ogr_spatialref.h>

#include <fstream>
#include <functional>

namespace JqTest {

/// A LiDAR flight, for tests and benchmarks. Places are metres from `origin`, turned about it by
/// `rotation`. Whoever includes this links JqGdal.
struct MadeUpFlight {
    using EastNorth = JqAlgorithm::EastNorth;
    static constexpr double UsualSpeed = 10;

    std::vector<EastNorth> corners;
    double startTime = 1000;
    double speed = UsualSpeed; // metres per second
    double recordsPerSecond = 100;
    double rotation = 0; // radians
    EastNorth origin{500000, 3400000};
    int epsg = 4549;
    double groundHeight = 20; // of the cloud's western edge

    /// Lines from west to east and back, 100 m apart.
    static std::vector<EastNorth> Lawnmower(EastNorth start, double length, int lines)
    {
        std::vector<EastNorth> path;
        for (int line = 0; line < lines; ++line)
            for (const int end : {line % 2, 1 - line % 2})
                path.push_back(start + EastNorth{end * length, line * 100.0});
        return path;
    }

    EastNorth ToMap(EastNorth place) const
    {
        const EastNorth east = EastNorth::Towards(rotation);
        return origin + east * place.east + east.Left() * place.north;
    }

    double Duration() const
    {
        double length = 0;
        for (std::size_t i = 1; i < corners.size(); ++i)
            length += corners[i].DistanceTo(corners[i - 1]);
        return length / speed;
    }

    EastNorth PlaceAfter(double seconds) const
    {
        double way = seconds * speed;
        std::size_t leg = 1;
        for (; leg + 1 < corners.size() && way > corners[leg].DistanceTo(corners[leg - 1]); ++leg)
            way -= corners[leg].DistanceTo(corners[leg - 1]);
        return corners[leg - 1] + (corners[leg] - corners[leg - 1]).Unit() * way;
    }

    void WriteSbet(const std::string& path) const
    {
        JqGdal::InitializeGdalOnce();
        OGRSpatialReference map, geographic;
        map.importFromEPSG(epsg);
        geographic.SetWellKnownGeogCS("WGS84");
        map.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        const std::unique_ptr<OGRCoordinateTransformation> toLatLon(
            OGRCreateCoordinateTransformation(&map, &geographic));
        std::ofstream file(path, std::ios::binary);
        for (int i = 0; i <= std::lround(Duration() * recordsPerSecond); ++i) {
            const EastNorth at = ToMap(PlaceAfter(i / recordsPerSecond));
            double record[17] = {std::fmod(startTime + i / recordsPerSecond, 604800), at.east,
                                 at.north, 180};
            toLatLon->Transform(1, &record[1], &record[2]);
            for (const int angle : {1, 2})
                record[angle] *= std::numbers::pi / 180;
            file.write(reinterpret_cast<const char*>(record), sizeof record);
        }
    }

    /// A grid of points from `first` to `last`, with times that spread over the flight.
    void WriteCloud(const std::string& path, EastNorth first, EastNorth last, double spacing = 2,
                    Las::PointFormat format = {1}) const
    {
        Las::Header header{.layout{.format = format, .offset{origin.east, origin.north, 0}},
                           .compressed = path.ends_with(".laz")};
        Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(epsg));
        Las::Writer writer(path, header);
        const int columns = std::lround((last - first).east / spacing) + 1,
                  rows = std::lround((last - first).north / spacing) + 1;
        const double interval = Duration() / (double(rows) * columns - 1);
        Las::PointBlock block(header.layout, columns);
        for (int row = 0; row < rows; ++row) {
            for (int i = 0; i < columns; ++i) {
                const EastNorth at = ToMap(first + EastNorth{i * spacing, row * spacing});
                block.SetPosition(i, {at.east, at.north, groundHeight + 0.01 * i * spacing});
                block.SetGpsTime(i, startTime + (double(row) * columns + i) * interval);
                block.SetColor(i, {std::uint16_t(i * 257), std::uint16_t(row * 257), 30000});
            }
            writer.Write(block);
        }
        writer.Close();
    }
};

/// Two flights of three lines side by side, 17,000 points each. Their seam lies 248 m north of the
/// origin, and at 229.85 m once the swaths are measured.
inline void WriteTwoFlights(const std::string& folder, MadeUpFlight flight = {})
{
    for (const int later : {0, 1}) {
        const std::string name = folder + (later ? "/b_20240501100000" : "/a_20240501090000");
        const double north = 300 * later;
        flight.corners = MadeUpFlight::Lawnmower({0, north}, 200, 3);
        flight.startTime = 1000.0 * (1 + later);
        flight.WriteSbet(name + "_sbet.out");
        flight.WriteCloud(name + ".las", {1, north - 69}, {199, north + 269});
    }
}

} // namespace JqTest
