#pragma once

#include <string>
#include <vector>

namespace JqDomain {

struct [[nodiscard]] TableReadResult {
    bool success = false;
    std::string path;
    int rows = 0;
    int columns = 0; // of the longest row; the rows of a text file may differ
    std::vector<std::vector<std::string>> cells;
    std::string message;
};

} // namespace JqDomain
