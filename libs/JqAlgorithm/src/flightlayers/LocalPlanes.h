#pragma once

#include "jobs/Progress.h"
#include "trajectory/EastNorth.h"

#include <compare>
#include <cstdint>
#include <vector>

// Strips are compared by planes fitted around each grid cell, since single heights say little
// among plants and walls.
namespace JqAlgorithm {

/// One strip's share of a grid cell.
struct StripCell {
    std::int64_t cellX = 0;
    std::int64_t cellY = 0;
    int stripIndex = 0;

    static StripCell At(double x, double y, int strip, double gridSize);
    EastNorth Centre(double gridSize) const
    {
        return EastNorth{cellX + 0.5, cellY + 0.5} * gridSize;
    }
    auto operator<=>(const StripCell&) const = default;
};

struct FlightLayerSample {
    StripCell cell;
    EastNorth at;
    double z = 0;
    int validationPart = 0; // 0 to 2: A fits a correction, B chooses among them, C judges it blind
};

/// Two strips in one grid cell. The measures are valid when it is `Accepted`.
struct PlaneComparison {
    enum Verdict { Accepted, FitFailed, NormalInconsistent, DistanceOutlier };

    StripCell first;
    int secondStrip = 0; // the higher index
    std::uint64_t samplePoints = 0;
    Verdict verdict = FitFailed;
    double heightDifference = 0; // of the first above the second
    double distance = 0;         // the same, along their mean normal
    double roughness = 0;
    double normalAngle = 0;
};

/// For every cell that strips share, ordered by strips and cell.
std::vector<PlaneComparison> CompareLocalPlanes(std::vector<FlightLayerSample> samples,
                                                double gridSize,
                                                const JqShared::CancelCallback& canceled);

} // namespace JqAlgorithm
