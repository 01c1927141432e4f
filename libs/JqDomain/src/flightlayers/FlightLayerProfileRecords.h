#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A vertical cut through the flight strips of a sortie. x is east and y is north.
namespace JqDomain {

struct FlightLayerProfileSelection {
    double startX = 0;
    double startY = 0;
    double endX = 0;
    double endY = 0;
    double totalWidth = 0.2; // half on each side; 0.01 to 100
};

struct FlightLayerProfilePoint {
    double distance = 0; // along the line, from its start
    double z = 0;
    double correctedZ = 0;
    double residual = 0; // along the surface's normal
    double correctedResidual = 0;
    std::int32_t stripIndex = -1; // from 0; negative: of no strip
    bool hasResidual = false;
    bool corrected = false; // the two corrected values are valid
};

struct [[nodiscard]] FlightLayerProfileExtractionResult {
    bool success = false;
    bool canceled = false;
    FlightLayerProfileSelection selection;
    std::uint64_t inspectedPoints = 0;
    std::uint64_t keptPoints = 0;
    std::uint64_t skippedSources = 0;
    std::vector<FlightLayerProfilePoint> points;
    std::string message;
};

} // namespace JqDomain
