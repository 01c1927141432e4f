#pragma once

#include "merge/MadeUpFlight.h"

#include <filesystem>
#include <random>

namespace JqTest {

/// Four strips of 200 m, 40 m apart and 60 m wide, over flat ground at a height of 100:
/// "a_sbet.out" and 48,000 points in "cloud/a.las". Whoever includes this links JqGdal.
struct MadeUpSortie {
    using EastNorth = JqAlgorithm::EastNorth;
    static constexpr EastNorth Origin{500000, 4400000};

    std::array<double, 4> offsets{0, 0.3, 0.6, 0.9};
    double slip = 0; // upwards, in the middle of the third strip
    double noise = 0;
    double startTime = 100000;
    double recordsPerSecond = 200;
    double eastward = 0;   // from the origin
    double trackDelay = 0; // of the trajectory's clock

    void WriteTo(const std::string& folder) const
    {
        MadeUpFlight flight{.startTime = startTime,
                            .recordsPerSecond = recordsPerSecond,
                            .origin = Origin + EastNorth{eastward, 0},
                            .epsg = 4548};
        Las::Header header{.layout{.format{6}, .offset{Origin.east, Origin.north, 0}}};
        Las::SetSpatialReference(header, Las::SpatialReference::FromEpsg(flight.epsg));
        std::filesystem::create_directories(folder + "/cloud");
        Las::Writer writer(folder + "/cloud/a.las", header);
        for (int strip = 0; strip < 4; ++strip) {
            const double east = 40 * strip, from = strip % 2 * 200, sense = strip % 2 ? -1 : 1;
            for (int step = 1; strip > 0 && step < 24; ++step) {
                const double angle = step * std::numbers::pi / 24;
                flight.corners.push_back(
                    {east - 20 - 20 * std::cos(angle), from - sense * 20 * std::sin(angle)});
            }
            flight.corners.push_back({east, from});
            writer.Write(Scan(header.layout, strip, startTime + flight.Duration()));
            flight.corners.push_back({east, 200 - from});
        }
        writer.Close();
        flight.startTime -= trackDelay;
        flight.WriteSbet(folder + "/a_sbet.out");
    }

private:
    Las::PointBlock Scan(const Las::PointLayout& layout, int strip, double start) const
    {
        std::mt19937 random(strip);
        std::normal_distribution<double> normal;
        Las::PointBlock points(layout, 60 * 200);
        for (int i = 0; i < 60 * 200; ++i) {
            const double way = i / 60 + 0.5;
            points.SetPosition(i, {Origin.east + eastward + 40 * strip - 29.5 + i % 60,
                                   Origin.north + (strip % 2 ? 200 - way : way),
                                   100 + offsets[strip] + noise * normal(random) +
                                       (strip == 2 && way > 100 ? slip : 0)});
            points.SetGpsTime(i, start + way / MadeUpFlight::UsualSpeed);
            points.SetReturn(i, 1, 1);
        }
        return points;
    }
};

} // namespace JqTest
