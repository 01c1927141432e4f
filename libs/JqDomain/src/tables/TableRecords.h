#pragma once

#include <string>
#include <vector>

namespace JqDomain {

using TextRow = std::vector<std::string>;
using TextRows = std::vector<TextRow>;

/// What a user should know about the reading of a table of points.
struct TableNotes {
    std::string columns; ///< how they were taken, if not in the usual order
    std::string doubt;   ///< what may have been meant otherwise

    /// For the end of another text, each on a line of its own.
    std::string Lines() const
    {
        return (columns.empty() ? "" : '\n' + columns) + (doubt.empty() ? "" : '\n' + doubt);
    }
};

struct [[nodiscard]] TableReadResult {
    bool success = false;
    std::string path;
    int rows = 0;
    int columns = 0; // of the longest row; the rows of a text file may differ
    TextRows cells;
    bool isPartedByBlanks = false; // so that a caption's words have cells of their own
    std::string message;
    TableNotes notes;
};

} // namespace JqDomain
