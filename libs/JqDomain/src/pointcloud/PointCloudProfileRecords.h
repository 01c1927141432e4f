#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace JqDomain {

/// A band along a line on the ground, cut from either one package or some LAS and LAZ files.
struct PointCloudProfileRequest {
    double startX = 0;
    double startY = 0;
    double endX = 0;
    double endY = 0;
    double totalWidth = 0.2; // half on each side; 0.01 to 100
    std::string packagePath;
    std::vector<std::string> lasFiles;
};

struct PointCloudProfilePoint {
    double distance = 0; // along the line, from its start
    double z = 0;
    std::uint16_t red = 0;
    std::uint16_t green = 0;
    std::uint16_t blue = 0;
    std::uint16_t intensity = 0;
    std::uint16_t sourceIndex = 0;
    std::uint8_t classification = 0;
    std::uint8_t returnNumber = 0;

    bool operator==(const PointCloudProfilePoint&) const = default;
};

/// Carries the request's line also after a failure.
struct [[nodiscard]] PointCloudProfileResult {
    bool success = false;
    bool canceled = false;
    double startX = 0;
    double startY = 0;
    double endX = 0;
    double endY = 0;
    double totalWidth = 0.2;
    std::uint64_t inspectedPoints = 0;
    std::uint64_t keptPoints = 0;
    std::uint64_t skippedBlocks = 0; // of a package, or cells of a cloud in memory
    std::uint64_t skippedSources = 0;
    std::vector<PointCloudProfilePoint> points; // not sorted, never thinned
    std::string message;
};

} // namespace JqDomain
