#pragma once

#include <string>
#include <vector>

namespace JqDomain {

using TextRow = std::vector<std::string>;
using TextRows = std::vector<TextRow>;

struct [[nodiscard]] TableReadResult {
    bool success = false;
    std::string path;
    int rows = 0;
    int columns = 0; // of the longest row; the rows of a text file may differ
    TextRows cells;
    std::string message;
};

} // namespace JqDomain
