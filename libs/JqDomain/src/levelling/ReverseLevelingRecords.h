#pragma once

#include <string>
#include <vector>

// Simulated levelling: from known height differences back to readings that would give them.
namespace JqDomain {

struct LevelingSegment {
    std::string fromName;
    std::string toName;
    double heightDifference = 0; // end minus start
    double distance = 0;
};

struct [[nodiscard]] SegmentImportResult {
    bool success = false;
    std::vector<LevelingSegment> segments;
    std::string message;
};

struct ReverseLevelingRequest {
    std::vector<LevelingSegment> segments; // NaN where the user's text is no number
    std::string outputPath;
};

struct [[nodiscard]] ReverseLevelingResult {
    bool success = false;
    std::string outputPath; // absolute
    int stations = 0;       // of both runs together
    std::string message;
};

} // namespace JqDomain
