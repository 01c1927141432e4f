#pragma once

#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"

#include <cstdint>
#include <functional>

namespace JqDomain {

struct LasConversionRequest {
    std::string inputPath;
    std::string outputPath;
    T47ParameterSet parameters;
    SourceCoordinates source{};
};

/// Called on the thread that runs the conversion; either may be empty.
struct LasConversionListener {
    std::function<void(const std::string& line)> logMessage;
    /// `total` is 0 while a phase's length is unknown.
    std::function<void(const std::string& phase, std::uint64_t completed, std::uint64_t total)>
        progressChanged;
};

struct [[nodiscard]] LasConversionResult {
    bool success = false;
    bool canceled = false;
    std::string message;
};

} // namespace JqDomain
