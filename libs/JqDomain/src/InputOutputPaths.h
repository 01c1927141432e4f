#pragma once

#include <string>

namespace JqDomain {

/// The request of a tool that turns one file into another.
struct InputOutputPaths {
    std::string inputPath;
    std::string outputPath;
};

} // namespace JqDomain
